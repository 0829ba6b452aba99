import { el, text } from "../../fennic/dom/builder.ts";
import { whenDyn, whenJustDyn } from "../../fennic/dom/dynWidget.ts";
import { dynAttrWhen, dynClassWhen, withClass } from "../../fennic/dom/props.ts";
import { combine, constDyn, holdUniqDyn } from "../../fennic/dynamic.ts";
import type { Dynamic } from "../../fennic/dynamic.ts";
import type { PlainKey } from "../../i18n/keys.ts";
import { translateText } from "../../i18n/texts.ts";
import { hasDevelopmentFeature } from "../../model/staff/permissions.ts";
import { dataFieldId, tabIndex } from "../../ui/attributes.ts";
import { listDivider } from "../../ui/elements.ts";
import { iconWith } from "../../ui/icon.ts";
import * as icons from "../../ui/icons.ts";
import type { Icon } from "../../ui/icons.ts";
import { actionLink, linkElement } from "../../ui/link.ts";
import { statusBadge } from "../../ui/status.ts";
import type { Status } from "../../ui/status.ts";
import type { Main } from "../main/main.ts";
import type { Route } from "../routes/route.ts";
import { navigationItemForRoute } from "../routes/routeRules.ts";
import type { NavigationItem } from "../routes/routeRules.ts";
import { canOpenAny, navigationItemRoute } from "./navigationItems.ts";

type OfMain = "hasDeliveryDraft" | "hasServingLocations" | "logAnalytics" | "settingsAttentionRequired" | "staffInfo";

export interface DrawerListEnv extends Pick<Main, OfMain> {
  readonly currentRoute: Dynamic<Route>;
  readonly parentRoute: Dynamic<Route>;
  /** How the deliveries stand; without it the dashboard's entry has no dot. */
  readonly dashboardStatus: Dynamic<Status> | undefined;
  /** The entry by which drivers go on and off duty. */
  readonly driverDutyEntry: (() => void) | undefined;
  readonly fiscalPrinterConfigured: Dynamic<boolean>;
  /** Absent while no cash drawer hangs on the fiscal printer. */
  readonly mOpenCashDrawer: Dynamic<(() => void) | undefined>;
}
interface DrawerListActions {
  readonly select: (route: Route) => void;
  /** Asks whether to end the program, where that is possible. */
  readonly openExitDialog: (() => void) | undefined;
}

interface Entry {
  readonly icon: Icon | Dynamic<Icon>;
  readonly label: PlainKey;
  readonly isActive: Dynamic<boolean>;
  readonly run: () => void;
}
const never = constDyn(false);

function entryLink(item: NavigationItem, { icon, label, isActive, run }: Entry, mark = (): void => {}): void {
  const props = [
    withClass("mdc-list-item navigation-item"),
    dynClassWhen(isActive, "mdc-list-item--activated"),
    dynAttrWhen(isActive, "aria-current", "page"),
    tabIndex(0),
    dataFieldId(`Navigation.${item}`),
  ];
  linkElement(actionLink(run), props, () => {
    iconWith([withClass("mdc-list-item__graphic navigation-item__icon")], icon);
    el("span", [withClass("mdc-list-item__text")], () => text(translateText(label)));
    mark();
  });
}

const statusDot = (status: Dynamic<Status>): void =>
  el("span", [withClass("mdc-list-item__meta")], () =>
    statusBadge(status, constDyn(translateText("generic.requiresAttention"))),
  );

const newOrders: readonly NavigationItem[] = ["NewDeliveryOrder", "NewTakeawayOrder", "NewDineInOrder"];
const orderLists: readonly NavigationItem[] = ["IncomingOrders", "ServingLocations", "CurrentOrders", "ArchivedOrders"];
const deliveries: readonly NavigationItem[] = ["NewDelivery", "UnassignedDeliveryJobs", "AssignedDeliveryJobs"];
const trips: readonly NavigationItem[] = ["UnassignedTrips", "AssignedTrips"];

/** What the list is made of. Each puts in nothing for screens that this person may not open. */
function listParts(env: DrawerListEnv, select: DrawerListActions["select"]) {
  const { staffInfo, logAnalytics } = env;
  const highlighted = combine(
    env.currentRoute,
    env.parentRoute,
    (current, parent) => navigationItemForRoute(current) ?? navigationItemForRoute(parent),
  );
  const mayOpen = (...items: readonly NavigationItem[]): boolean => canOpenAny(staffInfo, items);

  function entry(item: NavigationItem, icon: Icon | Dynamic<Icon>, label: PlainKey, mark?: () => void): void {
    if (!mayOpen(item)) return;
    const isActive = holdUniqDyn(highlighted.map((now) => now === item));
    const run = (): void => {
      logAnalytics(`navigateto_${item.toLowerCase()}`);
      select(navigationItemRoute(staffInfo.staffId, item));
    };
    entryLink(item, { icon, label, isActive, run }, mark);
  }
  const subheader = (title: PlainKey, items: readonly NavigationItem[]): void => {
    if (mayOpen(...items)) el("h6", [withClass("mdc-list-group__subheader")], () => text(translateText(title)));
  };
  const divider = (...items: readonly NavigationItem[]): void => {
    if (mayOpen(...items)) listDivider();
  };
  function group(title: PlainKey, items: readonly NavigationItem[], entries: () => void): void {
    if (!mayOpen(...items)) return;
    subheader(title, items);
    entries();
    listDivider();
  }
  return { entry, subheader, divider, group };
}

/** The screens that this person may open, by area. */
export function drawerList(env: DrawerListEnv, { select, openExitDialog }: DrawerListActions): void {
  const { staffInfo, logAnalytics, hasServingLocations, settingsAttentionRequired } = env;
  const { entry, subheader, divider, group } = listParts(env, select);

  entry("Dashboard", icons.iconDashboard, "delivery.navigation.dashboard", () => {
    if (env.dashboardStatus) statusDot(env.dashboardStatus);
  });
  divider("Dashboard");
  group("views.newOrder.menuTitle2", newOrders, () => {
    entry("NewDeliveryOrder", icons.iconDeliveryDining, "_core_types.order.fulfillmentMethod.delivery");
    entry("NewTakeawayOrder", icons.iconShoppingBag, "_core_types.order.fulfillmentMethod.takeaway");
    entry("NewDineInOrder", icons.iconRestaurant, "_core_types.order.fulfillmentMethod.dineIn");
  });
  entry("IncomingOrders", icons.iconCheck, "views.incomingOrders.title2");
  entry("CurrentOrders", icons.iconList, "views.archive.currentTitle");
  if (hasDevelopmentFeature(staffInfo, "Preorder")) {
    entry("PlannedOrders", icons.iconEventNote, "views.archive.plannedTitle");
  }
  whenDyn(hasServingLocations, () => entry("ServingLocations", icons.iconDineIn, "views.servingLocations.tablesTitle"));
  entry("ArchivedOrders", icons.iconArchive, "views.archive.menuTitle");
  divider(...newOrders, ...orderLists);
  entry("Kitchen", icons.iconKitchenDisplay, "views.kitchen.navigation.title");
  if (staffInfo.isDriver && staffInfo.restaurants.some(({ vekDeliveryEnabled }) => vekDeliveryEnabled)) {
    group("delivery.navigation.driverSubtitle", ["MyTrips", "MyReports"], () => {
      env.driverDutyEntry?.();
      entry("MyTrips", icons.iconLocalShipping, "delivery.navigation.myTrips");
      entry("MyReports", icons.iconFunctions, "delivery.navigation.myReport");
    });
  }
  subheader("delivery.navigation.section.deliveryJobList", deliveries);
  const newDeliveryIcon = env.hasDeliveryDraft.map((hasDraft) => (hasDraft ? icons.iconEdit : icons.iconAdd));
  entry("NewDelivery", newDeliveryIcon, "delivery.navigation.newDelivery");
  entry("UnassignedDeliveryJobs", icons.iconAssignment, "delivery.navigation.menu.unassignedDeliveryJobList");
  entry("AssignedDeliveryJobs", icons.iconAssignmentTurnedIn, "delivery.navigation.menu.assignedDeliveryJobList");
  subheader("delivery.navigation.section.trips", trips);
  entry("UnassignedTrips", icons.iconLocalShippingOutline, "delivery.navigation.menu.unassignedTrips");
  entry("AssignedTrips", icons.iconLocalShipping, "delivery.navigation.menu.assignedTrips");
  divider(...deliveries, ...trips);
  entry("Drivers", icons.iconAssignmentInd, "delivery.navigation.drivers");
  entry("Reports", icons.iconFunctions, "delivery.navigation.reports2");
  divider("Drivers", "Reports");
  whenDyn(env.fiscalPrinterConfigured, () =>
    group("views.settings.section.fiscalization", ["ManualReceipt"], () => {
      entry("ManualReceipt", icons.iconReceiptLong, "receipt.action.issue");
      whenJustDyn(env.mOpenCashDrawer, (open) => {
        const run = (): void => {
          logAnalytics("manual_cashdrawer_open");
          open.read()();
        };
        const label = "receipt.action.openCashDrawer";
        entryLink("CashDrawerOpen", { icon: icons.iconFileDownload, label, isActive: never, run });
      });
    }),
  );
  entry("SalesReport", icons.iconAccountBalance, "views.salesReport.title");
  entry("CategoryReport", icons.iconDescription, "views.categoryReport.title");
  entry("WaiterSettlements", icons.iconWaiterReports, "order.reports.waiterReports");
  entry("Settings", icons.iconSettings, "views.settings.title", () =>
    whenDyn(
      settingsAttentionRequired.map((status) => status === "StatusError"),
      () => statusDot(settingsAttentionRequired),
    ),
  );
  entry("Help", icons.iconHelp, "views.help.title");
  if (openExitDialog) {
    const exit = {
      icon: icons.iconExitToApp,
      label: "exitDialog.title",
      isActive: never,
      run: openExitDialog,
    } as const;
    entryLink("Help", exit);
  }
}
