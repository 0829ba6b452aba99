import type { Day } from "../../../core/day.ts";
import { trackTask } from "../../../core/pageHooks.ts";
import { equal, optional } from "../../../core/schema.ts";
import { scopedTasks } from "../../../core/task.ts";
import type { UTCTime } from "../../../core/utcTime.ts";
import { constDyn, forEachDyn, uniqDynBy } from "../../../fennic/dynamic.ts";
import type { Dynamic } from "../../../fennic/dynamic.ts";
import { newRef } from "../../../fennic/ref.ts";
import type { Ref } from "../../../fennic/ref.ts";
import { translateText } from "../../../i18n/texts.ts";
import { OrderInfo, toOrderCompoundId } from "../../../model/orders/orderInfo.ts";
import type { OrderCompoundId } from "../../../model/orders/orderInfo.ts";
import type { SnackbarAction } from "../../../ui/snackbar.ts";
import type { Session } from "../../session.ts";
import type { OrderDetailsInput } from "../orderDetailsView.ts";

type OfSession =
  | "backend"
  | "deliveryStore"
  | "deliveryVatRate"
  | "embedMapApiKey"
  | "fiscal"
  | "globalInfo"
  | "isTablet"
  | "logAnalytics"
  | "menuStore"
  | "networkError"
  | "now"
  | "openMessageBox"
  | "orderStore"
  | "owedWork"
  | "print"
  | "showMessage"
  | "staffInfo"
  | "timer"
  | "trackEvent";
type OfDetails = "deliveryStatuses" | "editOrder" | "externalCourierJobInfoD";
export interface OrderPageEnv extends Pick<Session, OfSession>, Pick<OrderDetailsInput, OfDetails> {
  /** Opens the order's page, also from others. */
  readonly viewOrder: (order: OrderInfo) => void;
  /** Leads on from an order that has been finished. */
  readonly orderArchived: () => void;
  readonly editInvoice: (mode: "CreateInvoice" | "EditInvoice") => void;
  readonly splitOrder: () => void;
}

/**
 * What the actions on an order get. Each is a function of it that mounts its dialogs and returns what buttons run. What
 * changes the backend or prints must not end with the page: it may use all of this for as long as it takes.
 */
export interface OrderPage extends OrderPageEnv {
  /** The order as the page shows it, with what was changed here ahead of the live data. */
  readonly order: Ref<OrderInfo>;
  /** The page's own, renewed every minute. */
  readonly clock: Dynamic<UTCTime>;
  /** The clock's date where the staff are. */
  readonly today: Dynamic<Day>;
  /** Whether staff are still there: only then may something lead to another page, or ask. */
  readonly isOpen: () => boolean;
  /** Brings what a call has changed, where the live data don't. */
  readonly reload: () => void;
}

/** What a message offers beside its text. */
export const seeOrder = ({ order, viewOrder }: OrderPage): SnackbarAction => ({
  actionText: translateText("generic.snackbar.see"),
  actionHandler: () => viewOrder(order.read()),
});
/** Tells staff what became of an order whose page they have left. */
export function tellElsewhere(page: OrderPage, text: string): void {
  const { id, shortId = String(id) } = page.order.read();
  page.showMessage(`${shortId}: ${text}`, seeOrder(page));
}

/** The order as the backend has it. After a failed call that decides: the answer may have been lost. */
export async function storedOrder({ backend, order }: OrderPage, signal: AbortSignal): Promise<OrderInfo | undefined> {
  const answer = await backend.getOrderDetails(toOrderCompoundId(order.read()), signal);
  return answer.ok ? answer.value.order : undefined;
}

interface CurrentOrder extends Pick<OrderPage, "reload"> {
  /** Absent until the order has been found; from then on the same. */
  readonly order: Dynamic<Ref<OrderInfo> | undefined>;
  /** The backend doesn't give the order, or can't be reached. */
  readonly hasFailed: Dynamic<boolean>;
}

const sameOrder = (a: OrderInfo | undefined, b: OrderInfo | undefined): boolean => equal(optional(OrderInfo), a, b);

/** Follows an order in the live data, and asks the backend for it as long as those don't have it. */
export function currentOrder(
  { backend, orderStore }: Pick<OrderPageEnv, "backend" | "orderStore">,
  ids: OrderCompoundId,
): CurrentOrder {
  const order = newRef<Ref<OrderInfo> | undefined>(undefined);
  const hasFailed = newRef(false);
  function show(now: OrderInfo): void {
    const shown = order.read();
    if (!shown) order.write(newRef(now));
    else if (!sameOrder(shown.read(), now)) shown.write(now);
  }

  const live: Dynamic<OrderInfo | undefined> = orderStore.order?.(ids.orderId) ?? constDyn(undefined);
  // Compared with the live data before it: another order's change would undo what was changed here.
  forEachDyn((now) => now && show(now), uniqDynBy(sameOrder, live));

  const startScoped = scopedTasks();
  let [asked, shownAnswer] = [0, 0]; // an answer that a younger one has overtaken is out of date
  const reload = (): void => {
    if (live.read()) return;
    const mine = ++asked;
    hasFailed.write(false);
    startScoped(async (signal) => {
      const answer = await trackTask("reloadOrder", (running) => backend.getOrderDetails(ids, running), signal);
      if (!answer.ok) return hasFailed.write(true);
      if (mine < shownAnswer || live.read()) return;
      shownAnswer = mine;
      show(answer.value.order);
    });
  };
  reload();
  return { order: order.dynamic, hasFailed: hasFailed.dynamic, reload };
}
