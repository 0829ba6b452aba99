import "../delivery.css";
import { equal, optional } from "../../../core/schema.ts";
import { startInBackground } from "../../../core/task.ts";
import type { UTCTime } from "../../../core/utcTime.ts";
import { openUrl } from "../../../device/openUrl.ts";
import { dynText } from "../../../fennic/dom/builder.ts";
import { dynWidgetWith, refreshDynOn, renderUnlessDyn, whenDyn, whenJustDyn } from "../../../fennic/dom/dynWidget.ts";
import { withClass } from "../../../fennic/dom/props.ts";
import { combine, combineAll, forEachDyn, uniqDyn, uniqDynBy } from "../../../fennic/dynamic.ts";
import type { Dynamic } from "../../../fennic/dynamic.ts";
import { tickEvery } from "../../../fennic/tickEvery.ts";
import { mdcIndeterminateProgress } from "../../../form/mdcProgress.ts";
import type { PlainKey } from "../../../i18n/keys.ts";
import { translateText, translateWith } from "../../../i18n/texts.ts";
import type { Trip } from "../../../model/delivery/deliveryJob.ts";
import type { DeliveryJobId, StaffId, TripId } from "../../../model/ids.ts";
import { deliveryPart, watchStaleDeliveries } from "../../../stores/deliveryStore.ts";
import type { DeliveryState } from "../../../stores/deliveryStore.ts";
import { withFieldId } from "../../../ui/action.ts";
import { disabledWhen } from "../../../ui/attributes.ts";
import { mdcButtonWithEvent } from "../../../ui/buttons.ts";
import { container, mainContent, section } from "../../../ui/elements.ts";
import { fixedFooter } from "../../../ui/fixedFooter.ts";
import { iconNavigation, iconPrint } from "../../../ui/icons.ts";
import { confirmDialog } from "../../../ui/messageBox.ts";
import { defaultToolbar, pageWithToolbarAndMap } from "../../../ui/pageLayout.ts";
import type { PageLayout } from "../../../ui/pageLayout.ts";
import { toolbarIconButton } from "../../../ui/toolbar.ts";
import type { Session } from "../../session.ts";
import { deliveryCommand } from "../deliveryCommands.ts";
import { tripNavigationUrl } from "../directions.ts";
import { tripCompletion } from "../displayFilter.ts";
import { chooseDriverDialog } from "../drivers/driverWidgets.ts";
import { missingDelivery } from "../emptyDeliveries.ts";
import { noteField } from "../noteField.ts";
import type { TripDetailsVia } from "../routeModes.ts";
import { TripWithDriver } from "../trips.ts";
import { tripFacts } from "./tripFacts.ts";
import { tripPrintout } from "./tripPrintout.ts";
import {
  canSuggestFinish,
  canUndoStart,
  finishDialogKind,
  isFinishQuestionRight,
  isTripActionPossible,
  tripActionOf,
  tripDetails,
} from "./tripRules.ts";
import type { FinishDialogKind, TripAction } from "./tripRules.ts";
import { tripStops } from "./tripStops.ts";

type OfSession =
  | "backend"
  | "deliveryStore"
  | "globalInfo"
  | "isDashboardAvailable"
  | "isMobileDevice"
  | "logAnalytics"
  | "networkError"
  | "notifyStaleDelivery"
  | "now"
  | "print"
  | "staffInfo"
  | "timer"
  | "tz";
export interface TripPageEnv extends Pick<Session, OfSession> {
  readonly tripId: TripId;
  readonly via: TripDetailsVia | undefined;
  readonly openDeliveryJob: (id: DeliveryJobId) => void;
  /** Leads on to the other trips, and says that this one, by its number, is over. */
  readonly finished: (displayedId: number) => void;
}
/** The page with its trip; what is made with the page outlives each part of it. */
interface TripPage extends TripPageEnv {
  readonly clock: Dynamic<UTCTime>;
  readonly details: Dynamic<TripWithDriver>;
}

const tripName = ({ displayedId }: Trip): string => translateWith("delivery.trips.name", { id: `${displayedId}` });

// Dialogs

const finishQuestions = {
  SuggestFinish: "views.delivery.tripDetails.confirmDialog.contentSuggest",
  ConfirmFinish: "views.delivery.tripDetails.confirmDialog.content",
  ConfirmFinishNotCompleted: "views.delivery.tripDetails.confirmDialog.contentNotCompleted",
} as const satisfies { readonly [K in FinishDialogKind]: PlainKey };

function tripNote(page: TripPage): void {
  const { details, tripId } = page;
  noteField({
    fieldId: "TripDetails.note",
    label: translateText("delivery.trips.note"),
    note: details.map(({ trip }) => trip.note),
    isDisabled: uniqDyn(details.map(({ trip }) => tripCompletion(trip).isCompleted)),
    saving(failed) {
      const { isRunning, run } = deliveryCommand(page, "changeTripNote", { failed });
      return { isRunning, run: (note) => run({ tripId, note }) };
    },
  });
}

// Its next step

const actionLabels = {
  AssignDriver: "views.delivery.tripDetails.assignDriver",
  AssignSelf: "views.delivery.tripDetails.assignSelf",
  StartTrip: "views.delivery.tripDetails.startTrip",
  FinishTrip: "views.delivery.tripDetails.endTrip",
} as const satisfies { readonly [A in TripAction]: PlainKey };

/** The page while the trip is here. */
function tripBody(page: TripPage): void {
  const { deliveryStore, details, staffInfo, tripId, via } = page;
  const driverIn = ({ trips }: DeliveryState) => trips.get(tripId)?.driverId;
  /** Whom staff have seen on this trip as they chose, or have put there: nobody else loses it unnoticed. */
  const known = new Set<StaffId | undefined>([undefined]);
  const assignment = deliveryCommand(page, "assignDriverToTrip", {
    lookAgain(request, state) {
      if (!known.has(driverIn(state))) return translateText("views.delivery.tripDetails.driverChanged");
      known.add(request.driverId);
      return request;
    },
  });
  const change = deliveryCommand(page, "changeTripStatus");
  const finish = deliveryCommand(page, "changeTripStatus", {
    done: () => page.finished(details.read().trip.displayedId),
  });
  const openDrivers = chooseDriverDialog({
    deliveryStore,
    withNone: true,
    assign: (driverId) => assignment.run({ tripId, driverId }),
  });
  function chooseDriver(): void {
    const { driverId } = details.read().trip;
    known.add(driverId);
    openDrivers(driverId);
  }
  const ask = confirmDialog();
  const askFinish = (kind: FinishDialogKind): void =>
    ask({
      header: translateText(finishQuestions[kind]),
      testId: "ConfirmFinishDialog",
      isOpen: uniqDyn(details.map((now) => isFinishQuestionRight(kind, now))),
      yes: () => finish.run({ tripId, tripStatus: "Finished" }),
    });
  const undoStart = (): void =>
    ask({
      header: translateText("views.delivery.tripDetails.undoBeginTripConfirmation"),
      testId: "ConfirmUndoBeginTripDialog",
      isOpen: uniqDyn(details.map(canUndoStart)),
      yes: () => change.run({ tripId, tripStatus: "New" }),
    });
  forEachDyn(
    (isWanted) => {
      if (isWanted) askFinish("SuggestFinish");
    },
    uniqDyn(details.map((now) => via === "DeliveryFinished" && canSuggestFinish(staffInfo, now))),
  );

  mainContent([withClass("background")], () =>
    container([withClass("delivery-page")], () => {
      section([withClass("section--no-header delivery-facts delivery-facts--short")], () =>
        dynWidgetWith(details, (now) => tripFacts(now, { ...page, ...staffInfo, chooseDriver, undoStart })),
      );
      section([withClass("section--no-header")], () => tripNote(page));
      section([withClass("section--no-header")], () => tripStops(page));
    }),
  );

  const run: { readonly [A in TripAction]: () => void } = {
    AssignDriver: chooseDriver,
    AssignSelf: () => assignment.run({ tripId, driverId: staffInfo.staffId }),
    StartTrip: () => change.run({ tripId, tripStatus: "InProgress" }),
    FinishTrip: () => askFinish(finishDialogKind(details.read())),
  };
  const action = uniqDyn(details.map((now) => tripActionOf(staffInfo, now)));
  const isImpossible = combine(
    details,
    deliveryPart("trips", deliveryStore),
    (now, trips) => !isTripActionPossible(staffInfo, now, trips),
  );
  const calls = [assignment, change, finish].map((call) => call.isRunning);
  const isRunning = combineAll(calls).map((all) => all.includes(true));
  fixedFooter(
    action.map((offered) => offered !== undefined),
    "AlignEnd",
    () => {
      whenDyn(isRunning, mdcIndeterminateProgress);
      function runAction({ detail: clicks }: MouseEvent): void {
        const offered = action.read();
        if (offered && clicks < 2) run[offered](); // by the second half of a double tap it may be the next step
      }
      const props = [withClass("mdc-button--raised u-full-width-mobile"), disabledWhen(isImpossible)];
      mdcButtonWithEvent(withFieldId("TripDetails.action", runAction), { props }, () =>
        dynText(action.map((offered) => offered && translateText(actionLabels[offered]))),
      );
    },
  );
}

/** One trip, where it is given a driver, started, put in order, driven and finished. */
export function tripDetailsPage(env: TripPageEnv): PageLayout {
  const { deliveryStore, globalInfo, isMobileDevice, now, staffInfo, timer, tripId, tz } = env;
  const clock = refreshDynOn(now, tickEvery(timer, 60_000));
  const found = combine(
    deliveryPart("trips", deliveryStore),
    deliveryPart("allDeliveryJobInfos", deliveryStore),
    deliveryPart("drivers", deliveryStore),
    (trips, allDeliveryJobInfos, drivers) => tripDetails(tripId, { trips, allDeliveryJobInfos, drivers }),
  );
  const details = uniqDynBy((a, b) => equal(optional(TripWithDriver), a, b), found);
  watchStaleDeliveries(deliveryStore, env.notifyStaleDelivery);

  function print(): void {
    const shown = details.read();
    if (!shown) return;
    env.logAnalytics(`trip_details_print_by_${staffInfo.isDispatcher ? "dispatcher" : "driver"}`);
    const restaurants = [...new Set(shown.jobs.map(({ deliveryJob }) => deliveryJob.restaurantId))];
    const document = tripPrintout({ tz, now: now() }, shown);
    const report = { kind: "DriverAndTripReports", title: tripName(shown.trip), restaurants, document } as const;
    startInBackground((signal) => env.print.printReport(report, signal));
  }
  function navigate(): void {
    const shown = details.read();
    if (shown) openUrl(tripNavigationUrl(isMobileDevice, shown));
  }
  const isHere = uniqDyn(details.map((shown) => shown !== undefined));
  return pageWithToolbarAndMap({
    toolbar: {
      ...defaultToolbar(globalInfo),
      title: details.map((shown) => (shown ? tripName(shown.trip) : translateWith("delivery.trips.name", { id: "" }))),
      extraButtons() {
        whenDyn(isHere, () => {
          toolbarIconButton({
            title: translateText("views.navigation.openMap"),
            icon: iconNavigation,
            testId: "Trip/openNavigation",
            action: navigate,
          });
          toolbarIconButton({
            title: translateText("generic.print"),
            icon: iconPrint,
            testId: "Trip/print",
            action: print,
          });
        });
      },
    },
    body() {
      renderUnlessDyn(details, () =>
        mainContent([withClass("background")], () => missingDelivery(env, "views.delivery.tripDetails.missing")),
      );
      whenJustDyn(details, (shown) => tripBody({ ...env, clock, details: shown }));
    },
  });
}
