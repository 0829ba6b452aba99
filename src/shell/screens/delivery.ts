import { comingLater, screens } from "./screenRows.ts";

export const rows = screens({
  Dashboard: comingLater,
  DeliveryJobs: comingLater,
  AssignDeliveryJobsToTrip: comingLater,
  DeliveryJobDetails: comingLater,
  NewDelivery: comingLater,
  TripDetails: comingLater,
  Trips: comingLater,
  Drivers: comingLater,
  StaffReport: comingLater,
  DriverSettlements: comingLater,
});
