import { noMoney } from "../../../core/money.ts";
import type { Money } from "../../../core/money.ts";
import type { Result } from "../../../core/result.ts";
import { equal, optional, record } from "../../../core/schema.ts";
import type { TypeOf } from "../../../core/schema.ts";
import { startInBackground } from "../../../core/task.ts";
import type { UTCTime } from "../../../core/utcTime.ts";
import { sendInTurn } from "../../../device/windowLocks.ts";
import { newCall } from "../../../fennic/call.ts";
import type { Call } from "../../../fennic/call.ts";
import type { Dynamic } from "../../../fennic/dynamic.ts";
import { translateText } from "../../../i18n/texts.ts";
import { isChanging } from "../../../model/checkout/outgoingOrder.ts";
import type { DeliveryPaymentMethod } from "../../../model/delivery/deliveryJob.ts";
import { toOrderCompoundId } from "../../../model/orders/orderInfo.ts";
import type { OrderInfo } from "../../../model/orders/orderInfo.ts";
import { PaymentMethod, SplitPaymentInfo } from "../../../model/orders/payment.ts";
import { liveOrder, storedOrder } from "../../../stores/orderById.ts";
import { makeDialog } from "../../../ui/dialog.ts";
import { deliveryPaymentMethodDialog } from "../../delivery/paymentMethodDialog.ts";
import { invoiceCheck, tryUpdateInvoice } from "../../invoices/editedInvoice.ts";
import { tellElsewhere } from "./orderPageEnv.ts";
import type { OrderPage } from "./orderPageEnv.ts";
import { canEditInvoice, isPaymentOpen, overtakenBy } from "./orderRules.ts";

const Payment = record({ paymentMethod: PaymentMethod, splitPaymentInfo: optional(SplitPaymentInfo) });
type Payment = TypeOf<typeof Payment>;

const paymentLabel = (): string => translateText("order.attributes.paymentMethod");

/** Where the dialog starts. */
function choiceOf({ paymentMethod: method, splitPaymentInfo }: Payment): DeliveryPaymentMethod {
  if (method === "Card" || method === "BankTransfer") return { tag: method };
  if (method !== "CashAndCard") return { tag: "Cash" };
  const { cardAmount = noMoney, cashAmount = noMoney } = splitPaymentInfo ?? {};
  return { tag: "Mixed", cardAmount, cashAmount };
}
const paymentOf = (choice: DeliveryPaymentMethod): Payment =>
  choice.tag === "Mixed"
    ? { paymentMethod: "CashAndCard", splitPaymentInfo: { ...choice, tag: "SplitPaymentInfo" } }
    : { paymentMethod: choice.tag, splitPaymentInfo: undefined };

type Answer = Awaited<ReturnType<OrderPage["backend"]["changeOrderPaymentMethod"]>>;
function failureOf(answer: Answer): string | undefined {
  if (!answer.ok) return answer.error;
  return answer.value.ok ? undefined : answer.value.error.map(({ message }) => message).join(", ");
}

/** Once the live data show that the order is paid so since then. */
const shownPayment = (page: OrderPage, chosen: Payment, since: UTCTime): Dynamic<true | undefined> =>
  liveOrder(page, page.order.read().id).map(
    (now) => (now !== undefined && now.updatedAt > since && equal(Payment, now, chosen)) || undefined,
  );

/** Has the backend change how the order is paid; says whether there was anything to change. What it refuses must be on no receipt. */
async function changePayment(page: OrderPage, chosen: Payment, signal: AbortSignal): Promise<Result<boolean, string>> {
  const { backend, deliveryStore, order, reload, showMessage } = page;
  const begun = order.read();
  if (equal(Payment, begun, chosen)) return { ok: true, value: false };
  /** Unless the order shows something newer. */
  const replace = (old: Payment, { paymentMethod, splitPaymentInfo }: Payment): void =>
    order.modify((now) => (equal(Payment, now, old) ? { ...now, paymentMethod, splitPaymentInfo } : now));
  replace(begun, chosen);
  const request = { ...toOrderCompoundId(begun), ...chosen };
  // After the other changes of deliveries: the driver would owe cash for what was paid by card.
  const answer = await sendInTurn(
    deliveryStore,
    (running) => backend.changeOrderPaymentMethod(request, running),
    signal,
  );
  const error = failureOf(answer);
  if (answer.ok && answer.value.ok) deliveryStore.syncWith(answer.value.value);
  const stored = answer.ok ? undefined : await storedOrder(page, toOrderCompoundId(begun), signal);
  const isStored =
    (stored?.ok && equal(Payment, stored.value, chosen)) || shownPayment(page, chosen, begun.updatedAt).read();
  if (error !== undefined && !isStored) {
    replace(chosen, begun);
    return { ok: false, error };
  }
  replace(begun, chosen); // live data may have come in between
  const isSettledElsewhere = order.read().paymentMethod !== chosen.paymentMethod;
  if (isSettledElsewhere) showMessage(translateText("views.incomingOrderDetails.paymentChanged"));
  reload();
  return { ok: true, value: true };
}

/** What staff are asked, and what they want to do next. */
interface Asked {
  readonly begun: OrderInfo;
  readonly choice: DeliveryPaymentMethod;
  readonly andThen: (() => void) | undefined;
}
export interface OrderPayment extends Pick<Call, "isRunning"> {
  readonly change: () => void;
  /** Runs the next step as soon as it is settled how the order is paid, also when the page has gone by then. */
  readonly before: (next: () => void) => void;
  /** The total for which staff have last settled it here. */
  readonly agreedTotal: () => Money | undefined;
}
export function orderPayment(page: OrderPage): OrderPayment {
  const { networkError, order, owedWork, showMessage, staffInfo } = page;
  const checkInvoice = invoiceCheck();
  let next: (() => void) | undefined;
  /** Whatever sum staff have confirmed for this total, they aren't asked again. */
  let agreedTotal: Money | undefined;
  let since = order.read().updatedAt;
  const changing = newCall(
    async (chosen: Payment, signal) => {
      const before = order.read();
      since = before.updatedAt;
      const result = await changePayment(page, chosen, signal);
      if (result.ok) agreedTotal = before.total;
      else next = undefined;
      return result;
    },
    {
      effect: (chosen) => shownPayment(page, chosen, since),
      follow(isChanged) {
        if (isChanged && canEditInvoice(order.read(), staffInfo)) {
          startInBackground((later) => tryUpdateInvoice(page, order.read(), later, true));
        }
        const step = next;
        next = undefined;
        step?.();
      },
      failed: networkError,
      tell: (error) => tellElsewhere(page, `${paymentLabel()}: ${error}`),
    },
  );

  const ask = makeDialog<Asked>(({ begun, choice: initialPaymentMethod, andThen }, close) => {
    function changePaymentMethod(choice: DeliveryPaymentMethod): void {
      const now = order.read();
      const overtaken = overtakenBy(begun, now);
      if (overtaken) return showMessage(translateText(overtaken));
      const chosen = paymentOf(choice);
      const isSettledElsewhere = !equal(Payment, now, begun) && !equal(Payment, now, chosen);
      if (isSettledElsewhere || now.total !== begun.total) {
        showMessage(translateText("views.incomingOrderDetails.paymentChanged"));
        if (!isSettledElsewhere) ask({ begun: now, choice, andThen });
        return;
      }
      next = andThen;
      changing.run(chosen);
    }
    function submit(choice: DeliveryPaymentMethod): void {
      const now = order.read();
      const changesInvoice = canEditInvoice(now, staffInfo) && !equal(Payment, now, paymentOf(choice));
      checkInvoice(changesInvoice, () => changePaymentMethod(choice));
    }
    const { currency, total: paymentDue } = begun;
    deliveryPaymentMethodDialog({ changePaymentMethod: submit, currency, paymentDue, initialPaymentMethod }, close);
  });
  function open(andThen?: () => void): void {
    const begun = order.read();
    ask({ begun, choice: choiceOf(begun), andThen });
  }
  /** A change of the order that is still being sent from here brings another sum, and the payment as it was. */
  function unlessChanging(step: () => void): void {
    const sent = owedWork.orders.all().find(({ work }) => isChanging(order.read().id, work));
    if (sent) showMessage(`${sent.work.label}: ${translateText("views.newOrder.notSentYet")}`);
    else step();
  }
  return {
    isRunning: changing.isRunning,
    agreedTotal: () => agreedTotal,
    change: () =>
      unlessChanging(() => {
        if (!changing.isRunning.read()) open();
      }),
    before: (step) =>
      unlessChanging(() => {
        if (changing.isRunning.read()) next ??= step;
        else if (isPaymentOpen(order.read(), agreedTotal)) open(step);
        else step();
      }),
  };
}
