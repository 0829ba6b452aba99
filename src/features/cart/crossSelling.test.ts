/*
 * Runs newCrossSelling against the sample menu and checks which names come out and in what order.
 * The helper suggest makes a new suggester for each call, so the sides that one suggester
 * remembers can't leak into the next case. The first two tests follow the restaurant's lists, the
 * third follows the weighted draw, where fixed random numbers make the outcome predictable.
 */
import { expect, test } from "vitest";
import { entities, entityId } from "../../../sim/menuParts.ts";
import { cartKeyOf } from "../../../sim/orderLines.ts";
import { categories, dishes, drinks, pizzas } from "../../../sim/sampleIds.ts";
import { sampleMenu } from "../../../sim/sampleMenu.ts";
import { Day } from "../../core/day.ts";
import { orderedMapFromArray } from "../../core/orderedMap.ts";
import type { MenuEntityId } from "../../core/uuid.ts";
import type { MenuDocument } from "../../model/menu/menuDocument.ts";
import type { CatalogueProduct } from "../../model/menu/product.ts";
import { newCrossSelling } from "./crossSelling.ts";
import type { CrossSellingEnv, CrossSellingRequest } from "./crossSelling.ts";
import { menuEnvAt } from "./menuEnv.ts";

const { catalogue } = sampleMenu;
/** An evening at the table: even then nothing is suggested that only guests at tables can have. */
const evening = { date: Day("2025-03-05"), time: 20 * 3_600_000 };
/**
 * The fulfilment method doesn't reach the pricing: newCrossSelling replaces the parameters there
 * with the origin alone.
 */
const menuEnv = menuEnvAt(catalogue, { locale: "EN", time: evening, origin: "Bar", fulfillmentMethod: "DineIn" });
type Fields = Partial<CrossSellingEnv & CrossSellingRequest>;
/**
 * Takes implementation and maxItems out for the request; the remaining fields override the
 * environment, since they are spread last.
 */
const suggest = (
  productIds: readonly MenuEntityId[],
  { implementation = "ManualSuggestions", maxItems = 3, ...fields }: Fields = {},
) =>
  newCrossSelling({
    weights: entities(),
    menuConsumer: "VEK",
    menuEnv,
    menuOrderOrigin: "Bar",
    menu: sampleMenu,
    random: () => 0,
    ...fields,
  })({ implementation, maxItems, productIds });
const namesOf = (suggestions: ReturnType<typeof suggest>) => suggestions.map(({ details }) => details.name);

/**
 * The changed product is appended under its old id and relies on the later entry winning. The id
 * must be one of the sample's, or the entry would consist of the given fields alone.
 */
const withProduct = (id: MenuEntityId, fields: Partial<CatalogueProduct>): MenuDocument => ({
  ...sampleMenu,
  catalogue: {
    ...catalogue,
    products: entities([...catalogue.products, [id, { ...catalogue.products.get(id)!, ...fields }]]),
  },
});

test("a category's list is suggested once, without what is unavailable or being composed", () => {
  const all = ["Cola 0,5 l", "Pieczywo czosnkowe", "Tiramisu"];
  // Both pizzas lead to the same list, whose id is kept once.
  expect(namesOf(suggest([pizzas.margherita, pizzas.salami]))).toEqual(all);
  expect(namesOf(suggest([pizzas.margherita], { maxItems: 2 }))).toEqual(all.slice(0, 2));
  // A negative limit counts as 0. A bare slice(0, -1) would still return two of the three.
  expect(suggest([pizzas.margherita], { maxItems: -1 })).toEqual([]);
  // An id that the menu lacks has no category and therefore no list.
  expect(suggest([dishes.lasagne, entityId(999, 1)])).toEqual([]);
  const soldOut = withProduct(dishes.garlicBread, { availability: "TemporarilyUnavailable" });
  // The bread drops out because it can't be priced without errors, the cola because it is among
  // the products asked about.
  expect(namesOf(suggest([pizzas.margherita, drinks.cola], { menu: soldOut }))).toEqual(["Tiramisu"]);
  expect(suggest([pizzas.margherita], { implementation: "NoSuggestions" })).toEqual([]);
});

test("a product's own list goes before its category's, and old keys get what the menu has added", () => {
  const own = entityId(111, 9);
  const stored = cartKeyOf(catalogue, { dish: [drinks.lemonade] });
  // Without its modifiers the key looks like one stored before the menu had them; the suggestion
  // must carry them again.
  const lemonade = { ...stored, modifiers: entities<never>() };
  const menu = withProduct(pizzas.margherita, { crossSellingListOverride: own });
  const list = { name: "Own", items: orderedMapFromArray([[own, { content: lemonade }]]) };
  const lists = entities([...catalogue.crossSellingListsV2, [own, list]]);
  const [suggestion, ...others] = suggest([pizzas.margherita], {
    menu: { ...menu, catalogue: { ...menu.catalogue, crossSellingListsV2: lists } },
  });
  // The override replaces the category's list, so nothing of the latter follows.
  expect(others).toEqual([]);
  expect(suggestion).toMatchObject({
    itemId: own,
    item: { content: stored },
    details: { name: "Lemoniada 0,4 l", description: "Lemon", unitPrice: 1400 },
  });
});

test("others are drawn among sides, desserts and drinks by how often they go with the dish", () => {
  const draw = (fields: Fields) => suggest([pizzas.margherita], { implementation: "AutomaticSuggestions", ...fields });
  const all = draw({ maxItems: 99 });
  const sides = new Set(all.map(({ item }) => catalogue.products.get(item.content.parts[0].productId)!.category));
  expect([...sides].sort()).toEqual([categories.starters, categories.desserts, categories.drinks]);
  expect(all).toHaveLength(14); // without the beer, which is for guests at tables
  // Coffee gets the weight 5 from the pizza's category. Other candidates have no known weight and
  // share 0.2 of the chances, which is why 0.19 still misses the coffee and 0.21 hits it.
  const weights = entities([[categories.pizza, entities([[drinks.coffee, 5]])]]);
  const drawnAt = (random: number) => namesOf(draw({ weights, maxItems: 1, random: () => random }));
  // The coffee comes last, after the fifth of the chances that the others share.
  expect([0, 0.19, 0.21, 0.99].map(drawnAt).flat()).toEqual([
    "Krem z pomidorów",
    "Sok pomarańczowy 0,3 l",
    "Kawa",
    "Kawa",
  ]);
});
