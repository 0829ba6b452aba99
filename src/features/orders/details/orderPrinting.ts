import type { OrderInfo } from "../../../model/orders/orderInfo.ts";
import type { Parts } from "../../../stores/owedWork.ts";
import { orderPrintRequest } from "../../printing/orderPrintRequest.ts";
import type { Session } from "../../session.ts";

type OrderPrintEnv = Pick<Session, "menuStore" | "print" | "staffInfo">;

/** The print service tells staff when it fails. */
type Printout = (signal: AbortSignal, parts?: Parts) => Promise<void>;

export const orderTicket =
  (env: OrderPrintEnv, order: OrderInfo): Printout =>
  async (signal, parts) =>
    env.print.printOrder({ ...(await orderPrintRequest(env, order, signal)), parts }, order, signal);

/** What has changed in an order. */
export const orderChangePrintout =
  (env: OrderPrintEnv, change: { readonly old: OrderInfo; readonly new: OrderInfo }): Printout =>
  async (signal, parts) =>
    env.print.printOrderChange({ ...(await orderPrintRequest(env, change.new, signal)), ...change, parts }, signal);
