/*
 * Checks the keys that defaultKeys.ts makes for single products, halves and combos, how stored
 * keys are completed, and which allergens follow from a key. Most cases use the sample menu; one
 * builds its own groups to control when they are available. Keys hold maps and multisets, so plain
 * turns them into records and lists that can be compared and read. A key's own choices come first
 * in these comparisons, those of its parts after them.
 */
import { expect, test } from "vitest";
import {
  always,
  condition,
  entities,
  entityId,
  modifier,
  modifierItem,
  numbered,
  parametricOf,
  product,
  words,
} from "../../../sim/menuParts.ts";
import {
  bases,
  categories,
  combos,
  comboElements,
  dips,
  dishes,
  drinks,
  ingredients,
  modifiers,
  noodles,
  parameters,
  pizzas,
  sizes,
} from "../../../sim/sampleIds.ts";
import { sampleMenu } from "../../../sim/sampleMenu.ts";
import { multiSetFromFoldable, multiSetToArray } from "../../core/multiSet.ts";
import { orderedMapFromArray } from "../../core/orderedMap.ts";
import type { MenuEntityId } from "../../core/uuid.ts";
import type { CartProductKey } from "../../model/menu/cartKeys.ts";
import type { Catalogue } from "../../model/menu/catalogue.ts";
import type { Modifier } from "../../model/menu/modifier.ts";
import { cartProductAllergens } from "./allergens.ts";
import { completeProductKey, defaultComboKey, defaultProductKey, defaultSplitProductKey } from "./defaultKeys.ts";
import type { ProductEntry } from "./defaultKeys.ts";

const { catalogue } = sampleMenu;
const entryOf = (id: MenuEntityId): ProductEntry => [id, catalogue.products.get(id)!];
/**
 * Without given values the tile leaves its parameters open, which by itself makes a product with
 * parameters ask.
 */
const keyOf = (id: MenuEntityId, given: CartProductKey["customParameters"] = new Map()) =>
  defaultProductKey(catalogue, entryOf(id), given);
/** The choices with the items of each group as a list. */
const plain = ({ customParameters, modifiers: groups }: Pick<CartProductKey, "customParameters" | "modifiers">) => [
  Object.fromEntries(customParameters),
  Object.fromEntries([...groups].map(([id, items]) => [id, multiSetToArray(items)])),
];
const { mozzarella, salami } = ingredients;

test("a tap fills in every default at its place", () => {
  const { productKey, requiresCreator } = keyOf(pizzas.salami, entities([[parameters.size, sizes.large]]));
  // Size and dips belong to the whole pizza and stand on the key; base and toppings stand on its
  // single part. The large size was given, the tomato base is the parameter's default.
  expect([plain(productKey), ...productKey.parts.map(plain), requiresCreator]).toEqual([
    [{ [parameters.size]: sizes.large }, { [modifiers.dips]: [dips.garlic] }],
    [{ [parameters.base]: bases.tomato }, { [modifiers.ingredients]: [mozzarella, salami] }],
    true, // nobody has said which sauce
  ]);
});

test.each<readonly [string, MenuEntityId, boolean]>([
  ["nothing to choose", drinks.cola, false],
  ["choices with defaults", dishes.carbonara, false],
  ["a group that asks", drinks.lemonade, true],
  ["parameters that the tile leaves open", pizzas.margherita, true],
])("%s", (_, id, requiresCreator) => {
  // A default doesn't settle an open parameter: the margherita still asks, although its size and
  // base have defaults. The carbonara has only modifier groups to fill, and none of them demands
  // input.
  expect(keyOf(id).requiresCreator).toBe(requiresCreator);
});

test("a tile that gives all parameters needs no questions, and keeps those that nothing depends on", () => {
  const given = entities([
    [parameters.size, sizes.small],
    [parameters.base, bases.cream],
  ]);
  expect(keyOf(pizzas.margherita, given).requiresCreator).toBe(false);
  // The cola keeps the base too, but on its part, which this first element doesn't show.
  expect(plain(keyOf(drinks.cola, given).productKey)[0]).toEqual({ [parameters.size]: sizes.small });
});

test("groups that some order could have are in, with the product's own defaults", () => {
  const { group, never, item, other, dish } = numbered(700, "group", "never", "item", "other", "dish");
  const items = orderedMapFromArray([item, other].map((id) => [id, modifierItem(words("Item"), 1)] as const));
  // The two groups made with this differ in their availability alone.
  const groupWith = (availableWhen: Modifier["availableWhen"]) =>
    modifier(words("Group"), {
      availableWhen,
      exchangePolicy: "AdditionOnly",
      sections: [{ items, name: undefined, photo: undefined }],
    });
  const delivered = condition([
    { tag: "InternalParameter", contents: { tag: "FulfillmentMethod" } },
    { tag: "InternalParameterChoice", contents: { tag: "FulfillmentMethodChoice", contents: "Delivery" } },
  ]);
  // The fulfilment method is unknown when the key is made. The first group could still turn out
  // available and is kept; the second could not and is left out.
  const menu: Catalogue = {
    ...catalogue,
    modifiers: entities([
      [group, groupWith(parametricOf([delivered, true]))],
      [never, groupWith(parametricOf([delivered, false]))],
    ]),
  };
  const settings = { displayDefaultItems: true, editable: always(true), freeItems: 0, inputRequired: always(false) };
  // Counts for the same item add up, 1 + 2 = 3, and a count of 0 puts nothing in.
  const defaultItems = [
    [item, 1],
    [item, 2],
    [other, 0],
  ] as const;
  // The last group id is not in the menu and must be skipped without an error.
  const entry = product("Dish", categories.drinks, 5, {
    modifierSettings: entities([[group, { ...settings, defaultItems }]]),
    productModifiers: [group, never, entityId(999, 1)],
  });
  expect(plain(defaultProductKey(menu, [dish, entry], new Map()).productKey)).toEqual([
    {},
    { [group]: [item, item, item] },
  ]);
});

test("halves keep their own toppings and share what is chosen once", () => {
  // The order of the products is the order of the parts, and the first product has precedence for
  // what is shared.
  const key = defaultSplitProductKey(catalogue, [entryOf(pizzas.margherita), entryOf(pizzas.salami)], new Map());
  // Dips and size appear once although both pizzas bring them. The salami stays on the second
  // half.
  expect([plain(key), ...key.parts.map((part) => plain(part)[1])]).toEqual([
    [{ [parameters.size]: sizes.small }, { [modifiers.dips]: [dips.garlic] }],
    { [modifiers.ingredients]: [mozzarella] },
    { [modifiers.ingredients]: [mozzarella, salami] },
  ]);
});

test("a combo comes with its elements' defaults, each with the choice's own parameters", () => {
  const { elements } = defaultComboKey(catalogue, [combos.forTwo, catalogue.combos.get(combos.forTwo)!], new Map());
  expect([...elements.keys()]).toEqual([comboElements.pizza, comboElements.drink]);
  // An element has no parts, so size and base, dips and toppings lie side by side in it. The large
  // size comes from the combo's choice; the parameter's own default is small, as the halves show.
  expect(plain(elements.get(comboElements.pizza)!)).toEqual([
    { [parameters.size]: sizes.large, [parameters.base]: bases.tomato },
    { [modifiers.dips]: [dips.garlic], [modifiers.ingredients]: [mozzarella] },
  ]);
});

test("a stored key gets what it lacks and keeps what it has, also an empty choice", () => {
  const bare = { customParameters: entities<never>(), modifiers: entities<never>() };
  // An entry with nothing in it means that the guest took everything out, which differs from
  // having no entry.
  const none = entities([[modifiers.noodles, multiSetFromFoldable<MenuEntityId>([])]]);
  const stored: CartProductKey = { ...bare, modifiers: none, parts: [{ ...bare, productId: dishes.carbonara }] };
  // The empty noodles survive; the extras were missing and get their default, which is empty as
  // well.
  expect(plain(completeProductKey(catalogue, stored))).toEqual([
    {},
    { [modifiers.noodles]: [], [modifiers.pastaExtras]: [] },
  ]);
  // Once the noodles' entry is missing, the default spaghetti comes in.
  expect(plain(completeProductKey(catalogue, { ...stored, modifiers: bare.modifiers }))[1]).toMatchObject({
    [modifiers.noodles]: [noodles.spaghetti],
  });
  const gone: CartProductKey = { ...stored, parts: [{ ...bare, productId: entityId(999, 1) }] };
  // With the product gone there are no defaults to add, and the very same object comes back.
  expect(completeProductKey(catalogue, gone)).toBe(gone);
});

test("a dish declares the allergens of all that is in it, and nothing of what is gone", () => {
  const { productKey } = keyOf(pizzas.tonno);
  expect([...cartProductAllergens(catalogue, productKey)]).toEqual(["Gluten", "Eggs", "Fish", "Milk"]);
  // Eggs come from a modifier alone, so they vanish with the groups, while the rest remains.
  expect([...cartProductAllergens({ ...catalogue, modifiers: entities() }, productKey)]).toEqual([
    "Gluten",
    "Fish",
    "Milk",
  ]);
});
