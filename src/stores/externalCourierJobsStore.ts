import { debugLog } from "../core/log.ts";
import { int } from "../core/schema.ts";
import { SortedMap } from "../core/sortedMap.ts";
import type { UTCTime } from "../core/utcTime.ts";
import { mapUniqDyn, newRootDynamic } from "../fennic/dynamic.ts";
import type { Dynamic } from "../fennic/dynamic.ts";
import type { ExternalCourierJob } from "../model/delivery/externalCourier.ts";
import type { OrderId } from "../model/ids.ts";
import { ExternalCourierJobsUpdate } from "../model/liveData.ts";
import type { ExternalCourierJobsStore } from "./deliveryStore.ts";
import { liveStore } from "./liveStore.ts";
import type { LiveSource } from "./liveStore.ts";
import { courierJobKind, withNews } from "./mergeDeliveries.ts";

type CourierJobs = ReadonlyMap<number, ExternalCourierJob>;

/** The job that stands for an order: the booked one, else one that came to nothing, of which staff must learn. */
function jobOfOrder(order: OrderId, jobs: CourierJobs): ExternalCourierJob | undefined {
  const ofOrder = [...jobs.values()].filter(({ orderId }) => orderId === order);
  const cameToNothing = ({ courier }: ExternalCourierJob): boolean =>
    courier.info.state.tag === "Cancelled" || courier.info.state.tag === "Rejected";
  return ofOrder.find(({ isAccepted }) => isAccepted) ?? ofOrder.find(cameToNothing);
}
export const courierJobsOf = (
  jobs: Dynamic<CourierJobs>,
): Pick<ExternalCourierJobsStore, "externalCourierJobs" | "findJobByOrderId"> => ({
  externalCourierJobs: jobs,
  findJobByOrderId: (order) => mapUniqDyn((held) => jobOfOrder(order, held), jobs),
});

/** Follows the jobs of outside couriers until the scope ends. */
export function newExternalCourierJobsStore(
  source: LiveSource & { readonly currentTimeD: Dynamic<UTCTime> },
): ExternalCourierJobsStore {
  const held = newRootDynamic<CourierJobs>(new SortedMap(int));
  const live = liveStore({
    ...source,
    kind: "ExternalCourierJobs",
    value: ExternalCourierJobsUpdate,
    take({ jobs }) {
      debugLog("New external courier jobs after LQ update");
      held.modify((before) => withNews(courierJobKind, before, jobs, source.currentTimeD.read()));
    },
    unreadable: (error) => debugLog(`New external courier jobs after LQ update failed with decoding error${error}`),
  });
  return { ...live, ...courierJobsOf(held.dynamic) };
}
