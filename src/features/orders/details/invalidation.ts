import { isAuthorizationFailure } from "../../../backend/backend.ts";
import type { JsonRpcCallError } from "../../../backend/jsonRpc.ts";
import type { Result } from "../../../core/result.ts";
import { beforeClosing } from "../../../device/windowLocks.ts";
import { newCall } from "../../../fennic/call.ts";
import type { Call } from "../../../fennic/call.ts";
import { whenDyn } from "../../../fennic/dom/dynWidget.ts";
import { combine, constDyn, forEachDyn, uniqDyn } from "../../../fennic/dynamic.ts";
import type { Dynamic } from "../../../fennic/dynamic.ts";
import { newRef } from "../../../fennic/ref.ts";
import { nonEmptyTextConverter } from "../../../form/converters.ts";
import { mdcTextField, requiredSignClass } from "../../../form/mdcTextField.ts";
import { newTextEntry } from "../../../form/textEntry.ts";
import { translateText } from "../../../i18n/texts.ts";
import type { Invalidation } from "../../../model/orders/confirmation.ts";
import type { OrderInfo } from "../../../model/orders/orderInfo.ts";
import { isInvalidated } from "../../../model/orders/orderQuestions.ts";
import type { InvalidateOrderResponse } from "../../../model/orders/orderRequests.ts";
import { latestOrder } from "../../../stores/orderById.ts";
import type { PageAction } from "../../../ui/actionMenu.ts";
import { alertBox } from "../../../ui/alertBox.ts";
import type { AlertKind } from "../../../ui/alertBox.ts";
import { dialogWhileJust } from "../../../ui/dialog.ts";
import { formDialog } from "../../../ui/formDialog.ts";
import { iconClose } from "../../../ui/icons.ts";
import { pinStep } from "../../../ui/pinStep.ts";
import { showOrderStatus } from "../orderAttributes.ts";
import { tellElsewhere } from "./orderPageEnv.ts";
import type { OrderPage } from "./orderPageEnv.ts";
import { canInvalidateOrder } from "./orderRules.ts";
import { cancelledHere, printOwedCancellation } from "./owedPrinting.ts";

type Answer = Result<InvalidateOrderResponse, JsonRpcCallError>;

type InvalidationOutcome = "InvalidationUnauthorized" | "InvalidationNotApplied" | "InvalidationFailed";
/** The cancellation, or why there is none. */
function invalidationOf(answer: Answer): Result<Invalidation, InvalidationOutcome> {
  if (isAuthorizationFailure(answer)) return { ok: false, error: "InvalidationUnauthorized" };
  if (!answer.ok) return { ok: false, error: "InvalidationFailed" };
  const { invalidation } = answer.value;
  return invalidation ? { ok: true, value: invalidation } : { ok: false, error: "InvalidationNotApplied" };
}

const setOrderInvalidation = (invalidation: Invalidation, order: OrderInfo): OrderInfo => ({
  ...order,
  invalidation,
  canBeInvalidated: false,
  canBeInvalidatedFromVentarro: false,
});

interface Cancellation {
  readonly reason: string;
  readonly waiterPin: number | undefined;
}
/** Has the backend cancel the order; gives it as it is then. */
async function invalidateOrder(
  page: OrderPage,
  { reason, waiterPin }: Cancellation,
  signal: AbortSignal,
): Promise<Result<OrderInfo, InvalidationOutcome>> {
  const { backend, order, orderStore, owedWork, reload } = page;
  const old = await latestOrder(page, () => order.read(), signal); // a colleague may just have added what the kitchen must hear of, too
  if (isInvalidated(old)) order.write(old); // the live data don't know yet
  if (isInvalidated(order.read())) return { ok: false, error: "InvalidationNotApplied" };
  const { id: orderId, restaurantId } = old;
  await owedWork.cancellations.inTurn(`${orderId}`, (note) => note.write({ old, reason }), signal);
  const answer = await backend.invalidateOrder({ restaurantId, orderId, reason, waiterPin }, signal);
  reload(); // also after a failure: the answer may have been lost
  const invalidation = invalidationOf(answer);
  if (!invalidation.ok) return invalidation;
  const cancelled = setOrderInvalidation(invalidation.value, old);
  order.modify((now) => (isInvalidated(now) ? now : cancelled)); // the live data may have been faster
  orderStore.addOrder(cancelled);
  return { ok: true, value: cancelled };
}

interface CancellationEnding {
  readonly done: () => void;
  readonly failed: (error: InvalidationOutcome) => void;
}
/** Cancels the order; the kitchen's printout follows from it. */
export const orderCancellation = (page: OrderPage, ending: CancellationEnding): Call<Cancellation> =>
  newCall((request: Cancellation, signal) => beforeClosing(invalidateOrder(page, request, signal)), {
    ...ending,
    effect: () => cancelledHere(page, page.order.read().id),
    follow: (cancelled) => printOwedCancellation(page, cancelled),
    tell: () => tellElsewhere(page, translateText("views.incomingOrderDetails.invalidateDialog.error")),
  });

/** Portals whose orders stay open there. */
const portals: readonly string[] = [
  "Portal",
  "Pyszne",
  "PizzaPortal",
] satisfies readonly OrderInfo["originV2"]["tag"][];
const ownApps: readonly string[] = ["Online", "AndroidApp", "IosApp"] satisfies readonly OrderInfo["originV2"]["tag"][];

type NoticeKey = "cannotBeUndone" | "refundOnline" | "portalWarning" | "error" | "deliveryWarning";
function notices({ deliveryStatuses, order }: OrderPage, hasFailed: Dynamic<boolean>): void {
  const notice = (isShown: Dynamic<boolean>, kind: AlertKind, key: NoticeKey): void =>
    whenDyn(isShown, () => alertBox(kind, translateText(`views.incomingOrderDetails.invalidateDialog.${key}`)));
  const ofOrder = (holds: (order: OrderInfo) => boolean): Dynamic<boolean> => order.dynamic.map(holds);
  notice(constDyn(true), "warning", "cannotBeUndone");
  notice(
    ofOrder(({ paymentMethod, originV2 }) => paymentMethod === "Online" && ownApps.includes(originV2.tag)),
    "warning",
    "refundOnline",
  );
  notice(
    ofOrder(({ originV2 }) => portals.includes(originV2.tag)),
    "warning",
    "portalWarning",
  );
  notice(hasFailed, "error", "error");
  notice(
    deliveryStatuses.map((jobs) => jobs.some(({ deliveryJobStatus }) => deliveryJobStatus.tag !== "Awaiting")),
    "warning",
    "deliveryWarning",
  );
}

/** Cancels an order that has been accepted. */
export function orderInvalidation(page: OrderPage): PageAction {
  const { clock, order, showMessage, staffInfo } = page;
  const isOpen = newRef<true | undefined>(undefined);
  const hasFailed = newRef(false);
  const reason = newTextEntry({
    fieldId: "OrderInvalidationDialog.invalidationReason",
    converter: nonEmptyTextConverter(translateText("generic.errors.nonEmpty")),
  });
  const open = (): void => {
    if (!isOpen.read()) isOpen.write(true);
  };

  const cancellation = orderCancellation(page, {
    done() {
      isOpen.write(undefined);
      showOrderStatus();
    },
    failed(error) {
      if (isInvalidated(order.read())) {
        isOpen.write(undefined);
        return tellCancelled();
      }
      hasFailed.write(true);
      if (error === "InvalidationUnauthorized") pin.refused();
      else open();
    },
  });
  const tellCancelled = (): void => showMessage(translateText("views.incomingOrderDetails.alreadyCancelled"));
  const pin = pinStep(staffInfo.isSharedAccount, (waiterPin) => {
    if (isInvalidated(order.read())) return tellCancelled(); // while the PIN was asked for
    const entered = reason.value.read();
    if (!entered.ok) return open();
    hasFailed.write(false);
    cancellation.run({ reason: entered.value, waiterPin });
  });
  function submit(): void {
    reason.submit();
    if (staffInfo.isSharedAccount) isOpen.write(undefined);
    pin.start();
  }

  dialogWhileJust(isOpen, (_, close) =>
    formDialog(
      {
        title: translateText("views.incomingOrderDetails.invalidateDialog.dialogTitle"),
        submit,
        close,
        testId: "OrderInvalidationDialog",
        isRunning: cancellation.isRunning,
      },
      () => {
        const label = translateText("views.incomingOrderDetails.invalidateDialog.reason");
        mdcTextField({ field: reason.input, label, props: [requiredSignClass] });
        notices(page, hasFailed.dynamic);
      },
    ),
  );
  forEachDyn(
    (isOver) => {
      if (!isOver || !isOpen.read() || cancellation.isRunning.read()) return;
      isOpen.write(undefined);
      tellCancelled();
    },
    uniqDyn(order.dynamic.map(isInvalidated)),
  );

  return {
    label: "views.incomingOrderDetails.invalidateDialog.menuItem",
    icon: iconClose,
    testId: "Order.orderDetailsContextMenu.invalidate",
    analyticsId: "incomingorderdetails_invalidateorder",
    isAvailable: combine(order.dynamic, clock, canInvalidateOrder),
    run() {
      hasFailed.write(false);
      open();
    },
  };
}
