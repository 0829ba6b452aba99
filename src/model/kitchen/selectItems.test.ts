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
const args = { catalogue, locale: "EN", restaurantId: RestaurantId(42) } as const;

function line(name: string, partCategory?: string): ItemInfo {
  const part = {
    category: partCategory ?? null,
    modifiers: [],
    parameters: [],
    product: name,
    value: 1,
    vatRate: null,
  };
  return unsafeDecode(ItemInfo, {
    description: { tag: "ProductDescription", modifiers: [], parameters: [], productParts: [part], vatRate: null },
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
