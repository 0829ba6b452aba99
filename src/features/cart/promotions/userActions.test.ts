/*
 * Plays a user's switches on small carts and checks which promotions are on afterwards. `run`
 * distributes the promotions first; `after` then makes the choices one at a time and evaluates the
 * items again after each, so that every choice meets the result of the one before. The outcome is
 * read either as text from `applied` or as the age of each choice. The last test also hands
 * earlier items to `run`, which carries the decisions over to a changed cart.
 */
import { expect, test } from "vitest";
import { applied, line, off, ofCart, ofProducts, order, percent, run } from "./engine.fixture.ts";
import type { EnginePromotion } from "./enginePromotion.ts";
import { evaluatePromotionalItems } from "./evaluation.ts";
import { posAutoAssignment } from "./promotionalItem.ts";
import type { AssignmentMode, EngineOrder, EnginePromotionalItem } from "./promotionalItem.ts";
import { disablePromotionalItem, enablePromotionalItem } from "./userActions.ts";

type Items = readonly EnginePromotionalItem[];
const always = { tag: "Always" } as const;
const manual = { posAutoAssignable: false };

/** The items after the user has switched these on, or off those with a minus, in turn; items are named by their ids. */
const after = (
  cart: EngineOrder,
  items: Items,
  ids: readonly number[],
  mode: AssignmentMode = posAutoAssignment,
): Items =>
  ids.reduce((now, id) => {
    const change = id > 0 ? enablePromotionalItem : disablePromotionalItem;
    // An id is a place in the list counted from 1, not a promotion's id: -2 switches off `now[1]`.
    // The item has to come from `now`, since an object from an earlier step would still have its
    // old selection.
    return evaluatePromotionalItems(cart, change(mode, now, now[Math.abs(id) - 1]!));
  }, items);
/**
 * A choice of the user shows its age, 0 for the latest; other items show the tag of their
 * selection.
 */
const ages = (items: Items) =>
  items.map(({ selection }) => (selection.tag === "UserEnabled" ? selection.contents : selection.tag));

const pizza = order(line("Pizza", 20));
const two = order(line("Pizza", 20, 2));
// Each row has a cart, its promotions, the switches in turn and what is applied in the end. In the
// third row, 1 has age 1 and 2 has age 0 when 3 is switched on. So 1 goes first, although 3 could
// stay beside it; 2 is still in the way and goes next.
test.each<readonly [string, EngineOrder, readonly EnginePromotion[], readonly number[], readonly string[]]>([
  ["an automatic promotion gives way", pizza, [ofCart(1, off(1), always), ofCart(2, off(2), always)], [2], ["2: -2"]],
  ["and comes back", pizza, [ofCart(1, off(1), always), ofCart(2, off(2), always)], [2, -2], ["1: -1"]],
  [
    "the oldest choice goes first, though only the younger one is in the way",
    pizza,
    [
      ofCart(1, off(1), always, { ...manual, beside: [2, 3] }),
      ofCart(2, off(2), always, { ...manual, beside: [1] }),
      ofCart(3, off(3), always, { ...manual, beside: [1] }),
    ],
    [1, 2, 3],
    ["3: -3"],
  ],
  [
    "what was displaced may come back by itself",
    pizza,
    [
      ofCart(1, off(1), always, { beside: [2, 3] }),
      ofCart(2, off(2), always, { ...manual, beside: [1] }),
      ofCart(3, off(3), always, { ...manual, beside: [1] }),
    ],
    [1, 2, 3],
    ["1: -1", "3: -3"],
  ],
  [
    "the only dish goes to the latest",
    pizza,
    [ofProducts(1, percent(10), {}, manual), ofProducts(2, percent(20), {}, manual)],
    [1, 2],
    ["2 on Pizza 1: -4"],
  ],
  [
    "each gets a dish while there are enough, the first one first",
    two,
    [ofProducts(1, percent(10), {}, manual), ofProducts(2, percent(20), {}, manual)],
    [1, 2],
    ["1 on Pizza 1: -2", "2 on Pizza 2: -4"],
  ],
  [
    "no dish that another one requires",
    two,
    [ofProducts(1, percent(10), { numRequiredItems: 2 }, manual), ofProducts(2, percent(20), {}, manual)],
    [2, 1],
    ["1 on Pizza 2: -2"],
  ],
  [
    "a cart discount in the way goes, a dish's stays",
    two,
    [
      ofProducts(1, percent(10), {}, { ...manual, beside: [2] }),
      ofCart(2, off(5), always, { ...manual, beside: [1] }),
      ofProducts(3, percent(20), {}, manual),
    ],
    [1, 2, 3],
    ["1 on Pizza 1: -2", "3 on Pizza 2: -4"],
  ],
  [
    "automatic dish discounts move aside",
    two,
    [ofProducts(1, percent(10)), ofProducts(2, percent(20), {}, manual)],
    [2],
    ["1 on Pizza 2: -2", "2 on Pizza 1: -4"],
  ],
])("%s", (_, cart, promotions, ids, expected) => {
  expect(applied(after(cart, run(cart, promotions), ids))).toEqual(expected);
});

test("choices age with each later one; switching on again changes nothing", () => {
  // All three can be combined, so no choice displaces another and only the ages change.
  const promotions = [1, 2, 3].map((id) => ofCart(id, off(id), always, { ...manual, beside: [1, 2, 3] }));
  const items = after(pizza, run(pizza, promotions), [1, 2]);
  expect(ages(items)).toEqual([1, 0, "AutoDisabled"]);
  // Switching on what the user has already chosen returns before the ageing step, so 1 doesn't
  // become the youngest again.
  expect(ages(after(pizza, items, [1]))).toEqual([1, 0, "AutoDisabled"]);
  expect(ages(after(pizza, items, [3]))).toEqual([2, 1, 0]);
});

test("without automatic assignment only the user's choices are on", () => {
  // The mode is needed twice: in the cart for the run, and as an argument for each switch below.
  const cart: EngineOrder = { ...pizza, assignmentMode: { tag: "ManualAssignment" } };
  const items = run(cart, [ofCart(1, off(1), always), ofCart(2, off(2), always)]);
  expect(applied(items)).toEqual([]);
  // The two can't be combined, so 2 displaces 1. In this mode what is displaced becomes
  // UserDisabled, not AutoDisabled.
  expect(ages(after(cart, items, [1, 2], cart.assignmentMode))).toEqual(["UserDisabled", 0]);
});

test("decisions are taken over when the cart changes", () => {
  const each = ofProducts(1, percent(10), { repeatable: true });
  const cart = ofCart(2, off(5), always, manual);
  const coupon = ofCart(3, off(1), always, { ...manual, promotionType: "RequiresCoupon" });
  // The repeatable promotion gives one item per pizza here, so -2 switches off the discount on the
  // second pizza only.
  const before = after(two, run(two, [each]), [-2]);
  expect(applied(before)).toEqual(["1 on Pizza 1: -2"]);

  const more = order(line("Pizza", 20, 3));
  const grown = run(more, [each, cart], before);
  // Decisions go by order within a promotion: the second item stays off, while the third has no
  // predecessor and is switched on automatically.
  expect(applied(grown)).toEqual(["1 on Pizza 1: -2", "1 on Pizza 3: -2"]);
  // Three items of the first promotion come before the cart discount, which makes it number 4.
  const chosen = after(more, grown, [4]);
  expect(applied(chosen)).toEqual(["2: -5"]);
  expect(applied(run(more, [each, cart], chosen))).toEqual(["2: -5"]);
  // A coupon's promotion switches itself on once, where nothing stands against it.
  expect(applied(run(more, [each, cart, coupon], chosen))).toEqual(["2: -5"]);
  // Here the user has switched nothing on that could stop the coupon's promotion. It has no
  // earlier item, so it counts as wanted, and the automatic dish discounts give way to it.
  const withCoupon = run(more, [each, coupon], grown);
  expect(applied(withCoupon)).toEqual(["3: -1"]);
});
