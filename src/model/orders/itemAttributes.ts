/*
 * Describes ordered lines by menu identifiers, each paired with a name, from single parameter
 * choices up through modifiers and product parts to the whole line. The small schemas are
 * evaluated first and nested into the larger ones, so their order matters. The structure runs
 * parallel to the descriptions in `item.ts`, which hold names alone; a change to one may need its
 * counterpart in the other.
 */
import { json } from "../../core/containers.ts";
import { Money } from "../../core/money.ts";
import { array, int, optional, record, sum, string } from "../../core/schema.ts";
import type { Json, Schema, SumOf, TypeOf } from "../../core/schema.ts";
import { MenuEntityId } from "../../core/uuid.ts";
import { ParameterChoiceId, ParameterId } from "../menu/parametric.ts";
import { ModifierVatRate, VatRate } from "../menu/vocabulary.ts";

/** Something of the menu with the name that it had when it was ordered. */
const reference = <T>(id: Schema<T>) => record({ id, name: string });
/**
 * For references whose kind the type does not tell apart; parameters and their choices use id
 * schemas of their own.
 */
const entity = reference(MenuEntityId);

const parameterAttributes = record({ choice: reference(ParameterChoiceId), parameter: reference(ParameterId) });
export interface ParameterAttributes extends TypeOf<typeof parameterAttributes> {}
export const ParameterAttributes: Schema<ParameterAttributes> = parameterAttributes;

/**
 * `variant` is a list of parameter choices belonging to this one item, apart from those of the
 * product.
 */
const modifierItemAttributes = record({
  modifierItem: entity,
  quantity: int,
  value: Money,
  variant: array(ParameterAttributes),
});
export interface ModifierItemAttributes extends TypeOf<typeof modifierItemAttributes> {}
export const ModifierItemAttributes: Schema<ModifierItemAttributes> = modifierItemAttributes;

/**
 * Additions and removals are kept apart from what was included, so each list has positive meaning
 * by itself and no signed quantities are needed to tell them apart.
 */
const modifierAttributes = record({
  addedItems: array(ModifierItemAttributes),
  includedItems: array(ModifierItemAttributes),
  modifier: entity,
  removedItems: array(ModifierItemAttributes),
  value: Money,
  vatRate: ModifierVatRate,
});
export interface ModifierAttributes extends TypeOf<typeof modifierAttributes> {}
export const ModifierAttributes: Schema<ModifierAttributes> = modifierAttributes;

/**
 * The category is required here, but optional both in `item.ts` and for external products.
 */
const productPartAttributes = record({
  category: entity,
  modifiers: array(ModifierAttributes),
  parameters: array(ParameterAttributes),
  product: entity,
  value: Money,
  variant: array(ParameterAttributes),
  vatRate: optional(VatRate),
});
export interface ProductPartAttributes extends TypeOf<typeof productPartAttributes> {}
export const ProductPartAttributes: Schema<ProductPartAttributes> = productPartAttributes;

/**
 * Only the name is certain to identify such a modifier: without `modifierItemId` there is no link
 * to the menu.
 */
const externalModifierAttributes = record({
  modifierItemId: optional(MenuEntityId),
  name: string,
  quantity: int,
  value: Money,
  vatRate: optional(ModifierVatRate),
});
export interface ExternalModifierAttributes extends TypeOf<typeof externalModifierAttributes> {}
export const ExternalModifierAttributes: Schema<ExternalModifierAttributes> = externalModifierAttributes;

/**
 * Any JSON passes, so code that reads the payload must check its shape itself.
 */
export const LegacyAttributesData: Schema<Json> = json;
export type LegacyAttributesData = Json;

/**
 * Product lines keep modifiers and parameters both for the whole and for each part, so a line of
 * two halves can have some of either.
 */
const itemAttributes = sum({
  FreebieAttributes: { freebie: string, vatRate: optional(VatRate) },
  TextAttributes: { description: string, vatRate: optional(VatRate) },
  LegacyAttributes: { payload: LegacyAttributesData, text: optional(string) },
  ProductAttributes: {
    modifiers: array(ModifierAttributes),
    parameters: array(ParameterAttributes),
    productParts: array(ProductPartAttributes),
    vatRate: optional(VatRate),
  },
  ExternalProductAttributes: {
    category: optional(entity),
    externalModifiers: array(ExternalModifierAttributes),
    productId: optional(MenuEntityId),
    vatRate: optional(VatRate),
  },
  PackagingContainerAttributes: { packagingContainerId: MenuEntityId, vatRate: optional(VatRate) },
  NoAttributes: [],
});
/** What a line of a caller's last order is, in the menu's identifiers, so that it can be ordered again. */
export type ItemAttributes = SumOf<typeof itemAttributes>;
export const ItemAttributes: Schema<ItemAttributes> = itemAttributes;
