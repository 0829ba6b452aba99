/*
 * Compares the time for making 300 default keys with that for sorting as many products by name, so
 * that the limit is a ratio and not a duration.
 */
import { expect, test } from "vitest";
import { ratio } from "../../../scripts/ratio.ts";
import { entities, entityId } from "../../../sim/menuParts.ts";
import { sampleCatalogue } from "../../../sim/sampleCatalogue.ts";
import { categoriesWithProducts } from "../../model/menu/categoriesWithProducts.ts";
import { defaultProductKey } from "./defaultKeys.ts";

test("default keys for 300 tiles of a new menu / sorting the tiles by name", (context) => {
  const dishes = [...sampleCatalogue.products.values()];
  // The sample's products repeat, i % dishes.length, under ids of their own.
  const products = entities(Array.from({ length: 300 }, (_, i) => [entityId(500, i), dishes[i % dishes.length]!]));
  const newMenu = () => ({ ...sampleCatalogue, products }); // nothing is remembered of it yet
  const makeKeys = (): void => {
    // One catalogue per run: its 300 keys may share what is remembered of it, while the next run
    // starts afresh.
    const catalogue = newMenu();
    for (const tile of products) defaultProductKey(catalogue, tile, new Map());
  };
  expect(ratio(context, makeKeys, () => categoriesWithProducts("PL", newMenu()))).toBeLessThan(10);
});
