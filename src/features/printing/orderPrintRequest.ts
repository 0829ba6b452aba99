import { firstOf } from "../../core/task.ts";
import { untilJust } from "../../fennic/untilJust.ts";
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
  const menu = menuStore.menusFull.map((menus) => menus.get(restaurantId));
  if (!menu.read()) {
    // Without its menu no kitchen would get the order. It may come while the answer to the request for it is lost.
    await firstOf<unknown>([(own) => menuStore.syncNow(own), (own) => untilJust(menu, own)], signal);
  }
  const { catalogue } = menu.read() ?? emptyMenu;
  return { restaurantId, catalogue, siteUrl: staffRestaurantOfOrder(order, staffInfo)?.siteUrl };
}
