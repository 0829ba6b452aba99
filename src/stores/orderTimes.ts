import type { OrderInfo } from "../model/orders/orderInfo.ts";

/** When the youngest of the orders was placed; earlier than any time when none has one. */
export const latestOrderedAt = (orders: readonly OrderInfo[]): number =>
  orders.reduce((latest, { orderedAt }) => Math.max(latest, orderedAt ?? -Infinity), -Infinity);
