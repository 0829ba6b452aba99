import { enumeration, newtype, sum, string } from "../../core/schema.ts";
import type { Schema, SumOf, TypeOf } from "../../core/schema.ts";
import { menuEntityKey, pairMap, textMap } from "../../core/sortedMap.ts";
import { MenuEntityId } from "../../core/uuid.ts";

/** The VAT classes of the fiscal devices; which percentage a letter stands for is the restaurant's affair. */
export const VatRate = enumeration(["VatA", "VatB", "VatC", "VatD", "VatE", "VatF", "VatG"]);
export type VatRate = TypeOf<typeof VatRate>;

const modifierVatRate = sum({ IncludedInProduct: [], Separate: [VatRate] });
/** How the value of a modifier group is taxed: with its product, or at a class of its own. */
export type ModifierVatRate = SumOf<typeof modifierVatRate>;
export const ModifierVatRate: Schema<ModifierVatRate> = modifierVatRate;

export const Allergen = enumeration([
  "Gluten",
  "Crustaceans",
  "Eggs",
  "Fish",
  "Peanuts",
  "Soybeans",
  "Milk",
  "Nuts",
  "Celery",
  "Mustard",
  "Sesame",
  "SulphurDioxide",
  "Lupin",
  "Molluscs",
]);
export type Allergen = TypeOf<typeof Allergen>;

export const AllergenConcentration = enumeration(["TraceConcentration", "HighConcentration"]);
export type AllergenConcentration = TypeOf<typeof AllergenConcentration>;

/** What a dish or an extra declares; an allergen that is missing here isn't declared. */
export const Allergens = pairMap(Allergen, AllergenConcentration);
export type Allergens = TypeOf<typeof Allergens>;

export const Availability = enumeration(["Available", "TemporarilyUnavailable", "Hidden"]);
export type Availability = TypeOf<typeof Availability>;

// The three classes of an order that prices and conditions of the menu test; the order's own types are finer.
export const allMenuFulfillmentMethods = ["Delivery", "Takeaway", "DineIn"] as const;
export const MenuFulfillmentMethod = enumeration(allMenuFulfillmentMethods);
export type MenuFulfillmentMethod = TypeOf<typeof MenuFulfillmentMethod>;

export const MenuOrderOrigin = enumeration(["Online", "Phone", "Bar", "Other"]);
export type MenuOrderOrigin = TypeOf<typeof MenuOrderOrigin>;

export const MenuPaymentMethod = enumeration(["PaymentMethodOnline", "PaymentMethodPrepaid", "PaymentMethodOffline"]);
export type MenuPaymentMethod = TypeOf<typeof MenuPaymentMethod>;

/** The sales channels; `VEK` is this program's till. */
export const MenuConsumer = enumeration(["Site", "VEK", "Quillmar", "Integrations", "QrWaiter"]);
export type MenuConsumer = TypeOf<typeof MenuConsumer>;

/** Preset or chosen values of the restaurant's own parameters: parameter → choice. */
export const CustomParameterValues = textMap(menuEntityKey, MenuEntityId);
export type CustomParameterValues = TypeOf<typeof CustomParameterValues>;

const itemId = sum({ ProductItem: [MenuEntityId], ComboItem: [MenuEntityId] });
/** What can be ordered from the menu. */
export type ItemId = SumOf<typeof itemId>;
export const ItemId: Schema<ItemId> = itemId;

export const ProductTag = enumeration([
  "New",
  "Recommended",
  "SpecialOffer",
  "Spicy",
  "VerySpicy",
  "SuperSpicy",
  "Vegetarian",
  "GlutenFree",
  "SeaFood",
  "LactoseFree",
  "Vegan",
  "Fit",
  "PreventAutomaticCrossSelling",
]);
export type ProductTag = TypeOf<typeof ProductTag>;

/** A picture's path: its address is the menu's image prefix with this text after it. */
export const Photo = newtype("Photo", string);
export type Photo = TypeOf<typeof Photo>;
