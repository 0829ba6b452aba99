import Sortable from "sortablejs";
import { expect, test } from "vitest";
import { el, runBuilder, text } from "../fennic/dom/builder.ts";
import { attr } from "../fennic/dom/props.ts";
import { moveArrayItem, sortableList } from "./sortableList.ts";

test.each([
  [0, 2, "bca"],
  [2, 0, "cab"],
  [1, 1, "abc"],
  [3, 0, "abc"],
  [0, 3, "abc"],
  [-1, 0, "abc"],
])("moving %i to %i gives %s", (from, to, result) => {
  expect(moveArrayItem(from, to, ["a", "b", "c"]).join("")).toBe(result);
});

test("rows move with Alt and an arrow key among those that can be dragged; the end of the screen ends the sorting", () => {
  const page = document.createElement("div");
  document.body.append(page);
  const moves: string[] = [];
  const onEnd = (move: object): void => void moves.push(Object.values(move).join(" "));
  const [, end] = runBuilder(page, () =>
    el("ul", [sortableList({ draggable: ".row", onEnd })], () => {
      el("li", [], () => text("heading"));
      for (const name of ["a", "b"]) el("li", [attr("class", "row"), attr("tabindex", "0")], () => text(name));
    }),
  );
  const list = page.querySelector("ul")!;
  const press = (row: number, key: string, altKey = true): boolean =>
    list.children[row]!.dispatchEvent(new KeyboardEvent("keydown", { key, altKey, bubbles: true, cancelable: true }));
  press(1, "ArrowDown");
  press(2, "ArrowDown"); // the last one
  press(2, "ArrowUp", false);
  press(0, "ArrowDown"); // can't be dragged
  expect(moves).toEqual(["1 2 0 1"]);
  expect(Sortable.get(list)).toBeDefined();
  end();
  expect(Sortable.get(list)).toBeFalsy();
  page.remove();
});
