import { Money } from "../../core/money.ts";
import { array, bool, int, optional, record, sum, string } from "../../core/schema.ts";
import type { Schema, SumOf, TypeOf } from "../../core/schema.ts";
import { RestaurantId } from "../ids.ts";
import { DeliveryAddress, DineInLocation } from "../places.ts";
import { ItemAttributes } from "./itemAttributes.ts";
import { Badge } from "./sideRecords.ts";

const orderFulfillmentMethod = sum({
  Delivery: {
    deliveryAddress: DeliveryAddress,
    deliveryCost: Money,
    deliveryCostForRestaurant: optional(Money),
    deliveryZoneName: optional(string),
  },
  Takeaway: { pickupCode: optional(string) },
  DineIn: { location: optional(DineInLocation) },
  CourierPickup: { deliveryFee: Money, pickupCode: optional(string) },
});
/** How a caller's last order reached them; the order record has a type of its own for this. */
export type OrderFulfillmentMethod = SumOf<typeof orderFulfillmentMethod>;
export const OrderFulfillmentMethod: Schema<OrderFulfillmentMethod> = orderFulfillmentMethod;

const itemSummary = record({ attributes: ItemAttributes, name: string, note: optional(string), quantity: int });
export interface ItemSummary extends TypeOf<typeof itemSummary> {}
export const ItemSummary: Schema<ItemSummary> = itemSummary;

const orderSummary = record({ fulfillmentMethod: OrderFulfillmentMethod, items: array(ItemSummary) });
export interface OrderSummary extends TypeOf<typeof orderSummary> {}
export const OrderSummary: Schema<OrderSummary> = orderSummary;

const restaurantPhoneCall = record({
  isActive: bool,
  lastOrder: optional(OrderSummary),
  phoneNumber: string,
  recentlyOrderedItems: array(string),
  restaurantId: RestaurantId,
  userBadge: optional(Badge),
  userFullname: optional(string),
  userOrdersCount: optional(int),
});
/** An incoming call with what is known of the caller. */
export interface RestaurantPhoneCall extends TypeOf<typeof restaurantPhoneCall> {}
export const RestaurantPhoneCall: Schema<RestaurantPhoneCall> = restaurantPhoneCall;

const getUnclaimedRestaurantsPhoneCalls = record({ restaurantIds: array(RestaurantId) });
export interface GetUnclaimedRestaurantsPhoneCalls extends TypeOf<typeof getUnclaimedRestaurantsPhoneCalls> {}
export const GetUnclaimedRestaurantsPhoneCalls: Schema<GetUnclaimedRestaurantsPhoneCalls> =
  getUnclaimedRestaurantsPhoneCalls;

const claimPhoneCall = record({ phoneNumber: string, restaurantId: RestaurantId });
export interface ClaimPhoneCall extends TypeOf<typeof claimPhoneCall> {}
export const ClaimPhoneCall: Schema<ClaimPhoneCall> = claimPhoneCall;
