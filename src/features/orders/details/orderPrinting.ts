import { runLoggingFailure, startTask } from "../../../core/task.ts";
import type { OrderInfo } from "../../../model/orders/orderInfo.ts";
import { orderPrintRequest } from "../../printing/orderPrintRequest.ts";
import type { OrderPageEnv } from "./currentOrder.ts";

type PrintEnv = Pick<OrderPageEnv, "menuStore" | "print" | "staffInfo">;

/** Prints an order's ticket in the background. The print service tells staff when that fails. */
export function printOrderTicket(env: PrintEnv, order: OrderInfo): void {
  const print = async (signal: AbortSignal): Promise<void> =>
    env.print.printOrder(await orderPrintRequest(env, order, signal), order, signal);
  startTask((signal) => runLoggingFailure(print, signal));
}
