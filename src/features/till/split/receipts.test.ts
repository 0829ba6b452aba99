import { expect, test } from "vitest";
import {
  addReceipt,
  canMoveTo,
  changeItem,
  chooseAll,
  chooseUnit,
  moveTo,
  removeReceipt,
  splitReceipts,
} from "./receipts.ts";
import type { SplitItem, SplitReceiptId, SplitReceipts } from "./receipts.ts";
import { ordered } from "./split.fixture.ts";

type Step = (receipts: SplitReceipts) => SplitReceipts;
const source: SplitReceiptId = "SourceOrder";
const [first, second, third] = ["DestinationOrder.0", "DestinationOrder.1", "DestinationOrder.2"] as const;

const choose =
  (id: SplitReceiptId, index: number, ...units: readonly number[]): Step =>
  (receipts) =>
    changeItem(receipts, { id, index }, (item) =>
      units.length === 0 ? chooseAll(item, true) : units.reduce((one, unit) => chooseUnit(one, unit, true), item),
    );
const move =
  (id: SplitReceiptId): Step =>
  (receipts) =>
    moveTo(receipts, id);
const remove =
  (id: SplitReceiptId): Step =>
  (receipts) =>
    removeReceipt(receipts, id);

/** "3 Soup+1" are three soups, one of them chosen. */
function itemText({ productItem, elements }: SplitItem): string {
  const { key, note, quantity } = productItem;
  expect(elements).toHaveLength(quantity);
  const chosen = elements.filter(Boolean).length;
  const name = key.tag === "CustomProduct" ? key.contents.name : "";
  return `${quantity} ${name}${note === undefined ? "" : ` (${note})`}${chosen > 0 ? `+${chosen}` : ""}`;
}
const shown = ({ source: own, destinations }: SplitReceipts): readonly string[] =>
  [own, ...destinations].map(({ id, items }) => `${id.at(-1)}: ${items.map(itemText).join(", ")}`);

const cart = [ordered("Soup", 3), ordered("Tea", 2), ordered("Tea", 1, "hot")];

test.each<[string, readonly Step[], readonly string[]]>([
  ["an order begins with one empty receipt beside it", [], ["r: 3 Soup, 2 Tea, 1 Tea (hot)", "0: "]],
  ["the newest comes first", [addReceipt, addReceipt], ["r: 3 Soup, 2 Tea, 1 Tea (hot)", "2: ", "1: ", "0: "]],
  ["one of three", [choose(source, 0, 1), move(first)], ["r: 2 Soup, 2 Tea, 1 Tea (hot)", "0: 1 Soup"]],
  [
    "a whole line and a part, in the order's order",
    [choose(source, 2), choose(source, 0, 0, 2), move(first)],
    ["r: 1 Soup, 2 Tea", "0: 2 Soup, 1 Tea (hot)"],
  ],
  [
    "the same dish joins its line, with another note it doesn't",
    [choose(source, 1, 0), move(first), choose(source, 0), choose(source, 1), choose(source, 2), move(first)],
    ["r: ", "0: 2 Tea, 3 Soup, 1 Tea (hot)"],
  ],
  [
    "what is chosen on the receipt itself stays, and nothing remains chosen",
    [choose(source, 0), move(first), addReceipt, choose(first, 0, 0), choose(source, 0, 0), move(first)],
    ["r: 1 Tea, 1 Tea (hot)", "1: ", "0: 3 Soup, 1 Tea"],
  ],
  [
    "from two receipts to a third",
    [choose(source, 0), move(first), addReceipt, choose(first, 0, 0), choose(source, 0, 0), move(second)],
    ["r: 1 Tea, 1 Tea (hot)", "1: 1 Tea, 1 Soup", "0: 2 Soup"],
  ],
  [
    "a removed receipt gives all back, line by line and as chosen; its number isn't used again",
    [choose(source, 0, 0), move(first), choose(first, 0), remove(first), addReceipt],
    ["r: 2 Soup, 2 Tea, 1 Tea (hot), 1 Soup+1", "1: "],
  ],
])("%s", (_, steps, expected) => {
  expect(shown(steps.reduce((receipts, step) => step(receipts), splitReceipts(cart)))).toEqual(expected);
});

test("a receipt offers to take what is chosen elsewhere", () => {
  const offering = (receipts: SplitReceipts) => [source, first, second, third].map((id) => canMoveTo(receipts, id));
  const two = addReceipt(splitReceipts(cart));
  expect(offering(two)).toEqual([false, false, false, false]);
  const oneSide = choose(source, 0, 1)(two);
  expect(offering(oneSide).slice(0, 3)).toEqual([false, true, true]);
  const moved = choose(source, 0)(choose(first, 0)(move(first)(oneSide)));
  expect(offering(moved).slice(0, 3)).toEqual([true, true, true]);
});
