import { emptyMenu } from "../../model/menu/menuDocument.ts";
import type { OrderInfo } from "../../model/orders/orderInfo.ts";
import { staffRestaurantOfOrder } from "../../model/orders/orderQuestions.ts";
import type { StaffInfo } from "../../model/staff/staffInfo.ts";
import type { MenuStore } from "../../stores/menuStore.ts";
import type { OrderPrintRequest } from "./printService.ts";

export interface PrintRequestSources {
  readonly menuStore: Pick<MenuStore, "menusFull" | "syncNow">;
  readonly staffInfo: StaffInfo;
}

/** Gathers what the print service must know to print an order. */
export async function orderPrintRequest(
  { menuStore, staffInfo }: PrintRequestSources,
  order: OrderInfo,
  signal: AbortSignal,
): Promise<OrderPrintRequest> {
  const { restaurantId } = order;
  const { menusFull, syncNow } = menuStore;
  if (!menusFull.read().has(restaurantId)) await syncNow(signal); // without its menu no kitchen would get the order
  const { catalogue } = menusFull.read().get(restaurantId) ?? emptyMenu;
  return { restaurantId, catalogue, siteUrl: staffRestaurantOfOrder(order, staffInfo)?.siteUrl };
}
