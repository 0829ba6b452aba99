import "../delivery.css";
import { equal, optional } from "../../../core/schema.ts";
import { el, text } from "../../../fennic/dom/builder.ts";
import { dynWidgetWithUniq, refreshDynOn, whenDyn } from "../../../fennic/dom/dynWidget.ts";
import { keyedList } from "../../../fennic/dom/keyedList.ts";
import type { KeyedItem } from "../../../fennic/dom/keyedList.ts";
import { dynAttrWhen, withClass } from "../../../fennic/dom/props.ts";
import { combine, constDyn } from "../../../fennic/dynamic.ts";
import type { Dynamic } from "../../../fennic/dynamic.ts";
import { tickEvery } from "../../../fennic/tickEvery.ts";
import { mdcIndeterminateProgress } from "../../../form/mdcProgress.ts";
import type { PlainKey } from "../../../i18n/keys.ts";
import { translateText, translateWith } from "../../../i18n/texts.ts";
import type { Trip } from "../../../model/delivery/deliveryJob.ts";
import type { DeliveryJobId, StaffId, TripId } from "../../../model/ids.ts";
import { deliveryPart, watchStaleDeliveries } from "../../../stores/deliveryStore.ts";
import { dataFieldId } from "../../../ui/attributes.ts";
import { card, container, listGroup, mainContent, plainDiv } from "../../../ui/elements.ts";
import { iconWith } from "../../../ui/icon.ts";
import { iconAdd } from "../../../ui/icons.ts";
import { actionLink } from "../../../ui/link.ts";
import { listItemLink } from "../../../ui/listItems.ts";
import { defaultToolbar, pageWithToolbarAndMap } from "../../../ui/pageLayout.ts";
import type { PageLayout } from "../../../ui/pageLayout.ts";
import { staticStatusIcon } from "../../../ui/status.ts";
import type { Session } from "../../session.ts";
import { deliveryCommand } from "../deliveryCommands.ts";
import { tripStatusKind, tripStatusLabel } from "../deliveryStatus.ts";
import { jobFilterMatches, tripCompletion } from "../displayFilter.ts";
import { emptyDeliveries } from "../emptyDeliveries.ts";
import { jobFilterControl } from "../filterControl.ts";
import { withFreeJobs } from "../jobs/freeJobs.ts";
import { jobSummaryLine } from "../jobs/jobWidgets.ts";
import type { TripsMode } from "../routeModes.ts";
import { compareTripsWithJobs, tripsWithJobs, TripWithDriver } from "../trips.ts";

type OfSession =
  | "deliveryJobFilter"
  | "deliveryStore"
  | "globalInfo"
  | "isDashboardAvailable"
  | "notifyStaleDelivery"
  | "now"
  | "staffInfo"
  | "timer"
  | "tz";
interface TripListEnv extends Pick<Session, OfSession> {
  readonly mode: TripsMode;
  /** Without a trip: a new one. */
  readonly choose: (id: TripId | undefined) => void;
  readonly isChoosing?: Dynamic<boolean>;
}

interface TripsView {
  readonly title: PlainKey;
  /** Where there is none, one can always add a trip. */
  readonly empty?: PlainKey;
  readonly lists: (trip: Trip, own: StaffId) => boolean;
}
const views: { readonly [M in TripsMode]: TripsView } = {
  AllTrips: {
    title: "views.delivery.trips.titles.trips",
    empty: "views.delivery.trips.noTrips",
    lists: () => true,
  },
  UnassignedTrips: {
    title: "views.delivery.trips.titles.unassignedTrips",
    empty: "views.delivery.trips.noUnassignedTrips",
    lists: ({ driverId, status }) => driverId === undefined && status !== "Cancelled",
  },
  AssignedTrips: {
    title: "views.delivery.trips.titles.assignedTrips",
    empty: "views.delivery.trips.noAssignedTrips",
    lists: ({ driverId }) => driverId !== undefined,
  },
  ChooseTrip: {
    title: "views.delivery.trips.chooseTitle",
    lists: ({ status }) => status === "New",
  },
  MyTrips: {
    title: "delivery.navigation.myTrips",
    empty: "views.delivery.trips.noAssignedTrips",
    lists: ({ driverId }, own) => driverId === own,
  },
};

/** By id, in the order of the page. */
function listedTrips({ deliveryJobFilter, deliveryStore, mode, now, staffInfo, timer, tz }: TripListEnv) {
  const clock = refreshDynOn(now, tickEvery(timer, 60_000));
  const listed = combine(
    deliveryPart("trips", deliveryStore),
    deliveryJobFilter.dynamic,
    clock,
    (trips, filter, time) =>
      new Map(
        [...trips].filter(
          ([, trip]) =>
            views[mode].lists(trip, staffInfo.staffId) &&
            jobFilterMatches({ now: time, tz }, filter, tripCompletion(trip)),
        ),
      ),
  );
  return combine(
    listed,
    deliveryPart("deliveryJobInfos", deliveryStore),
    deliveryPart("drivers", deliveryStore),
    (trips, deliveryJobInfos, drivers) => {
      const entries = [...tripsWithJobs({ trips, deliveryJobInfos, drivers })].sort(compareTripsWithJobs);
      return new Map(entries.map((entry) => [entry.trip.id, entry]));
    },
  );
}

function tripCard({ trip, driver, jobs }: TripWithDriver, { mode, tz }: TripListEnv): void {
  if (mode !== "ChooseTrip") staticStatusIcon(tripStatusKind(trip.status), tripStatusLabel(trip.status));
  plainDiv([withClass("delivery-trip__name")], () =>
    text(translateWith("delivery.trips.name", { id: `${trip.displayedId}` })),
  );
  if (driver && mode !== "MyTrips") plainDiv([withClass("delivery-trip__driver")], () => text(driver.name));
  if (jobs.length === 0) return;
  el("ul", [withClass("delivery-trip__jobs")], () => {
    for (const job of jobs) el("li", [withClass("u-text-truncate")], () => jobSummaryLine(tz, job));
  });
}

function newTripCard({ choose }: TripListEnv): void {
  const props = [withClass("delivery-trip"), dataFieldId("Trips.new")];
  card(() =>
    listItemLink(
      actionLink(() => choose(undefined)),
      props,
      () => {
        iconWith([withClass("mdc-list-item__graphic")], iconAdd);
        plainDiv([withClass("delivery-trip__name")], () => text(translateText("delivery.trips.new")));
      },
    ),
  );
}

function tripCards(env: TripListEnv, trips: Dynamic<ReadonlyMap<TripId, TripWithDriver>>): void {
  const same = (a: TripWithDriver | undefined, b: TripWithDriver | undefined): boolean =>
    equal(optional(TripWithDriver), a, b);
  const item = (id: TripId): KeyedItem => ({
    tag: "div",
    props: [withClass("mdc-card card")],
    body: () =>
      listItemLink(
        actionLink(() => env.choose(id)),
        [withClass("delivery-trip")],
        () => {
          const entry = trips.map((all) => all.get(id));
          dynWidgetWithUniq(same, entry, (shown) => shown && tripCard(shown, env));
        },
      ),
  });
  keyedList({
    tag: "div",
    props: [withClass("delivery-trips")],
    items: trips.map((all) => [...all.keys()]),
    keyOf: (id) => id,
    render: (_, id) => item(id),
  });
}

/** Who drives where. */
export function tripsPage(env: TripListEnv): PageLayout {
  const { deliveryJobFilter, deliveryStore, globalInfo, isChoosing = constDyn(false), mode } = env;
  const { title, empty } = views[mode];
  const trips = listedTrips(env);
  watchStaleDeliveries(deliveryStore, env.notifyStaleDelivery);
  return pageWithToolbarAndMap({
    toolbar: { ...defaultToolbar(globalInfo), title: constDyn(translateText(title)) },
    body: () =>
      mainContent([withClass("background")], () =>
        container([withClass("delivery-page"), dynAttrWhen(isChoosing, "inert", "")], () => {
          whenDyn(isChoosing, mdcIndeterminateProgress);
          if (empty) {
            whenDyn(
              trips.map(({ size }) => size === 0),
              () => emptyDeliveries(env, empty),
            );
          } else listGroup([withClass("delivery-trips")], () => newTripCard(env));
          tripCards(env, trips);
          jobFilterControl(deliveryJobFilter);
        }),
      ),
  });
}

interface ChooseTripEnv extends Omit<TripListEnv, "choose" | "isChoosing" | "mode"> {
  readonly backend: Session["backend"];
  readonly networkError: Session["networkError"];
  readonly deliveryJobIds: readonly DeliveryJobId[];
  /** The trip has the jobs now. */
  readonly assigned: (id: TripId) => void;
}
/** Which trip the jobs are to go with. */
export function chooseTripPage({ deliveryJobIds, assigned, ...env }: ChooseTripEnv): PageLayout {
  let chosen: TripId | undefined;
  const lookAgain = withFreeJobs(env);
  const assignment = deliveryCommand(env, "assignDeliveryJobsToTrip", {
    lookAgain,
    done() {
      if (chosen !== undefined) assigned(chosen);
    },
  });
  const creation = deliveryCommand(env, "createNewTrip", { lookAgain, done: assigned });
  const isChoosing = combine(assignment.isRunning, creation.isRunning, (assigns, creates) => assigns || creates);
  function choose(tripId: TripId | undefined): void {
    if (isChoosing.read()) return; // the jobs can't go with two
    if (tripId === undefined) return creation.run({ deliveryJobIds, driverId: undefined });
    chosen = tripId;
    assignment.run({ deliveryJobIds, tripId });
  }
  return tripsPage({ ...env, mode: "ChooseTrip", choose, isChoosing });
}
