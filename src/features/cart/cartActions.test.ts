import { expect, test } from "vitest";
import { always, entities } from "../../../sim/menuParts.ts";
import { drinks, pizzas, sampleRestaurantId } from "../../../sim/sampleIds.ts";
import { promotionIds, samplePromotions } from "../../../sim/samplePromotions.ts";
import { moneyFromNumber, moneyToNumber } from "../../core/money.ts";
import { unsafeDecode } from "../../core/schema.ts";
import { CartState } from "../../model/checkout/cartState.ts";
import type { PromotionId } from "../../model/ids.ts";
import { cartItemCount, cartTotal, emptyCart, withExtraDiscount } from "./cart.ts";
import type { Cart } from "./cart.ts";
import { dishKey, menuWith, orderedFrom, usualMenu, withMore } from "./cart.fixture.ts";
import { applyCartAction } from "./cartActions.ts";
import type { CartAction } from "./cartActions.ts";
import { cartPromotionalItemValue, splitSelectablePromotions } from "./cartPromotionalItem.ts";
import type { CartPromotionalItem } from "./cartPromotionalItem.ts";
import { checkoutItems, checkoutTrackingData } from "./checkoutParts.ts";
import { restoreCart, serializeCart } from "./storedCart.ts";
import { checkoutPromotionalItems } from "./storedPromotionalItems.ts";

const { afternoon, freeDip, secondPizza, tenPercent } = promotionIds;
const context = orderedFrom(usualMenu);
const margherita = dishKey(usualMenu.catalogue, pizzas.margherita);
const cola = dishKey(usualMenu.catalogue, drinks.cola);

const itemOf = (cart: Cart, id: PromotionId): CartPromotionalItem =>
  cart.promotionalItems.find(({ promotion }) => promotion.id === id)!;
const enabling = (cart: Cart, id: PromotionId, enabled: boolean): CartAction => ({
  tag: "SetPromotionalItemEnabled",
  item: itemOf(cart, id),
  enabled,
});
/** What each promotion brings, by id. */
const values = (cart: Cart): readonly (readonly [PromotionId, number])[] =>
  cart.promotionalItems
    .map((item) => [item.promotion.id, moneyToNumber(cartPromotionalItemValue(item))] as const)
    .filter(([, value]) => value !== 0);

test("an order from the first dish to the checkout", () => {
  let cart = withMore(context, emptyCart, margherita, { more: 2 });
  expect(values(cart)).toEqual([
    [afternoon, -5.8],
    [afternoon, -5.8],
  ]);
  expect(moneyToNumber(cartTotal(cart))).toBe(46.4);
  expect(moneyToNumber(cart.packagingContainersCost)).toBe(5.5); // two pizza boxes, and a bowl with two dips

  cart = withMore(context, cart, cola, { note: "no ice" });
  cart = withMore(context, cart, margherita);
  expect(cart.products.map(({ note, quantity }) => [note, quantity])).toEqual([
    ["no ice", 1],
    [undefined, 3],
  ]);
  expect([cartItemCount(cart), moneyToNumber(cartTotal(cart))]).toEqual([4, 78.6]);

  // The second pizza's discount takes two of the three.
  cart = applyCartAction(context, enabling(cart, secondPizza, true), cart);
  expect(values(cart)).toEqual([
    [afternoon, -5.8],
    [secondPizza, -10],
  ]);
  const [, blocked] = splitSelectablePromotions(cart.promotionalItems);
  expect(blocked.map(({ promotion }) => promotion.id)).toEqual([afternoon, afternoon, freeDip]);
  cart = applyCartAction(context, enabling(cart, freeDip, true), cart);
  const input = { tag: "FreeProductInput", selection: "Sos ostry" } as const;
  cart = applyCartAction(context, { tag: "SetPromotionalItemInput", item: itemOf(cart, freeDip), input }, cart);
  expect(values(cart)).toEqual([
    [secondPizza, -10],
    [freeDip, 0.01],
  ]);
  cart = withExtraDiscount({ name: "Regular guest", prize: { tag: "PercentageDiscount", contents: 10 } }, cart);
  expect(moneyToNumber(cartTotal(cart))).toBe(77.41); // 86.01 less 8.60

  const stored = CartState.encode(serializeCart(sampleRestaurantId, cart));
  const restored = restoreCart(context, unsafeDecode(CartState, stored));
  expect(restored).toEqual(cart);

  const [drink, pizza] = cart.products;
  expect(checkoutItems(cart)).toEqual([
    { productKey: cola, quantity: 1, note: "no ice", trackingId: drink?.checkoutTrackingItem?.trackingId },
    { productKey: margherita, quantity: 3, note: undefined, trackingId: pizza?.checkoutTrackingItem?.trackingId },
  ]);
  expect(checkoutTrackingData(cart).items.map(({ list }) => list?.tag)).toEqual(["Menu", "Menu"]);
  const unit = (productSequenceNum: number) => ({ productGroupIndex: 1, productSequenceNum });
  expect(checkoutPromotionalItems(cart)).toMatchObject([
    { promotionId: secondPizza, assignment: unit(3), source: [unit(1)], value: -1000 },
    { promotionId: freeDip, assignment: undefined, source: [], input, value: 1 },
  ]);

  cart = applyCartAction(context, enabling(restored, freeDip, false), restored);
  cart = applyCartAction(context, enabling(cart, secondPizza, false), cart);
  expect(values(cart)).toEqual([1, 2, 3].map(() => [afternoon, -5.8]));
  cart = withMore(context, withMore(context, cart, margherita, { more: -3 }), cola, { more: -1, note: "no ice" });
  expect([cart.products, cart.promotionalItems, cart.packagingContainers]).toEqual([[], [], []]);
});

test("a line is a dish with its note", () => {
  const cart = withMore(context, withMore(context, emptyCart, cola), cola, { note: "no ice", more: 2 });
  const quantities = ({ products }: Cart) => products.map(({ quantity }) => quantity);
  expect(quantities(withMore(context, cart, cola, { more: 3 }))).toEqual([2, 4]);
  expect(quantities(withMore(context, cart, cola, { more: -5 }))).toEqual([2]);
  expect(withMore(context, cart, cola, { note: "warm", more: -1 })).toEqual(cart);
  const custom = {
    tag: "CustomProduct",
    contents: { name: "Cake", price: moneyFromNumber(5), vatRate: undefined },
  } as const;
  expect(withMore(context, cart, custom).products[0]).toMatchObject({ unitPrice: 500, errors: undefined });
});

test("a dish that has left the menu takes its box and its promotions along", () => {
  const cart = withMore(context, withMore(context, emptyCart, margherita), cola);
  const products = entities([...usualMenu.catalogue.products].filter(([id]) => id !== pizzas.margherita));
  const later = orderedFrom({ ...usualMenu, catalogue: { ...usualMenu.catalogue, products } });
  const refreshed = applyCartAction(later, { tag: "RefreshCart" }, cart);
  expect(refreshed.products.map(({ key }) => key)).toEqual([cola]);
  expect([refreshed.packagingContainers, refreshed.packagingContainersCost]).toEqual([[], 0]);
  expect(values(refreshed)).toEqual([]);
  expect(withMore(later, refreshed, margherita)).toEqual(refreshed);
});

test("a refresh prices anew and leaves the packaging", () => {
  const cart = withMore(context, emptyCart, margherita);
  const products = entities(
    [...usualMenu.catalogue.products].map(([id, product]) => [id, { ...product, price: always(moneyFromNumber(50)) }]),
  );
  const later = orderedFrom({ ...usualMenu, catalogue: { ...usualMenu.catalogue, products } });
  const refreshed = applyCartAction(later, { tag: "RefreshCart" }, cart);
  expect(refreshed.products.map(({ unitPrice }) => unitPrice)).toEqual([5000]);
  expect(refreshed.packagingContainers).toBe(cart.packagingContainers);
});

test("a dialog that stayed open acts on the cart as it is now", () => {
  const before = withMore(context, emptyCart, margherita, { more: 2 });
  const old = itemOf(before, secondPizza);
  const grown = withMore(context, before, margherita, { more: 2 });
  // Its number is another promotion's now.
  expect(applyCartAction(context, { tag: "SetPromotionalItemEnabled", item: old, enabled: true }, grown)).toBe(grown);
  const choice = { tag: "SetPromotionalItemInput", item: itemOf(before, freeDip), input: { tag: "NoInput" } } as const;
  expect(applyCartAction(context, choice, grown)).toBe(grown);
  const first = { tag: "SetPromotionalItemEnabled", item: itemOf(before, afternoon), enabled: false } as const;
  expect(values(applyCartAction(context, first, grown))).toEqual([1, 2, 3].map(() => [afternoon, -5.8]));
});

test("a coupon's promotion is on once it is offered, and stays off when switched off", () => {
  const withCoupon = orderedFrom(menuWith(samplePromotions.filter(({ id }) => id === tenPercent)));
  const cart = withMore(context, emptyCart, margherita);
  const accepted = applyCartAction(withCoupon, { tag: "SetCouponCode", couponCode: "TEN" }, cart);
  expect([accepted.couponCode, values(accepted)]).toEqual(["TEN", [[tenPercent, -2.9]]]);
  expect(accepted.packagingContainers).toBe(cart.packagingContainers);
  const off = applyCartAction(withCoupon, enabling(accepted, tenPercent, false), accepted);
  expect(values(applyCartAction(withCoupon, { tag: "RefreshCart" }, off))).toEqual([]);
});
