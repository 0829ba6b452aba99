import { expect, test } from "vitest";
import { unsafeDecode } from "../../core/schema.ts";
import type { Json } from "../../core/schema.ts";
import { RestaurantId } from "../ids.ts";
import { Catalogue } from "../menu/catalogue.ts";
import { menuIds as ids, wholeCatalogue } from "../menu/wholeMenu.fixture.ts";
import { ItemInfo } from "../orders/item.ts";
import { Printables } from "../printing/printer.ts";
import { DisplayConfig } from "./displayConfig.ts";
import {
  isItemInProductSelection,
  kdsProductSelectionSource,
  normalizeCatalogueName,
  partitionAdditionalProducts,
  partitionSelectedItems,
  printablesSelectionSource,
  productExplicitlyIncluded,
  runCatalogueQuery,
} from "./selectItems.ts";
import type { AppliedSelection } from "./selectItems.ts";

const { category: _, ...cola } = wholeCatalogue.products[ids.cola]!;
const catalogue = unsafeDecode(Catalogue, {
  ...wholeCatalogue,
  categories: {
    [ids.pizzas]: wholeCatalogue.categories[ids.pizzas]!,
    [ids.drinks]: { ...wholeCatalogue.categories[ids.pizzas]!, name: "Drinks" },
  },
  products: {
    ...wholeCatalogue.products,
    // The same name again, with a greater id and in no category that the catalogue knows.
    [ids.mainSection]: { ...cola, category: ids.box, name: { pl: "Żurek" } },
    [ids.entry1]: { ...cola, category: ids.drinks, name: { pl: "żurek " } },
    [ids.entry2]: { ...cola, category: ids.drinks, name: { en: "Coffee", pl: "Kawa" } },
  },
});
const categoryNamed = (name: string) => ({ ...wholeCatalogue.categories[ids.pizzas]!, name });
const dishIn = (category: string, name: string) => ({ ...cola, category, name: { pl: name } });
const args = { catalogue, locale: "EN", restaurantId: RestaurantId(42) } as const;

/** A dish; of a name like "Margherita / Hawaii" with both halves. */
function line(name: string, partCategory?: string): ItemInfo {
  const productParts = name.split(" / ").map((product) => ({
    category: partCategory ?? null,
    modifiers: [],
    parameters: [],
    product,
    value: 1,
    vatRate: null,
  }));
  return unsafeDecode(ItemInfo, {
    description: { tag: "ProductDescription", modifiers: [], parameters: [], productParts, vatRate: null },
    discounts: [],
    name,
    quantity: 1,
    role: "Main",
    subtotal: 1,
    total: 1,
    totalDiscount: 0,
    unitPrice: 1,
  });
}
const box = line("karton");
const unknown = line("Gift card");
const soup = line("ŽUREK"); // another letter beyond ASCII in the same place
const halfPizza = line("Half Margherita", " PIZZA ");

const everything = Object.keys({ ...wholeCatalogue.products, [ids.entry1]: 0 });
const seen = { includedCategories: { 42: [ids.pizzas, ids.drinks] }, includedProducts: { 42: everything } };
const printer = (selection: object, tag = "DineIn"): AppliedSelection<Printables> => ({
  source: printablesSelectionSource,
  selection: unsafeDecode(Printables, {
    tag: "Printables",
    printedOrdersWithProducts: [],
    ...seen,
    ...selection,
  } as Json),
  fulfillment: { tag } as AppliedSelection<Printables>["fulfillment"],
});
const single = (change: object = {}) => ({
  printedOrdersWithProducts: [
    { tag: "SingleProduct", fulfillmentMethod: "DineIn", product: ids.cola, restaurant: 42, ...change },
  ],
});
const category = {
  printedOrdersWithProducts: [{ tag: "EveryProductFromCategory", category: ids.pizzas, restaurant: 42 }],
};
const others = (tag: string) => [{ tag, fulfillmentMethod: "TakeawayAndDelivery", restaurant: 42 }];

test.each<readonly [string, AppliedSelection<Printables>, ItemInfo, boolean]>([
  ["a dish that no rule names", printer({}), line("cola"), false],
  ["a dish by its rule", printer(single()), line("cola"), true],
  ["a dish by a rule for another kind of order", printer(single(), "CourierPickup"), line("cola"), false],
  ["a dish by a rule for all kinds", printer(single({ fulfillmentMethod: null }), "Takeaway"), line("cola"), true],
  ["a dish by another restaurant's rule", printer(single({ restaurant: 43 })), line("cola"), false],
  ["a dish in another language", printer(single({ product: ids.entry2 })), line("kawa"), true],
  ["a dish by its category", printer(category), line("MARGHERITA"), true],
  ["a dish by the category that the line names", printer(category), halfPizza, true],
  ["a dish of another category", printer(category), soup, false],
  ["a dish added since", printer({ includedProducts: {} }), line("cola"), true],
  ["a category added since", printer({ includedCategories: { 42: [ids.drinks] } }), halfPizza, true],
  ["a box without a rule", printer({}, "Delivery"), box, false],
  ["a box", printer({ printedPackagingContainers: others("EveryPackagingContainer") }, "Delivery"), box, true],
  [
    "a box isn't any other line",
    printer({ printedOtherProducts: others("EveryOtherProduct") }, "Delivery"),
    box,
    false,
  ],
  ["any other line", printer({ printedOtherProducts: others("EveryOtherProduct") }, "Delivery"), unknown, true],
  ["any other line at a table", printer({ printedOtherProducts: others("EveryOtherProduct") }), unknown, false],
])("%s", (_name, applied, item, isSelected) => {
  expect(runCatalogueQuery(args, isItemInProductSelection(applied, item))).toBe(isSelected);
});

const hawaii = ids.entry3;
const pizzeria = unsafeDecode(Catalogue, {
  ...wholeCatalogue,
  categories: { [ids.pizzas]: categoryNamed("Pizza"), [ids.drinks]: categoryNamed("Drinks") },
  products: {
    [ids.margherita]: dishIn(ids.pizzas, "Margherita"),
    [hawaii]: dishIn(ids.pizzas, "Hawaii"),
    [ids.cola]: dishIn(ids.drinks, "Cola"),
    [ids.entry1]: dishIn(ids.drinks, "margherita"), // the cocktail
  },
});
test.each<readonly [string, readonly string[], ItemInfo, boolean]>([
  ["a pizza of two halves comes out where one of them does", [hawaii], line("Margherita / Hawaii", "Pizza"), true],
  ["but not where neither does", [ids.cola], line("Margherita / Hawaii", "Pizza"), false],
  ["of two dishes of one name the one in the line's category counts", [ids.entry1], line("Margherita", "Pizza"), false],
  ["whatever their order", [ids.margherita], line("Margherita", "Pizza"), true],
  ["and the other one in its own", [ids.entry1], line("Margherita", "Drinks"), true],
  ["what has left the menu comes out where others of its category do", [hawaii], line("Capri", "Pizza"), true],
  ["but not elsewhere", [ids.cola], line("Capri", "Pizza"), false],
  ["also half of it", [hawaii], line("Capri / Margherita", "Pizza"), true],
  ["and where the only one of its category did", [ids.entry2], line("Capri", "Pizza"), true],
  ["what has gone to another category comes out there, too", [ids.cola], line("Cola", "Pizza"), true],
])("%s", (_name, chosen, item, isSelected) => {
  const applied = printer({
    printedOrdersWithProducts: chosen.flatMap((product) => single({ product }).printedOrdersWithProducts),
    includedProducts: { 42: [ids.margherita, hawaii, ids.cola, ids.entry1] },
  });
  expect(runCatalogueQuery({ ...args, catalogue: pizzeria }, isItemInProductSelection(applied, item))).toBe(isSelected);
});

test("an empty selection takes every line that the catalogue knows", () => {
  const selection = unsafeDecode(DisplayConfig, { otherProducts: [], products: [] });
  const applied = { source: kdsProductSelectionSource, selection, fulfillment: { tag: "DineIn" } } as const;
  const lines = [unknown, line("Cola"), soup, halfPizza];
  const { yes, no } = runCatalogueQuery(args, partitionSelectedItems(applied, lines));
  expect([yes, no]).toEqual([lines.slice(1), [unknown]]);
});

test("unselected lines of some categories are listed all the same", () => {
  const rule = { tag: "AdditionalProductsInPrintedOrder", category: ids.drinks, fulfillmentMethod: "DineIn" };
  const applied = printer({ additionalProductsInPrintedOrder: [{ ...rule, restaurant: 42 }] });
  const lines = [unknown, line("Cola"), halfPizza];
  expect(runCatalogueQuery(args, partitionAdditionalProducts(applied, lines)).yes).toEqual([lines[1]]);
});

test("names match but for case, blanks around them and the kind of a letter beyond ASCII", () => {
  expect(normalizeCatalogueName("  Żurek 🍲 ")).toBe("_urek _");
});

test("which dishes existed at the last save", () => {
  const [id, restaurant] = [catalogue.products.keys().next().value!, args.restaurantId];
  expect(productExplicitlyIncluded(printer({}), restaurant, id)).toBe(true);
  expect(productExplicitlyIncluded(printer({}), RestaurantId(43), id)).toBe(false);
});
