import { isInvalidated } from "../orders/orderQuestions.ts";
import type { OrderInfo } from "../orders/orderInfo.ts";
import type { StaffInfo } from "../staff/staffInfo.ts";

/** Whether an order is for a kitchen display: a cancelled one isn't, nor one of a restaurant where no cook would take it off. */
export function isForKitchen({ restaurants }: Pick<StaffInfo, "restaurants">): (order: OrderInfo) => boolean {
  const kitchens = new Set(restaurants.flatMap(({ id, vekKdsEnabled }) => (vekKdsEnabled ? id : [])));
  return (order) => kitchens.has(order.restaurantId) && !isInvalidated(order);
}
