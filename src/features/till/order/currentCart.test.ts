import { expect, test, vi } from "vitest";
import { entities } from "../../../../sim/menuParts.ts";
import { dishLine, productLine } from "../../../../sim/orderLines.ts";
import { combos, dishes, drinks, modifiers, pizzas, sampleRestaurantId } from "../../../../sim/sampleIds.ts";
import { sampleMenu } from "../../../../sim/sampleMenu.ts";
import { promotionIds, samplePromotions } from "../../../../sim/samplePromotions.ts";
import type { Backend } from "../../../backend/backend.ts";
import { Day } from "../../../core/day.ts";
import { runCleanupScope } from "../../../core/environment.ts";
import { moneyFromNumber } from "../../../core/money.ts";
import { orderedMapFromArray } from "../../../core/orderedMap.ts";
import { memoryStorage } from "../../../core/storage.ts";
import type { Storage } from "../../../core/storage.ts";
import { newRef } from "../../../fennic/ref.ts";
import type { Catalogue } from "../../../model/menu/catalogue.ts";
import type { MenuDocument } from "../../../model/menu/menuDocument.ts";
import { orderLines } from "../../../model/orders/orderInfo.ts";
import type { OrderInfo } from "../../../model/orders/orderInfo.ts";
import { withDishesFromMenu } from "../../../model/orders/typedInDishes.ts";
import { testRestaurant } from "../../../model/staff/testStaff.fixture.ts";
import { testOrder } from "../../../stores/scriptedLiveData.fixture.ts";
import { dishKey } from "../../cart/cart.fixture.ts";
import { cartTotal } from "../../cart/cart.ts";
import type { OrderedItem } from "../../cart/cart.ts";
import { convertCombo } from "../../cart/convertProduct.ts";
import { defaultComboKey } from "../../cart/defaultKeys.ts";
import { isEnabled } from "../../cart/promotions/promotionalItem.ts";
import { menuEnvAt } from "../../cart/menuEnv.ts";
import { cartItemDetailsName } from "../../cart/itemTexts.ts";
import type { Session } from "../../session.ts";
import { testSession } from "../../testSession.fixture.ts";
import { isOrderedDish, withNamesOf } from "../drafts/dishesOffMenu.ts";
import { openDraft } from "../drafts/orderDraft.ts";
import { currentCart } from "./currentCart.ts";

type Answer = Awaited<ReturnType<Backend["getActivePromotions"]>>;
const wednesdayNoon = { date: Day("2025-03-05"), time: 12 * 3_600_000 };

/** The cart of a visit to the till, with the backend's answers to its coupon checks in the test's hands. */
function openCart(
  parent: Storage = memoryStorage(),
  menu: MenuDocument = sampleMenu,
  placed?: OrderInfo,
  openedAt = wednesdayNoon,
) {
  const answers: ((answer: Answer) => void)[] = [];
  const getActivePromotions = vi.fn<Backend["getActivePromotions"]>(
    () => new Promise((resolve) => void answers.push(resolve)),
  );
  const draft = openDraft(parent);
  const openMessageBox = vi.fn<Session["openMessageBox"]>();
  const env = {
    ...testSession({ backend: { getActivePromotions }, openMessageBox }),
    draft,
    menu,
    edited: placed && { draft: draft.read(), orderInfo: placed },
    restaurant: testRestaurant({ id: sampleRestaurantId }),
  };
  const time = newRef(openedAt);
  const menuEnv = time.dynamic.map((now) => menuEnvAt(menu.catalogue, { locale: "PL", time: now, origin: "Bar" }));
  const [held, end] = runCleanupScope(() => currentCart(env, time.dynamic, menuEnv));
  return {
    ...held,
    openMessageBox,
    parent,
    time,
    end,
    async answer(value: Answer): Promise<void> {
      answers.shift()!(value);
      await new Promise((resolve) => void setTimeout(resolve));
    },
    lines: () =>
      held.cart.read().products.map(({ details, quantity }) => `${quantity} ${cartItemDetailsName("PL", details)}`),
    promotions: () => held.cart.read().promotionalItems.map(({ promotion }) => promotion.id),
    add: (dish: (typeof dishes)["tiramisu"], quantity = 1): OrderedItem => {
      const item = { product: { key: dishKey(sampleMenu.catalogue, dish), note: undefined }, quantity };
      held.cartActions.addItem({ productKeyWithQuantity: item, itemList: { tag: "Menu" } });
      return item;
    },
  };
}

const { catalogue } = sampleMenu;
const menuWith = (changes: Partial<Catalogue>): MenuDocument => ({
  ...sampleMenu,
  catalogue: { ...catalogue, ...changes },
});
const menuWithout = (dish: (typeof dishes)["tiramisu"]): MenuDocument =>
  menuWith({ products: new Map([...catalogue.products].filter(([id]) => id !== dish)) });

test("a cart is there again after a visit, also when the menu has lost a dish meanwhile", () => {
  const first = openCart();
  first.add(dishes.tiramisu, 2);
  first.add(drinks.coffee);
  first.end();
  expect(openCart(first.parent).lines()).toEqual(["1 Kawa", "2 Tiramisu"]);

  const { lines, openMessageBox } = openCart(first.parent, menuWithout(drinks.coffee));
  expect(lines()).toEqual(["2 Tiramisu"]);
  expect(openMessageBox).toHaveBeenCalledOnce(); // nobody would miss it until the guest does
});

const pizza = catalogue.products.get(pizzas.margherita)!;
const withMoreChoices = { ...pizza, productModifiers: [modifiers.flavour] };
const combo = catalogue.combos.get(combos.forTwo)!;
const elements = combo.elements.entries.map(([id, one]) => [id, { ...one, skippable: false }] as const);
const comboAsTypedIn = ["2 Margherita, 42 cm, Pomidorowy", "2 Cola 0,5 l"];
const pizzaAsTypedIn = "2 Margherita, 32 cm, Pomidorowy";

test.each([
  ["has left the menu", menuWithout(pizzas.margherita), [...comboAsTypedIn, pizzaAsTypedIn]],
  [
    "has one more choice by now",
    menuWith({ products: new Map(catalogue.products).set(pizzas.margherita, withMoreChoices) }),
    [...comboAsTypedIn, pizzaAsTypedIn],
  ],
  [
    "has one more part by now",
    menuWith({ combos: entities([[combos.forTwo, { ...combo, elements: orderedMapFromArray(elements) }]]) }),
    [...comboAsTypedIn, "2 Margherita"],
  ],
])("what %s stays in a placed order, at the price that it has there, and isn't cooked again", (_, menu, expected) => {
  const first = openCart();
  first.add(pizzas.margherita, 2);
  const comboKey = defaultComboKey(catalogue, [combos.forTwo, combo], new Map());
  first.cartActions.addItem({
    productKeyWithQuantity: {
      product: { key: { tag: "MenuCombo", contents: comboKey }, note: undefined },
      quantity: 2,
    },
    itemList: { tag: "Menu" },
  });
  first.end();
  const env = menuEnvAt(catalogue, { locale: "PL", time: wednesdayNoon, origin: "Bar" });
  const converted = convertCombo(catalogue, env, comboKey);
  if (!converted.ok) throw new Error(converted.error.tag);
  const ofCombo = converted.value.value.map((product) => productLine(catalogue, product, { quantity: 2 }));
  const ofPizza = dishLine(catalogue, env, { dish: [pizzas.margherita], quantity: 2 });
  const placed = testOrder(1, { items: [ofCombo, [{ ...ofPizza, unitPrice: moneyFromNumber(19) }]] });

  const { cart, lines, openMessageBox } = openCart(first.parent, menu, placed);
  expect([lines(), openMessageBox.mock.calls]).toEqual([expected, []]);
  const typedIn = cart.read().products.flatMap(({ key, unitPrice }, i) => {
    if (key.tag !== "CustomProduct") return [];
    const line = orderLines(placed)[i]!;
    expect(unitPrice).toBe(line.unitPrice);
    expect(isOrderedDish(placed, key.contents)).toBe(true);
    const { name, vatRate } = key.contents;
    return { ...line, name, description: { tag: "TextDescription", description: "", vatRate } as const };
  });
  const changed = testOrder(1, { items: [typedIn, ...placed.items.slice(typedIn.length - 1)] });
  expect(withNamesOf(changed, placed).items.flat()).toEqual(changed.items.flat());
  const inKitchen = withDishesFromMenu({ ...changed, deletedItems: orderLines(placed).slice(0, typedIn.length) });
  expect([orderLines(inKitchen), inKitchen.deletedItems]).toEqual([orderLines(placed), []]);
});

test("a dish that isn't ordered yet waits for the choice that the menu has begun to ask for", () => {
  const first = openCart();
  first.add(pizzas.margherita);
  first.end();
  const menu = menuWith({ products: new Map(catalogue.products).set(pizzas.margherita, withMoreChoices) });
  const { cart, lines } = openCart(first.parent, menu);
  expect([lines(), cart.read().products[0]!.unitPrice]).toEqual([["1 Margherita"], undefined]);
});

test("dishes tapped during a slow coupon check join the stored ones", async () => {
  const first = openCart();
  first.add(dishes.tiramisu);
  first.cartActions.updateCouponCode("PIZZA10");
  first.end();

  const second = openCart(first.parent);
  second.add(drinks.coffee);
  second.add(drinks.coffee);
  expect([second.cartReady.read(), second.lines()]).toEqual([false, []]);
  openCart(first.parent).end(); // whoever leaves before the answer has changed nothing
  await second.answer({ ok: true, value: { ok: true, value: samplePromotions } });
  expect([second.cartReady.read(), second.lines()]).toEqual([true, ["2 Kawa", "1 Tiramisu"]]);
  expect(second.promotions()).toContain(samplePromotions.find(({ name }) => name.get("PL") === "Kupon −10%")!.id);
});

test("what a coupon has taken off comes back once a check that failed is answered", async () => {
  const accepted: Answer = { ok: true, value: { ok: true, value: samplePromotions } };
  const first = openCart();
  first.add(dishes.tiramisu);
  first.cartActions.updateCouponCode("PIZZA10");
  await first.answer(accepted);
  const given = cartTotal(first.cart.read());
  first.end();

  const second = openCart(first.parent);
  await second.answer({ ok: false, error: "Offline" });
  expect(cartTotal(second.cart.read())).toBeGreaterThan(given);
  second.time.write({ ...wednesdayNoon, time: wednesdayNoon.time + 60_000 });
  await second.answer(accepted);
  expect(cartTotal(second.cart.read())).toBe(given);
});

test("a refused code leaves the menu's own promotions", async () => {
  const cart = openCart();
  cart.add(dishes.tiramisu, 6);
  const usual = cart.promotions();
  cart.cartActions.updateCouponCode("WRONG");
  await cart.answer({ ok: true, value: { ok: false, error: undefined } });
  expect(cart.couponCheck.read()).toEqual({ tag: "RequestDone", contents: { tag: "CodeRefused" } });
  expect([cart.promotions(), cart.couponCode.read()]).toEqual([usual, "WRONG"]);
});

test("a line is changed in its place, or becomes another one", () => {
  const { add, cart, cartActions, lines } = openCart();
  const from = add(dishes.tiramisu, 3);
  cartActions.modifyItem({ from, to: { ...from, quantity: 2 } });
  expect(lines()).toEqual(["2 Tiramisu"]);
  const to = { product: { ...from.product, note: "bez kakao" }, quantity: 2 };
  cartActions.modifyItem({ from: { ...from, quantity: 2 }, to });
  expect(cart.read().products.map(({ note, quantity }) => [note, quantity])).toEqual([["bez kakao", 2]]);
  cartActions.modifyItem({ from: to, to: { ...to, quantity: 0 } });
  expect(lines()).toEqual([]);
});

test("a discount of yesterday stays with its dish, whether the till has stayed open or is opened again", () => {
  const afternoon = { ...wednesdayNoon, time: 15 * 3_600_000 };
  const friday = { date: Day("2025-03-07"), time: 600_000 };
  const { add, cart, end, parent, time } = openCart(undefined, sampleMenu, undefined, afternoon);
  add(pizzas.margherita);
  const discounts = (all = cart.read().promotionalItems) =>
    all
      .filter(({ engineItem }) => isEnabled(engineItem))
      .map(({ engineItem, promotion }) => [promotion.id, engineItem.value]);
  const given = discounts();
  expect(given).toEqual([[promotionIds.afternoon, expect.anything()]]);
  time.write(friday);
  add(drinks.coffee);
  expect(discounts()).toEqual(given);
  end();
  const again = openCart(parent, sampleMenu, undefined, friday);
  again.add(dishes.tiramisu);
  expect(discounts(again.cart.read().promotionalItems)).toEqual(given);
  const [item] = again.cart.read().promotionalItems;
  again.cartActions.callback({ tag: "SetPromotionalItemEnabled", item: item!, enabled: false });
  expect(again.promotions()).not.toContain(promotionIds.afternoon); // nobody is offered it on a Friday
});

test("the promotion that staff have chosen stays on when its dish is changed", () => {
  const { add, cart, cartActions } = openCart();
  const from = add(pizzas.margherita, 2);
  const chosen = (): readonly string[] =>
    cart
      .read()
      .promotionalItems.flatMap(({ engineItem: { selection }, promotion }) =>
        selection.tag === "UserEnabled" ? promotion.name.get("EN")! : [],
      );
  const item = cart.read().promotionalItems.find(({ promotion }) => promotion.id === promotionIds.secondPizza)!;
  cartActions.callback({ tag: "SetPromotionalItemEnabled", item, enabled: true });
  cartActions.modifyItem({ from, to: { product: { ...from.product, note: "bez bazylii" }, quantity: 2 } });
  expect(chosen()).toEqual(["10 zł off the second pizza"]);
});
