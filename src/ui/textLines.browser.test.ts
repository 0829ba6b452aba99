import { expect, test } from "vitest";
import { el, text } from "../fennic/dom/builder.ts";
import { build, find } from "./testPage.fixture.ts";
import { isolated } from "./textLines.ts";

const left = (node: Node, at: number): number => {
  const range = document.createRange();
  range.setStart(node, at);
  range.setEnd(node, at + 1);
  return range.getBoundingClientRect().left;
};

test.each([
  ["turned round and never back", "\u202eSoup"],
  ["of a part of its own", "\u2067Soup"],
  ["that first leaves where it stands", "\u2069\u202eSoup"],
  ["of its script", "مرق"],
])("what follows a name keeps its direction: %s", (_, name) => {
  build(() => el("p", [], () => text(`${isolated(name)}, 2x Cola (7)`)));
  const line = find("p").firstChild!;
  const end = line.textContent!.length;
  const places = Array.from({ length: 12 }, (__, i) => left(line, end - 12 + i));
  expect(places).toEqual([...places].sort((a, b) => a - b));
});
