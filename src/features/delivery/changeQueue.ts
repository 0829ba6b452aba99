import type { Methods, Request } from "../../backend/methods.ts";
import { isInUse } from "../../core/turns.ts";
import { sendInTurn } from "../../device/windowLocks.ts";
import { translateText, translateWith } from "../../i18n/texts.ts";
import type { DeliveryJobId, TripId } from "../../model/ids.ts";
import type { DeliveryState, DeliveryStore } from "../../stores/deliveryStore.ts";
import { deliveryPaymentMethodShortLabel, deliveryStatusLabel, tripStatusLabel } from "./deliveryStatus.ts";
import { tripJobs } from "./jobs.ts";
import { jobName } from "./jobTexts.ts";

type Wishes = { readonly [N in keyof Methods]?: (request: Request<Methods[N]>) => string };
/** What staff want, in a word. A change that isn't here matters to no other: a note, the order of the stops. */
const wishes: Wishes = {
  assignDeliveryJobsToTrip: () => translateText("views.delivery.deliveryJobsList.assignToTrip"),
  assignDriverToJobs: () => translateText("views.delivery.tripDetails.assignDriver"),
  assignDriverToTrip: () => translateText("views.delivery.tripDetails.assignDriver"),
  changeDeliveryJobStatus: ({ deliveryStatus }) => deliveryStatusLabel(deliveryStatus),
  changePaymentMethod: ({ paymentMethod }) => deliveryPaymentMethodShortLabel(paymentMethod),
  changeTripStatus: ({ tripStatus }) => tripStatusLabel(tripStatus),
  createNewTrip: () => translateText("views.delivery.deliveryJobsList.assignToTrip"),
};
type Name = keyof Methods;

interface Subjects {
  readonly deliveryJobId?: DeliveryJobId;
  readonly deliveryJobIds?: readonly DeliveryJobId[];
  readonly tripId?: TripId | undefined;
}
/** What a change is about, as the queue compares it, and as staff call it. */
function subjectsOf(name: Name, { deliveryJobId, deliveryJobIds, tripId }: Subjects, state: DeliveryState) {
  const jobs = deliveryJobIds ?? (deliveryJobId === undefined ? [] : [deliveryJobId]);
  const trip = tripId === undefined ? undefined : state.trips.get(tripId);
  const ofTrip = name === "changeTripStatus" && trip ? tripJobs(state.allDeliveryJobInfos, trip.id) : [];
  const tripName = trip && translateWith("delivery.trips.name", { id: `${trip.displayedId}` });
  return {
    about: [...jobs, ...ofTrip.map(({ deliveryJob }) => deliveryJob.id)].map((id) => `job ${id}`),
    trip: tripId === undefined ? [] : [`trip ${tripId}`],
    called: jobs.length > 0 ? jobs.map((id) => jobName(state.allDeliveryJobInfos, id)).join(", ") : tripName,
  };
}

/** A change that has failed, with all that hasn't been sent because of it. */
interface Failure {
  readonly name: string;
  readonly unsent: string[];
}
/** One change of deliveries, from the press until its outcome is known. */
export interface Change {
  readonly kind: Name;
  /** "P10: Delivered" */
  readonly name: string;
  readonly about: ReadonlySet<string>;
  /** Those before it without which it would do something else than staff mean. */
  readonly basis: readonly Change[];
  failure: Failure | undefined;
}

/** By session. */
const ongoing = new WeakMap<DeliveryStore, Set<Change>>();

/** Whether the later one counts on the earlier: a payment never does, and of two wishes for one thing the last holds. */
const countsOn = (kind: Name, about: ReadonlySet<string>, earlier: Change): boolean =>
  kind !== "changePaymentMethod" &&
  (kind !== earlier.kind || kind === "changeTripStatus") &&
  [...earlier.about].some((one) => about.has(one));

export function newChange<N extends Name>(kind: N, request: Request<Methods[N]>, store: DeliveryStore): Change {
  const wish = wishes[kind] as ((request: Request<Methods[N]>) => string) | undefined;
  if (!wish) return { kind, name: "", about: new Set(), basis: [], failure: undefined };
  const { about: jobs, called, trip } = subjectsOf(kind, request as Subjects, store.state.read());
  const about = new Set([...jobs, ...trip]);
  const basis = [...(ongoing.get(store) ?? [])].filter((earlier) => countsOn(kind, about, earlier));
  return { kind, name: `${called}: ${wish(request)}`, about, basis, failure: undefined };
}

/** Why the change mustn't be sent: one that it counts on has failed. */
export function whyUnsent(change: Change): string | undefined {
  const failure = change.basis.find((earlier) => earlier.failure)?.failure;
  if (!failure) return undefined;
  change.failure = failure;
  failure.unsent.push(change.name);
  return translateWith("views.delivery.unsentChanges", { failed: failure.name, unsent: failure.unsent.join("; ") });
}

/**
 * Begins the change once all that staff of this session have changed before has its outcome: on a slow connection calls overtake
 * each other. At once when there is none. `begin` gives the end of the change.
 */
export function inChangeTurn(store: DeliveryStore, change: Change, begin: () => Promise<unknown>): void {
  const changes = ongoing.get(store) ?? new Set();
  ongoing.set(store, changes.add(change));
  const begun = isInUse(store) ? undefined : begin();
  void sendInTurn(store, () => begun ?? begin()).then(() => changes.delete(change));
}
