import { expect, test } from "vitest";
import { entities } from "../../../sim/menuParts.ts";
import { categories, drinks, parameters, pizzas, schedules } from "../../../sim/sampleIds.ts";
import { sampleMenu } from "../../../sim/sampleMenu.ts";
import { Day } from "../../core/day.ts";
import { runCleanupScope } from "../../core/environment.ts";
import type { MenuEntityId } from "../../core/uuid.ts";
import type { ProductKey } from "../../model/menu/cartKeys.ts";
import type { Catalogue } from "../../model/menu/catalogue.ts";
import { cartProductAllergens } from "./allergens.ts";
import { newItemCreator } from "./creator/itemCreator.ts";
import { newCrossSelling } from "./crossSelling.ts";
import { completeProductKey, defaultComboKey, defaultProductKey } from "./defaultKeys.ts";
import { resolveCartItemDetails } from "./itemDetails.ts";
import { menuEnvAt } from "./menuEnv.ts";
import type { MenuEnv } from "./menuEnv.ts";
import { runMenuQuery } from "./menuQuery.ts";
import { productKeyPrice } from "./price.ts";

// A stored cart, or one that is being composed, can name anything that its menu has lost since.

const circumstances = {
  locale: "PL",
  time: { date: Day("2025-03-05"), time: 20 * 3_600_000 },
  origin: "Phone",
  fulfillmentMethod: "DineIn",
} as const;
const { catalogue: before } = sampleMenu;
const keysOf = (catalogue: Catalogue): readonly ProductKey[] => [
  ...[...catalogue.products].map((entry): ProductKey => ({
    tag: "MenuProduct",
    contents: defaultProductKey(catalogue, entry, new Map()).productKey,
  })),
  ...[...catalogue.combos].map((entry): ProductKey => ({
    tag: "MenuCombo",
    contents: defaultComboKey(catalogue, entry, new Map()),
  })),
];
const stored = keysOf(before);

/** Does everything with the stored keys; how many still have details, and how many a price. */
function useAll(catalogue: Catalogue, env: MenuEnv): readonly [named: number, priced: number] {
  const menu = { ...sampleMenu, catalogue };
  const isNamed = (key: ProductKey) => runMenuQuery(menu, (queried) => resolveCartItemDetails(queried, env, key)).ok;
  for (const key of stored) {
    if (key.tag !== "MenuProduct") continue;
    cartProductAllergens(catalogue, key.contents);
    completeProductKey(catalogue, key.contents);
  }
  keysOf(catalogue);
  const productIds = [pizzas.margherita, drinks.cola];
  for (const implementation of ["ManualSuggestions", "AutomaticSuggestions"] as const) {
    const order = { menu, menuConsumer: "VEK", menuEnv: env, menuOrderOrigin: "Phone" } as const;
    const suggest = newCrossSelling({ ...order, random: () => 0.5, weights: entities<never>() });
    suggest({ implementation, maxItems: 3, productIds });
  }
  const [first] = stored as readonly [Extract<ProductKey, { tag: "MenuProduct" }>];
  const settings = { catalogue, menuConsumer: "VEK", menuEnv: env, showUnavailableInSelect: true } as const;
  runCleanupScope(() => newItemCreator({ ...settings, initialProductKey: first.contents }).value.read())[1]();
  const priced = stored.filter((key) => productKeyPrice(catalogue, env, key).price !== undefined);
  return [stored.filter(isNamed).length, priced.length];
}

const without = <K extends keyof Catalogue>(kind: K, ids: readonly MenuEntityId[]): Catalogue => ({
  ...before,
  [kind]: entities([...(before[kind] as ReadonlyMap<MenuEntityId, unknown>)].filter(([id]) => !ids.includes(id))),
});
const kinds = ["availabilitySchedules", "categories", "combos", "crossSellingListsV2", "customParameters"] as const;

test.each([...kinds, "modifiers", "products", "sections"] as const)("any of the %s can be gone", (kind) => {
  const ids = [...before[kind].keys()];
  for (const gone of [...ids.map((id) => [id]), ids]) {
    const catalogue = without(kind, gone);
    for (const menu of [before, catalogue]) {
      expect(() => useAll(catalogue, menuEnvAt(menu, circumstances))).not.toThrow();
    }
  }
});

test("what doesn't need the missing entry stays as it was", () => {
  const count = stored.length;
  const use = (catalogue: Catalogue) => useAll(catalogue, menuEnvAt(catalogue, circumstances));
  const sized = Object.keys(pizzas).length + 1; // the combo has one too
  expect([
    use(before),
    use(without("products", [drinks.coffee])),
    use(without("availabilitySchedules", [schedules.evening])), // the beer's
    use(without("customParameters", [parameters.size])),
    use(without("categories", [categories.pinsa])), // its names are still known
  ]).toEqual([
    [count, count],
    [count - 1, count - 1],
    [count - 1, count - 1],
    [count - sized, count - sized],
    [count, count - 3],
  ]);
});
