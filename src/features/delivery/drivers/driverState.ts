import type { PlainKey } from "../../../i18n/keys.ts";
import { translateText } from "../../../i18n/texts.ts";
import type { Status } from "../../../ui/status.ts";
import type { DriverOverview } from "../trips.ts";

const states = {
  OffDuty: { label: "delivery.drivers.status.offDuty", kind: "StatusMuted" },
  Idle: { label: "delivery.drivers.status.idle", kind: "StatusNeutral" },
  Waiting: { label: "delivery.drivers.status.waiting", kind: "StatusWaiting" },
  Returning: { label: "delivery.drivers.status.delivered", kind: "StatusSuccess" },
  OnTrip: { label: "delivery.drivers.status.onTrip", kind: "StatusProgress" },
} as const satisfies { readonly [state: string]: { readonly label: PlainKey; readonly kind: Status } };

/** What a driver is doing. */
export type DriverState = keyof typeof states;

export function driverState({ driverInfo, awaitingTrips }: DriverOverview): DriverState {
  if (!driverInfo.onDuty) return "OffDuty";
  if (awaitingTrips.length === 0) return "Idle";
  const current = awaitingTrips.find(({ trip }) => trip.status === "InProgress");
  if (!current) return "Waiting";
  return current.finishedJobs === current.totalJobs ? "Returning" : "OnTrip";
}
export const driverStateLabel = (driver: DriverOverview): string => translateText(states[driverState(driver)].label);
export const driverStateKind = (driver: DriverOverview): Status => states[driverState(driver)].kind;
