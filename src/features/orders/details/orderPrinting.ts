import { runLoggingFailure, startTask } from "../../../core/task.ts";
import { emptyMenu } from "../../../model/menu/menuDocument.ts";
import type { OrderInfo } from "../../../model/orders/orderInfo.ts";
import { staffRestaurantOfOrder } from "../../../model/orders/orderQuestions.ts";
import type { OrderPrintRequest } from "../../printing/printService.ts";
import type { OrderPageEnv } from "./currentOrder.ts";

type PrintEnv = Pick<OrderPageEnv, "menuStore" | "print" | "staffInfo">;

/** Where an order belongs, and what its ticket needs of that restaurant. */
export async function orderPrintRequest(
  { menuStore, staffInfo }: PrintEnv,
  order: OrderInfo,
  signal: AbortSignal,
): Promise<OrderPrintRequest> {
  const { restaurantId } = order;
  const { menusFull, syncNow } = menuStore;
  if (!menusFull.read().has(restaurantId)) await syncNow(signal); // without its menu no kitchen would get the order
  const { catalogue } = menusFull.read().get(restaurantId) ?? emptyMenu;
  return { restaurantId, catalogue, siteUrl: staffRestaurantOfOrder(order, staffInfo)?.siteUrl };
}

/** Prints an order's ticket in the background. The print service tells staff when that fails. */
export function printOrderTicket(env: PrintEnv, order: OrderInfo): void {
  const print = async (signal: AbortSignal): Promise<void> =>
    env.print.printOrder(await orderPrintRequest(env, order, signal), order, signal);
  startTask((signal) => runLoggingFailure(print, signal));
}
