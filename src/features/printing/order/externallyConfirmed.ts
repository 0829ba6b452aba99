import { array, equal } from "../../../core/schema.ts";
import { startTask } from "../../../core/task.ts";
import { combine, constDyn, forEachDyn, uniqDynBy } from "../../../fennic/dynamic.ts";
import type { Dynamic } from "../../../fennic/dynamic.ts";
import { OrderInfo } from "../../../model/orders/orderInfo.ts";
import type { OrderStore } from "../../../stores/orderStore.ts";
import { orderPrintRequest } from "../orderPrintRequest.ts";
import type { PrintRequestSources } from "../orderPrintRequest.ts";
import type { OrderPrintRequest } from "../printService.ts";
import type { PrinterStore } from "../printers/printerStore.ts";
import type { OrderChange } from "./changedItems.ts";
import { printOrderOnManagedPrinters } from "./printOrder.ts";
import type { OrderPrintEnv } from "./printOrder.ts";

type Orders = readonly OrderInfo[];

/**
 * Orders that are new or differ from their version before, which comes along. Nothing more is printed of a cancelled one,
 * and the terminal at which staff cancel an order prints that itself.
 */
export const orderChanges = (before: Orders, now: Orders): readonly OrderChange[] =>
  now.flatMap((order) => {
    const mPreviousOrder = before.find(({ id }) => id === order.id);
    const isOver = (mPreviousOrder ?? order).invalidation !== undefined;
    const isCancelledByStaff = order.invalidation?.originator.tag === "RestaurantStaff";
    if (isOver || isCancelledByStaff || (mPreviousOrder && equal(OrderInfo, mPreviousOrder, order))) return [];
    return { order, mPreviousOrder };
  });

interface ExternallyConfirmedEnv extends PrintRequestSources {
  readonly autoPrint: Dynamic<boolean>;
  readonly makeEnv: (request: OrderPrintRequest) => OrderPrintEnv;
  readonly printerStore: Pick<PrinterStore, "printers" | "whenLoaded">;
  readonly orderStore: Pick<OrderStore, "currentOrders" | "initialized">;
  /** Tells staff of a failure. */
  readonly onFailure: (error: unknown) => void;
}

/**
 * Prints on this terminal's printers what an integration confirms, as nobody accepts these orders at a terminal. Those that
 * were there before the program are printed already.
 */
export function startExternallyConfirmedOrdersPrintTask(env: ExternallyConfirmedEnv): void {
  const { autoPrint, makeEnv, printerStore, orderStore, onFailure } = env;

  async function print(change: OrderChange, signal: AbortSignal): Promise<void> {
    await printerStore.whenLoaded(signal);
    const own = printerStore.printers.read().filter((printer) => printer.operatedByThisTerminal);
    if (own.length === 0) return;
    const printEnv = makeEnv(await orderPrintRequest(env, change.order, signal));
    await printOrderOnManagedPrinters(printEnv, constDyn(own), change, signal);
  }
  async function printAll(changes: readonly OrderChange[], signal: AbortSignal): Promise<void> {
    for (const change of changes) await print(change, signal).catch(onFailure);
  }

  const isConfirmedOutside = ({ confirmation }: OrderInfo): boolean => confirmation?.source.tag === "APIIntegration";
  const sameOrders = (a: Orders, b: Orders): boolean => equal(array(OrderInfo), a, b);
  const orders = uniqDynBy(
    sameOrders,
    orderStore.currentOrders.map((all) => all.filter(isConfirmedOutside)),
  );
  let before: { readonly orders: Orders; readonly isComplete: boolean } | undefined;
  forEachDyn(
    (now) => {
      const changes = before?.isComplete && now.isComplete ? orderChanges(before.orders, now.orders) : [];
      before = now;
      if (changes.length > 0 && autoPrint.read()) startTask((signal) => printAll(changes, signal));
    },
    combine(orders, orderStore.initialized, (list, isComplete) => ({ orders: list, isComplete })),
  );
}
