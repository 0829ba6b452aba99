import { array, number, record } from "../../core/schema.ts";
import type { Schema, TypeOf } from "../../core/schema.ts";
import { RestaurantId } from "../../model/ids.ts";
import type { OrderInfo } from "../../model/orders/orderInfo.ts";

const liveOrderToConfirm = record({
  restaurantId: RestaurantId,
  /** The portal's. */
  orderId: number,
  /** Minutes from the decision to the delivery. */
  duration: number,
});
/** An accepted order of which the portal doesn't know yet. */
interface LiveOrderToConfirm extends TypeOf<typeof liveOrderToConfirm> {}
export const LiveOrdersToConfirm: Schema<readonly LiveOrderToConfirm[]> = array<LiveOrderToConfirm>(liveOrderToConfirm);

function toConfirm(order: OrderInfo): LiveOrderToConfirm | undefined {
  const { originV2: origin, externalConfirmationStatus, externalId, confirmation, invalidation, restaurantId } = order;
  if (origin.tag !== "ExternalIntegration" || origin.externalOrderOrigin !== "Takeaway") return undefined;
  if (invalidation || externalConfirmationStatus === "Delivered") return undefined;
  if (confirmation?.status.tag !== "Accepted") return undefined;
  const orderId = Number.parseFloat(externalId?.externalId ?? "");
  if (!Number.isFinite(orderId)) return undefined;
  return { restaurantId, orderId, duration: (confirmation.status.deliveryTime - confirmation.confirmedAt) / 60_000 };
}

export const ordersToConfirm = (orders: readonly OrderInfo[]): readonly LiveOrderToConfirm[] =>
  orders.flatMap((order) => toConfirm(order) ?? []);
