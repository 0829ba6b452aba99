import { dashboardPage } from "../../features/delivery/dashboardPage.ts";
import { driversPage } from "../../features/delivery/drivers/driversPage.ts";
import { removeJobIds } from "../../features/delivery/jobs.ts";
import { deliveryJobDetailsPage } from "../../features/delivery/jobs/jobPage.ts";
import { deliveryJobsPage } from "../../features/delivery/jobs/jobsPage.ts";
import { newDeliveryPage } from "../../features/delivery/newDelivery/newDeliveryPage.ts";
import { driverReportsPage } from "../../features/delivery/reports/driverReportsPage.ts";
import { driverSettlementsPage } from "../../features/settlements/drivers/driverSettlementsPage.ts";
import { settlementsSummaryPage } from "../../features/settlements/drivers/settlementsSummaryPage.ts";
import { tripDetailsPage } from "../../features/delivery/trips/tripPage.ts";
import { chooseTripPage, tripsPage } from "../../features/delivery/trips/tripsPage.ts";
import { translateText, translateWith } from "../../i18n/texts.ts";
import type { DeliveryJobId, TripId } from "../../model/ids.ts";
import type { Main } from "../main/main.ts";
import { screens } from "./screenRows.ts";

const openDeliveryJob =
  ({ router }: Main) =>
  (id: DeliveryJobId): void =>
    router.navigateForward({ tag: "DeliveryJobDetails", id });
const openTrip =
  ({ router }: Main) =>
  (id: TripId): void =>
    router.navigateForward({ tag: "TripDetails", id, via: undefined });

export const rows = screens({
  Dashboard: (_, main) =>
    dashboardPage({
      ...main,
      openDeliveryJobs: (mode) => main.router.navigateForward({ tag: "DeliveryJobs", mode }),
      openTrips: (mode) => main.router.navigateForward({ tag: "Trips", mode }),
      openDrivers: () => main.router.navigateForward({ tag: "Drivers" }),
    }),
  DeliveryJobs: ({ mode }, main) =>
    deliveryJobsPage({
      ...main,
      mode,
      openDeliveryJob: openDeliveryJob(main),
      openTrip: openTrip(main),
      assignToTrip: (deliveryJobs) =>
        main.router.navigateForward({ tag: "AssignDeliveryJobsToTrip", deliveryJobs, goBack: false }),
    }),
  AssignDeliveryJobsToTrip: ({ deliveryJobs, goBack }, main) =>
    chooseTripPage({
      ...main,
      deliveryJobIds: deliveryJobs,
      assigned(trip) {
        main.deliveryJobsSelection.modify((selection) => removeJobIds(deliveryJobs, selection));
        if (goBack) main.router.back();
        else openTrip(main)(trip);
      },
    }),
  DeliveryJobDetails: ({ id }, main) =>
    deliveryJobDetailsPage({
      ...main,
      deliveryJobId: id,
      openDeliveryJob: openDeliveryJob(main),
      openOrder: (order) => main.router.navigateForward({ tag: "IncomingOrderDetails", ...order }),
      openTrip: (trip) => main.router.navigateLateral({ tag: "TripDetails", id: trip, via: undefined }),
      assignToTrip: () =>
        main.router.navigateForward({ tag: "AssignDeliveryJobsToTrip", deliveryJobs: [id], goBack: true }),
      completed(trip, reference) {
        main.router.navigateLateral({ tag: "TripDetails", id: trip, via: "DeliveryFinished" });
        main.showMessage(translateWith("delivery.deliveryJobs.completedSnackbar.message", { id: reference }), {
          actionText: translateText("generic.snackbar.see"),
          actionHandler: () => openDeliveryJob(main)(id),
        });
      },
    }),
  NewDelivery: (_, main) =>
    newDeliveryPage({
      ...main,
      openDeliveryJob: openDeliveryJob(main),
      exit: () => main.router.navigateForward({ tag: "DeliveryJobs", mode: "UnassignedJobs" }),
    }),
  TripDetails: ({ id, via }, main) =>
    tripDetailsPage({
      ...main,
      tripId: id,
      via,
      openDeliveryJob: openDeliveryJob(main),
      finished(displayedId) {
        main.router.navigateLateral({ tag: "Trips", mode: main.isDriver ? "MyTrips" : "AssignedTrips" });
        main.showMessage(translateWith("delivery.trips.finishedSnackbar.message", { id: `${displayedId}` }), {
          actionText: translateText("generic.snackbar.see"),
          actionHandler: () => openTrip(main)(id),
        });
      },
    }),
  Trips: ({ mode }, main) =>
    tripsPage({
      ...main,
      mode,
      choose(trip) {
        if (trip !== undefined) openTrip(main)(trip);
      },
    }),
  Drivers: (_, main) => driversPage(main),
  StaffReport: ({ driverId, from, to }, main) =>
    driverReportsPage(
      {
        ...main,
        openReport: (report) => main.router.navigateForward({ tag: "StaffReport", ...report }),
        changeDate: (report) => main.router.navigate("Replace", { tag: "StaffReport", ...report }),
        openDeliveryJob: openDeliveryJob(main),
      },
      { driverId: main.isDispatcher ? driverId : main.staffInfo.staffId, from, to },
    ),
  DriverSettlements: ({ driverId }, main) =>
    driverId === undefined
      ? settlementsSummaryPage({
          ...main,
          selected: (driver) => main.router.navigateForward({ tag: "DriverSettlements", driverId: driver }),
        })
      : driverSettlementsPage(main, driverId),
});
