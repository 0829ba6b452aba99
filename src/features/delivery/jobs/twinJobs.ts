import { Money } from "../../../core/money.ts";
import { equal, optional, record, string } from "../../../core/schema.ts";
import { startTask } from "../../../core/task.ts";
import { isSameMinute } from "../../../core/utcTime.ts";
import { onceJustDyn } from "../../../fennic/dynamic.ts";
import { translateWith } from "../../../i18n/texts.ts";
import { DeliveryRef, DestinationSummary } from "../../../model/delivery/deliveryJob.ts";
import type { DeliveryJob, DeliveryJobInfo } from "../../../model/delivery/deliveryJob.ts";
import { RestaurantId } from "../../../model/ids.ts";
import type { DeliveryJobId } from "../../../model/ids.ts";
import type { DeliveryState } from "../../../stores/deliveryStore.ts";
import { simpleMessage } from "../../../ui/messageBox.ts";
import type { Session } from "../../session.ts";
import { jobTimeAndAddressText } from "../jobTexts.ts";

const contents = record({
  customerRemarks: optional(string),
  deliveryRef: DeliveryRef,
  destination: DestinationSummary,
  note: optional(string),
  paymentDue: Money,
  restaurantId: RestaurantId,
  value: optional(Money),
});
/** Only ever the earlier one: of two people who make the same at once, one is to hear of it. */
const isTwin = (made: DeliveryJob, { deliveryJob: other }: DeliveryJobInfo): boolean =>
  other.id < made.id &&
  other.status.tag !== "Cancelled" &&
  isSameMinute(made.createdAt, other.createdAt) &&
  isSameMinute(made.deliveryTime, other.deliveryTime) &&
  equal(contents, made, other);

/** So many milliseconds the live data have to show what was made at the same time. */
const patience = 30_000;

/**
 * For the `follow` of a command that makes a job: tells staff when there are two. A browser repeats a call whose connection
 * breaks before the answer, but a colleague may have wanted just the same: only people can say whether one has to go.
 */
export const tellOfTwin =
  ({ deliveryStore, openMessageBox, timer, tz }: Pick<Session, "deliveryStore" | "openMessageBox" | "timer" | "tz">) =>
  (id: DeliveryJobId, { allDeliveryJobInfos: known }: DeliveryState): void => {
    const twin = deliveryStore.state.map(({ allDeliveryJobInfos: jobs }) => {
      const made = jobs.get(id)?.deliveryJob;
      return made && [...jobs.values()].find((other) => !known.has(other.deliveryJob.id) && isTwin(made, other));
    });
    function tell(job: DeliveryJobInfo): void {
      const name = [job.deliveryJob.destination.name, jobTimeAndAddressText(tz, job)].filter(Boolean).join(", ");
      const message = translateWith("views.delivery.deliveryJobDetails.enteredTwice", { name });
      openMessageBox(simpleMessage({ title: undefined, message }));
    }
    timer.setTimeout(patience, onceJustDyn(tell, twin));
    startTask(deliveryStore.syncNow);
  };
