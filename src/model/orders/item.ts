import { Money } from "../../core/money.ts";
import { array, enumeration, int, optional, record, sum, string } from "../../core/schema.ts";
import type { Schema, SumOf, TypeOf } from "../../core/schema.ts";
import { ModifierVatRate, VatRate } from "../menu/vocabulary.ts";

const parameterDescription = record({ choice: string, parameter: string });
export interface ParameterDescription extends TypeOf<typeof parameterDescription> {}
export const ParameterDescription: Schema<ParameterDescription> = parameterDescription;

const modifierItemDescription = record({ modifierItem: string, quantity: int, value: Money });
export interface ModifierItemDescription extends TypeOf<typeof modifierItemDescription> {}
export const ModifierItemDescription: Schema<ModifierItemDescription> = modifierItemDescription;

const modifierDescription = record({
  addedItems: array(ModifierItemDescription),
  includedItems: array(ModifierItemDescription),
  modifier: string,
  removedItems: array(ModifierItemDescription),
  value: Money,
  vatRate: ModifierVatRate,
});
/** One modifier as chosen. */
export interface ModifierDescription extends TypeOf<typeof modifierDescription> {}
export const ModifierDescription: Schema<ModifierDescription> = modifierDescription;

const productPartDescription = record({
  category: optional(string),
  modifiers: array(ModifierDescription),
  parameters: array(ParameterDescription),
  product: string,
  value: Money,
  vatRate: optional(VatRate),
});
/** One product of a line, such as half a pizza. */
export interface ProductPartDescription extends TypeOf<typeof productPartDescription> {}
export const ProductPartDescription: Schema<ProductPartDescription> = productPartDescription;

const itemDescription = sum({
  FreebieDescription: { freebie: string, vatRate: optional(VatRate) },
  TextDescription: { description: string, vatRate: optional(VatRate) },
  ProductDescription: {
    modifiers: array(ModifierDescription),
    parameters: array(ParameterDescription),
    productParts: array(ProductPartDescription),
    vatRate: optional(VatRate),
  },
  NoDescription: [],
});
/** What an order line is, in names; its order groups the lines of change printouts. */
export type ItemDescription = SumOf<typeof itemDescription>;
export const ItemDescription: Schema<ItemDescription> = itemDescription;

export const ItemRole = enumeration(["Main", "Side", "Freebie", "Info"]);
export type ItemRole = TypeOf<typeof ItemRole>;

/** A line's state in the kitchen. */
export const ItemLifecycle = enumeration(["Displayed", "CookingStarted", "Added", "Cooked", "ReadyToBeServed"]);
export type ItemLifecycle = TypeOf<typeof ItemLifecycle>;

const itemInfoId = record({ groupIndex: int, itemIndex: int });
/** Names a line in the kitchen's updates. */
export interface ItemInfoId extends TypeOf<typeof itemInfoId> {}
export const ItemInfoId: Schema<ItemInfoId> = itemInfoId;

const discountInfo = record({ description: string, name: string, value: Money });
/** A discount of a line or of a whole order. */
export interface DiscountInfo extends TypeOf<typeof discountInfo> {}
export const DiscountInfo: Schema<DiscountInfo> = discountInfo;

const itemInfo = record({
  description: ItemDescription,
  discounts: array(DiscountInfo),
  itemInfoId: optional(ItemInfoId),
  itemLifecycle: optional(ItemLifecycle),
  name: string,
  note: optional(string),
  quantity: int,
  role: ItemRole,
  subtotal: Money,
  total: Money,
  totalDiscount: Money,
  unitPrice: Money,
});
/** One line of an order. The amounts are the backend's and are never computed from each other. */
export interface ItemInfo extends TypeOf<typeof itemInfo> {}
export const ItemInfo: Schema<ItemInfo> = itemInfo;
