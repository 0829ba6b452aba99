/*
 * Checks what a cart pays for its containers. Each case builds product keys from the sample menu,
 * adds them one by one to an empty cart and compares the cost that the cart then carries, so
 * packing is tested through cart changes and not by itself.
 */
import { expect, test } from "vitest";
import { entities, zloty } from "../../../sim/menuParts.ts";
import { cartKeyOf } from "../../../sim/orderLines.ts";
import type { Wish } from "../../../sim/orderLines.ts";
import { combos, dips, dishes, drinks, pizzas } from "../../../sim/sampleIds.ts";
import { moneyToNumber } from "../../core/money.ts";
import type { ProductKey } from "../../model/menu/cartKeys.ts";
import { emptyCart } from "./cart.ts";
import { orderedFrom, usualMenu, withMore } from "./cart.fixture.ts";
import { defaultComboKey } from "./defaultKeys.ts";

const { catalogue } = usualMenu;
const dish = (wish: Wish): ProductKey => ({ tag: "MenuProduct", contents: cartKeyOf(catalogue, wish) });
/**
 * `defaultComboKey` takes the id and the combo as a pair; the assertion holds only while the
 * sample menu has this combo.
 */
const combo = [combos.forTwo, catalogue.combos.get(combos.forTwo)!] as const;
const forTwo: ProductKey = { tag: "MenuCombo", contents: defaultComboKey(catalogue, combo, entities()) };
/**
 * Has a price but no entry in the menu, which shows that a price alone brings no container.
 */
const cake: ProductKey = { tag: "CustomProduct", contents: { name: "Cake", price: zloty(50), vatRate: undefined } };

// A pizza's box costs 2.00, a bowl 1.50. A garlic dip and a dessert fill a third of a bowl each.
test.each<readonly [string, readonly ProductKey[], number]>([
  ["a pizza with its dip", [dish({ dish: [pizzas.salami] })], 3.5],
  ["halves in one box, with a dip for each", [dish({ dish: [pizzas.salami, pizzas.tonno] })], 3.5],
  [
    "a dip in a dessert's bowl",
    [dish({ dish: [pizzas.salami] }), dish({ dish: [dishes.tiramisu] }), dish({ dish: [dishes.pannaCotta] })],
    3.5,
  ],
  ["four dips", [dish({ dish: [pizzas.salami], added: [dips.garlic, dips.garlic, dips.garlic] })], 5],
  ["a combo as one dish", [forTwo], 3.5],
  ["drinks, and what was typed in", [dish({ dish: [drinks.cola] }), cake], 0],
])("the containers for %s", (_, keys, cost) => {
  const context = orderedFrom(usualMenu);
  // Later dishes join the cart that holds the earlier ones, so they can share a bowl: one dip and
  // two desserts make three thirds, 1.50, and with the pizza's box 3.50.
  const cart = keys.reduce((held, key) => withMore(context, held, key), emptyCart);
  expect(moneyToNumber(cart.packagingContainersCost)).toBe(cost);
});
