/*
 * Schemas for combos and for custom parameters. A combo holds elements, an element holds choices,
 * and a choice points to a product by id and fixes values for its custom parameters. Elements and
 * choices are ordered maps, which keep the order of their entries while each can still be named by
 * its id, as the cart keys do.
 */
import { Money } from "../../core/money.ts";
import { orderedMap } from "../../core/orderedMap.ts";
import { array, bool, optional, record, string } from "../../core/schema.ts";
import type { Schema, TypeOf } from "../../core/schema.ts";
import { set } from "../../core/sortedMap.ts";
import { MenuEntityId } from "../../core/uuid.ts";
import { LocalizedText } from "./localizedText.ts";
import { parametric } from "./parametric.ts";
import { Availability, CustomParameterValues, MenuConsumer, Photo, ProductTag } from "./vocabulary.ts";

/**
 * A choice has an id of its own, apart from its product's, so one product can stand in an element
 * several times with different parameter values.
 */
const comboChoice = record({
  customParameterValues: CustomParameterValues,
  /** The product's price inside the combo, in place of its own. */
  priceOverride: optional(parametric(Money)),
  product: MenuEntityId,
});
export interface ComboChoice extends TypeOf<typeof comboChoice> {}
export const ComboChoice: Schema<ComboChoice> = comboChoice;

/**
 * `defaultChoice` is a key of `choices`, not a product id. The schema doesn't compare the two, so
 * a lookup has to allow for a miss.
 */
const comboElement = record({
  choices: orderedMap(MenuEntityId, ComboChoice),
  defaultChoice: optional(MenuEntityId),
  description: LocalizedText,
  name: LocalizedText,
  photo: optional(Photo),
  skippable: bool,
});
export interface ComboElement extends TypeOf<typeof comboElement> {}
export const ComboElement: Schema<ComboElement> = comboElement;

/**
 * `availabilitySchedule` and `crossSellingList` are only ids, to be looked up in the catalogue's
 * maps. Unlike a product, a combo names no category.
 */
const catalogueCombo = record({
  availability: Availability,
  availabilitySchedule: optional(MenuEntityId),
  crossSellingList: optional(MenuEntityId),
  description: LocalizedText,
  elements: orderedMap(MenuEntityId, ComboElement),
  exchangeSuggestionList: array(MenuEntityId),
  name: LocalizedText,
  photo: optional(Photo),
  tags: set(ProductTag),
  visibleIn: set(MenuConsumer),
});
/** A set menu: slots to be filled with products. */
export interface CatalogueCombo extends TypeOf<typeof catalogueCombo> {}
export const CatalogueCombo: Schema<CatalogueCombo> = catalogueCombo;

const catalogueParameterChoice = record({ availability: Availability, name: LocalizedText, photo: optional(Photo) });
export interface CatalogueParameterChoice extends TypeOf<typeof catalogueParameterChoice> {}
export const CatalogueParameterChoice: Schema<CatalogueParameterChoice> = catalogueParameterChoice;

/**
 * `adminNote` is one plain string, while `name` has a text for each language. Without a
 * `defaultChoice` nothing is chosen beforehand.
 */
const catalogueCustomParameter = record({
  adminNote: string,
  choices: orderedMap(MenuEntityId, CatalogueParameterChoice),
  defaultChoice: optional(MenuEntityId),
  /** Chosen for each part of a divided product, not once for the whole of it. */
  divisible: bool,
  name: LocalizedText,
});
/** A parameter of the restaurant's own, such as a size. */
export interface CatalogueCustomParameter extends TypeOf<typeof catalogueCustomParameter> {}
export const CatalogueCustomParameter: Schema<CatalogueCustomParameter> = catalogueCustomParameter;
