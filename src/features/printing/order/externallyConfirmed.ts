import { array, equal } from "../../../core/schema.ts";
import { readStorageItemMaybe } from "../../../core/storage.ts";
import type { Storage } from "../../../core/storage.ts";
import { startTask } from "../../../core/task.ts";
import { hostTimer } from "../../../core/timer.ts";
import type { UTCTime } from "../../../core/utcTime.ts";
import { inWindowTurn } from "../../../device/windowLocks.ts";
import { combine, constDyn, forEachDyn, uniqDynBy } from "../../../fennic/dynamic.ts";
import type { Dynamic } from "../../../fennic/dynamic.ts";
import { subscribeEvent } from "../../../fennic/event.ts";
import { storeOrRemove } from "../../../fennic/persistent.ts";
import { tickEvery } from "../../../fennic/tickEvery.ts";
import type { OrderId } from "../../../model/ids.ts";
import { OrderInfo } from "../../../model/orders/orderInfo.ts";
import { isCurrent, isInvalidated } from "../../../model/orders/orderQuestions.ts";
import { orderTitle } from "../../../model/orders/orderTexts.ts";
import type { OrderChange } from "../../../model/owedKinds.ts";
import { userItems } from "../../../model/storedItems.ts";
import type { OrderStore } from "../../../stores/orderStore.ts";
import type { AllOwedWork, Owed, Parts } from "../../../stores/owedWork.ts";
import { showPrintingFailed, showUntilRead } from "../dispatch/printErrors.ts";
import type { OpenMessageBox } from "../dispatch/printErrors.ts";
import { orderPrintRequest } from "../orderPrintRequest.ts";
import type { PrintRequestSources } from "../orderPrintRequest.ts";
import type { OrderPrintRequest } from "../printService.ts";
import type { PrinterStore } from "../printers/printerStore.ts";
import { dueOnLaterDay } from "../shouldPrintOrderNow.ts";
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

export interface ExternallyConfirmedEnv extends PrintRequestSources {
  readonly makeEnv: (request: OrderPrintRequest) => OrderPrintEnv;
  readonly printerStore: Pick<PrinterStore, "printers" | "whenLoaded">;
  readonly orderStore: Pick<OrderStore, "allOrders" | "currentOrders" | "initialized" | "plannedOrders">;
  /** Of the terminal's windows one prints. */
  readonly isOurDuty: Dynamic<boolean>;
  readonly userStorage: Storage;
  readonly owedWork: Pick<AllOwedWork, "orderChanges">;
  readonly now: () => UTCTime;
  readonly openMessageBox: OpenMessageBox;
}

const isConfirmedOutside = ({ confirmation }: OrderInfo): boolean => confirmation?.source.tag === "APIIntegration";
const idsOf = (orders: Orders): readonly OrderId[] => orders.map(({ id }) => id);

interface Seen {
  /** Whose first ticket needn't be printed any more, also after a restart; absent at the very first start. */
  readonly known: readonly OrderId[] | undefined;
  /** The orders as they were last; absent at the start. */
  readonly before: Orders | undefined;
}
interface Look {
  readonly orders: Orders;
  /** For a later day, on which they get their ticket. */
  readonly planned: Orders;
  readonly now: UTCTime;
  /** When the program was started: the orders may take a while to come. */
  readonly begun: UTCTime;
}
const longestRestart = 10 * 60_000;
/** What is to be printed of the orders, and whose first ticket isn't any more after that. */
export function ticketsDue({ before, known }: Seen, { begun, now, orders, planned }: Look) {
  const fromStart = begun - 1000; // the backend may keep whole seconds
  /** An order confirmed long before the start has been cooked without a ticket, unless it is for later. */
  function isFresh({ confirmation, requestedFulfillmentTime: due = now }: OrderInfo): boolean {
    const { confirmedAt } = confirmation!;
    return known ? confirmedAt > Math.min(begun, now) - longestRestart || due > now : confirmedAt > fromStart;
  }
  const isDue = ({ mPreviousOrder, order }: OrderChange): boolean =>
    mPreviousOrder !== undefined || (!known?.includes(order.id) && (before !== undefined || isFresh(order)));
  function isMoved({ id, requestedFulfillmentTime: due }: OrderInfo): boolean {
    if (!before) return true; // perhaps while the program was closed
    const old = before.find((one) => one.id === id);
    return old !== undefined && old.requestedFulfillmentTime !== due;
  }
  const others = new Set([...idsOf(orders), ...idsOf(planned.filter(isMoved))]);
  // The live data of a window that takes over may be older, and still have them.
  const gone = (known ?? []).filter((id) => !others.has(id)).slice(0, 100);
  return { changes: orderChanges(before ?? [], orders).filter(isDue), known: [...idsOf(orders), ...gone] };
}

/**
 * Prints on this terminal's printers what an integration confirms, as nobody accepts these orders at a terminal. Those that
 * were there before the program are printed already.
 */
export function startExternallyConfirmedOrdersPrintTask(env: ExternallyConfirmedEnv): void {
  const { makeEnv, printerStore, orderStore, isOurDuty, now, openMessageBox, userStorage } = env;
  const owed = env.owedWork.orderChanges;
  const showFailure = showUntilRead(openMessageBox);

  async function print(noted: OrderChange, signal: AbortSignal, parts: Parts): Promise<void> {
    // While a new day's ticket waits for its printer the order may change, or be over.
    const order = parts.leave ? orderStore.currentOrders.read().find(({ id }) => id === noted.order.id) : noted.order;
    if (!order) return;
    const change = { ...noted, order };
    try {
      await printerStore.whenLoaded(signal);
      const own = printerStore.printers.read().filter((printer) => printer.operatedByThisTerminal);
      if (own.length === 0) return;
      const printEnv = makeEnv({ ...(await orderPrintRequest(env, change.order, signal)), parts });
      const told = { ...printEnv, showFailure, openMessageBox() {} }; // a printer's own box doesn't name the order
      await printOrderOnManagedPrinters(told, constDyn(own), change, signal);
    } catch (error) {
      showPrintingFailed(showFailure, error, orderTitle(change.order));
    }
  }
  /** Each by itself: a printer that is silent holds up only its own tickets. */
  const printOwed = ({ id }: Pick<Owed<OrderChange>, "id">): void =>
    startTask((signal) => owed.settle(id, print, signal));
  /** One list after the other: what has been seen and isn't noted would never come out. Gives what was left before. */
  const note = (
    work: readonly Pick<Owed<OrderChange>, "id" | "work">[],
    { isFirst, keep }: { readonly isFirst: boolean; readonly keep: () => void },
    signal: AbortSignal,
  ): Promise<readonly Owed<OrderChange>[]> =>
    inWindowTurn(
      "orders confirmed outside",
      async (running) => {
        if (isFirst) await owed.renew(); // another window has had this duty
        const left = isFirst ? owed.all() : [];
        for (const { id, work: one } of work) {
          const due = one.mPreviousOrder ? undefined : dueOnLaterDay(env.staffInfo, one.order);
          await owed.inTurn(id, (change) => (change.read() ? undefined : change.write(one, due)), running);
        }
        keep();
        return left;
      },
      signal,
    );

  const sameOrders = (a: Orders, b: Orders): boolean => equal(array(OrderInfo), a, b);
  /** One that is cancelled leaves the current ones, and the kitchen must hear of it. */
  const orders = uniqDynBy(
    sameOrders,
    combine(orderStore.currentOrders, orderStore.allOrders, (current, all) =>
      [...current, ...all.filter((order) => isInvalidated(order) && !isCurrent(order))].filter(isConfirmedOutside),
    ),
  );
  const begun = now();
  const item = userItems.externallyConfirmedOrders;
  let seen: Seen = { before: undefined, known: undefined };
  forEachDyn(
    ({ list, isComplete, isOurs }) => {
      if (!isComplete) return;
      if (!isOurs) return void (seen = { before: undefined, known: idsOf(list) });
      const isFirst = !seen.before;
      if (isFirst) seen = { ...seen, known: readStorageItemMaybe(item, userStorage) ?? seen.known };
      const look = { begun, now: now(), orders: list, planned: orderStore.plannedOrders.read() };
      const { changes, known } = ticketsDue(seen, look);
      seen = { before: list, known };
      const work = changes.map((change) => ({ id: `${change.order.id} ${change.order.updatedAt}`, work: change }));
      startTask(async (signal) => {
        const left = await note(work, { isFirst, keep: () => storeOrRemove(item, userStorage, known) }, signal);
        for (const one of [...left, ...work]) printOwed(one);
      });
    },
    combine(orders, orderStore.initialized, isOurDuty, (list, isComplete, isOurs) => ({ list, isComplete, isOurs })),
  );
  /** The printers of a new day's tickets may be on by now. */
  function tryAgain(): void {
    if (seen.before) owed.all().forEach(printOwed);
  }
  subscribeEvent(tryAgain, tickEvery(hostTimer, 60_000));
}
