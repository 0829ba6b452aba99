/*
 * Checks how the dishes of a cart are spread over packaging containers and what those cost. The
 * helper packed builds a small catalogue from bare volumes, runs packagingOfCart and renders the
 * result as short strings, so each table row reads as input and outcome. The last two tests cover
 * merging the requirements of a dish's parts and falling back to the category's configuration.
 */
import { expect, test } from "vitest";
import { category, entities, entityId, product, words, zloty } from "../../../sim/menuParts.ts";
import { moneyToNumber } from "../../core/money.ts";
import type { MenuEntityId } from "../../core/uuid.ts";
import { emptyMenu } from "../../model/menu/menuDocument.ts";
import { ratio } from "../../model/menu/packaging.ts";
import type { PackagingContainer, PackagingContainersConfig } from "../../model/menu/packaging.ts";
import { mergePackagingRequirements, packagingOfCart } from "./packaging.ts";

/**
 * The numbers order the ids: box has the lowest, tin the highest.
 */
const [box, crate, bag, tin] = [1, 2, 3, 4].map((number) => entityId(1, number)) as [
  MenuEntityId,
  MenuEntityId,
  MenuEntityId,
  MenuEntityId,
];
const names = new Map([
  [box, "box"],
  [crate, "crate"],
  [bag, "bag"],
  [tin, "tin"],
]);
/**
 * Name and VAT rate stay the same throughout; capacity, price and being enabled are what the rows
 * depend on.
 */
const container = (capacity: number, price: number, enabled = true): PackagingContainer => ({
  capacity: ratio(capacity, 1),
  enabled,
  name: words(""),
  price: zloty(price),
  vatRate: undefined,
});
/**
 * Tin stands before box and has the same capacity, yet the row on equal containers expects the
 * box, so this order doesn't decide it.
 */
const containers = entities([
  [tin, container(1, 3)],
  [box, container(1, 1)],
  [crate, container(3, 2)],
  [bag, container(9, 5, false)],
]);

/** Packs dishes of these volumes, numbered from 1: each container with what it holds, then what they cost. */
function packed(dishes: readonly (readonly [numerator: number, denominator: number, ...allowed: MenuEntityId[]])[]) {
  const products = dishes.map(([numerator, denominator, ...allowed], i) => {
    // A dish that names no container may go only into a box.
    const config = { allowedContainers: allowed.length > 0 ? allowed : [box], volume: ratio(numerator, denominator) };
    // The dish at index i gets the id number i + 1, which is the number that the expected strings
    // show.
    return [entityId(2, i + 1), product("", entityId(3, 1), 0, { packagingContainersConfigOverride: config })] as const;
  });
  const catalogue = { ...emptyMenu.catalogue, packagingContainers: containers, products: entities(products) };
  // Every dish is an entry of its own with a single product, so contents[0] below is enough to
  // identify it.
  const entries = products.map(([id]) => ({ products: [id], modifiers: [] }));
  const [used, cost] = packagingOfCart(catalogue, entries);
  const numbers = used.map(([id, contents]) => {
    // The held dishes keep the order they are returned in, the one put in last at the front: three
    // halves give "2,1" and then "3".
    const held = contents.map((item) => products.findIndex(([other]) => other === item.contents[0]) + 1);
    return `${names.get(id)} ${held.join(",")}`;
  });
  return [...numbers, moneyToNumber(cost)];
}

test.each<readonly [string, Parameters<typeof packed>[0], readonly (string | number)[]]>([
  ["nothing", [], [0]],
  ["one dish", [[1, 2]], ["box 1", 1]],
  [
    "three halves",
    [
      [1, 2],
      [1, 2],
      [1, 2],
    ],
    ["box 2,1", "box 3", 2],
  ],
  [
    "three exact thirds",
    [
      [1, 3],
      [1, 3],
      [1, 3],
    ],
    ["box 3,2,1", 1],
  ],
  [
    "small ones into what a large one leaves",
    [
      [3, 4],
      [1, 2],
      [1, 4],
    ],
    ["box 3,1", "box 2", 2],
  ],
  [
    "the largest first",
    [
      [2, 5],
      [2, 5],
      [3, 5],
      [3, 5],
    ],
    ["box 1,3", "box 2,4", 2],
  ],
  [
    "the largest container first",
    [
      [1, 1, box, crate],
      [2, 1, crate],
      [1, 1],
    ],
    ["crate 1,2", "box 3", 3],
  ],
  ["of equal containers the first", [[1, 1, tin, box]], ["box 1", 1]],
  [
    "a container listed twice",
    [
      [1, 2, box, box],
      [1, 2],
    ],
    ["box 2,1", 1],
  ],
  [
    "too large, or only for a container that isn't used",
    [
      [2, 1],
      [1, 1, bag],
    ],
    [0],
  ],
])("packs %s", (_, dishes, expected) => {
  // Larger volumes are placed before smaller ones. With 3/4, 1/2 and 1/4, the half doesn't fit
  // beside the first dish and needs a second box, while the quarter fills up the first: "box 3,1"
  // and "box 2", at a cost of 2.
  expect(packed(dishes)).toEqual(expected);
});

test("the parts of a dish go into a container that all of them allow, with room for the largest", () => {
  // Volumes are given in quarters here.
  const config = (volume: number, ...allowedContainers: MenuEntityId[]): PackagingContainersConfig => ({
    allowedContainers,
    volume: ratio(volume, 4),
  });
  // Crate drops out because only one side allows it, and the larger volume, 3/4 against 1/4,
  // stays.
  expect(mergePackagingRequirements(config(1, tin, crate, box), config(3, box, tin))).toEqual(config(3, box, tin));
  // With no container in common the list is empty, while the volume is still the larger one.
  expect(mergePackagingRequirements(config(2, box), config(1, tin))).toEqual(config(2));
  expect(mergePackagingRequirements(undefined, config(1, tin, box))).toEqual(config(1, tin, box));
});

test("a dish without a container of its own takes its category's", () => {
  const config = { allowedContainers: [box], volume: ratio(1, 1) };
  const catalogue = {
    ...emptyMenu.catalogue,
    categories: entities([[entityId(3, 1), category("", { vatRate: undefined, packagingContainersConfig: config })]]),
    packagingContainers: containers,
    products: entities([[entityId(2, 1), product("", entityId(3, 1), 0)]]),
  };
  // The second id isn't in the catalogue: it adds no requirement, yet it stays in the packed
  // contents.
  const entry = { products: [entityId(2, 1), entityId(2, 9)], modifiers: [] };
  // One box at 1 zloty comes to 100, the amount in hundredths.
  expect(packagingOfCart(catalogue, [entry])).toEqual([[[box, [{ tag: "ProductId", contents: entry.products }]]], 100]);
});
