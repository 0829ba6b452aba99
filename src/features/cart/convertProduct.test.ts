/*
 * Checks what convertProduct makes of a cart key: the price, the names and lists an order shows,
 * and the errors. Everyday cases run against the sample menu, while rules about exchange, free
 * items and rounding use a tiny menu built for the case. The environments are made once for a
 * fixed moment and differ only in the fulfilment method, so no result hangs on the clock. Combos
 * come last and go through productKeyPrice, which gives price and errors side by side.
 */
import { expect, test } from "vitest";
import {
  always,
  category,
  condition,
  entities,
  entityId,
  modifier,
  modifierItem,
  numbered,
  parametricOf,
  product,
  words,
  zloty,
} from "../../../sim/menuParts.ts";
import { cartKeyOf } from "../../../sim/orderLines.ts";
import type { Wish } from "../../../sim/orderLines.ts";
import {
  bases,
  combos,
  comboElements,
  dips,
  dishes,
  drinks,
  ingredients,
  modifiers,
  noodles,
  parameters,
  pastaExtras,
  pinsas,
  pizzas,
  schedules,
  sizes,
} from "../../../sim/sampleIds.ts";
import { sampleMenu } from "../../../sim/sampleMenu.ts";
import { Day } from "../../core/day.ts";
import { moneyToNumber } from "../../core/money.ts";
import { multiSetFromFoldable } from "../../core/multiSet.ts";
import { orderedMapFromArray } from "../../core/orderedMap.ts";
import { SortedSet } from "../../core/sortedMap.ts";
import type { MenuEntityId } from "../../core/uuid.ts";
import type { CartProductKey } from "../../model/menu/cartKeys.ts";
import type { Catalogue } from "../../model/menu/catalogue.ts";
import { emptyMenu } from "../../model/menu/menuDocument.ts";
import type { Modifier } from "../../model/menu/modifier.ts";
import { ParameterId } from "../../model/menu/parametric.ts";
import type { CatalogueProduct } from "../../model/menu/product.ts";
import type { MenuFulfillmentMethod } from "../../model/menu/vocabulary.ts";
import { convertProduct } from "./convertProduct.ts";
import { defaultComboKey } from "./defaultKeys.ts";
import { menuEnvAt } from "./menuEnv.ts";
import type { MenuEnv } from "./menuEnv.ts";
import { productKeyPrice } from "./price.ts";

const { catalogue } = sampleMenu;
/** A Wednesday at one: lunch is open, the evening isn't. */
const time = { date: Day("2025-03-05"), time: 13 * 3_600_000 };
const envOf = (fulfillmentMethod: MenuFulfillmentMethod): MenuEnv =>
  menuEnvAt(catalogue, { locale: "EN", time, origin: "Phone", fulfillmentMethod });
const [delivery, takeaway, dineIn] = [envOf("Delivery"), envOf("Takeaway"), envOf("DineIn")];

/**
 * The outer value belongs to the Result, the inner one stands beside the soft errors. Those are
 * passed over here, so a price in the tables below doesn't show that the dish can be ordered; a
 * fatal error gives undefined.
 */
const priceOf = (menu: Catalogue, key: CartProductKey): number | undefined => {
  const converted = convertProduct(menu, delivery, key);
  return converted.ok ? moneyToNumber(converted.value.value.unitPrice) : undefined;
};

const { bacon, ham, mozzarella, olives, onion, prosciutto, salami, tuna } = ingredients;
// With two halves, amounts are divided before they are added. Margherita with salami starts at
// 14.50 + 17, tuna at 7 adds 3.50 to each half, and removing salami at 6 takes 3 off the one half
// that had it: 35.50. Free extras are taken from the dear end, so of units at 9, 9, 6 and 6 three
// are free and 37 + 6 = 43 is due.
test.each<readonly [string, Wish, number]>([
  ["as it comes", { dish: [pizzas.margherita] }, 29],
  ["large and on cream: 39 + 2", { dish: [pizzas.margherita], choices: [sizes.large, bases.cream] }, 41],
  ["ham at the large size's price: 39 + 8", { dish: [pizzas.margherita], choices: [sizes.large], added: [ham] }, 47],
  ["tuna in place of salami: 34 + 7 − 6", { dish: [pizzas.salami], added: [tuna], removed: [salami] }, 35],
  ["without salami it costs the same", { dish: [pizzas.salami], removed: [salami] }, 34],
  ["onion in place of ham is no cheaper", { dish: [pizzas.hawaii], added: [onion], removed: [ham] }, 36],
  ["half and half: 35 / 2 + 39 / 2", { dish: [pizzas.capricciosa, pizzas.country] }, 37],
  [
    "in each half half an extra: 14.50 + 3.50, 17 + 3.50 − 3",
    { dish: [pizzas.margherita, pizzas.salami], added: [tuna], removed: [salami] },
    35.5,
  ],
  ["the three dearest extras are free: 37 + 3", { dish: [pizzas.ownChoice], added: [onion, tuna, olives, ham] }, 40],
  [
    "each unit counts: of 9, 9, 6 and 6 the last is paid",
    { dish: [pizzas.ownChoice], added: [prosciutto, bacon, prosciutto, bacon] },
    43,
  ],
  ["halves at the dearest one's price", { dish: [pinsas.truffle, pinsas.parma] }, 49],
  ["other noodles: 36 + 5", { dish: [dishes.carbonara], added: [noodles.glutenFree] }, 41],
  ["extras: 34 + 9 + 4", { dish: [dishes.bolognese], added: [pastaExtras.chicken, pastaExtras.parmesan] }, 47],
  [
    "a dip in place of the free one: 29 + 3",
    { dish: [pizzas.margherita], added: [dips.spicy], removed: [dips.garlic] },
    32,
  ],
])("%s", (_, wish, expected) => {
  expect(priceOf(catalogue, cartKeyOf(catalogue, wish))).toBe(expected);
});

/**
 * The id in group serves as category, as modifier group and as key of the products' settings.
 * These are separate maps, so the ids don't clash.
 */
const { dish, other, group, cheap, dear } = numbered(700, "dish", "other", "group", "cheap", "dear");
/** Dishes with a group that holds one item of 5.00 by default and offers one of 3.00. */
function menuWith(fields: Partial<Modifier>, { prices = [10, 10], freeItems = 0 } = {}): Catalogue {
  // Dear is the default, so a selection of cheap alone means one item added at 3 and one removed
  // at 5. The unequal prices show which of the two a policy counts.
  const items = [
    [cheap, modifierItem(words("Cheap"), 3)],
    [dear, modifierItem(words("Dear"), 5, { defaultSelection: 1 })],
  ] as const;
  const settings = { defaultItems: undefined, displayDefaultItems: true, editable: always(true), freeItems };
  const modifierSettings = entities([[group, { ...settings, inputRequired: always(false) }]]);
  // Both dishes share a category that can always be divided, so a key with the two passes the
  // category and count checks. A case's fields are spread last and override the policy or sections
  // given here.
  return {
    ...emptyMenu.catalogue,
    categories: entities([[group, category("All", { vatRate: "VatB", divisibleV2: always(true) })]]),
    modifiers: entities([
      [
        group,
        modifier(words("Group"), {
          exchangePolicy: "AdditionOnly",
          sections: [{ name: undefined, items: orderedMapFromArray(items), photo: undefined }],
          ...fields,
        }),
      ],
    ]),
    products: entities(
      [dish, other].map((id, i) => [
        id,
        product("Dish", group, prices[i]!, { modifierSettings, productModifiers: [group] }),
      ]),
    ),
  };
}
/** The selection stands at both levels; the group's own counts. */
function keyWith(selection: readonly MenuEntityId[], parts: readonly MenuEntityId[] = [dish]): CartProductKey {
  // convertProduct reads a divisible group from the part and any other from the key itself. With
  // the same selection in both, one key serves either kind of group.
  const choices = {
    customParameters: entities<never>(),
    modifiers: entities([[group, multiSetFromFoldable(selection)]]),
  };
  const [first, ...others] = parts.map((productId) => ({ ...choices, productId }));
  return { ...choices, parts: [first!, ...others] };
}

const locked = always(false);
// The dish costs 10 and its default item 5. Cheap in its place makes 3 − 5 = −2, which the clamp
// lifts to 0 and an unlimited exchange lets through. AdditionOnly and NotIncluded both reach 13,
// one by giving nothing back for dear, the other by not counting it as included. When nobody can
// choose, the key's cheap is ignored and the default stands: 10 + 5 if it isn't included, and 10
// under an exchange policy.
test.each<readonly [string, Partial<Modifier>, readonly MenuEntityId[], number]>([
  ["exchanged for less, never below nothing", { exchangePolicy: "ExchangeWithClamp" }, [cheap], 10],
  ["exchanged for less: 10 + 3 − 5", { exchangePolicy: "UnlimitedExchange" }, [cheap], 8],
  ["left out", { exchangePolicy: "UnlimitedExchange" }, [], 5],
  ["only what is added counts", { exchangePolicy: "AdditionOnly" }, [cheap], 13],
  ["nothing is included", { exchangePolicy: "NotIncluded" }, [cheap], 13],
  ["nobody can choose: the default is paid", { exchangePolicy: "NotIncluded", userEditableWhen: locked }, [cheap], 15],
  ["nobody can choose", { exchangePolicy: "UnlimitedExchange", userEditableWhen: locked }, [cheap], 10],
  ["a group that can't be had", { availableWhen: always(false) }, [cheap, cheap], 10],
])("%s", (_, fields, selection, expected) => {
  expect(priceOf(menuWith(fields), keyWith(selection))).toBe(expected);
});

test("free items are for groups of a part alone", () => {
  // Dear is the default and adds nothing, so cheap is the one extra. The free item swallows its 3
  // when the group is divisible; for a group of the whole dish the setting isn't read and 10 + 3
  // is due.
  const key = keyWith([dear, cheap]);
  expect(priceOf(menuWith({ divisible: true }, { freeItems: 1 }), key)).toBe(10);
  expect(priceOf(menuWith({ divisible: false }, { freeItems: 1 }), key)).toBe(13);
});

test("each piece of a divided dish is rounded alone, a half to the even hundredth", () => {
  const menu = menuWith({ divisible: true }, { prices: [30, 25.01] });
  expect(priceOf(menu, keyWith([dear], [dish, other]))).toBe(27.5); // 15 + 12.505
  // Each half comes to 12.505 and is rounded to 12.50, so together they cost a hundredth less than
  // the whole dish. Rounding only the sum would give 25.01.
  expect(priceOf(menuWith({}, { prices: [25.01, 25.01] }), keyWith([dear], [dish, other]))).toBe(25);
});

test("of equally dear halves the last carries the price", () => {
  // Both halves cost 46 and this category charges the dearest alone. Exactly one of them may carry
  // the price; charging each half that equals the highest price would bill 92.
  const converted = convertProduct(catalogue, delivery, cartKeyOf(catalogue, { dish: [pinsas.parma, pinsas.parma] }));
  expect(converted.ok && converted.value.value.productParts.map(({ value }) => value)).toEqual([zloty(0), zloty(46)]);
});

test("an order reads the choices in its language, its circumstances among them", () => {
  const key = cartKeyOf(catalogue, {
    dish: [pizzas.salami],
    choices: [sizes.large],
    added: [olives],
    removed: [salami],
  });
  const converted = convertProduct(catalogue, delivery, key);
  if (!converted.ok) throw new Error("Not converted");
  const { modifiers: ofWhole, name, parameters: chosen, productParts } = converted.value.value;
  const named = (items: readonly { readonly modifierItem: { readonly name: string } }[]) =>
    items.map(({ modifierItem }) => modifierItem.name);
  // The sauce is absent from this list, because a divisible parameter is listed with the part that
  // depends on it.
  expect([name, chosen.map(({ choice }) => choice.name)]).toEqual(["Salami", ["42 cm"]]);
  expect(ofWhole.map(({ modifier: { name: title }, includedItems }) => [title, named(includedItems)])).toEqual([
    ["Dips", ["Garlic dip"]],
  ]);
  const [toppings] = productParts[0]!.modifiers;
  // Mozzarella is a default that was kept, olives came on top, and salami is a default taken off.
  expect([toppings!.includedItems, toppings!.addedItems, toppings!.removedItems].map(named)).toEqual([
    ["Mozzarella"],
    ["Olives"],
    ["Salami"],
  ]);

  // At one o'clock beer is out of hours, but that is a soft error and the conversion still
  // succeeds. The fulfilment method is listed because the beer depends on it, and it is shown
  // untranslated.
  const served = convertProduct(catalogue, dineIn, cartKeyOf(catalogue, { dish: [drinks.beer] }));
  expect(served.ok && served.value.value.parameters.map(({ choice }) => choice.name)).toEqual([
    "(FulfillmentMethodChoice DineIn)",
  ]);
});

const margherita = cartKeyOf(catalogue, { dish: [pizzas.margherita] });
const [half] = margherita.parts;
const unknown = entityId(999, 1);
const beer = cartKeyOf(catalogue, { dish: [drinks.beer] });
/**
 * The changed beer follows the original under the same id, and the cases count on the later entry
 * winning.
 */
const withBeer = (fields: Partial<CatalogueProduct>): Catalogue => ({
  ...catalogue,
  products: entities([...catalogue.products, [drinks.beer, { ...catalogue.products.get(drinks.beer)!, ...fields }]]),
});
const paymentMethod = { tag: "InternalParameter", contents: { tag: "PaymentMethod" } } as const;
const offline = {
  tag: "InternalParameterChoice",
  contents: { tag: "PaymentMethodChoice", contents: "PaymentMethodOffline" },
} as const;
// An expected object is a fatal error, an expected array holds soft errors in the order they were
// found. The order of checks shows too: distinct categories are reported before the number of
// parts, and a price that can't be evaluated before the closed schedule. Beer to go is also out of
// hours, but a fatal error discards the soft errors gathered before it.
test.each<readonly [string, Catalogue, MenuEnv, CartProductKey, unknown]>([
  [
    "a part is gone",
    catalogue,
    delivery,
    { ...margherita, parts: [half, { ...half, productId: unknown }] },
    { tag: "ProductNotFound", contents: unknown },
  ],
  [
    "parts of two categories, though they are too many",
    catalogue,
    delivery,
    { ...margherita, parts: [half, half, { ...half, productId: drinks.cola }] },
    { tag: "DistinctCategories" },
  ],
  ["three parts", catalogue, delivery, { ...margherita, parts: [half, half, half] }, { tag: "TooManyParts" }],
  [
    "two parts of what isn't divided",
    catalogue,
    delivery,
    cartKeyOf(catalogue, { dish: [drinks.cola, drinks.cola] }),
    { tag: "TooManyParts" },
  ],
  [
    "no size",
    catalogue,
    delivery,
    { ...margherita, customParameters: entities() },
    { tag: "CustomParameterNotSet", contents: parameters.size },
  ],
  [
    "a size that is gone",
    catalogue,
    delivery,
    { ...margherita, customParameters: entities([[parameters.size, unknown]]) },
    { tag: "InvalidParameterValue", contents: parameters.size },
  ],
  [
    "nothing said about dips",
    catalogue,
    delivery,
    { ...margherita, modifiers: entities() },
    { tag: "ModifierNotSet", contents: modifiers.dips },
  ],
  [
    "a dip that is gone",
    catalogue,
    delivery,
    { ...margherita, modifiers: entities([[modifiers.dips, multiSetFromFoldable([unknown])]]) },
    { tag: "InvalidModifierValue", contents: [modifiers.dips, unknown] },
  ],
  ["beer to go", catalogue, takeaway, beer, { tag: "VariantNotAvailable", contents: drinks.beer }],
  [
    "a schedule that is gone",
    catalogue,
    { ...dineIn, schedules: entities() },
    beer,
    { tag: "AvailabilityScheduleNotFound", contents: schedules.evening },
  ],
  [
    "a price that depends on how it will be paid",
    withBeer({ price: parametricOf([condition([paymentMethod, offline]), zloty(15)]) }),
    dineIn,
    beer,
    {
      tag: "ParametricError",
      contents: { tag: "MissingParameters", contents: new SortedSet(ParameterId, [paymentMethod]) },
    },
  ],
  [
    "no price at all",
    withBeer({ price: parametricOf() }),
    dineIn,
    beer,
    { tag: "ParametricError", contents: { tag: "MissingValue" } },
  ],
  ["out of hours", catalogue, dineIn, beer, [{ tag: "ProductNotAvailable", contents: drinks.beer }]],
  [
    "off the menu and out of hours",
    withBeer({ availability: "Hidden" }),
    dineIn,
    beer,
    [
      { tag: "ProductNotAvailable", contents: drinks.beer },
      { tag: "ProductNotAvailable", contents: drinks.beer },
    ],
  ],
  [
    "too much of one thing, what is sold out, and without what must be there",
    catalogue,
    delivery,
    cartKeyOf(catalogue, {
      dish: [pizzas.margherita],
      added: [ham, ham, ham, ingredients.pear],
      removed: [mozzarella],
    }),
    [
      { tag: "InvalidModifierItemDuplicateCount", contents: [modifiers.ingredients, ham] },
      { tag: "IrremovableModifierItem", contents: [modifiers.ingredients, mozzarella] },
      { tag: "ModifierItemNotAvailable", contents: [modifiers.ingredients, ingredients.pear] },
    ],
  ],
  [
    "no noodles",
    catalogue,
    delivery,
    cartKeyOf(catalogue, { dish: [dishes.carbonara], removed: [noodles.spaghetti] }),
    [{ tag: "InvalidModifierItemCount", contents: modifiers.noodles }],
  ],
])("%s", (_, menu, env, key, expected) => {
  const converted = convertProduct(menu, env, key);
  expect(converted.ok ? converted.value.softErrors : converted.error).toEqual(expected);
});

test("a combo costs what its elements cost in it; one that may be skipped can be missing", () => {
  const key = defaultComboKey(catalogue, [combos.forTwo, catalogue.combos.get(combos.forTwo)!], new Map());
  const priced = (elements = key.elements) =>
    productKeyPrice(catalogue, delivery, { tag: "MenuCombo", contents: { ...key, elements } });
  // The dessert may be skipped, so the default key leaves it out and 45 is the price without it.
  expect([...key.elements.keys()]).toEqual([comboElements.pizza, comboElements.drink]);
  expect(priced()).toEqual({ price: zloty(39 + 6), errors: [] });
  const drink = key.elements.get(comboElements.drink)!;
  // Only the choice id is changed. Parameters and modifiers left over from the drink don't matter
  // where the dessert doesn't ask for them.
  const dessert = { ...drink, comboChoiceId: entityId(105, 1) };
  expect(priced(entities([...key.elements, [comboElements.dessert, dessert]])).price).toBe(zloty(39 + 6 + 15));
  // The pizza can't be skipped. A fatal error leaves no price, and errors is then a single error
  // instead of a list.
  expect(priced(entities([[comboElements.drink, drink]]))).toEqual({
    price: undefined,
    errors: { tag: "ComboElementNotSet", contents: [combos.forTwo, comboElements.pizza] },
  });
  // The dessert's choice exists in the combo, but a choice is looked up only among those of its
  // own element.
  expect(priced(entities([...key.elements, [comboElements.drink, dessert]])).errors).toEqual({
    tag: "InvalidComboChoice",
    contents: [combos.forTwo, comboElements.drink],
  });
});
