import { constDyn } from "../fennic/dynamic.ts";
import type { Dynamic } from "../fennic/dynamic.ts";
import { neverEvent } from "../fennic/event.ts";
import type { Event } from "../fennic/event.ts";
import type { RestaurantId } from "../model/ids.ts";
import type { OrderInfo } from "../model/orders/orderInfo.ts";
import type { AlertStore } from "../stores/alertStore.ts";
import type { LiveDataError } from "../stores/liveDataMonitor.ts";
import type { PhoneCallsStore } from "../stores/phoneCallsStore.ts";
import type { UpgradeStore } from "../stores/upgradeStore.ts";

/** What leads away from a page: the drawer, or the page before. */
export type NavigationButton = "NoNavigationButton" | "MenuButton" | "BackButton";

export interface NewPhoneOrder {
  readonly mode: "Takeaway" | "Delivery";
  readonly restaurantId: RestaurantId;
}

/** What the toolbar and its banners show and do on every page; of each store only what is read through here. */
export interface GlobalInfo {
  readonly incomingOrdersNotification: Dynamic<boolean>;
  readonly incomingOrders: Dynamic<readonly OrderInfo[]>;
  readonly externallyInvalidatedOrders: Dynamic<readonly OrderInfo[]>;
  readonly dismissIncomingOrderNotification: () => void;
  readonly dismissExternallyRejectedOrderNotification: () => void;
  /** A banner, a call or a notification leads away from what staff are doing. */
  readonly ledAway: Event<void>;
  readonly goToIncomingOrders: () => void;
  /** Absent for cooks, who see of orders only their dishes. */
  readonly goToExternallyRejectedOrders: (() => void) | undefined;
  readonly goToDashboard: () => void;
  readonly goToNewPhoneOrder: (order: NewPhoneOrder) => void;
  readonly goToReportError: () => void;
  readonly navigationIsOpen: Dynamic<boolean>;
  readonly navigationButtonToDisplay: Dynamic<NavigationButton>;
  readonly goBack: () => void;
  readonly openNavigation: () => void;
  readonly upgradeStore: Pick<UpgradeStore, "checkForUpgrade" | "performUpgrade" | "upgradeAvailable">;
  readonly alertStore: Pick<AlertStore, "alert">;
  readonly phoneCallsStore: Omit<PhoneCallsStore, "syncNow">;
  readonly mStoresErrorD: Dynamic<LiveDataError | undefined>;
}

const nothing = (): void => {};

/** For pages outside a session: no navigation, no banner. */
export const emptyGlobalInfo: GlobalInfo = {
  incomingOrdersNotification: constDyn(false),
  incomingOrders: constDyn([]),
  externallyInvalidatedOrders: constDyn([]),
  dismissIncomingOrderNotification: nothing,
  dismissExternallyRejectedOrderNotification: nothing,
  ledAway: neverEvent,
  goToIncomingOrders: nothing,
  goToExternallyRejectedOrders: nothing,
  goToDashboard: nothing,
  goToNewPhoneOrder: nothing,
  goToReportError: nothing,
  navigationIsOpen: constDyn(false),
  navigationButtonToDisplay: constDyn("NoNavigationButton"),
  goBack: nothing,
  openNavigation: nothing,
  upgradeStore: { upgradeAvailable: constDyn(false), performUpgrade: undefined, checkForUpgrade: nothing },
  alertStore: { alert: constDyn(undefined) },
  phoneCallsStore: {
    phoneCallsD: constDyn([]),
    claimPhoneCall: nothing,
    claimedPhoneCallD: constDyn(undefined),
    restaurantNames: new Map(),
  },
  mStoresErrorD: constDyn(undefined),
};
