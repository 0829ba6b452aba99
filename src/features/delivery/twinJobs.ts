import { Money } from "../../core/money.ts";
import { equal, optional, record, string } from "../../core/schema.ts";
import { startInBackground, startTask } from "../../core/task.ts";
import { onceJustDyn } from "../../fennic/dynamic.ts";
import { DeliveryRef, DestinationSummary } from "../../model/delivery/deliveryJob.ts";
import type { DeliveryJob, DeliveryJobInfo } from "../../model/delivery/deliveryJob.ts";
import { RestaurantId } from "../../model/ids.ts";
import type { DeliveryJobId } from "../../model/ids.ts";
import type { DeliveryState } from "../../stores/deliveryStore.ts";
import type { Session } from "../session.ts";
import { commandResult } from "./deliveryCommands.ts";
import { isUnassignedAwaiting } from "./jobs.ts";

const contents = record({
  customerRemarks: optional(string),
  deliveryRef: DeliveryRef,
  destination: DestinationSummary,
  note: optional(string),
  paymentDue: Money,
  restaurantId: RestaurantId,
  value: optional(Money),
});
const sameMinute = (a = 0, b = 0): boolean => Math.abs(a - b) < 60_000;
/** Only ever the earlier one: two people who make the same at once would else cancel each other's. */
const isTwin = (made: DeliveryJob, other: DeliveryJobInfo): boolean =>
  other.deliveryJob.id < made.id &&
  isUnassignedAwaiting(other) &&
  sameMinute(made.createdAt, other.deliveryJob.createdAt) &&
  sameMinute(made.deliveryTime, other.deliveryJob.deliveryTime) &&
  equal(contents, made, other.deliveryJob);

/** By then every terminal has heard of what was made at the same time. */
const patience = 150_000;

/**
 * A browser repeats a call whose connection breaks before the answer: of a job that was made twice by that one is left. For
 * the `follow` of a command that makes one.
 */
export const twinGuard =
  ({ backend, deliveryStore, timer }: Pick<Session, "backend" | "deliveryStore" | "timer">) =>
  (id: DeliveryJobId, { allDeliveryJobInfos: known }: DeliveryState): void => {
    const twin = deliveryStore.state.map(({ allDeliveryJobInfos: jobs }) => {
      const made = jobs.get(id)?.deliveryJob;
      // Somebody may want two alike: the first of them was known.
      const others = [...jobs.values()].filter(({ deliveryJob }) => !known.has(deliveryJob.id));
      return made && others.find((other) => isTwin(made, other))?.deliveryJob.id;
    });
    const cancel = (deliveryJobId: DeliveryJobId): void =>
      startInBackground(async (signal) => {
        const request = { deliveryJobId, deliveryStatus: { tag: "Cancelled" } } as const;
        const answer = commandResult(await backend.changeDeliveryJobStatus(request, signal));
        if (answer.ok) deliveryStore.syncWith(answer.value);
      });
    timer.setTimeout(patience, onceJustDyn(cancel, twin));
    startTask(deliveryStore.syncNow);
  };
