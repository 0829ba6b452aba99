import { expect, test } from "vitest";
import { el } from "../../fennic/dom/builder.ts";
import { newSlot } from "../../fennic/dom/slot.ts";
import { attrs } from "../../fennic/dom/props.ts";
import { build } from "../../ui/testPage.fixture.ts";
import { keepFocus } from "./keepFocus.ts";

test("in a page that is built anew the same field has the focus, if there still is one", () => {
  const page = build(newSlot);
  const show = (...labels: readonly string[]): void =>
    page.replace(() => labels.forEach((label) => el("select", [attrs({ "aria-label": label })])));
  const selects = () => [...document.querySelectorAll("select")];
  const focused = () => selects().indexOf(document.activeElement as HTMLSelectElement);
  show("Zone", "Person", "Person");
  selects()[2]!.focus();
  keepFocus(() => show("Loading", "Zone", "Person", "Person"));
  expect(focused()).toBe(3);
  keepFocus(() => show("Zone"));
  expect(document.activeElement).toBe(document.body);
});
