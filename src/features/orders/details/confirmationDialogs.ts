import { utcToLocalDateTime } from "../../../core/localDateTime.ts";
import { string as textSchema } from "../../../core/schema.ts";
import { newChoiceRef } from "../../../fennic/choiceRef.ts";
import { dynText, el, text } from "../../../fennic/dom/builder.ts";
import type { Prop } from "../../../fennic/dom/builder.ts";
import { attr, attrs, withClass } from "../../../fennic/dom/props.ts";
import { combine, constDyn } from "../../../fennic/dynamic.ts";
import type { Dynamic } from "../../../fennic/dynamic.ts";
import { focusRef, newRef } from "../../../fennic/ref.ts";
import type { Lens, Ref } from "../../../fennic/ref.ts";
import { choiceFieldWithLabels } from "../../../form/fieldOperations.ts";
import { mdcRadioListDialog } from "../../../form/mdcRadio.ts";
import type { PlainKey } from "../../../i18n/keys.ts";
import { translateText, translateTextIn, translateWith } from "../../../i18n/texts.ts";
import { acceptFulfillmentTimeChoices } from "../../../model/checkout/fulfillmentTime.ts";
import type { Confirmation } from "../../../model/orders/confirmation.ts";
import type { OrderInfo } from "../../../model/orders/orderInfo.ts";
import { timeOrDateTimeText } from "../../../model/orders/orderTexts.ts";
import { hasDevelopmentFeature } from "../../../model/staff/permissions.ts";
import { withFieldId } from "../../../ui/action.ts";
import { autofocus, testIdAttr } from "../../../ui/attributes.ts";
import { dialogClose, dialogContent, dialogSurface, dialogTitle, dialogWhileJust } from "../../../ui/dialog.ts";
import { paragraph, plainDiv } from "../../../ui/elements.ts";
import { formDialog } from "../../../ui/formDialog.ts";
import { fulfillmentTimeDialogWidget } from "../../../ui/fulfillmentTimeDialog.ts";
import type { ConfirmationChoice, ConfirmationError } from "./confirmationRules.ts";
import type { OrderPage } from "./orderPageEnv.ts";

type OrderDetailsDialog =
  | { readonly tag: "RejectDialog" | "FulfillmentTimeDialog" | "AcceptWithTimeDialog" }
  | { readonly tag: "ConfirmationErrorDialog"; readonly error: ConfirmationError };
type Shown = OrderDetailsDialog | undefined;

interface Answering {
  readonly choose: (choice: ConfirmationChoice) => void;
  /** An answer is on its way. */
  readonly isRunning: Dynamic<boolean>;
}

const areTiles = (shown: Shown): boolean => shown?.tag === "FulfillmentTimeDialog";
/** The tiles have a dialog of their own. Each of the two that closes leaves the other one open. */
const tiles: Lens<Shown, true | undefined> = {
  get: (shown) => areTiles(shown) || undefined,
  set: (shown, isOpen) => (isOpen ? { tag: "FulfillmentTimeDialog" } : areTiles(shown) ? undefined : shown),
};
const others: Lens<Shown, Shown> = {
  get: (shown) => (areTiles(shown) ? undefined : shown),
  set: (shown, other) => other ?? (areTiles(shown) ? shown : undefined),
};

/** Mounts what asks for the restaurant's answer to an order. At most one of them is open: the one that the ref holds. */
export function confirmationDialogs(page: OrderPage, answering: Answering): Ref<Shown> {
  const { clock, isTablet, order, staffInfo, today } = page;
  const { timezone } = staffInfo;
  const { originV2 } = order.read();
  const dialog = newRef<Shown>(undefined);
  fulfillmentTimeDialogWidget({
    dialogStatus: focusRef(tiles, dialog),
    tzLabel: timezone,
    preorderEnabled: hasDevelopmentFeature(staffInfo, "Preorder"),
    fulfillmentTimeChoices: clock.map((now) => acceptFulfillmentTimeChoices(timezone, originV2, now)),
    isTablet,
    today,
    submit({ id }) {
      if (id.tag === "ASAP") answering.choose({ tag: "AcceptIn", duration: id.minutes });
    },
  });
  dialogWhileJust(focusRef(others, dialog), (shown, hideDialog) => {
    switch (shown.tag) {
      case "FulfillmentTimeDialog":
        return;
      case "AcceptWithTimeDialog":
        return orderAcceptWithTimeDialog(page, answering, hideDialog);
      case "RejectDialog":
        return orderRejectDialog(page, answering, hideDialog);
      case "ConfirmationErrorDialog":
        return confirmationErrorDialog(shown.error, hideDialog);
    }
  });
  return dialog;
}

/** Names an open dialog for outside test drivers. */
export const openDialog = (id: string, body: () => void, props: readonly Prop[] = []): void =>
  el("div", [withClass("mdc-dialog mdc-dialog--open"), attr("id", id), ...props], body);

/** The time that the customer has asked for; it is read again when it is sent, as it can change meanwhile. */
function orderAcceptWithTimeDialog(page: OrderPage, { choose, isRunning }: Answering, hideDialog: () => void): void {
  const { order, staffInfo, today } = page;
  const description = combine(order.dynamic, today, ({ requestedFulfillmentTime: requested }, date) => {
    if (requested === undefined) return undefined;
    const time = timeOrDateTimeText(date, utcToLocalDateTime(requested, staffInfo.timezone));
    return translateWith("views.incomingOrderDetails.acceptWithTimeDialog.descriptionWithDateTime", { time });
  });
  function accept(): void {
    const { requestedFulfillmentTime: deliveryTime } = order.read();
    if (deliveryTime !== undefined) choose({ tag: "AcceptAt", deliveryTime });
  }
  openDialog("order-accept-with-time-dialog", () =>
    formDialog(
      {
        title: translateText("views.incomingOrderDetails.acceptDialog.fulfillmentTime"),
        submit: accept,
        close: hideDialog,
        testId: "AcceptDialog",
        confirmProps: [testIdAttr("acceptConfirm"), autofocus],
        isRunning,
      },
      () => dynText(description),
    ),
  );
}

const rejectReasonKeys = [
  "order.rejectReason.tooManyOrders",
  "order.rejectReason.dishNotFound",
  "order.rejectReason.deliveryProblems",
  "order.rejectReason.unsupportedAddress",
  "order.rejectReason.terminalProblem",
] as const satisfies readonly PlainKey[];
/** In the customer's language: the chosen one is sent to them. */
const orderRejectReasons = ({ locale }: Pick<OrderInfo, "locale">): readonly string[] =>
  rejectReasonKeys.map((key) => translateTextIn(locale, key));

function orderRejectDialog(page: OrderPage, { choose, isRunning }: Answering, hideDialog: () => void): void {
  const reasons = orderRejectReasons(page.order.read());
  const choice = newChoiceRef(textSchema, constDyn(reasons), reasons[0]!);
  function reject(): void {
    page.logAnalytics("incomingorderdetails_reject");
    choose({ tag: "RejectWith", reason: choice.currentChoice.read() });
  }
  openDialog("order-reject-dialog", () =>
    formDialog(
      {
        title: translateText("order.attributes.rejectReason"),
        submit: reject,
        close: hideDialog,
        testId: "RejectDialog",
        confirm: translateText("generic.ok"),
        confirmProps: [testIdAttr("rejectConfirm")],
        isRunning,
      },
      () =>
        mdcRadioListDialog({
          field: choiceFieldWithLabels(choice, (reason) => reason, textSchema),
          groupName: "reject-reasons",
          testId: "OrderRejectionReasonsDialog",
        }),
    ),
  );
}

export function confirmationErrorText(error: ConfirmationError): string {
  switch (error.tag) {
    case "ConfirmRequestFailed":
    case "ConfirmStatusFalse":
      return translateText("views.incomingOrderDetails.confirmationFailed");
    case "AlreadyCancelled":
      return translateText("views.incomingOrderDetails.alreadyCancelled");
    case "AlreadyHandled": {
      const isAccepted = error.confirmation.status.tag === "Accepted";
      return translateText(`views.incomingOrderDetails.${isAccepted ? "alreadyConfirmed" : "alreadyCancelled"}`);
    }
  }
}
/** Who was faster, where it was somebody at a terminal. */
function acceptedBy({ source, status }: Confirmation): string | undefined {
  const name = "staffName" in source ? source.staffName : undefined;
  if (name === undefined || status.tag === "Rejected") return undefined;
  return `${translateText("order.attributes.acceptedBy")}: ${name}`;
}
function confirmationErrorDialog(error: ConfirmationError, hideDialog: () => void): void {
  const winner = error.tag === "AlreadyHandled" ? acceptedBy(error.confirmation) : undefined;
  openDialog(
    "message-dialog",
    () =>
      dialogSurface(() => {
        dialogTitle([attr("id", "message-dialog-title")], () => text(translateText("generic.error")));
        dialogContent(() => {
          paragraph([withClass("u-mt0 u-mb0")], () => text(confirmationErrorText(error)));
          if (winner !== undefined) plainDiv(() => text(winner));
        });
        dialogClose(withFieldId("MessageDialog.close", hideDialog));
      }),
    [attrs({ role: "alertdialog", "aria-labelledby": "message-dialog-title" })],
  );
}
