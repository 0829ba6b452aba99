import "../delivery.css";
import "../deliveryDialogs.css";
import { enumeration, optional } from "../../../core/schema.ts";
import type { TypeOf } from "../../../core/schema.ts";
import { whenDyn } from "../../../fennic/dom/dynWidget.ts";
import { withClass } from "../../../fennic/dom/props.ts";
import { constDyn } from "../../../fennic/dynamic.ts";
import { newRef } from "../../../fennic/ref.ts";
import { fieldWithId, optionalSelectOptions, selectChoices, selectOption } from "../../../form/fieldOperations.ts";
import { formGroup, formGroupField } from "../../../form/formLayout.ts";
import { mdcRadioList } from "../../../form/mdcRadio.ts";
import { mdcSelectField } from "../../../form/mdcSelect.ts";
import { translateText } from "../../../i18n/texts.ts";
import { FailureReason } from "../../../model/delivery/deliveryJob.ts";
import type { DeliveryStatus } from "../../../model/delivery/deliveryJob.ts";
import type { DeliveryJobStatusChange } from "../../../model/delivery/deliveryRequests.ts";
import { plainDiv } from "../../../ui/elements.ts";
import { formDialog } from "../../../ui/formDialog.ts";
import { deliveryStatusLabel } from "../deliveryStatus.ts";

const Outcome = enumeration(["InDelivery", "Delivered", "NotDelivered"]);
type Outcome = TypeOf<typeof Outcome>;

export interface StatusDialog {
  readonly status: DeliveryStatus;
  /** Whether the driver may turn out to be still on the way. */
  readonly withInDelivery: boolean;
  /** Why a delivery can fail. */
  readonly reasons: readonly FailureReason[];
  readonly changeStatus: (status: DeliveryJobStatusChange) => void;
}

/** The body of a dialog that asks what has become of a delivery. */
export function deliveryStatusDialog(options: StatusDialog, close: () => void): void {
  const { status, withInDelivery, reasons, changeStatus } = options;
  const offered: readonly Outcome[] = withInDelivery
    ? ["InDelivery", "Delivered", "NotDelivered"]
    : ["Delivered", "NotDelivered"];
  const outcome = newRef<Outcome>(offered.find((one) => one === status.tag) ?? "Delivered");
  const reason = newRef<FailureReason | undefined>(undefined);
  function submit(): void {
    const tag = outcome.read();
    const failureReason = tag === "NotDelivered" ? reason.read() : undefined;
    changeStatus(tag === "InDelivery" ? { tag } : { tag, failureReason });
    close();
  }

  const title = translateText("_core_types.delivery.deliveryJobs.status");
  formDialog({ title, submit, close, testId: "CompleteDialog" }, () => {
    const choices = constDyn(offered.map((one) => selectOption(deliveryStatusLabel({ tag: one }), one)));
    mdcRadioList({
      field: fieldWithId("CompleteDialog.status", selectChoices(outcome, Outcome, choices)),
      groupName: "delivery-job-complete-status",
      testId: "CompleteDialog",
      props: [withClass("status-choice dialog-options list-auto-height list-auto-height--slim")],
    });
    const given = reasons.map((one) => selectOption(one.reason ?? "", one));
    const reasonChoices = constDyn(optionalSelectOptions(translateText("delivery.failureReasons.none"), given));
    const field = selectChoices(reason, optional(FailureReason), reasonChoices);
    // In an element that is always there: the kit moves a list that stands alone.
    plainDiv(() =>
      whenDyn(
        outcome.dynamic.map((one) => one === "NotDelivered"),
        () =>
          formGroup([withClass("delivery-reason")], () =>
            formGroupField(() =>
              mdcSelectField({
                field: fieldWithId("CompleteDialog.failureReason", field),
                label: translateText("delivery.failureReasons.reason"),
              }),
            ),
          ),
      ),
    );
  });
}
