import { sortByReferenceOrder } from "../../../core/arrays.ts";
import { array, equal } from "../../../core/schema.ts";
import { el } from "../../../fennic/dom/builder.ts";
import { dynWidgetWith } from "../../../fennic/dom/dynWidget.ts";
import { withClass } from "../../../fennic/dom/props.ts";
import { combine, dynChanges, holdUniqDynBy, uniqDyn, uniqDynBy } from "../../../fennic/dynamic.ts";
import type { Dynamic } from "../../../fennic/dynamic.ts";
import { subscribeEvent } from "../../../fennic/event.ts";
import { newRef } from "../../../fennic/ref.ts";
import { DeliveryJobInfo } from "../../../model/delivery/deliveryJob.ts";
import { DeliveryJobId } from "../../../model/ids.ts";
import type { TripId } from "../../../model/ids.ts";
import { mdcListDiv } from "../../../ui/elements.ts";
import { moveArrayItem, sortableList } from "../../../ui/sortableList.ts";
import type { Session } from "../../session.ts";
import { deliveryCommand } from "../deliveryCommands.ts";
import { tripJobView } from "../jobs/jobRow.ts";
import type { JobRowEnv } from "../jobs/jobRow.ts";
import type { TripWithDriver } from "../trips.ts";

interface TripStopsEnv
  extends Pick<Session, "backend" | "deliveryStore" | "networkError">, Pick<JobRowEnv, "clock" | "tz"> {
  readonly details: Dynamic<TripWithDriver>;
  readonly tripId: TripId;
  readonly openDeliveryJob: (id: DeliveryJobId) => void;
}

type Jobs = readonly DeliveryJobInfo[];
type JobIds = readonly DeliveryJobId[];
const idsOf = (jobs: Jobs): JobIds => jobs.map(({ deliveryJob }) => deliveryJob.id);
const sameIds = (a: JobIds, b: JobIds): boolean => equal(array(DeliveryJobId), a, b);

/** Without what no row shows: the answer to a drag changes it, and mustn't take the next row from under the finger. */
const drawn = ({ deliveryJob, distanceFromRestaurant }: DeliveryJobInfo): DeliveryJobInfo => ({
  deliveryJob: { ...deliveryJob, index: 0, note: undefined, updatedAt: deliveryJob.createdAt },
  distanceFromRestaurant,
});

/** The order of the stops, which staff can change. */
function stopOrder({ details, tripId, ...env }: TripStopsEnv) {
  const stored = holdUniqDynBy(
    sameIds,
    details.map(({ jobs }) => idsOf(jobs)),
  );
  /** As somebody has just put them, until the store has it: the next drag goes on from there. */
  const wished = newRef<JobIds | undefined>(undefined);
  const forget = (): void => wished.write(undefined);
  const reorder = deliveryCommand(env, "reorderTripDeliveryJobs", {
    done() {
      if (sameIds(stored.read(), wished.read() ?? [])) forget();
    },
    failed: forget,
  });
  subscribeEvent(() => {
    if (!reorder.isRunning.read()) forget();
  }, dynChanges(stored));
  return {
    order: combine(stored, wished.dynamic, (held, own) => own ?? held),
    change: (deliveryJobIds: JobIds): void => {
      wished.write(deliveryJobIds);
      reorder.run({ tripId, deliveryJobIds });
    },
  };
}

/** Where the trip leads. The list is one element, built anew as a whole: the sorting moves its rows by itself. */
export function tripStops(env: TripStopsEnv): void {
  const { details } = env;
  const { order, change } = stopOrder(env);
  const status = uniqDyn(details.map(({ trip }) => trip.status));
  const jobs = uniqDynBy(
    (a, b) => equal(array(DeliveryJobInfo), a, b),
    combine(details, order, (now, ids) =>
      sortByReferenceOrder(({ deliveryJob }) => deliveryJob.id, ids, now.jobs.map(drawn)),
    ),
  );
  dynWidgetWith(
    combine(jobs, status, (shown, now) => ({
      shown,
      isNew: now === "New",
      isOpen: now === "New" || now === "InProgress",
    })),
    ({ shown, isNew, isOpen }) => {
      const sorting = sortableList({
        draggable: ".sortable-item",
        handle: ".list__drag-handle",
        onEnd: ({ oldDraggableIndex, newDraggableIndex }) =>
          change(moveArrayItem(oldDraggableIndex, newDraggableIndex, idsOf(shown))),
      });
      const props = [withClass("delivery-rows delivery-rows--stops")];
      mdcListDiv(isOpen ? [...props, withClass("list--sortable"), sorting] : props, () => {
        for (const job of shown) {
          const showStatus = !isNew || job.deliveryJob.status.tag === "Cancelled";
          el("div", [withClass("sortable-item")], () => tripJobView({ ...env, showStatus }, job));
        }
      });
    },
  );
}
