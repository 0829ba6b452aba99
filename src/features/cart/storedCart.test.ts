/*
 * Stores a cart, restores it against menus that have changed since, and compares its lines and
 * promotions with those from before. The cart and its stored state are built once and shared by
 * the tests; each changed menu is a copy, so the usual menu stays as it is for the next test.
 * Carts that stayed open while the menu changed are refreshed instead and must end up with the
 * same lines. The last test checks how units are named at the checkout when one dish is spread
 * over two lines.
 */
import { expect, test } from "vitest";
import { always, entities, zloty } from "../../../sim/menuParts.ts";
import { combos, dishes, drinks, pizzas, sampleRestaurantId, schedules } from "../../../sim/sampleIds.ts";
import { promotionIds } from "../../../sim/samplePromotions.ts";
import { SortedMap } from "../../core/sortedMap.ts";
import type { MenuEntityId } from "../../core/uuid.ts";
import { PromotionId } from "../../model/ids.ts";
import type { ProductKey } from "../../model/menu/cartKeys.ts";
import type { Catalogue } from "../../model/menu/catalogue.ts";
import type { MenuDocument } from "../../model/menu/menuDocument.ts";
import { cartTotal, emptyCart } from "./cart.ts";
import type { Cart } from "./cart.ts";
import { dishKey, orderedFrom, usualMenu, withMore } from "./cart.fixture.ts";
import { applyCartAction } from "./cartActions.ts";
import { defaultComboKey, defaultSplitProductKey } from "./defaultKeys.ts";
import { cartItemDetailsName } from "./itemTexts.ts";
import { isEnabled } from "./promotions/promotionalItem.ts";
import { restoreCart, serializeCart } from "./storedCart.ts";
import { checkoutPromotionalItems } from "./storedPromotionalItems.ts";

const { catalogue } = usualMenu;
const context = orderedFrom(usualMenu);
/**
 * One key of each sort: a plain pizza, a split one, a dish, a drink and a combo. The expected
 * names further down come in reverse, because the line added last stands first.
 */
const keys: readonly ProductKey[] = [
  dishKey(catalogue, pizzas.margherita),
  {
    tag: "MenuProduct",
    contents: defaultSplitProductKey(
      catalogue,
      [pizzas.salami, pizzas.tonno].map((id) => [id, catalogue.products.get(id)!] as const) as never,
      new Map(),
    ),
  },
  dishKey(catalogue, dishes.bolognese),
  dishKey(catalogue, drinks.beer),
  {
    tag: "MenuCombo",
    contents: defaultComboKey(catalogue, [combos.forTwo, catalogue.combos.get(combos.forTwo)!], new Map()),
  },
];
const yesterday = keys.reduce<Cart>((cart, key) => withMore(context, cart, key, { more: 2 }), emptyCart);
const second = yesterday.promotionalItems.find(({ promotion }) => promotion.id === promotionIds.secondPizza)!;
/**
 * With this the stored state holds a choice of the user beside promotions that came on by
 * themselves, and both have to survive restoring.
 */
const chosen = applyCartAction(context, { tag: "SetPromotionalItemEnabled", item: second, enabled: true }, yesterday);
const state = serializeCart(sampleRestaurantId, chosen);

const without = (kind: keyof Catalogue, gone: readonly MenuEntityId[]): MenuDocument => {
  // Only the entries themselves go. What refers to them from other parts of the catalogue stays,
  // so the cart has to cope with ids that lead nowhere.
  const entries = [...(catalogue[kind] as ReadonlyMap<MenuEntityId, unknown>)].filter(([id]) => !gone.includes(id));
  return { ...usualMenu, catalogue: { ...catalogue, [kind]: entities(entries) } };
};
const withoutPromotion = (gone: PromotionId): MenuDocument => ({
  ...usualMenu,
  promotions: new SortedMap(
    PromotionId,
    [...usualMenu.promotions].filter(([id]) => id !== gone),
  ),
});
const restoredFrom = (menu: MenuDocument): Cart => restoreCart(orderedFrom(menu), state);
const names = ({ products }: Cart) => products.map(({ details }) => cartItemDetailsName("PL", details));
/**
 * A promotion that is on several times gives its id several times, so the number of its items is
 * compared too.
 */
const promotionsOn = ({ promotionalItems }: Cart) =>
  promotionalItems.filter(({ engineItem }) => isEnabled(engineItem)).map(({ promotion }) => promotion.id);

const combo = "Margherita + Cola 0,5 l";
// A line goes as a whole when a part of it is gone: without the tonno pizza the split one is left
// out, although salami is still there. Without the evening schedule the beer goes, but the combo
// stays.
test.each([
  ["nothing", usualMenu, [combo, "Piwo pszeniczne 0,5 l", "Spaghetti Bolognese", "Salami / Tonno", "Margherita"]],
  [
    "a pizza",
    without("products", [pizzas.tonno]),
    [combo, "Piwo pszeniczne 0,5 l", "Spaghetti Bolognese", "Margherita"],
  ],
  [
    "a schedule",
    without("availabilitySchedules", [schedules.evening]),
    [combo, "Spaghetti Bolognese", "Salami / Tonno", "Margherita"],
  ],
  [
    "the combo",
    without("combos", [combos.forTwo]),
    ["Piwo pszeniczne 0,5 l", "Spaghetti Bolognese", "Salami / Tonno", "Margherita"],
  ],
])("a cart is restored after %s has left the menu", (_, menu, expected) => {
  expect(names(restoredFrom(menu))).toEqual(expected);
});

test("promotions are on as before, also when the menu offers others by now", () => {
  const { afternoon, freeDip, secondPizza } = promotionIds;
  expect(promotionsOn(chosen)).toEqual([afternoon, afternoon, secondPizza]);
  // On an unchanged menu the whole cart must come back equal, not just its names and promotions.
  expect(restoredFrom(usualMenu)).toEqual(chosen);

  // The map is copied first because `set` changes the map it is called on, which would raise the
  // price for the other tests as well.
  const dearer = new Map(catalogue.products).set(pizzas.margherita, {
    ...catalogue.products.get(pizzas.margherita)!,
    price: always(zloty(99)),
  });
  // The free dip wasn't on in `chosen`, so losing it must not touch what is on. The dearer pizza
  // changes prices, but neither the lines nor the promotions.
  const menus = [withoutPromotion(freeDip), { ...usualMenu, catalogue: { ...catalogue, products: entities(dearer) } }];
  for (const menu of menus) {
    const restored = restoredFrom(menu);
    expect([names(restored), promotionsOn(restored)]).toEqual([names(chosen), promotionsOn(chosen)]);
    // A restored cart is already settled: refreshing it at once must change nothing.
    expect(applyCartAction(orderedFrom(menu), { tag: "RefreshCart" }, restored)).toEqual(restored);
  }
});

test("whatever leaves the menu, a stored cart and an open one go on", () => {
  const kinds = Object.keys(catalogue).filter((kind) => kind !== "enabledMenuConsumers") as (keyof Catalogue)[];
  const menus = kinds.flatMap((kind) => {
    const ids = [...(catalogue[kind] as ReadonlyMap<MenuEntityId, unknown>).keys()];
    // Each kind gives one menu without any of its entries and one more for each single entry, so a
    // kind with three entries gives four menus.
    return [ids, ...ids.map((id) => [id])].map((gone) => without(kind, gone));
  });
  for (const menu of [...menus, ...[...usualMenu.promotions.keys()].map(withoutPromotion)]) {
    const later = orderedFrom(menu);
    const refreshed = applyCartAction(later, { tag: "RefreshCart" }, chosen);
    // It must make no difference to the lines whether the cart was open or stored while the menu
    // changed.
    expect(names(refreshed)).toEqual(names(restoredFrom(menu)));
    for (const cart of [chosen, refreshed]) {
      // `second` comes from the cart before the change, so the switch may name an item that the
      // refreshed cart doesn't have any more.
      const switched = applyCartAction(later, { tag: "SetPromotionalItemEnabled", item: second, enabled: false }, cart);
      expect(checkoutPromotionalItems(switched).every(({ promotionId }) => menu.promotions.has(promotionId))).toBe(
        true,
      );
    }
  }
});

test("a note costs no discount, and the checkout names each unit by its own line", () => {
  const [margherita] = keys as [ProductKey];
  const four = withMore(context, emptyCart, margherita, { more: 4 });
  const wellDone = { more: 3, note: "well done" };
  const noted = withMore(context, withMore(context, emptyCart, margherita), margherita, wellDone);
  // Four in one line cost the same as three with a note and one without: discounts go by the dish,
  // not by the line.
  expect([four, noted].map(cartTotal)).toEqual([9280, 9280]);
  const named = (cart: Cart) =>
    checkoutPromotionalItems(cart).map(({ assignment }) => Object.values(assignment!).join(" "));
  // Each text is the index of the line and the unit's number in it. The three with the note stand
  // first, so the plain one is "1 1". Sorting keeps the order of the items out of the comparison.
  expect(named(noted).sort()).toEqual(["0 1", "0 2", "0 3", "1 1"]);
  expect(restoreCart(context, serializeCart(sampleRestaurantId, noted))).toEqual(noted);
});
