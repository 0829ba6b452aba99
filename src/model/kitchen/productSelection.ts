import { enumeration, optional, sum } from "../../core/schema.ts";
import type { Schema, SumOf, TypeOf } from "../../core/schema.ts";
import { intMap, set } from "../../core/sortedMap.ts";
import { MenuEntityId } from "../../core/uuid.ts";
import { RestaurantId } from "../ids.ts";

export const allSelectionFulfillments = ["DineIn", "TakeawayAndDelivery"] as const;
/** The side of the business that a rule applies to. */
export const SelectionFulfillment = enumeration(allSelectionFulfillments);
export type SelectionFulfillment = TypeOf<typeof SelectionFulfillment>;

const productSelection = sum({
  EveryProductFromCategory: {
    category: MenuEntityId,
    fulfillmentMethod: optional(SelectionFulfillment),
    restaurant: RestaurantId,
  },
  SingleProduct: {
    fulfillmentMethod: optional(SelectionFulfillment),
    product: MenuEntityId,
    restaurant: RestaurantId,
  },
});
/** Sends products to a printer or the kitchen display; without a fulfilment it holds for both sides. */
export type ProductSelection = SumOf<typeof productSelection>;
export const ProductSelection: Schema<ProductSelection> = productSelection;

const side = { fulfillmentMethod: SelectionFulfillment, restaurant: RestaurantId };

const everyOtherProduct = sum({ EveryOtherProduct: side });
/** Selects the lines that match nothing in the catalogue. */
export type EveryOtherProduct = SumOf<typeof everyOtherProduct>;
export const EveryOtherProduct: Schema<EveryOtherProduct> = everyOtherProduct;

const everyPackagingContainer = sum({ EveryPackagingContainer: side });
export type EveryPackagingContainer = SumOf<typeof everyPackagingContainer>;
export const EveryPackagingContainer: Schema<EveryPackagingContainer> = everyPackagingContainer;

const additionalProducts = sum({ AdditionalProductsInPrintedOrder: { category: MenuEntityId, ...side } });
/** Lists a category's lines briefly when they are not selected themselves. */
export type AdditionalProductsInPrintedOrder = SumOf<typeof additionalProducts>;
export const AdditionalProductsInPrintedOrder: Schema<AdditionalProductsInPrintedOrder> = additionalProducts;

/** The products or categories that existed when a choice of dishes was last saved: anything newer counts as chosen. */
export const KnownEntities = intMap(RestaurantId, set(MenuEntityId));
export type KnownEntities = TypeOf<typeof KnownEntities>;
