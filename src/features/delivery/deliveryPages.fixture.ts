import type { Backend } from "../../backend/backend.ts";
import { handClock } from "../../core/handClock.fixture.ts";
import { newRef } from "../../fennic/ref.ts";
import type { AutoTripsMode } from "../../model/delivery/deliverySettings.ts";
import { RestaurantId, StaffId } from "../../model/ids.ts";
import { testRestaurant } from "../../model/staff/testStaff.fixture.ts";
import type { StaffChanges } from "../../model/staff/testStaff.fixture.ts";
import type { DeliveryState } from "../../stores/deliveryStore.ts";
import { testSession } from "../testSession.fixture.ts";
import { changed, testDeliveryStore } from "./deliveries.fixture.ts";

export const dispatcher: StaffChanges = { isDispatcher: true };
/** Ola. */
export const driver: StaffChanges = { isDriver: true };

export const succeeded = (value: unknown = changed()) => ({ ok: true, value: { ok: true, value } });
export const lost = { ok: false, error: "offline" };
export const refused = { ok: true, value: { ok: false, error: [{ message: "Somebody has taken it", path: [] }] } };

/** What pages of deliveries get of a session, at noon. The test sees their calls, and decides the answers. */
export function deliverySession(person: StaffChanges, state?: DeliveryState) {
  const clock = handClock();
  const deliveryStore = testDeliveryStore(state);
  /** Everything that has left the page, in its order. */
  const heard: unknown[][] = [];
  const hears =
    (name: string) =>
    (...details: readonly unknown[]): void =>
      void heard.push([name, ...details]);
  const test = { answer: (): unknown => succeeded() };
  const backend = new Proxy({} as Backend, {
    has: () => true,
    get: (_, name: string) => async (request: unknown) => {
      hears(name)(request);
      return test.answer();
    },
  });
  const restaurants = [testRestaurant({ id: RestaurantId(1), name: "Pod Platanem", vekDeliveryEnabled: true })];
  const session = testSession({
    staffInfo: { staffId: StaffId(1), restaurants, ...person },
    now: clock.now,
    timer: clock.timer,
    backend,
    autoTrips: newRef<AutoTripsMode>({ tag: "AutoAndManual" }),
    globalInfo: { goToDashboard: hears("dashboard") },
    isDashboardAvailable: true,
    logAnalytics: hears("analytics"),
    networkError: hears("networkError"),
    notifyStaleDelivery: hears("stale"),
    print: { printReport: async ({ restaurants: of, ...report }) => hears("print")(of, report) },
  });
  return { ...session, test, heard, hears, clock, deliveryStore };
}
