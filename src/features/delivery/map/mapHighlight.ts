import { array, sum } from "../../../core/schema.ts";
import type { Schema, SumOf } from "../../../core/schema.ts";
import { DeliveryJobId, TripId } from "../../../model/ids.ts";

const mapHighlight = sum({
  All: [],
  Trip: [TripId],
  Jobs: [array(DeliveryJobId)],
  AssignedJobs: [],
  UnassignedJobs: [],
  TripsWithDriver: [],
  TripsWithoutDriver: [],
  None: [],
});
/** What the page beside the map is about: the map dims everything else. */
export type MapHighlight = SumOf<typeof mapHighlight>;
export const MapHighlight: Schema<MapHighlight> = mapHighlight;
