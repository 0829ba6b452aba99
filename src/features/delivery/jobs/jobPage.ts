import "../delivery.css";
import { equal, optional } from "../../../core/schema.ts";
import { text } from "../../../fennic/dom/builder.ts";
import { dynWidgetWith, renderUnlessDyn, whenDyn, whenJustDyn } from "../../../fennic/dom/dynWidget.ts";
import { withClass } from "../../../fennic/dom/props.ts";
import { combine, uniqDyn, uniqDynBy } from "../../../fennic/dynamic.ts";
import type { Dynamic } from "../../../fennic/dynamic.ts";
import { mdcIndeterminateProgress } from "../../../form/mdcProgress.ts";
import { translateText, translateWith } from "../../../i18n/texts.ts";
import type { DeliveryJob, DeliveryPaymentMethod } from "../../../model/delivery/deliveryJob.ts";
import type { DeliveryJobId, TripId } from "../../../model/ids.ts";
import { deliveryPart, watchStaleDeliveries } from "../../../stores/deliveryStore.ts";
import type { DeliveryStore } from "../../../stores/deliveryStore.ts";
import { withFieldId } from "../../../ui/action.ts";
import { actionMenu } from "../../../ui/actionMenu.ts";
import { disabledWhen } from "../../../ui/attributes.ts";
import { mdcTextButton } from "../../../ui/buttons.ts";
import { customerNote } from "../../../ui/customerNote.ts";
import { makeDialog } from "../../../ui/dialog.ts";
import { container, mainContent, section } from "../../../ui/elements.ts";
import { fixedFooter } from "../../../ui/fixedFooter.ts";
import { iconAutorenew, iconCancel } from "../../../ui/icons.ts";
import { showMapDialog } from "../../../ui/mapDialog.ts";
import { defaultToolbar, pageWithToolbarAndMap } from "../../../ui/pageLayout.ts";
import type { PageLayout } from "../../../ui/pageLayout.ts";
import { plainTable } from "../../../ui/table.ts";
import type { Session } from "../../session.ts";
import { deliveryCommand } from "../deliveryCommands.ts";
import { missingDelivery } from "../emptyDeliveries.ts";
import { jobExternalCourierJobId, jobTripId } from "../jobs.ts";
import { jobReferenceText } from "../jobTexts.ts";
import { noteField } from "../noteField.ts";
import { deliveryPaymentMethodDialog } from "../paymentMethodDialog.ts";
import { jobFacts, ShownJob } from "./jobFacts.ts";
import type { JobFactsEnv } from "./jobFacts.ts";
import { jobPageRules } from "./jobPageRules.ts";
import type { JobPageRules } from "./jobPageRules.ts";
import { deliveryStatusDialog } from "./statusDialog.ts";
import type { StatusDialog } from "./statusDialog.ts";
import { tellOfTwin } from "./twinJobs.ts";

type OfSession =
  | "backend"
  | "country"
  | "currentTime"
  | "deliveryStore"
  | "embedMapApiKey"
  | "globalInfo"
  | "isDashboardAvailable"
  | "isDispatcher"
  | "isDriver"
  | "isMobileDevice"
  | "logAnalytics"
  | "networkError"
  | "notifyStaleDelivery"
  | "openMessageBox"
  | "timer"
  | "tz"
  | "vekNotDeliveredReasons";
type LeadsOn = "assignToTrip" | "openOrder" | "openTrip";
interface JobPageEnv extends Pick<Session, OfSession>, Pick<JobFactsEnv, LeadsOn> {
  readonly deliveryJobId: DeliveryJobId;
  readonly openDeliveryJob: (id: DeliveryJobId) => void;
  /** The driver has finished this job, so named, and goes on with the trip. */
  readonly completed: (trip: TripId, reference: string) => void;
}

/** Changes only with what the page shows. The job may be due on another day: one made late in the evening often is. */
function watchJob(id: DeliveryJobId, store: DeliveryStore): Dynamic<ShownJob | undefined> {
  const jobs = deliveryPart("allDeliveryJobInfos", store);
  const [trips, drivers] = [deliveryPart("trips", store), deliveryPart("drivers", store)];
  const { externalCourierJobs } = store.externalCourierJobsStore;
  const found = combine(jobs, trips, drivers, externalCourierJobs, (all, allTrips, allDrivers, courierJobs) => {
    const info = all.get(id);
    if (info === undefined) return undefined;
    const tripId = jobTripId(info.deliveryJob);
    const trip = tripId === undefined ? undefined : allTrips.get(tripId);
    const driver = trip?.driverId === undefined ? undefined : allDrivers.get(trip.driverId);
    const courierJobId = jobExternalCourierJobId(info.deliveryJob);
    const courierJob = courierJobId === undefined ? undefined : courierJobs.get(courierJobId);
    return { info, trip, driverName: driver?.name, courierName: courierJob?.courier.info.providerName };
  });
  return uniqDynBy((before, now) => equal(optional(ShownJob), before, now), found);
}

type Asked = Omit<StatusDialog, "reasons" | "status">;

/** Everything that can be done with the job, together with the dialogs that ask first. */
function jobActions(env: JobPageEnv, shown: Dynamic<ShownJob | undefined>) {
  const { deliveryJobId, vekNotDeliveredReasons: reasons } = env;
  const jobNow = (): DeliveryJob | undefined => shown.read()?.info.deliveryJob;
  const change = deliveryCommand(env, "changeDeliveryJobStatus");
  const cancel = deliveryCommand(env, "changeDeliveryJobStatus", {
    lookAgain(request, { allDeliveryJobInfos: jobs, trips }) {
      const job = jobs.get(deliveryJobId)?.deliveryJob;
      const trip = job && jobTripId(job); // a driver may have it by now
      return trip !== undefined && trips.has(trip)
        ? translateText("views.delivery.tripDetails.driverChanged")
        : request;
    },
  });
  const complete = deliveryCommand(env, "changeDeliveryJobStatus", {
    done() {
      const info = shown.read()?.info;
      const trip = info && jobTripId(info.deliveryJob);
      if (trip !== undefined) env.completed(trip, jobReferenceText(info!));
    },
  });
  const changePayment = deliveryCommand(env, "changePaymentMethod");
  const assign = deliveryCommand(env, "assignDeliveryJobsToTrip");
  const repeat = deliveryCommand(env, "repeatDeliveryJob", { done: env.openDeliveryJob, follow: tellOfTwin(env) });

  const openStatusDialog = makeDialog(deliveryStatusDialog);
  const openPaymentDialog = makeDialog(deliveryPaymentMethodDialog);
  function askStatus(asked: Asked): void {
    const job = jobNow();
    if (job) openStatusDialog({ ...asked, reasons, status: job.status });
  }
  function askPaymentMethod(job: DeliveryJob | undefined): void {
    if (!job) return;
    const { currency, paymentDue, paymentMethod: initialPaymentMethod } = job;
    function changePaymentMethod(paymentMethod: DeliveryPaymentMethod): void {
      const now = jobNow();
      const isOldSum = paymentMethod.tag === "Mixed" && now !== undefined && now.paymentDue !== paymentDue;
      if (isOldSum) askPaymentMethod({ ...now, paymentMethod }); // which shows what is missing
      else changePayment.run({ deliveryJobId, paymentMethod });
    }
    openPaymentDialog({ changePaymentMethod, currency, initialPaymentMethod, paymentDue });
  }
  return {
    askStatus: () =>
      askStatus({
        withInDelivery: true,
        changeStatus: (deliveryStatus) => change.run({ deliveryJobId, deliveryStatus }),
      }),
    askPaymentMethod: () => askPaymentMethod(jobNow()),
    cancel: () => cancel.run({ deliveryJobId, deliveryStatus: { tag: "Cancelled" } }),
    complete: () =>
      askStatus({
        withInDelivery: false,
        changeStatus: (deliveryStatus) => complete.run({ deliveryJobId, deliveryStatus }),
      }),
    isCompleting: complete.isRunning,
    repeat: () => repeat.run({ deliveryJobId }),
    takeOutOfTrip: () => assign.run({ deliveryJobIds: [deliveryJobId], tripId: undefined }),
  };
}
type JobActions = ReturnType<typeof jobActions>;

/** The next step of a driver at the door. */
const completeFooter = ({ complete, isCompleting }: JobActions, isNext: Dynamic<boolean>): void =>
  fixedFooter(isNext, "AlignEnd", () =>
    whenDyn(isNext, () => {
      whenDyn(isCompleting, mdcIndeterminateProgress);
      const props = [withClass("mdc-button--raised u-full-width-mobile"), disabledWhen(isCompleting)];
      mdcTextButton(withFieldId("DeliveryJobDetails.complete", complete), props, () =>
        text(translateText("views.delivery.deliveryJobDetails.complete")),
      );
    }),
  );

/** One delivery job, with all that staff can do with it. */
export function deliveryJobDetailsPage(env: JobPageEnv): PageLayout {
  const { deliveryJobId, deliveryStore } = env;
  watchStaleDeliveries(deliveryStore, env.notifyStaleDelivery);
  const shown = watchJob(deliveryJobId, deliveryStore);
  const actions = jobActions(env, shown);
  const showMap = showMapDialog(env);
  const rulesOf = ({ info, trip }: ShownJob): JobPageRules => jobPageRules(info.deliveryJob, trip?.status, env);
  const may = (rule: keyof JobPageRules): Dynamic<boolean> =>
    uniqDyn(shown.map((now) => now !== undefined && rulesOf(now)[rule]));

  function content(job: Dynamic<ShownJob>): void {
    dynWidgetWith(job, (now) =>
      section([withClass("section--no-header delivery-facts")], () =>
        plainTable(jobFacts({ ...env, ...actions, showMap }, now, rulesOf(now))),
      ),
    );
    dynWidgetWith(uniqDyn(job.map(({ info }) => info.deliveryJob.customerRemarks)), (remarks) => {
      if (remarks) customerNote(translateText("delivery.deliveryJobs.customerRemarks"), remarks);
    });
    section([withClass("section--no-header")], () =>
      noteField({
        fieldId: "DeliveryJobDetails.note",
        label: translateText("delivery.deliveryJobs.note"),
        note: job.map(({ info }) => info.deliveryJob.note),
        isDisabled: may("canChangeNote").map((can) => !can),
        saving(failed) {
          const { isRunning, run } = deliveryCommand(env, "changeDeliveryJobNote", { failed });
          return { isRunning, run: (note) => run({ deliveryJobId, note }) };
        },
      }),
    );
  }

  return pageWithToolbarAndMap({
    toolbar: {
      ...defaultToolbar(env.globalInfo),
      title: shown.map((now) =>
        translateWith("delivery.deliveryJobs.detailsTitle", { id: now ? jobReferenceText(now.info) : "" }),
      ),
      extraButtons: () =>
        actionMenu("deliveryJobDetailsExtraButtons", env.logAnalytics, [
          {
            label: "views.delivery.deliveryJobDetails.cancel",
            icon: iconCancel,
            testId: "cancelDeliveryJob",
            analyticsId: "deliveryjobdetails_cancel",
            isAvailable: may("canCancel"),
            run: actions.cancel,
          },
          {
            label: "views.delivery.deliveryJobDetails.repeat",
            icon: iconAutorenew,
            testId: "repeatDeliveryJob",
            analyticsId: "deliveryjobdetails_repeat",
            isAvailable: may("canRepeat"),
            run: actions.repeat,
          },
        ]),
    },
    body() {
      mainContent([withClass("background")], () => {
        renderUnlessDyn(shown, () => missingDelivery(env, "views.delivery.deliveryJobDetails.missing"));
        whenJustDyn(shown, (job) => container([withClass("delivery-page")], () => content(job)));
      });
      completeFooter(actions, may("isCompletedNext"));
    },
  });
}
