import { expect, test } from "vitest";
import type { StoredCartItem } from "../../../model/checkout/cartState.ts";
import type { OrderDraft } from "../../../model/checkout/checkoutRequest.ts";
import { withDraftItem } from "../../../model/checkout/draftItems.ts";
import { cart, cartState, discount, line, soup, tea, twoSoups } from "./carts.fixture.ts";
import type { Lines } from "./carts.fixture.ts";
import { isUndone, mergedLines } from "./mergedDrafts.ts";

test.each<readonly [string, now: Lines, own: Lines, merged: readonly string[]]>([
  ["nobody else was there", [soup], [soup, tea(2)], ["1 Soup", "1 Tea"]],
  ["a colleague adds the same dish", [soup, tea(3)], [soup, tea(2)], ["1 Soup", "2 Tea"]],
  ["a colleague adds another one", [soup, tea(3)], [twoSoups], ["1 Tea", "2 Soup"]],
  ["a colleague brings one more", [twoSoups], [soup], ["2 Soup"]],
  ["both bring one more", [twoSoups], [twoSoups], ["3 Soup"]],
  ["a colleague takes it away", [], [soup, tea(2)], ["1 Tea"]],
])("two at one order: %s", (_, now, own, merged) => {
  const nameOf = ({ key }: StoredCartItem) => (key.contents as { readonly name: string }).name;
  expect(mergedLines([soup], now, own).map((one) => `${one.quantity} ${nameOf(one)}`)).toEqual(merged);
});

const pizza = (name: string, quantity: number): Lines => [line(name, quantity, 1)];
test.each<readonly [string, now: Lines, own: Lines, merged: readonly number[]]>([
  ["both keep it", pizza("Pizza, 32 cm", 2), pizza("Pizza, 32 cm", 2), [2]],
  ["a colleague brings one more", pizza("Pizza, 32 cm", 3), pizza("Pizza, 32 cm", 2), [3]],
  ["a colleague takes it away", [], pizza("Pizza, 32 cm", 2), []],
  ["staff have taken it away", pizza("Pizza, 32 cm", 2), [], []],
])("two at one order with a dish that has left the menu, and is typed in since: %s", (_, now, own, merged) => {
  expect(mergedLines(pizza("Pizza", 2), now, own).map(({ quantity }) => quantity)).toEqual(merged);
});

const noted = (note: string | undefined) => withDraftItem(cart(soup), "userNote", note);
const cheaper = (...items: Lines) =>
  withDraftItem(null, "cartState", { ...cartState(...items), extraDiscount: discount("Regular") });
test.each<readonly [string, own: OrderDraft, kept: OrderDraft, isGone: boolean]>([
  ["stays when nobody else was there", cart(soup, tea(2)), cart(soup, tea(2)), false],
  ["stays when a colleague goes on from it", cart(soup, tea(2)), cart(twoSoups, tea(2)), false],
  ["has gone with another dish in its place", cart(soup, tea(2)), cart(soup, tea(3)), true],
  ["has gone with one dish less", cart(twoSoups), cart(soup), true],
  ["has gone with what it took away there again", cart(), cart(soup, tea(3)), true],
  ["has gone with the note as before", noted("quickly"), noted(undefined), true],
  ["has gone with the discount that it gave", cheaper(soup), cart(soup, tea(3)), true],
])("accepted at the same moment as a colleague's, a change %s", (_, own, kept, isGone) => {
  expect(isUndone(noted(undefined), own, kept)).toBe(isGone);
});
