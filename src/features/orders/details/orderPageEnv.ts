import type { Day } from "../../../core/day.ts";
import type { UTCTime } from "../../../core/utcTime.ts";
import type { Dynamic } from "../../../fennic/dynamic.ts";
import type { Ref } from "../../../fennic/ref.ts";
import { translateText } from "../../../i18n/texts.ts";
import type { OrderInfo } from "../../../model/orders/orderInfo.ts";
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
