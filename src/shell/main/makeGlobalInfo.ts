import type { Storage } from "../../core/storage.ts";
import { startTask } from "../../core/task.ts";
import { reportUncaught } from "../../core/uncaught.ts";
import { addMilliseconds } from "../../core/utcTime.ts";
import type { UTCTime } from "../../core/utcTime.ts";
import { combine } from "../../fennic/dynamic.ts";
import type { Dynamic } from "../../fennic/dynamic.ts";
import type { Event, RootEvent } from "../../fennic/event.ts";
import { persistentRef } from "../../fennic/persistent.ts";
import { newRefWithUpdates } from "../../fennic/ref.ts";
import { toOrderCompoundId } from "../../model/orders/orderInfo.ts";
import type { OrderInfo } from "../../model/orders/orderInfo.ts";
import type { SeenOrder } from "../../model/orders/seenOrder.ts";
import type { StaffInfo } from "../../model/staff/staffInfo.ts";
import { userItems } from "../../model/storedItems.ts";
import type { Stores } from "../../stores/newStores.ts";
import type { GlobalInfo } from "../../ui/globalInfo.ts";
import { simpleMessage } from "../../ui/messageBox.ts";
import type { Route } from "../routes/route.ts";
import type { Router } from "../routes/router.ts";
import type { MainModeEnv } from "./main.ts";

type UsedStores = Pick<Stores, "orderStore" | "upgradeStore" | "alertStore" | "phoneCallsStore" | "mErrorD">;
export interface GlobalInfoEnv {
  readonly staffInfo: Pick<StaffInfo, "isOrderManager">;
  readonly stores: UsedStores;
  readonly router: Router<Route>;
  readonly newIncomingOrders: Event<readonly OrderInfo[]>;
  readonly ledAway: RootEvent<void>;
  readonly openMessageBox: MainModeEnv["openMessageBox"];
  readonly userStorage: Storage;
  readonly currentTime: Dynamic<UTCTime>;
  readonly drawerOpened: Dynamic<boolean>;
  readonly openMenu: () => void;
  /** Fetches the till's script, if it isn't here. */
  readonly loadTill: () => Promise<unknown>;
}

const day = 86_400_000;
const isRecent = (updatedAt: UTCTime, now: UTCTime): boolean => addMilliseconds(updatedAt, day) > now;

/** Orders cancelled from outside within the last day, until somebody has seen them. */
function cancelledOrders({ stores, userStorage, currentTime }: GlobalInfoEnv) {
  const seen = persistentRef(userItems.seenExternallyRejectedOrders, userStorage);
  const shown = combine(
    stores.orderStore.externallyInvalidatedOrders,
    seen.dynamic,
    currentTime,
    (orders, known, now) =>
      orders.filter(({ id, updatedAt }) => isRecent(updatedAt, now) && !known.some(({ orderId }) => orderId === id)),
  );
  function dismiss(): void {
    const now = currentTime.read();
    const dismissed = shown.read().map(({ id, updatedAt }): SeenOrder => ({ orderId: id, updatedAt }));
    seen.modify((before) => [...before, ...dismissed].filter(({ updatedAt }) => isRecent(updatedAt, now)));
  }
  return { shown, dismiss };
}

const newOrders: readonly Route["tag"][] = ["NewDineInOrder", "NewOrder", "NewPhoneOrder"];
/** The till sees a call that has been taken only in the moment in which it opens: its script must be there by then. */
function callsForTill({ loadTill, openMessageBox, router, stores }: GlobalInfoEnv): GlobalInfo["phoneCallsStore"] {
  const { claimPhoneCall } = stores.phoneCallsStore;
  return {
    ...stores.phoneCallsStore,
    claimPhoneCall(call, effect) {
      const before = router.currentRoute.read();
      /** Who has waited long for an answer has begun another order, or this one by hand: that would be lost. */
      function openTill(): void {
        const now = router.currentRoute.read();
        if (now === before || !newOrders.includes(now.tag)) return effect();
        openMessageBox(simpleMessage({ title: call.userFullname, message: call.phoneNumber }));
      }
      startTask(async () => {
        await loadTill().catch(reportUncaught);
        claimPhoneCall(call, openTill);
      });
    },
  };
}

/** What the toolbar has on every screen of the session. */
export function makeGlobalInfo(env: GlobalInfoEnv): GlobalInfo {
  const { staffInfo, stores, router, openMenu } = env;
  const { incomingOrders } = stores.orderStore;
  function lead(navigate: (route: Route) => void, route: Route): void {
    env.ledAway.fire();
    navigate(route);
  }
  const isWanted = newRefWithUpdates(
    incomingOrders.read().length > 0,
    env.newIncomingOrders.map(() => () => true),
  );
  const cancelled = cancelledOrders(env);
  const goTo = (orders: readonly OrderInfo[], list: Route): void => {
    const [first, ...others] = orders;
    const isOnlyOne = first !== undefined && others.length === 0;
    lead(router.navigateForward, isOnlyOne ? { tag: "IncomingOrderDetails", ...toOrderCompoundId(first) } : list);
  };
  return {
    incomingOrdersNotification: combine(
      isWanted.dynamic,
      incomingOrders,
      (wanted, orders) => staffInfo.isOrderManager && wanted && orders.length > 0,
    ),
    incomingOrders,
    externallyInvalidatedOrders: cancelled.shown,
    dismissIncomingOrderNotification: () => isWanted.write(false),
    dismissExternallyRejectedOrderNotification: cancelled.dismiss,
    ledAway: env.ledAway.event,
    goToIncomingOrders: () => goTo(incomingOrders.read(), { tag: "IncomingOrderList" }),
    goToExternallyRejectedOrders: staffInfo.isOrderManager
      ? () => goTo(cancelled.shown.read(), { tag: "CancelledOrders" })
      : undefined,
    goToDashboard: () => router.navigateLateral({ tag: "Dashboard" }),
    goToNewPhoneOrder: (order) => lead(router.navigateLateral, { tag: "NewPhoneOrder", ...order }),
    goToReportError: () => lead(router.navigateLateral, { tag: "ReportError" }),
    navigationIsOpen: env.drawerOpened,
    navigationButtonToDisplay: router.shouldDisplayBackButton.map((isBack) => (isBack ? "BackButton" : "MenuButton")),
    goBack: router.back,
    openNavigation: openMenu,
    upgradeStore: stores.upgradeStore,
    alertStore: stores.alertStore,
    phoneCallsStore: callsForTill(env),
    mStoresErrorD: stores.mErrorD,
  };
}
