import { array, enumeration, optional, record, sum } from "../../core/schema.ts";
import type { Schema, SumOf, TypeOf } from "../../core/schema.ts";
import { UUID } from "../../core/uuid.ts";

export const CrossSellingKind = enumeration(["Automatic", "Manual"]);
export type CrossSellingKind = TypeOf<typeof CrossSellingKind>;

/** Where a suggestion was taken: in the product creator or in the cart. */
export const CrossSellingPlace = enumeration(["Creator", "Cart"]);
export type CrossSellingPlace = TypeOf<typeof CrossSellingPlace>;

const itemList = sum({
  Menu: [],
  CrossSelling: { kind: optional(CrossSellingKind), place: CrossSellingPlace },
  LastOrder: [],
});
/** Where a cart line came from. */
export type ItemList = SumOf<typeof itemList>;
export const ItemList: Schema<ItemList> = itemList;

const checkoutTrackingItem = record({ list: optional(ItemList), trackingId: UUID });
export interface CheckoutTrackingItem extends TypeOf<typeof checkoutTrackingItem> {}
export const CheckoutTrackingItem: Schema<CheckoutTrackingItem> = checkoutTrackingItem;

const checkoutTrackingData = record({ items: array(CheckoutTrackingItem) });
export interface CheckoutTrackingData extends TypeOf<typeof checkoutTrackingData> {}
export const CheckoutTrackingData: Schema<CheckoutTrackingData> = checkoutTrackingData;
