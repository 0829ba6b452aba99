/*
 * Resolves product keys against the sample menu and compares the name and description that come
 * out with exact English texts. The keys are built from short wishes by the sim helpers, resolved
 * inside a menu query, and then worded by the two text functions. The later tests look at the
 * resolved details themselves and at the price of a typed-in product. They share one set of
 * circumstances, a phone order at midnight.
 */
import { expect, test } from "vitest";
import { entities } from "../../../sim/menuParts.ts";
import { cartKeyOf } from "../../../sim/orderLines.ts";
import {
  bases,
  combos,
  dips,
  dishes,
  drinks,
  ingredients,
  modifiers,
  noodles,
  pizzas,
  schedules,
  sizes,
} from "../../../sim/sampleIds.ts";
import { sampleMenu } from "../../../sim/sampleMenu.ts";
import { Day } from "../../core/day.ts";
import { moneyFromNumber } from "../../core/money.ts";
import type { ProductKey } from "../../model/menu/cartKeys.ts";
import { localizedTextFor } from "../../model/menu/localizedText.ts";
import { defaultComboKey } from "./defaultKeys.ts";
import { resolveCartItemDetails } from "./itemDetails.ts";
import type { NamedCount } from "./itemDetails.ts";
import { cartItemDetailsDescription, cartItemDetailsName } from "./itemTexts.ts";
import { menuEnvAt } from "./menuEnv.ts";
import { runMenuQuery } from "./menuQuery.ts";
import { productKeyPrice } from "./price.ts";

const { catalogue } = sampleMenu;
/**
 * Time counts milliseconds from midnight, so 0 is the very start of that Wednesday. No fulfilment
 * method is given, which leaves conditions on it open.
 */
const env = menuEnvAt(catalogue, { locale: "EN", time: { date: Day("2025-03-05"), time: 0 }, origin: "Phone" });
const dish = (wish: Parameters<typeof cartKeyOf>[1]): ProductKey => ({
  tag: "MenuProduct",
  contents: cartKeyOf(catalogue, wish),
});
/**
 * The id and its combo as the pair that defaultComboKey takes; the assertion holds as long as the
 * sample menu has this combo.
 */
const forTwo = [combos.forTwo, catalogue.combos.get(combos.forTwo)!] as const;
const cake: ProductKey = {
  tag: "CustomProduct",
  contents: { name: "Cake", price: moneyFromNumber(12), vatRate: undefined },
};

test.each<readonly [name: string, description: string, ProductKey]>([
  ["Cola 0,5 l", "", dish({ dish: [drinks.cola] })],
  ["Spaghetti Carbonara", "Penne", dish({ dish: [dishes.carbonara], added: [noodles.penne] })],
  [
    "Margherita",
    "42 cm, Garlic dip, 2x Hot dip, Cream, Mozzarella, Ham",
    dish({
      dish: [pizzas.margherita],
      choices: [sizes.large, bases.cream],
      added: [ingredients.ham, dips.spicy, dips.spicy],
    }),
  ],
  [
    "Margherita / Salami",
    "32 cm; Margherita: Tomato, Mozzarella; Salami: Tomato, Mozzarella, Salami",
    dish({ dish: [pizzas.margherita, pizzas.salami], removed: [dips.garlic] }),
  ],
  ["Margherita + Cola 0,5 l", "", { tag: "MenuCombo", contents: defaultComboKey(catalogue, forTwo, new Map()) }],
  ["Cake", "", cake],
])("%s: %s", (name, description, key) => {
  // In the long Margherita row the default garlic dip is kept and the hot dip added twice, so the
  // whole pizza's group gives "Garlic dip, 2x Hot dip" before the part's own "Cream, Mozzarella,
  // Ham".
  const details = runMenuQuery(sampleMenu, (menu) => resolveCartItemDetails(menu, env, key));
  // A failed query is thrown with its text, which tells what went wrong and also narrows the
  // Result for the next lines.
  if (!details.ok) throw new Error(details.error);
  expect([cartItemDetailsName("EN", details.value), cartItemDetailsDescription("EN", details.value)]).toEqual([
    name,
    description,
  ]);
});

test("details tell what is left out, when a dish is served, and nothing of hidden groups", () => {
  const detailsOf = (key: ProductKey, menu = sampleMenu) => {
    const details = runMenuQuery(menu, (queried) => resolveCartItemDetails(queried, env, key));
    // The tag check narrows the details to a plain product, whose contents have modifiers and
    // parts; a combo holds a list of elements instead.
    if (!details.ok || details.value.tag !== "ProductItemDetails") throw new Error("Not resolved");
    return details.value.contents;
  };
  // Swaps the default garlic dip for a hot one: no default is left to include, one item is added
  // and one removed.
  const spicy = dish({ dish: [pizzas.margherita], added: [dips.spicy], removed: [dips.garlic] });
  const [changes] = detailsOf(spicy).modifiers;
  const named = (items: readonly NamedCount[]) => items.map(([name, count]) => [localizedTextFor("EN", name), count]);
  expect([changes!.includedItems, changes!.addedItems, changes!.removedItems].map(named)).toEqual([
    [],
    [["Hot dip", 1]],
    [["Garlic dip", 1]],
  ]);
  const group = { ...catalogue.modifiers.get(modifiers.dips)!, displayMode: "ModifierHidden" } as const;
  // The altered group comes last under an id that is already there, and the expectation below
  // rests on it replacing the earlier entry.
  const hidden = entities([...catalogue.modifiers, [modifiers.dips, group]]);
  expect(detailsOf(spicy, { ...sampleMenu, catalogue: { ...catalogue, modifiers: hidden } }).modifiers).toEqual([]);
  const [beer] = detailsOf(dish({ dish: [drinks.beer] })).parts;
  // The part carries the schedule's own availability object; toBe would reject an equal copy.
  expect(beer!.availability).toBe(catalogue.availabilitySchedules.get(schedules.evening)!.availability);
});

test("what was typed in has its price and is never checked", () => {
  // The 12 typed in comes back as 1200, since prices count hundredths.
  expect(productKeyPrice(catalogue, env, cake)).toEqual({ price: 1200, errors: undefined });
});
