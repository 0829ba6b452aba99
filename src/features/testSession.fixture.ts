import { handClock } from "../core/handClock.fixture.ts";
import { standIn, unexpected } from "../core/standIn.fixture.ts";
import { memoryStorage } from "../core/storage.ts";
import { constDyn } from "../fennic/dynamic.ts";
import { neverEvent } from "../fennic/event.ts";
import { newRef } from "../fennic/ref.ts";
import type { AutoTripsMode, DeliveryJobFilter } from "../model/delivery/deliverySettings.ts";
import type { DeliveryJobId } from "../model/ids.ts";
import { testStaff } from "../model/staff/testStaff.fixture.ts";
import type { StaffChanges } from "../model/staff/testStaff.fixture.ts";
import { memoryTexts } from "../device/sharedTexts.ts";
import { newOwedWork } from "../stores/owedWork.ts";
import { emptyGlobalInfo } from "../ui/globalInfo.ts";
import type { Session } from "./session.ts";

/** Of these a test gives only what the screen should use. */
type Services =
  | "backend"
  | "deliveryStore"
  | "device"
  | "deviceSetup"
  | "externalCourierJobsStore"
  | "fiscal"
  | "fiscalizationSettings"
  | "globalInfo"
  | "kdsSettingsStore"
  | "menuStore"
  | "orderStore"
  | "print"
  | "servingLocationsStore";
type Changes = { readonly [Name in Services]?: Partial<Session[Name]> } & Partial<
  Omit<Session, Services | "staffInfo">
>;
/**
 * Staff changes have a shape of their own, because testStaff works them into full staff data.
 */
export type SessionChanges = Changes & { readonly staffInfo?: StaffChanges };

/**
 * For tests: a session from which any screen picks its part, `categoryReportPage({ ...testSession({ … }), changeDate })`.
 * What the test doesn't give and the screen uses all the same fails by its name: "backend.archiveOrder was called".
 */
export function testSession({ staffInfo: staff, ...changes }: SessionChanges = {}): Session {
  // Made first, since the time zone, the fiscalization flag and the fields spread at the top of
  // the session are taken from it.
  const staffInfo = testStaff(staff);
  const clock = handClock();
  // These two are needed before the session exists: now also dates the owed work and the current
  // time. A test that brings its own now still gets the timer of the hand clock, unless it gives a
  // timer too.
  const { now = clock.now, userStorage = memoryStorage() } = changes;
  const service = <Name extends Exclude<Services, "globalInfo">>(name: Name): Session[Name] =>
    standIn<Session[Name]>(name, (changes[name] ?? {}) as Partial<Session[Name]>);
  return {
    ...staffInfo,
    staffInfo,
    tz: staffInfo.timezone,
    isMobileDevice: false,
    userStorage,
    owedWork: newOwedWork({ texts: memoryTexts(), stored: new Map(), now }),
    outbox: {
      orders: constDyn(new Map()),
      opened: newRef<string | undefined>(undefined),
      accept: unexpected("outbox.accept"),
      draftStorage: unexpected("outbox.draftStorage"),
      // Answers instead of failing, so a screen may ask about any order and learn that the outbox
      // doesn't hold it.
      holds: () => false,
      keepDraft: unexpected("outbox.keepDraft"),
    },
    embedMapApiKey: "",
    now,
    currentTime: constDyn(now()),
    timer: clock.timer,
    openMenu: unexpected("openMenu"),
    isTablet: constDyn(true),
    backButtonClicked: neverEvent,
    showMessage: unexpected("showMessage"),
    networkError: unexpected("networkError"),
    openMessageBox: unexpected("openMessageBox"),
    // Tracking is ignored, so a test needn't mention it for a screen that reports what it does.
    trackEvent: () => {},
    logAnalytics: () => {},
    isDashboardAvailable: false,
    addNewOrder: undefined,
    hasServingLocations: constDyn(false),
    fiscalizationEnabled: staffInfo.restaurants.some((one) => one.fiscalizationEnabled),
    deliveryVatRate: "VatB",
    getAutoCrossSellingWeights: unexpected("getAutoCrossSellingWeights"),
    deliveryJobFilter: newRef<DeliveryJobFilter>({ tag: "Today" }),
    autoTrips: newRef<AutoTripsMode>({ tag: "OnlyAuto" }),
    deliveryJobsSelection: newRef<ReadonlySet<DeliveryJobId>>(new Set()),
    hasDeliveryDraft: constDyn(false),
    notifyStaleDelivery: unexpected("notifyStaleDelivery"),
    enableSounds: newRef(true),
    mEnableAutostart: undefined,
    vekCaller: undefined,
    logout: unexpected("logout"),
    ...changes,
    backend: service("backend"),
    deliveryStore: service("deliveryStore"),
    device: service("device"),
    deviceSetup: service("deviceSetup"),
    externalCourierJobsStore: service("externalCourierJobsStore"),
    fiscal: service("fiscal"),
    fiscalizationSettings: service("fiscalizationSettings"),
    globalInfo: { ...emptyGlobalInfo, ...changes.globalInfo },
    kdsSettingsStore: service("kdsSettingsStore"),
    menuStore: service("menuStore"),
    orderStore: service("orderStore"),
    print: service("print"),
    servingLocationsStore: service("servingLocationsStore"),
  };
}
