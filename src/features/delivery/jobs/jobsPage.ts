import "../delivery.css";
import { array, equal } from "../../../core/schema.ts";
import { text } from "../../../fennic/dom/builder.ts";
import { dynWidgetWith, refreshDynOn, whenDyn } from "../../../fennic/dom/dynWidget.ts";
import { keyedList } from "../../../fennic/dom/keyedList.ts";
import type { KeyedItem } from "../../../fennic/dom/keyedList.ts";
import { attachMdcComponent, material } from "../../../fennic/dom/materialComponent.ts";
import { dynAttr, withClass } from "../../../fennic/dom/props.ts";
import { combine, constDyn, mapUniqDyn, uniqDyn, uniqDynBy } from "../../../fennic/dynamic.ts";
import type { Dynamic } from "../../../fennic/dynamic.ts";
import { Ref } from "../../../fennic/ref.ts";
import { tickEvery } from "../../../fennic/tickEvery.ts";
import { checkboxInput, fieldWithId } from "../../../form/fieldOperations.ts";
import { mdcIndeterminateProgress } from "../../../form/mdcProgress.ts";
import type { PlainKey } from "../../../i18n/keys.ts";
import { translateText } from "../../../i18n/texts.ts";
import type { DeliveryJob, DeliveryJobInfo, DeliveryStatus } from "../../../model/delivery/deliveryJob.ts";
import { DeliveryJobId } from "../../../model/ids.ts";
import type { StaffId, TripId } from "../../../model/ids.ts";
import { hasPermission } from "../../../model/staff/permissions.ts";
import { deliveryPart, watchStaleDeliveries } from "../../../stores/deliveryStore.ts";
import { withFieldId } from "../../../ui/action.ts";
import { dataFieldId, disabledWhen } from "../../../ui/attributes.ts";
import { mdcButton } from "../../../ui/buttons.ts";
import { container, mainContent, section } from "../../../ui/elements.ts";
import { alwaysTrue, fixedFooter } from "../../../ui/fixedFooter.ts";
import { inPortions } from "../../../ui/inPortions.ts";
import { actionLink } from "../../../ui/link.ts";
import { listCheckbox, listItemSelectedWhen } from "../../../ui/listItems.ts";
import { defaultToolbar, pageWithToolbarAndMap } from "../../../ui/pageLayout.ts";
import type { PageLayout } from "../../../ui/pageLayout.ts";
import type { Session } from "../../session.ts";
import { deliveryCommand } from "../deliveryCommands.ts";
import { jobCompletion, jobFilterMatches } from "../displayFilter.ts";
import { chooseDriverDialog } from "../drivers/driverWidgets.ts";
import { emptyDeliveries } from "../emptyDeliveries.ts";
import { jobFilterControl } from "../filterControl.ts";
import { compareJobInfos, isInTrip, isUnassigned, removeJobIds } from "../jobs.ts";
import { jobReferenceText, jobTimeAndAddressText } from "../jobTexts.ts";
import type { DeliveryJobsMode } from "../routeModes.ts";
import { withFreeJobs } from "./freeJobs.ts";
import { deliveryJobRowContent, jobStatusMark } from "./jobRow.ts";
import type { JobRowEnv } from "./jobRow.ts";

type OfSession =
  | "autoTrips"
  | "backend"
  | "deliveryJobFilter"
  | "deliveryJobsSelection"
  | "deliveryStore"
  | "globalInfo"
  | "isDashboardAvailable"
  | "networkError"
  | "notifyStaleDelivery"
  | "now"
  | "staffInfo"
  | "timer"
  | "tz";
interface DeliveryJobsEnv extends Pick<Session, OfSession> {
  readonly mode: DeliveryJobsMode;
  readonly openDeliveryJob: (id: DeliveryJobId) => void;
  readonly openTrip: (id: TripId) => void;
  /** Lets the user choose a trip for the jobs. */
  readonly assignToTrip: (jobs: readonly DeliveryJobId[]) => void;
}

interface JobsView {
  readonly title: PlainKey;
  readonly empty: PlainKey;
  readonly lists: (job: DeliveryJob) => boolean;
}
const withStatus =
  (status: DeliveryStatus["tag"]) =>
  (job: DeliveryJob): boolean =>
    isInTrip(job) && job.status.tag === status;
const anyJobs = {
  title: "views.delivery.deliveryJobList.titles.deliveryJobList",
  empty: "delivery.deliveryJobs.noJobs",
} as const;
/** A job that an outside courier takes is among all jobs only. */
const views: { readonly [M in DeliveryJobsMode]: JobsView } = {
  AllJobs: { ...anyJobs, lists: () => true },
  UnassignedJobs: {
    title: "views.delivery.deliveryJobList.titles.unassignedDeliveryJobList",
    empty: "views.delivery.deliveryJobsList.noUnassignedJobs",
    lists: isUnassigned,
  },
  AssignedJobs: {
    title: "views.delivery.deliveryJobList.titles.assignedDeliveryJobList",
    empty: "views.delivery.deliveryJobsList.noAssignedJobs",
    lists: (job) => isInTrip(job) && job.status.tag !== "Cancelled",
  },
  AwaitingJobs: {
    title: "views.delivery.deliveryJobList.titles.awaitingDeliveryJobList",
    empty: "views.delivery.deliveryJobsList.noAwaitingJobs",
    lists: withStatus("Awaiting"),
  },
  InDeliveryJobs: {
    title: "views.delivery.deliveryJobList.titles.inDeliveryDeliveryJobList",
    empty: "views.delivery.deliveryJobsList.noInDeliveryJobs",
    lists: withStatus("InDelivery"),
  },
  DeliveredJobs: { ...anyJobs, lists: withStatus("Delivered") },
  NotDeliveredJobs: {
    title: "views.delivery.deliveryJobList.titles.notDeliveredDeliveryJobList",
    empty: "views.delivery.deliveryJobsList.noNotDeliveredJobs",
    lists: withStatus("NotDelivered"),
  },
  CancelledJobs: { ...anyJobs, lists: withStatus("Cancelled") },
};

type JobIds = Dynamic<readonly DeliveryJobId[]>;
const ascending = (ids: Iterable<DeliveryJobId>): readonly DeliveryJobId[] => [...ids].sort(DeliveryJobId.compare);

/** The ids of the jobs that the page lists, in its order. */
function listedJobs({ deliveryJobFilter, deliveryStore, mode, tz }: DeliveryJobsEnv, clock: JobRowEnv["clock"]) {
  const jobs = deliveryPart("deliveryJobInfos", deliveryStore);
  const ids = combine(jobs, deliveryJobFilter.dynamic, clock, (all, filter, now) =>
    [...all.values()]
      .filter(
        ({ deliveryJob: job }) => views[mode].lists(job) && jobFilterMatches({ now, tz }, filter, jobCompletion(job)),
      )
      .sort(compareJobInfos)
      .map(({ deliveryJob }) => deliveryJob.id),
  );
  return { jobs, ids: uniqDynBy((a, b) => equal(array(DeliveryJobId), a, b), ids) };
}

function driverNamesOf({ deliveryStore }: DeliveryJobsEnv): NonNullable<JobRowEnv["driverNames"]> {
  return combine(deliveryPart("trips", deliveryStore), deliveryPart("drivers", deliveryStore), (trips, drivers) => {
    const names = new Map<TripId, string>();
    for (const { id, driverId } of trips.values()) {
      const driver = driverId === undefined ? undefined : drivers.get(driverId);
      if (driver) names.set(id, driver.name);
    }
    return names;
  });
}

/** Hands the picked jobs on: to a driver, to oneself or to a trip. */
function assignmentFooter(env: DeliveryJobsEnv, listed: JobIds): void {
  const { assignToTrip, autoTrips, deliveryJobsSelection: selection, deliveryStore, openTrip, staffInfo } = env;
  const visible = combine(listed, selection.dynamic, (ids, chosen) => ascending(ids.filter((id) => chosen.has(id))));
  const hasNone = uniqDyn(visible.map(({ length }) => length === 0));
  const assignment = deliveryCommand(env, "assignDriverToJobs", { lookAgain: withFreeJobs(env), done: openTrip });
  function assign(driverId: StaffId | undefined): void {
    const deliveryJobIds = ascending(selection.read()); // also those that the filter hides
    if (driverId !== undefined && deliveryJobIds.length > 0) assignment.run({ deliveryJobIds, driverId });
  }
  /** Another assignment would get lost while one is on its way. */
  const isOff = combine(hasNone, assignment.isRunning, (none, runs) => none || runs);
  const isNeeded = selection.dynamic.map(({ size }) => size > 0);
  const chooseDriver = chooseDriverDialog({ deliveryStore, withNone: false, isNeeded, assign });

  const button = (id: string, label: PlainKey, action: () => void): void => {
    const props = [withClass("mdc-button--raised u-full-width-mobile"), disabledWhen(isOff)];
    mdcButton(withFieldId(`DeliveryJobs.${id}`, action), { props }, () => text(translateText(label)));
  };
  fixedFooter(alwaysTrue, "AlignEnd", () => {
    whenDyn(assignment.isRunning, mdcIndeterminateProgress);
    if (!staffInfo.isDispatcher && hasPermission(staffInfo, "Driver_DeliveryJobsAssignSelf")) {
      return button("assignSelf", "views.delivery.tripDetails.assignSelf", () => assign(staffInfo.staffId));
    }
    dynWidgetWith(autoTrips.dynamic, ({ tag: trips }) => {
      if (trips !== "OnlyManual") {
        button("openDriverDialog", "views.delivery.tripDetails.assignDriver", () => chooseDriver(undefined));
      }
      if (trips !== "OnlyAuto") {
        button("assignToTrip", "views.delivery.deliveryJobsList.assignToTrip", () => assignToTrip(visible.read()));
      }
    });
  });
}

function jobRows(ids: JobIds, row: (id: DeliveryJobId) => KeyedItem): void {
  const shown = inPortions(ids);
  /** Keeps the place of the rows that are still to come, so that the page can go back to where it was left. */
  const room = combine(ids, shown, (all, now) => `padding-bottom: ${(all.length - now.length) * 4}rem`);
  keyedList({
    tag: "div",
    props: [withClass("mdc-list list delivery-rows"), dynAttr("style", room)],
    items: shown,
    keyOf: (id) => id,
    render: (_, id) => row(id),
  });
}

/** The deliveries of the day, in one of eight views. Those that nobody has taken can be picked and handed on. */
export function deliveryJobsPage(env: DeliveryJobsEnv): PageLayout {
  const { deliveryJobFilter, deliveryJobsSelection, deliveryStore, globalInfo, mode, now, timer, tz } = env;
  const view = views[mode];
  const canSelect = mode === "UnassignedJobs";
  const clock = refreshDynOn(now, tickEvery(timer, 60_000));
  const { jobs, ids } = listedJobs(env, clock);
  const rowEnv: JobRowEnv = { tz, clock, driverNames: driverNamesOf(env) };
  watchStaleDeliveries(deliveryStore, env.notifyStaleDelivery);

  const selected = (id: DeliveryJobId): Ref<boolean> =>
    new Ref(uniqDyn(deliveryJobsSelection.dynamic.map((chosen) => chosen.has(id))), (f) =>
      deliveryJobsSelection.modify((chosen) =>
        f(chosen.has(id)) ? new Set([...chosen, id]) : removeJobIds([id], chosen),
      ),
    );
  function row(id: DeliveryJobId): KeyedItem {
    const first = jobs.read().get(id)!;
    const job = mapUniqDyn((all) => all.get(id) ?? first, jobs);
    const isSelected = selected(id);
    const testId = `DeliveryJobs.${canSelect ? "unassigned" : "assigned"}.${id}`;
    return {
      tag: "a",
      props: [
        actionLink(() => env.openDeliveryJob(id)),
        withClass("mdc-list-item list__item delivery-row"),
        listItemSelectedWhen(canSelect ? isSelected.dynamic : constDyn(false)),
        attachMdcComponent(material.MDCRipple),
        dataFieldId(`${testId}.click`),
      ],
      body() {
        dynWidgetWith(job, (shown: DeliveryJobInfo) => {
          if (!canSelect) jobStatusMark(shown);
          deliveryJobRowContent(rowEnv, shown);
        });
        if (!canSelect) return;
        const name = `${jobReferenceText(first)} ${jobTimeAndAddressText(tz, first)}`;
        listCheckbox(fieldWithId(`${testId}.select`, checkboxInput(isSelected)), { name });
      },
    };
  }
  const isEmpty = uniqDyn(ids.map(({ length }) => length === 0));
  return pageWithToolbarAndMap({
    toolbar: { ...defaultToolbar(globalInfo), title: constDyn(translateText(view.title)) },
    body() {
      mainContent([withClass("background")], () =>
        container([withClass("delivery-page")], () => {
          dynWidgetWith(isEmpty, (none) => {
            if (none) emptyDeliveries(env, view.empty);
            else section([withClass("section--no-header")], () => jobRows(ids, row));
          });
          jobFilterControl(deliveryJobFilter);
        }),
      );
      if (canSelect) assignmentFooter(env, ids);
    },
  });
}
