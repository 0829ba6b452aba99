/*
 * Splits a cart's lines into the products to order and the tracking records about them, which
 * `trackingId` ties together.
 */
import type { ProductItem } from "../../model/checkout/checkoutRequest.ts";
import type { CheckoutTrackingData } from "../../model/checkout/tracking.ts";
import type { Cart } from "./cart.ts";

export const checkoutItems = ({ products }: Cart): readonly ProductItem[] =>
  products.map(({ checkoutTrackingItem, key, note, quantity }) => ({
    note,
    productKey: key,
    quantity,
    trackingId: checkoutTrackingItem?.trackingId,
  }));

/**
 * A line without a tracking item is left out here, while `checkoutItems` still lists it, with
 * `trackingId` undefined.
 */
export const checkoutTrackingData = ({ products }: Cart): CheckoutTrackingData => ({
  items: products.flatMap(({ checkoutTrackingItem }) => checkoutTrackingItem ?? []),
});
