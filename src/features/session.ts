import type { Backend } from "../backend/backend.ts";
import type { TZLabel } from "../core/localDateTime.ts";
import type { Storage } from "../core/storage.ts";
import type { TrackEvent } from "../core/timeTrace.ts";
import type { Timer } from "../core/timer.ts";
import type { UTCTime } from "../core/utcTime.ts";
import type { DeviceSetup } from "../device/deviceSetup.ts";
import type { MobileDevice } from "../device/mobileDevice.ts";
import type { Dynamic } from "../fennic/dynamic.ts";
import type { Event } from "../fennic/event.ts";
import type { Ref } from "../fennic/ref.ts";
import type { AutoTripsMode, DeliveryJobFilter } from "../model/delivery/deliverySettings.ts";
import type { DeliveryJobId, RestaurantId } from "../model/ids.ts";
import type { Weights } from "../model/menu/crossSelling.ts";
import type { VatRate } from "../model/menu/vocabulary.ts";
import type { StaffInfo } from "../model/staff/staffInfo.ts";
import type { VekCaller } from "../stores/callerIdentification.ts";
import type { DeliveryStore, ExternalCourierJobsStore } from "../stores/deliveryStore.ts";
import type { KdsSettingsStore } from "../stores/kdsSettingsStore.ts";
import type { MenuStore } from "../stores/menuStore.ts";
import type { OrderStore } from "../stores/orderStore.ts";
import type { AllOwedWork } from "../stores/owedWork.ts";
import type { ServingLocationsStore } from "../stores/servingLocationsStore.ts";
import type { GlobalInfo } from "../ui/globalInfo.ts";
import type { Message } from "../ui/messageBox.ts";
import type { SnackbarAction } from "../ui/snackbar.ts";
import type { FiscalServices } from "./fiscal/fiscalServices.ts";
import type { FiscalizationSettings } from "./fiscal/fiscalSettings.ts";
import type { PrintService } from "./printing/printService.ts";
import type { Outbox } from "./till/outbox.ts";

/** What screens read most of the staff information. One's own `staffId` isn't among it: screens mean other people's too. */
type OfStaff =
  | "accountId"
  | "country"
  | "isDeliveryBillingAgent"
  | "isDispatcher"
  | "isDriver"
  | "isOrderManager"
  | "restaurants"
  | "startOfDayOffset"
  | "supportAdmin"
  | "vekNotDeliveredReasons";

/**
 * What the screens of a login session get. A screen picks its part, so that a thing has one label, one type and one comment:
 * `interface KitchenEnv extends Pick<Session, "orderStore" | "now"> { … }`. A label that means something else on another
 * screen, such as `mode`, is none of these.
 */
export interface Session extends Pick<StaffInfo, OfStaff> {
  readonly staffInfo: StaffInfo;
  /** The staff's time zone. A restaurant may have another. */
  readonly tz: TZLabel;
  readonly backend: Backend;
  readonly device: MobileDevice;
  /** The app on a phone or tablet, not the desktop program or a browser. */
  readonly isMobileDevice: boolean;
  /** What is wrong with the device's own settings. */
  readonly deviceSetup: DeviceSetup;
  /** This person's settings and drafts on this device. */
  readonly userStorage: Storage;
  readonly embedMapApiKey: string;

  /** Follows the backend's clock: the device's own may be wrong by days. */
  readonly now: () => UTCTime;
  /** Renewed every minute. */
  readonly currentTime: Dynamic<UTCTime>;
  readonly timer: Timer;

  readonly orderStore: OrderStore;
  readonly menuStore: MenuStore;
  readonly deliveryStore: DeliveryStore;
  readonly externalCourierJobsStore: ExternalCourierJobsStore;
  readonly kdsSettingsStore: KdsSettingsStore;
  readonly servingLocationsStore: ServingLocationsStore;
  readonly owedWork: AllOwedWork;
  readonly outbox: Outbox;
  readonly print: PrintService;

  /** For the toolbar. */
  readonly globalInfo: GlobalInfo;
  /** Opens the drawer, or closes it. */
  readonly openMenu: () => void;
  /** The window is at least 768 pixels wide. */
  readonly isTablet: Dynamic<boolean>;
  /** Presses of the device's own back button. */
  readonly backButtonClicked: Event<void>;
  /** Shows a text at the lower edge of the window for five seconds. */
  readonly showMessage: (text: string, action?: SnackbarAction) => void;
  /** The same for the text of a failed call. Whether the connection was to blame is told from the text. */
  readonly networkError: (error: string) => void;
  /** For what staff must read: it stays until they close it. */
  readonly openMessageBox: (message: Message) => void;
  /** Into the log that the backend gets. */
  readonly trackEvent: TrackEvent;
  /** Into the usage statistics. */
  readonly logAnalytics: (event: string) => void;

  /** Whether this person may open the delivery dashboard. */
  readonly isDashboardAvailable: boolean;
  /** Asks how a new order is to be fulfilled, then opens it. Absent where no restaurant has the till. */
  readonly addNewOrder: (() => void) | undefined;
  /** Some restaurant has tables on its floor plan. */
  readonly hasServingLocations: Dynamic<boolean>;
  /** Some restaurant issues fiscal receipts. */
  readonly fiscalizationEnabled: boolean;
  readonly fiscalizationSettings: FiscalizationSettings;
  readonly fiscal: FiscalServices;
  /** The VAT class of delivery charges. */
  readonly deliveryVatRate: VatRate;
  /** Empty when the backend has none, or doesn't answer. */
  readonly getAutoCrossSellingWeights: (restaurantId: RestaurantId, signal: AbortSignal) => Promise<Weights>;

  readonly deliveryJobFilter: Ref<DeliveryJobFilter>;
  readonly autoTrips: Ref<AutoTripsMode>;
  /** The jobs picked for a trip; only jobs that are in none. */
  readonly deliveryJobsSelection: Ref<ReadonlySet<DeliveryJobId>>;
  /** A delivery that was being entered is kept in `userStorage`. */
  readonly hasDeliveryDraft: Dynamic<boolean>;
  /** Says, once a session, that not all waiting deliveries are shown. */
  readonly notifyStaleDelivery: () => void;

  readonly enableSounds: Ref<boolean>;
  /** Whether the program starts with the operating system, where it can. */
  readonly mEnableAutostart: Ref<boolean> | undefined;
  /** Which restaurant's callers this phone identifies, where it can. */
  readonly vekCaller: VekCaller | undefined;
  readonly logout: () => void;
}
