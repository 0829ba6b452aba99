import { enumeration } from "../../core/schema.ts";
import type { TypeOf } from "../../core/schema.ts";

/** Which jobs the list shows. The last five are the jobs of our own trips with that status. */
export const DeliveryJobsMode = enumeration([
  "AllJobs",
  "UnassignedJobs",
  "AssignedJobs",
  "AwaitingJobs",
  "InDeliveryJobs",
  "DeliveredJobs",
  "NotDeliveredJobs",
  "CancelledJobs",
]);
export type DeliveryJobsMode = TypeOf<typeof DeliveryJobsMode>;

/** Which trips the list shows; `ChooseTrip` lists those that can take further jobs. */
export const TripsMode = enumeration(["AllTrips", "UnassignedTrips", "AssignedTrips", "ChooseTrip", "MyTrips"]);
export type TripsMode = TypeOf<typeof TripsMode>;

/** What led to a trip: a delivery that has just been finished, after which the page may suggest to finish the trip. */
export const TripDetailsVia = enumeration(["DeliveryFinished"]);
export type TripDetailsVia = TypeOf<typeof TripDetailsVia>;
