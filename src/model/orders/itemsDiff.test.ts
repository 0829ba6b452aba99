/*
 * Checks the two ways of comparing the lines of an order before and after a change. Short builders
 * make orders from lines, and `brief` turns each difference into text, so the tables can state
 * expected additions and removals as strings. The grouped comparison merges equal lines and sorts
 * its result; the ungrouped one keeps the order of the lines. Amounts are in hundredths throughout
 * and are divided by 100 only for the text.
 */
import { expect, test } from "vitest";
import { moneyFromHundredths, noMoney } from "../../core/money.ts";
import { unsafeDecode } from "../../core/schema.ts";
import type { ItemInfo } from "./item.ts";
import { orderItemsDiff, orderItemsDiffUngrouped } from "./itemsDiff.ts";
import type { ItemsDiff } from "./itemsDiff.ts";
import { OrderInfo } from "./orderInfo.ts";
import { wholeOrder } from "./wholeOrder.fixture.ts";

/**
 * The fixture is a cancelled order. Without clearing `invalidation`, the grouped comparison would
 * treat the order as having no lines.
 */
const order = { ...unsafeDecode(OrderInfo, wholeOrder), invalidation: undefined };
const cancelled = unsafeDecode(OrderInfo, wholeOrder);

/**
 * Every piece costs 10, so three come to 3000 hundredths. `changes` is applied last and nothing is
 * recalculated after it: a changed unit price needs its own totals.
 */
function line(quantity: number, name: string, changes: Partial<ItemInfo> = {}): ItemInfo {
  const amount = moneyFromHundredths(1000 * quantity);
  return {
    description: { tag: "NoDescription" },
    discounts: [],
    itemInfoId: undefined,
    itemLifecycle: undefined,
    name,
    note: undefined,
    quantity,
    role: "Main",
    subtotal: amount,
    total: amount,
    totalDiscount: noMoney,
    unitPrice: moneyFromHundredths(1000),
    ...changes,
  };
}
const withLines = (...groups: readonly (readonly ItemInfo[])[]): OrderInfo => ({ ...order, items: groups });

/** "2 Pizza 20" is two pizzas with a total of 20. */
const brief = ({ addedItems, removedItems }: ItemsDiff): readonly (readonly string[])[] =>
  [addedItems, removedItems].map((lines) =>
    lines.map(({ quantity, name, total, subtotal }) => {
      // Checked for each line of a difference, so a discount on the original line must not leave
      // its mark on the amounts of the difference.
      expect(subtotal).toBe(total);
      return `${quantity} ${name} ${total / 100}`;
    }),
  );

const salty = line(1, "Pizza", { note: "salty" });
/**
 * Alters the discount but not the total, to show that a discount does not make two lines
 * different.
 */
const cheap = { totalDiscount: moneyFromHundredths(100) };
/**
 * The totals fit three pieces at 12. Going from two at 10 to three of these must give one piece at
 * 12, the current unit price times the difference, and not the 16 between the totals.
 */
const dearer = {
  unitPrice: moneyFromHundredths(1200),
  subtotal: moneyFromHundredths(3600),
  total: moneyFromHundredths(3600),
};
/**
 * The price goes into the modifier item, the modifier and the part alike, while the line's own
 * total stays 10. Two calls with different prices thus differ in nothing but those values, which
 * must not count as a change; the ham itself must.
 */
function withHam(price: number): ItemInfo {
  const value = moneyFromHundredths(price);
  const addedItems = [{ modifierItem: "Ham", quantity: 1, value }];
  const vatRate = { tag: "IncludedInProduct" } as const;
  const ham = { modifier: "Toppings", addedItems, includedItems: [], removedItems: [], value, vatRate };
  const part = { category: undefined, modifiers: [ham], parameters: [], product: "Pizza", value, vatRate: undefined };
  return line(1, "Pizza", {
    description: {
      tag: "ProductDescription",
      modifiers: [ham],
      parameters: [],
      productParts: [part],
      vatRate: undefined,
    },
  });
}

// Columns are the lines before, the lines after, then what was added and what was removed. A
// changed note appears in both of the last two, because the old line goes and a new one comes.
test.each<[string, readonly ItemInfo[], readonly ItemInfo[], readonly string[], readonly string[]]>([
  ["fewer", [line(3, "Pizza")], [line(1, "Pizza")], [], ["2 Pizza 20"]],
  ["more", [line(1, "Pizza")], [line(2, "Pizza")], ["1 Pizza 10"], []],
  ["two lines become one", [line(1, "Pizza"), line(2, "Pizza")], [line(3, "Pizza")], [], []],
  ["another note", [line(1, "Pizza")], [salty], ["1 Pizza 10"], ["1 Pizza 10"]],
  ["another discount", [line(2, "Pizza", cheap)], [line(1, "Pizza")], [], ["1 Pizza 10"]],
  ["only the price", [line(2, "Pizza"), withHam(100)], [line(2, "Pizza", dearer), withHam(300)], [], []],
  ["one more, and dearer", [line(2, "Pizza")], [line(3, "Pizza", dearer)], ["1 Pizza 12"], []],
  ["without its ham", [withHam(100)], [line(1, "Pizza")], ["1 Pizza 10"], ["1 Pizza 10"]],
  [
    "sorted by role, then name",
    [],
    [line(1, "Cola", { role: "Side" }), line(1, "Soup"), line(1, "Pizza")],
    ["1 Pizza 10", "1 Soup 10", "1 Cola 10"],
    [],
  ],
])("grouped: %s", (_name, previous, current, added, removed) => {
  const diff = orderItemsDiff({ previous: withLines(previous), current: withLines(current) });
  expect(brief(diff)).toEqual([added, removed]);
});

// Quantities are used up across lines: 1, 1 and 3 make five, a line of four takes from all three,
// and one remains as removed. Lines that are used up, or had no quantity from the start, must not
// appear with zero.
test.each<[string, readonly ItemInfo[], readonly ItemInfo[], readonly string[], readonly string[]]>([
  ["two A less one A is one A", [line(1, "A"), line(1, "A")], [line(1, "A")], [], ["1 A 10"]],
  ["a larger line takes from several", [line(1, "A"), line(1, "A"), line(3, "A")], [line(4, "A")], [], ["1 A 10"]],
  ["no line is left over", [line(2, "A"), line(1, "A")], [line(1, "A"), line(2, "A")], [], []],
  ["lines without quantity", [line(0, "A")], [line(0, "A")], [], []],
  ["in the order of the lines", [], [line(1, "B"), line(1, "A")], ["1 B 10", "1 A 10"], []],
])("ungrouped: %s", (_name, previous, current, added, removed) => {
  const diff = orderItemsDiffUngrouped({ previous: withLines(previous), current: withLines(current) });
  expect(brief(diff)).toEqual([added, removed]);
});

test("lines are taken from all groups; a cancelled order loses them all, a new one adds them", () => {
  // Spreading the cancelled order keeps its `invalidation`, although its lines are the same as
  // before.
  const current = { ...cancelled, items: [[line(1, "A")], [line(2, "B")]] };
  const previous = withLines([line(1, "A")], [line(2, "B")]);
  const all = ["1 A 10", "2 B 20"];
  expect(brief(orderItemsDiff({ previous, current }))).toEqual([[], all]);
  expect(brief(orderItemsDiff({ previous: undefined, current }))).toEqual([all, []]);
  // The ungrouped comparison looks at the lines alone, so equal lines give no difference even when
  // the order is cancelled.
  expect(brief(orderItemsDiffUngrouped({ previous, current }))).toEqual([[], []]);
});
