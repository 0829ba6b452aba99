/*
 * Checks the menu's records on the way from JSON to values and back, then functions that work on
 * decoded values. Three tables feed raw JSON to a schema: the first expects the same JSON back,
 * the second one normal form, the third an exact error text. The later tests cover the order of
 * keys, fractions, fallback texts, error messages and the products listed by category.
 */
import { expect, test } from "vitest";
import { decodeJsonValue } from "../../core/jsonText.ts";
import type { Any, Json } from "../../core/schema.ts";
import { unsafeDecode } from "../../core/schema.ts";
import { MenuEntityId } from "../../core/uuid.ts";
import { CartComboKey, CartProductKey, ProductKey } from "./cartKeys.ts";
import { categoriesWithProducts, categoryProductCount } from "./categoriesWithProducts.ts";
import { FatalError, SoftError } from "./conversionErrors.ts";
import { fatalErrorText, softErrorText } from "./conversionErrorTexts.ts";
import { decodeMenuDocument } from "./menuDocument.ts";
import { LocalizedText, localizedTextFor } from "./localizedText.ts";
import { addRatios, compareRatios, PackagingItemKey, Ratio, ratio } from "./packaging.ts";
import { InternalParameterChoiceId, InternalParameterId, ParameterId } from "./parametric.ts";
import { Allergens, ModifierVatRate } from "./vocabulary.ts";
import { menuIds as ids, wholeCatalogue, wholeMenu } from "./wholeMenu.fixture.ts";

const { olives, ham, toppings, size, small, margherita, combo, comboPizza, comboChoice, schedule } = ids;

/**
 * Olives stand twice because a repeat is how the list carries a count. The list is already in its
 * written order: a row below reads ham first and expects this one back.
 */
const part = { customParameters: {}, modifiers: { [toppings]: [olives, olives, ham] }, productId: margherita };
const chosen = { customParameters: { [size]: small }, modifiers: {} };

// A constructor without arguments is a bare tag, a single argument stands directly in `contents`,
// and several stand there as an array, as in InvalidModifierValue. The array under ProductId is
// one argument that is itself a list. `vatRate: null` has to come back as null, since toEqual
// tells null from a missing key.
test.each<readonly [Any, Json]>([
  [InternalParameterId, { tag: "Schedule", contents: schedule }],
  [InternalParameterChoiceId, { tag: "IsDividedChoice", contents: true }],
  [ModifierVatRate, { tag: "IncludedInProduct" }],
  [ModifierVatRate, { tag: "Separate", contents: "VatD" }],
  [ProductKey, { tag: "CustomProduct", contents: { name: "Cake", price: 5, vatRate: null } }],
  [ProductKey, { tag: "MenuProduct", contents: { ...chosen, parts: [part, part] } }],
  [
    ProductKey,
    {
      tag: "MenuCombo",
      contents: { comboId: combo, elements: { [comboPizza]: { ...chosen, comboChoiceId: comboChoice } } },
    },
  ],
  [PackagingItemKey, { tag: "ProductId", contents: [margherita, margherita] }],
  [PackagingItemKey, { tag: "ModifierItemId", contents: [toppings, olives] }],
  [Ratio, { numerator: -2, denominator: 3 }],
  [FatalError, { tag: "InvalidModifierValue", contents: [toppings, olives] }],
  [FatalError, { tag: "InternalParameterNotSet", contents: { tag: "Origin" } }],
  [
    FatalError,
    {
      tag: "ParametricError",
      contents: { tag: "MissingParameters", contents: [{ tag: "CustomParameter", contents: size }] },
    },
  ],
  [SoftError, { tag: "ComboNotAvailable", contents: combo }],
])("%# is written as it was read", (schema, json) => {
  expect(schema.encode(unsafeDecode(schema, json))).toEqual(json);
});

// Reading drops the contents of a constructor that takes none, the earlier of two entries for one
// allergen, and the order of chosen items, though not their number. For 4 over -6 the divisor 2 is
// negated because the denominator is negative, which gives -2 over 3.
test.each<readonly [Any, Json, Json]>([
  [InternalParameterId, { tag: "Origin", contents: 5 }, { tag: "Origin" }],
  [
    Allergens,
    [
      ["Milk", "TraceConcentration"],
      ["Milk", "HighConcentration"],
    ],
    [["Milk", "HighConcentration"]],
  ],
  [Ratio, { numerator: 4, denominator: -6 }, { numerator: -2, denominator: 3 }],
  [Ratio, { numerator: 5, denominator: 0 }, { numerator: 0, denominator: 1 }],
  [
    CartProductKey,
    { ...chosen, parts: [{ ...part, modifiers: { [toppings]: [ham, olives, olives] } }] },
    { ...chosen, parts: [part] },
  ],
])("%# is read in several forms and written in one", (schema, json, written) => {
  expect(schema.encode(unsafeDecode(schema, json))).toEqual(written);
});

// Fields and array indexes lead the message as a path, but a constructor's contents add nothing to
// it: a Schedule without its id says just "Expected String".
test.each<readonly [Any, Json, string]>([
  [InternalParameterId, { tag: "Schedule" }, "Expected String"],
  [CartProductKey, { ...chosen, parts: [] }, "at .parts: NonEmptyArray should not be empty"],
  [CartComboKey, { comboId: combo, elements: { ABC: {} } }, 'at .elements: Invalid UUID: "ABC"'],
  [FatalError, { tag: "InvalidModifierValue", contents: [toppings] }, "Invalid number of constructor arguments"],
  [Allergens, { Milk: "HighConcentration" }, "Expected Array"],
  [Allergens, [["Milk"]], "at [0]: Invalid array length in Tuple representation"],
  [Ratio, { numerator: 1.5, denominator: 2 }, "at .numerator: Expected Int"],
])("%# is refused", (schema, json, error) => {
  expect(decodeJsonValue(schema, json)).toEqual({ ok: false, error });
});

test("parameters compare built-in ones first, keys by their choices", () => {
  // Listed in exactly the opposite of the expected order, so a comparison that finds everything
  // equal can't pass. Expected is the order in which the sums list their constructors:
  // InternalParameter before CustomParameter, Origin before Schedule.
  const parameters = [
    { tag: "CustomParameter", contents: size },
    { tag: "InternalParameter", contents: { tag: "Schedule", contents: schedule } },
    { tag: "InternalParameter", contents: { tag: "Origin" } },
  ].map((json) => unsafeDecode(ParameterId, json));
  expect([...parameters].sort(ParameterId.compare)).toEqual([...parameters].reverse());
  expect(InternalParameterId.show({ tag: "Schedule", contents: MenuEntityId(schedule) })).toBe(
    `(Schedule ${schedule})`,
  );
  expect(InternalParameterChoiceId.show({ tag: "OriginChoice", contents: "Phone" })).toBe("(OriginChoice Phone)");

  const cake = (vatRate: string | null) =>
    unsafeDecode(ProductKey, { tag: "CustomProduct", contents: { name: "Cake", price: 5, vatRate } });
  const pizza = unsafeDecode(ProductKey, { tag: "MenuProduct", contents: { ...chosen, parts: [part] } });
  // In ascending order: no rate, then VatA, then VatB, and these custom products before the menu
  // product.
  const keys = [cake(null), cake("VatA"), cake("VatB"), pizza];
  expect([...keys].reverse().sort(ProductKey.compare)).toEqual(keys);
});

test("fractions are exact", () => {
  const third = ratio(1, 3);
  // 1/3 + 1/3 gives 6/9, kept as 2/3; another 1/3 gives 9/9, kept as 1/1. toEqual compares the
  // fields, so it relies on this reduction.
  expect(addRatios(addRatios(third, third), third)).toEqual(ratio(1, 1));
  // Cross-multiplied, this compares 2 × 2 with 1 × 5.
  expect(compareRatios(ratio(2, 5), ratio(1, 2))).toBe(-1);
});

test("texts fall back to Polish, then to nothing", () => {
  const texts = unsafeDecode(LocalizedText, { pl: "Zupa", de: "Suppe" });
  expect([localizedTextFor("DE", texts), localizedTextFor("EN", texts)]).toEqual(["Suppe", "Zupa"]);
  expect(localizedTextFor("EN", unsafeDecode(LocalizedText, { de: "Suppe" }))).toBe("");
});

test("errors are told with the name of the line, if it has one", () => {
  expect(fatalErrorText("Soup", { tag: "ProductNotFound", contents: MenuEntityId(margherita) })).toBe(
    "Product not found: Soup",
  );
  expect(softErrorText(undefined, { tag: "ComboNotAvailable", contents: MenuEntityId(combo) })).toBe(
    "Combo unavailable",
  );
});

test("categories and their products stand in natural order", () => {
  const { products, categories } = wholeCatalogue;
  // The name is in Polish only, so the English view below has to fall back to it.
  const named = (name: string, category: string) => ({ ...products[margherita]!, category, name: { pl: name } });
  // The combo's id serves here as a category without products, and "Lost" names a category that
  // isn't in the list. Decoding accepts both, and the view shows neither.
  const menu = decodeMenuDocument({
    ...wholeMenu,
    catalogue: {
      ...wholeCatalogue,
      categories: {
        [ids.pizzas]: { ...categories[ids.pizzas]!, name: "pizza" },
        [ids.drinks]: { ...categories[ids.pizzas]!, name: "Drinks" },
        [combo]: { ...categories[ids.pizzas]!, name: "Empty" },
      },
      products: {
        [ids.entry1]: named("Pizza 10", ids.pizzas),
        [ids.entry2]: named("pizza 2", ids.pizzas),
        [ids.entry3]: named("Cola", ids.drinks),
        [ids.box]: named("Lost", ids.box),
      },
    },
  });
  if (!menu.ok) throw new Error(menu.error);
  const view = categoriesWithProducts("EN", menu.value.catalogue);
  // Digits compare as numbers and case doesn't decide: by character codes "Pizza 10" would come
  // before "pizza 2", both for its capital and for its 1.
  expect(view.categories.map(({ name, products: inside }) => [name, ...inside.map((p) => p.translatedName)])).toEqual([
    ["Drinks", "Cola"],
    ["pizza", "pizza 2", "Pizza 10"],
  ]);
  expect(categoryProductCount(view, MenuEntityId(ids.pizzas))).toBe(2);
  // A category that the view leaves out counts as 0, not as undefined.
  expect(categoryProductCount(view, MenuEntityId(combo))).toBe(0);
});
