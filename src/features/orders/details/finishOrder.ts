import { isAuthorizationFailure } from "../../../backend/backend.ts";
import { backendErrorText } from "../../../backend/backendErrorText.ts";
import { trackTask } from "../../../core/pageHooks.ts";
import type { Result } from "../../../core/result.ts";
import { beforeClosing } from "../../../device/windowLocks.ts";
import { withClass } from "../../../fennic/dom/props.ts";
import { newCall } from "../../../fennic/call.ts";
import type { Call } from "../../../fennic/call.ts";
import { combine, dynChanges, uniqDyn } from "../../../fennic/dynamic.ts";
import { subscribeEvent } from "../../../fennic/event.ts";
import { translateText } from "../../../i18n/texts.ts";
import { toOrderCompoundId } from "../../../model/orders/orderInfo.ts";
import type { OrderInfo } from "../../../model/orders/orderInfo.ts";
import { isArchived, isAwaitingConfirmation } from "../../../model/orders/orderQuestions.ts";
import { storedOrder } from "../../../stores/orderById.ts";
import type { FooterAction } from "../../../ui/actionMenu.ts";
import { ignoreEarlierTaps } from "../../../ui/dialogStack.ts";
import { iconArchive } from "../../../ui/icons.ts";
import { pinStep } from "../../../ui/pinStep.ts";
import { seeOrder, tellElsewhere } from "./orderPageEnv.ts";
import type { OrderPage } from "./orderPageEnv.ts";
import { overtakenBy } from "./orderRules.ts";
import type { OrderPayment } from "./paymentMethod.ts";
import type { OrderReceipt } from "./receipt.ts";

interface ArchiveFailure {
  readonly isPinRefused: boolean;
  readonly text: string;
}
/** Has the backend put the order away; gives it as it is then. */
async function archiveOrder(
  page: OrderPage,
  staffPIN: number | undefined,
  signal: AbortSignal,
): Promise<Result<OrderInfo, ArchiveFailure>> {
  const { backend, logAnalytics, order, staffInfo } = page;
  logAnalytics("incomingorderdetails_archive");
  const request = { ...toOrderCompoundId(order.read()), staffPIN };
  const answer = await trackTask("archiveOrder", (running) => backend.archiveOrder(request, running), signal);
  if (isAuthorizationFailure(answer)) {
    return { ok: false, error: { isPinRefused: true, text: translateText("views.newOrder.authorizationFailed") } };
  }
  if (answer.ok && answer.value.success) {
    const { staffId, username: staffName } = staffInfo;
    const archivization = { tag: "Archivization", staffId, staffName } as const;
    return { ok: true, value: { ...order.read(), lifecycle: "Archived", archivization } };
  }
  const stored = await storedOrder(page, toOrderCompoundId(order.read()), signal);
  if (stored.ok && isArchived(stored.value)) return stored;
  const text = backendErrorText(answer.ok ? { tag: "Refused" } : answer.error);
  return { ok: false, error: { isPinRefused: false, text: `${translateText("order.actions.archive")}: ${text}` } };
}

interface OrderFinishing extends Pick<Call, "isRunning"> {
  readonly actions: readonly FooterAction[];
}
/** PIN, payment, receipt, archive: each step looks at the order anew, as others may be at it too. */
export function orderFinishing(page: OrderPage, payment: OrderPayment, receipt: OrderReceipt): OrderFinishing {
  const { fiscal, isOpen, order, orderArchived, orderStore, showMessage, staffInfo } = page;
  const { canFinish, comesWithFinish, offer } = receipt;
  let begun = order.read();
  let isReceiptDue = false;

  const archiving = newCall(
    (staffPIN: number | undefined, signal) => beforeClosing(archiveOrder(page, staffPIN, signal)),
    {
      follow(archived) {
        orderStore.addOrder(archived);
        const text = translateText("views.incomingOrderDetails.archivedMessage");
        if (isOpen()) showMessage(text, seeOrder(page));
        else tellElsewhere(page, text);
        fiscal.mArchivedOpenCashDrawerD.read()?.();
      },
      done: orderArchived,
      failed({ isPinRefused, text }) {
        if (isPinRefused) pin.refused();
        else showMessage(text);
      },
      tell: ({ text }) => tellElsewhere(page, text),
    },
  );

  function unlessOvertaken(step: () => void): void {
    const now = order.read();
    const isTotalKnown = now.total === begun.total || now.total === payment.agreedTotal();
    const overtaken =
      overtakenBy(begun, now) ?? (isTotalKnown ? undefined : "views.incomingOrderDetails.paymentChanged");
    if (overtaken) showMessage(translateText(overtaken));
    else step();
  }
  const pin = pinStep(staffInfo.isSharedAccount, (staffPIN) => {
    function archive(): void {
      isReceiptDue = false; // a refused PIN doesn't bring the question back
      unlessOvertaken(() => archiving.run(staffPIN));
    }
    const settle = (): void =>
      isReceiptDue && comesWithFinish.read() ? offer.run({ andThen: archive, otherwise: archive }) : archive();
    payment.before(() => unlessOvertaken(settle));
  });
  // "Finish" comes to where "Accept" was, perhaps below a finger, when a colleague has been faster.
  let answeredAt = -Infinity;
  subscribeEvent(
    () => (answeredAt = performance.now()),
    dynChanges(uniqDyn(order.dynamic.map(isAwaitingConfirmation))),
  );
  const start = (withReceipt: boolean) => (): void => {
    if (performance.now() - answeredAt < 500) return;
    if (offer.isRunning.read() || archiving.isRunning.read()) return;
    begun = order.read();
    isReceiptDue = withReceipt;
    pin.start();
  };

  const button = { place: "Footer", props: [withClass("order-finish"), ignoreEarlierTaps] } as const;
  const finish = {
    label: "order.actions.archive",
    testId: "archive",
    fieldId: "IncomingOrderDetails.archive",
    run: start(false),
  } as const;
  return {
    isRunning: archiving.isRunning,
    actions: [
      { ...finish, place: "Footer", isAvailable: comesWithFinish },
      {
        ...finish,
        ...button,
        icon: iconArchive,
        isAvailable: combine(canFinish, comesWithFinish, (can, isWithReceipt) => can && !isWithReceipt),
      },
      {
        ...button,
        label: "order.actions.archiveAndFiscalize",
        icon: iconArchive,
        testId: "archiveAndFiscalize",
        fieldId: "IncomingOrderDetails.archiveAndFiscalize",
        isAvailable: comesWithFinish,
        run: start(true),
      },
    ],
  };
}
