import { tuple } from "../../core/containers.ts";
import { Money } from "../../core/money.ts";
import { array, bool, enumeration, int, optional, record, string } from "../../core/schema.ts";
import type { Schema, TypeOf } from "../../core/schema.ts";
import { menuEntityKey, set, textMap } from "../../core/sortedMap.ts";
import { MenuEntityId } from "../../core/uuid.ts";
import { LocalizedText } from "./localizedText.ts";
import { PackagingContainersConfig } from "./packaging.ts";
import { parametric } from "./parametric.ts";
import { Allergens, Availability, MenuConsumer, Photo, ProductTag, VatRate } from "./vocabulary.ts";

const modifierSettings = record({
  /** Item → count, in place of the group's own default selection. */
  defaultItems: optional(array(tuple(MenuEntityId, int))),
  displayDefaultItems: bool,
  editable: parametric(bool),
  freeItems: int,
  inputRequired: parametric(bool),
});
/** What a product changes in one of its modifier groups. */
export interface ModifierSettings extends TypeOf<typeof modifierSettings> {}
export const ModifierSettings: Schema<ModifierSettings> = modifierSettings;

const catalogueProduct = record({
  allergens: Allergens,
  availability: Availability,
  availabilitySchedule: optional(MenuEntityId),
  category: MenuEntityId,
  crossSellingListOverride: optional(MenuEntityId),
  description: LocalizedText,
  divisibleModifiersOrder: array(MenuEntityId),
  exchangeSuggestionList: array(MenuEntityId),
  modifierSettings: textMap(menuEntityKey, ModifierSettings),
  name: LocalizedText,
  nonDivisibleModifiersOrder: array(MenuEntityId),
  packagingContainersConfigOverride: optional(PackagingContainersConfig),
  photo: optional(Photo),
  price: parametric(Money),
  /** Offered together with the category's own modifiers. */
  productModifiers: array(MenuEntityId),
  surcharges: array(MenuEntityId),
  tags: set(ProductTag),
  upSellingParameters: array(MenuEntityId),
  /** Where the product exists at all. */
  variants: parametric(bool),
  /** Order lines take the category's rate, not this one. */
  vatRate: optional(VatRate),
  visibleIn: set(MenuConsumer),
});
export interface CatalogueProduct extends TypeOf<typeof catalogueProduct> {}
export const CatalogueProduct: Schema<CatalogueProduct> = catalogueProduct;

/** What the parts of a divided product cost: each its share of its own price, or all the price of the dearest. */
export const DivisiblePricePolicy = enumeration(["Average", "MostExpensive"]);
export type DivisiblePricePolicy = TypeOf<typeof DivisiblePricePolicy>;

const catalogueCategory = record({
  categoryModifiers: array(MenuEntityId),
  defaultCrossSellingList: optional(MenuEntityId),
  defaultPriceParameters: array(MenuEntityId),
  divisiblePricePolicy: DivisiblePricePolicy,
  /** Where an item of the category may have two parts. */
  divisibleV2: parametric(bool),
  name: string,
  packagingContainersConfig: optional(PackagingContainersConfig),
  vatRate: optional(VatRate),
});
export interface CatalogueCategory extends TypeOf<typeof catalogueCategory> {}
export const CatalogueCategory: Schema<CatalogueCategory> = catalogueCategory;
