/*
 * Opens an item creator on a cart key, taps items and sets fields, and reads back the key that
 * results. Each creator runs in a cleanup scope whose end is filed in cleanups and called after
 * the test, so no subscription outlives it. Choices are looked up at their place, which is either
 * the whole dish or one of its parts. The value of the creator is undefined while a choice is
 * missing or invalid, and many cases rest on that. Changed menus are the sample with a single
 * group or category replaced.
 */
import { afterEach, expect, test, vi } from "vitest";
import { condition, customChoice, entities, entityId, parametricOf } from "../../../../sim/menuParts.ts";
import { cartKeyOf } from "../../../../sim/orderLines.ts";
import type { Wish } from "../../../../sim/orderLines.ts";
import {
  bases,
  categories,
  dips,
  dishes,
  ingredients,
  modifiers,
  noodles,
  parameters,
  pizzas,
  sizes,
} from "../../../../sim/sampleIds.ts";
import { sampleMenu } from "../../../../sim/sampleMenu.ts";
import { Day } from "../../../core/day.ts";
import { runCleanupScope } from "../../../core/environment.ts";
import { multiSetCount, multiSetFromFoldable, multiSetToArray } from "../../../core/multiSet.ts";
import type { MenuEntityId } from "../../../core/uuid.ts";
import { forEachDyn } from "../../../fennic/dynamic.ts";
import type { Dynamic } from "../../../fennic/dynamic.ts";
import { fieldOptions, fieldValidationMessages, fieldValue, setFieldValue } from "../../../form/field.ts";
import { deleteListItem, listItemsDyn } from "../../../form/listForm.ts";
import type { CartProductKey } from "../../../model/menu/cartKeys.ts";
import type { Catalogue } from "../../../model/menu/catalogue.ts";
import type { Modifier } from "../../../model/menu/modifier.ts";
import { menuEnvAt } from "../menuEnv.ts";
import { newItemCreator } from "./itemCreator.ts";
import type { ItemCreator } from "./itemCreator.ts";
import type { PlaceState } from "./parts.ts";

const { catalogue: sample } = sampleMenu;
const cleanups: (() => void)[] = [];
// splice empties the list as it hands it over, so each scope is ended once and the next test
// starts with none.
afterEach(() => {
  for (const clean of cleanups.splice(0)) clean();
  vi.restoreAllMocks();
});

function open(initialProductKey: CartProductKey, catalogue = sample): ItemCreator {
  const time = { date: Day("2025-03-05"), time: 0 };
  const menuEnv = menuEnvAt(catalogue, { locale: "EN", time, origin: "Phone", fulfillmentMethod: "Delivery" });
  const settings = { catalogue, menuEnv, menuConsumer: "VEK", showUnavailableInSelect: false } as const;
  const [creator, end] = runCleanupScope(() => newItemCreator({ ...settings, initialProductKey }));
  cleanups.push(end);
  return creator;
}
/**
 * The key is made from the sample menu even when another one is opened, so a changed limit or
 * condition meets a selection made without it.
 */
const openWish = (wish: Wish, catalogue = sample): ItemCreator => open(cartKeyOf(sample, wish), catalogue);

const partsOf = ({ partOf, parts }: ItemCreator) => listItemsDyn(parts).read().map(partOf);
const firstPart = (creator: ItemCreator) => partsOf(creator)[0]!;
const group = (place: PlaceState, id: MenuEntityId) => place.modifiers.read().find((one) => one.id === id)!;
const parameter = (place: PlaceState, id: MenuEntityId) => place.customParameters.read().find((one) => one.id === id)!;
/**
 * An item appears once per unit, so two hams are listed twice.
 */
const chosen = (place: PlaceState, id: MenuEntityId) =>
  multiSetToArray(fieldValue(group(place, id).field).read()!.value);
const withModifier = (id: MenuEntityId, fields: Partial<Modifier>): Catalogue => ({
  ...sample,
  modifiers: entities([...sample.modifiers, [id, { ...sample.modifiers.get(id)!, ...fields }]]),
});
/**
 * The current value is reported at once and later changes after it; the test that counts calls
 * relies on that first one.
 */
const follow = <T>(see: (value: T) => void, dynamic: Dynamic<T>) =>
  void cleanups.push(runCleanupScope(() => forEachDyn(see, dynamic))[1]);

const { ham, mozzarella, salami, tuna } = ingredients;
const topping = (creator: ItemCreator) => group(firstPart(creator), modifiers.ingredients);

test("it starts with the line's key, each choice at its place", () => {
  const key = cartKeyOf(sample, { dish: [pizzas.salami], choices: [sizes.large], added: [ham], removed: [salami] });
  const creator = open(key);
  expect(creator.value.read()).toEqual(key);
  const listed = ({ customParameters, modifiers: groups }: PlaceState) => [
    customParameters.read().map(({ name }) => name),
    groups.read().map(({ modifierName }) => modifierName),
  ];
  // Size and dips hold for the whole pizza, while sauce and toppings are divisible and belong to a
  // part.
  expect(listed(creator.toplevel)).toEqual([["Size"], ["Dips"]]);
  expect(listed(firstPart(creator))).toEqual([["Sauce"], ["Toppings"]]);
});

test("taps count up to the most that may be chosen, and never below what must stay", () => {
  const creator = openWish({ dish: [pizzas.margherita] });
  const counts = (item: MenuEntityId) =>
    [1, 2, 3].map(() => {
      topping(creator).toggleItem(item);
      return multiSetCount(item, creator.value.read()!.parts[0].modifiers.get(modifiers.ingredients)!);
    });
  // Ham starts at 0 and wraps from its maximum of 2 back to nothing. Mozzarella starts at 1 as a
  // default that must stay, so from 2 it wraps to 1.
  expect([counts(ham), counts(mozzarella)]).toEqual([
    [1, 2, 0],
    [2, 1, 2],
  ]);
  // Mozzarella stands at 2 after the taps; deselecting it brings it down to the 1 that must stay.
  topping(creator).setItemSelected(mozzarella, false);
  expect(chosen(firstPart(creator), modifiers.ingredients)).toEqual([mozzarella]);
  for (let i = 0; i < 3; i++) topping(creator).increaseItem(ham);
  expect(chosen(firstPart(creator), modifiers.ingredients)).toEqual([mozzarella, ham, ham]);
  // Unlike toggling and deselecting, this clears everything else, even the mozzarella.
  topping(creator).selectOnlyItem(tuna);
  expect(chosen(firstPart(creator), modifiers.ingredients)).toEqual([tuna]);
});

test.each<readonly [min: number, max: number | undefined, count: number, messages: readonly string[]]>([
  [2, 2, 1, ["Choose 2"]],
  [1, 3, 4, ["Choose at most 3"]],
  [3, 1, 2, ["Choose at least 3", "Choose at most 1"]],
  [0, undefined, 9, []],
])("from %i to %s items, %i chosen: %j", (minItems, maxItems, count, messages) => {
  // With the default garlic dip removed, the spicy ones are the whole selection, so count is
  // exactly what the limits are held against.
  const added = Array<MenuEntityId>(count).fill(dips.spicy);
  const wish = { dish: [pizzas.margherita], removed: [dips.garlic], added } as const;
  const creator = openWish(wish, withModifier(modifiers.dips, { minItems, maxItems }));
  expect(fieldValidationMessages(group(creator.toplevel, modifiers.dips).field).read()).toEqual(messages);
  // A key is given exactly when there is no message.
  expect(creator.value.read() === undefined).toBe(messages.length > 0);
});

test("a divided dish has two parts of one category, each with choices of its own", () => {
  vi.spyOn(console, "log").mockReturnValue();
  const creator = openWish({ dish: [pizzas.margherita], added: [ham] });
  expect([creator.canSplit.read(), creator.displayAsParts.read()]).toEqual([true, false]);
  // Collects every length that the list of the whole dish's groups is seen to have. A list that
  // was empty for a moment would leave a 0 here.
  const listed = new Set<number>();
  follow((groups) => listed.add(groups.length), creator.toplevel.modifiers);
  creator.split();
  const [first, second] = partsOf(creator);
  expect([creator.canSplit.read(), creator.displayAsParts.read()]).toEqual([false, true]);
  expect(creator.value.read()!.parts[1]).toEqual(creator.value.read()!.parts[0]);
  expect(fieldOptions(second!.productId).read()).toHaveLength(12);

  setFieldValue(parameter(second!, parameters.base).field, bases.cream);
  // The new product brings its own default toppings, so the second half loses the ham copied by
  // the split. The sauce set just before stays, and the first half is untouched.
  setFieldValue(second!.productId, pizzas.salami);
  expect([chosen(first!, modifiers.ingredients), chosen(second!, modifiers.ingredients)]).toEqual([
    [mozzarella, ham],
    [mozzarella, salami],
  ]);
  expect(creator.value.read()!.parts.map(({ customParameters }) => customParameters.get(parameters.base))).toEqual([
    bases.tomato,
    bases.cream,
  ]);
  setFieldValue(second!.productId, pizzas.pear);
  expect([...listed]).toEqual([1]); // not even for a moment without its dips

  // Removing the first part leaves the second as the only one, and the dish can be split again.
  deleteListItem([...creator.parts.items.read().values()][0]!);
  expect(creator.value.read()!.parts.map(({ productId }) => productId)).toEqual([pizzas.pear]);
  expect(creator.canSplit.read()).toBe(true);
});

test("what can't be had in the chosen size leaves the selection, and comes back with the size", () => {
  // Gives true for the small size and has no value for another, which counts as unavailable.
  const onlySmall = parametricOf([condition(customChoice(parameters.size, sizes.small)), true]);
  const { sections } = sample.modifiers.get(modifiers.dips)!;
  const [{ items, ...section }] = sections as [(typeof sections)[0]];
  const entries = items.entries.map(([id, item]) => [id, { ...item, availableWhen: onlySmall }] as const);
  // With a minimum of 1, a selection emptied by the size shows up as a missing key. entries and
  // index must come from the same list, or lookups and listing would disagree.
  const menu = withModifier(modifiers.dips, {
    minItems: 1,
    sections: [{ ...section, items: { entries, index: new Map(entries) } }],
  });
  const creator = openWish({ dish: [pizzas.margherita] }, menu);
  expect(chosen(creator.toplevel, modifiers.dips)).toEqual([dips.garlic]);
  const { field } = parameter(creator.toplevel, parameters.size);
  setFieldValue(field, sizes.large);
  expect([chosen(creator.toplevel, modifiers.dips), creator.value.read()]).toEqual([[], undefined]);
  // Nobody taps the garlic dip again: the creator has kept the choice and restores it once the
  // size allows it.
  setFieldValue(field, sizes.small);
  expect(creator.value.read()!.modifiers.get(modifiers.dips)).toEqual(multiSetFromFoldable([dips.garlic]));
});

test("a group that can't be had in the chosen size leaves the dish", () => {
  const onlySmall = parametricOf([condition(customChoice(parameters.size, sizes.small)), true]);
  const creator = openWish({ dish: [pizzas.margherita] }, withModifier(modifiers.dips, { availableWhen: onlySmall }));
  setFieldValue(parameter(creator.toplevel, parameters.size).field, sizes.large);
  // The key stays valid and merely lacks the group, whereas in the test before this an emptied
  // group with a minimum left no key at all.
  expect([...creator.value.read()!.modifiers.keys()]).toEqual([]);
  setFieldValue(parameter(creator.toplevel, parameters.size).field, sizes.small);
  expect([...creator.value.read()!.modifiers.keys()]).toEqual([modifiers.dips]);
});

test("a tap on an item lists no groups, sections or parameters anew", () => {
  const creator = openWish({ dish: [pizzas.margherita] });
  const part = firstPart(creator);
  const seen = vi.fn<() => void>();
  const { toplevel } = creator;
  const listed = [part.modifiers, part.customParameters, toplevel.modifiers, topping(creator).sections];
  for (const list of listed) follow<unknown>(seen, list);
  topping(creator).toggleItem(ham);
  // Subscribing accounts for one call per list. Any call beyond that would mean the tap had made a
  // list report anew.
  expect(seen).toHaveBeenCalledTimes(listed.length);
});

test("a line from another day can be opened and put right", () => {
  const gone = entityId(999, 1);
  const key = cartKeyOf(sample, { dish: [dishes.carbonara] });
  const old = entities([
    ...key.modifiers,
    [modifiers.noodles, multiSetFromFoldable([gone])],
    [gone, multiSetFromFoldable([gone])],
  ]);
  const creator = open({ ...key, modifiers: old, customParameters: entities([[gone, gone]]) });
  expect(creator.value.read()).toBeUndefined();
  // One choice puts the line right. The unknown group and parameter need no action, as the key
  // holds only groups that the dish has on this menu.
  group(creator.toplevel, modifiers.noodles).selectOnlyItem(noodles.penne);
  expect([...creator.value.read()!.modifiers.keys()]).toEqual([modifiers.noodles, modifiers.pastaExtras]);
  // With the product itself gone there is no key, no split and no group to choose from, but
  // opening the line still doesn't throw.
  const lost = open({ ...key, parts: [{ ...key.parts[0], productId: gone }] });
  expect([lost.value.read(), lost.canSplit.read(), lost.toplevel.modifiers.read()]).toEqual([undefined, false, []]);
});

test("outside test drivers see the whole state", () => {
  const seen: unknown[] = [];
  vi.stubGlobal("__traceValue__", (_: string, state: unknown) => seen.push(state));
  // The category's divisibility has no value here, so a dish of two parts is refused: the traced
  // state carries the message and no price.
  const menu = {
    ...sample,
    categories: entities([
      ...sample.categories,
      [categories.pizza, { ...sample.categories.get(categories.pizza)!, divisibleV2: parametricOf<boolean>() }],
    ]),
  };
  openWish({ dish: [pizzas.margherita, pizzas.salami] }, menu);
  // restoreAllMocks in afterEach doesn't undo stubbed globals, so this one is taken back here.
  vi.unstubAllGlobals();
  const divided = { title: "Margherita/Salami", errors: ["Product is not divisible in this variant"], price: null };
  expect(seen.at(-1)).toMatchObject({ derived: { ...divided, displayAsParts: true } });
});
