import { translateWith } from "../../../i18n/texts.ts";
import type { DeliveryJobId } from "../../../model/ids.ts";
import type { DeliveryState } from "../../../stores/deliveryStore.ts";
import type { Session } from "../../session.ts";
import { keepUnassignedSelection } from "../jobs.ts";
import { jobName } from "../jobTexts.ts";

interface JobsRequest {
  readonly deliveryJobIds: readonly DeliveryJobId[];
}
/** For handing picked jobs on: without those that somebody else has taken or cancelled since, of which staff are told. */
export const withFreeJobs =
  ({ networkError }: Pick<Session, "networkError">) =>
  <Q extends JobsRequest>(request: Q, { allDeliveryJobInfos: jobs }: DeliveryState): Q | string => {
    const free = keepUnassignedSelection(jobs, new Set(request.deliveryJobIds));
    const taken = request.deliveryJobIds.filter((id) => !free.has(id)).map((id) => jobName(jobs, id));
    if (taken.length === 0) return request;
    const message = translateWith("views.delivery.trips.takenMeanwhile", { deliveries: taken.join(", ") });
    if (free.size === 0) return message;
    networkError(message);
    return { ...request, deliveryJobIds: [...free] };
  };
