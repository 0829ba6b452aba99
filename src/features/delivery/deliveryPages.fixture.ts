import type { Backend } from "../../backend/backend.ts";
import { handClock } from "../../core/handClock.fixture.ts";
import type { TZLabel } from "../../core/localDateTime.ts";
import { newRef } from "../../fennic/ref.ts";
import type { AutoTripsMode, DeliveryJobFilter } from "../../model/delivery/deliverySettings.ts";
import { StaffId } from "../../model/ids.ts";
import type { DeliveryJobId } from "../../model/ids.ts";
import type { Permission } from "../../model/staff/permissions.ts";
import type { StaffInfo } from "../../model/staff/staffInfo.ts";
import type { DeliveryState } from "../../stores/deliveryStore.ts";
import { emptyGlobalInfo } from "../../ui/globalInfo.ts";
import type { PageLayout } from "../../ui/pageLayout.ts";
import { build } from "../../ui/testPage.fixture.ts";
import { appToolbar } from "../../ui/toolbar.ts";
import { changed, testDeliveryStore } from "./deliveries.fixture.ts";

interface Person extends Partial<Pick<StaffInfo, "isDispatcher" | "isDriver">> {
  readonly permissions?: readonly Permission[];
}
export const dispatcher: Person = { isDispatcher: true };
/** Ola. */
export const driver: Person = { isDriver: true };

export const succeeded = (value: unknown = changed()) => ({ ok: true, value: { ok: true, value } });
export const lost = { ok: false, error: "offline" };
export const refused = { ok: true, value: { ok: false, error: [{ message: "Somebody has taken it", path: [] }] } };

/** What pages of deliveries get of a session, at noon. The test sees their calls, and decides the answers. */
export function deliverySession({ permissions = [], ...roles }: Person, state?: DeliveryState) {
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
    get: (_, name: string) => async (request: unknown) => {
      hears(name)(request);
      return test.answer();
    },
  });
  const staff = { isDispatcher: false, isDriver: false, ...roles, country: "PL", staffId: StaffId(1) } as const;
  return {
    test,
    heard,
    hears,
    clock,
    ...clock,
    ...staff,
    staffInfo: { ...staff, permissions: new Set(permissions) } as unknown as StaffInfo,
    backend,
    deliveryStore,
    autoTrips: newRef<AutoTripsMode>({ tag: "AutoAndManual" }),
    deliveryJobFilter: newRef<DeliveryJobFilter>({ tag: "Today" }),
    deliveryJobsSelection: newRef<ReadonlySet<DeliveryJobId>>(new Set()),
    globalInfo: { ...emptyGlobalInfo, goToDashboard: hears("dashboard") },
    isDashboardAvailable: true,
    isMobileDevice: false,
    logAnalytics: hears("analytics"),
    networkError: hears("networkError"),
    notifyStaleDelivery: hears("stale"),
    tz: "Europe/Warsaw" as TZLabel,
  };
}

/** Shows the page that the function makes. */
export const showPage = (make: () => PageLayout): void =>
  build(() => {
    const { toolbar, body } = make();
    appToolbar(toolbar!);
    body();
  });
