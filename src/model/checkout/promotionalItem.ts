import { Money } from "../../core/money.ts";
import { array, bool, int, optional, record, sum, string } from "../../core/schema.ts";
import type { Schema, SumOf, TypeOf } from "../../core/schema.ts";
import { PromotionId } from "../ids.ts";

const extraDiscountPrize = sum({ PriceDiscount: [Money], PercentageDiscount: [int] });
export type ExtraDiscountPrize = SumOf<typeof extraDiscountPrize>;
export const ExtraDiscountPrize: Schema<ExtraDiscountPrize> = extraDiscountPrize;

const extraDiscount = record({ name: string, prize: ExtraDiscountPrize });
/** A discount that staff grant at the till. */
export interface ExtraDiscount extends TypeOf<typeof extraDiscount> {}
export const ExtraDiscount: Schema<ExtraDiscount> = extraDiscount;

const productReference = record({ productGroupIndex: int, productSequenceNum: int });
/** One unit of a product: its cart line, counted from 0, and its number within the line, counted from 1. */
export interface ProductReference extends TypeOf<typeof productReference> {}
export const ProductReference: Schema<ProductReference> = productReference;

const promotionalItemInput = sum({ FreeProductInput: { selection: string }, NoInput: [] });
/** What was chosen for a promotion: the name of the free product, if it has one to give. */
export type PromotionalItemInput = SumOf<typeof promotionalItemInput>;
export const PromotionalItemInput: Schema<PromotionalItemInput> = promotionalItemInput;

const promotionalItem = record({
  active: bool,
  /** The unit that gets the prize. */
  assignment: optional(ProductReference),
  input: PromotionalItemInput,
  promotionId: PromotionId,
  promotionalItemId: int,
  /** The units that qualify. */
  source: array(ProductReference),
  value: optional(Money),
});
/** A promotion as it applies to an order. */
export interface PromotionalItem extends TypeOf<typeof promotionalItem> {}
export const PromotionalItem: Schema<PromotionalItem> = promotionalItem;
