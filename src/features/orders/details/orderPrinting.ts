import { startInBackground } from "../../../core/task.ts";
import type { Task } from "../../../core/task.ts";
import type { OrderInfo } from "../../../model/orders/orderInfo.ts";
import { orderPrintRequest } from "../../printing/orderPrintRequest.ts";
import type { Session } from "../../session.ts";

type OrderPrintEnv = Pick<Session, "menuStore" | "print" | "staffInfo">;

// The print service tells staff when one of these fails.

export const orderTicket =
  (env: OrderPrintEnv, order: OrderInfo): Task<void> =>
  async (signal) =>
    env.print.printOrder(await orderPrintRequest(env, order, signal), order, signal);

/** What has changed in an order. */
export const orderChangePrintout =
  (env: OrderPrintEnv, change: { readonly old: OrderInfo; readonly new: OrderInfo }): Task<void> =>
  async (signal) =>
    env.print.printOrderChange({ ...(await orderPrintRequest(env, change.new, signal)), ...change }, signal);

export const printOrderTicket = (env: OrderPrintEnv, order: OrderInfo): void =>
  startInBackground(orderTicket(env, order));
