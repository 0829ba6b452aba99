/*
 * Checks which messages a cart gets and which of them hold up the order. Carts are built from a
 * sample menu, and the dynamics are constant, so each call of messages computes one fixed
 * situation and flattens it to strings.
 */
import { expect, test } from "vitest";
import { dishes, drinks, pizzas } from "../../../../sim/sampleIds.ts";
import type { MenuEntityId } from "../../../core/uuid.ts";
import { constDyn } from "../../../fennic/dynamic.ts";
import { emptyCart } from "../../cart/cart.ts";
import type { Cart } from "../../cart/cart.ts";
import { dishKey, orderedFrom, usualMenu, withMore } from "../../cart/cart.fixture.ts";
import { cartDiagnostics } from "./cartDiagnostics.ts";
import { wednesday } from "./openOrder.fixture.ts";

const context = orderedFrom(usualMenu);
/**
 * Adds the dishes one after another, each to the cart that the one before it left.
 */
const cartOf = (...ids: readonly MenuEntityId[]): Cart =>
  ids.reduce((cart, id) => withMore(context, cart, dishKey(usualMenu.catalogue, id)), emptyCart);

/** Severity, subject and text of each message; those in brackets don't hold up the order. */
function messages(cart: Cart, { hasSubmitted = true, hour = 15 } = {}) {
  // By default the order has been submitted and it is 15 o'clock, which lies within the afternoon
  // promotion's hours.
  const found = cartDiagnostics({
    cart: constDyn(cart),
    localTime: constDyn(wednesday(hour)),
    hasSubmitted: constDyn(hasSubmitted),
  });
  return [...found.read()].flatMap(([{ tag }, list]) =>
    list.map(({ relevant, severity, summaryMessage }) => {
      const words = `${severity} ${tag}: ${summaryMessage}`;
      return relevant ? words : `(${words})`;
    }),
  );
}

test("an empty order is wrong once somebody wants to accept it", () => {
  // Same empty cart, but before anybody tries to accept it there is nothing to complain about.
  expect(messages(emptyCart, { hasSubmitted: false })).toEqual([]);
  expect(messages(emptyCart)).toEqual(["Error OrderKey: The order is empty"]);
  expect(messages(cartOf(dishes.tiramisu))).toEqual([]);
});

test("a dish that has run out can be ordered, one that can't exist here can't", () => {
  expect(messages(cartOf(pizzas.pear, drinks.beer))).toEqual([
    "Error CartLineKey: Product can't be ordered",
    "Warning CartLineKey: Product unavailable",
  ]);
});

test("a promotion at the wrong time of the day counts while it is on", () => {
  const cart = cartOf(pizzas.salami);
  const late = "Warning PromotionalItemKey: Afternoon pizza −20%: Now unavailable (14:00-17:00)";
  // The promotion runs from 14 to 17, so 15 is silent and 18 gives the warning.
  expect(messages(cart, { hour: 15 })).toEqual([]);
  expect(messages(cart, { hour: 18 })).toEqual([late]);
  // Switches the promotions off as a person would, without removing them from the cart. The
  // warning is still produced, but it is no longer relevant, hence the brackets.
  const promotionalItems = cart.promotionalItems.map((item) => ({
    ...item,
    engineItem: { ...item.engineItem, selection: { tag: "UserDisabled" as const } },
  }));
  expect(messages({ ...cart, promotionalItems }, { hour: 18 })).toEqual([`(${late})`]);
});
