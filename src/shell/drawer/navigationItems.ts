/*
 * Holds the drawer's menu as data: parts in the order shown, each with entries that name an icon,
 * a label and a route. What depends on the person or on the moment is a function of the
 * environment, which the list calls when it draws or when somebody clicks; nothing is drawn here.
 * The key of an entry does more than name it: it becomes the link's id, part of its log name and a
 * member of `NavigationItem`, which the marking compares. Renaming a key therefore reaches beyond
 * these lines.
 */
import type { Session } from "../../features/session.ts";
import { combine, constDyn } from "../../fennic/dynamic.ts";
import type { Dynamic } from "../../fennic/dynamic.ts";
import type { PlainKey } from "../../i18n/keys.ts";
import type { StaffId } from "../../model/ids.ts";
import { hasDevelopmentFeature } from "../../model/staff/permissions.ts";
import * as icons from "../../ui/icons.ts";
import type { Icon } from "../../ui/icons.ts";
import type { Status } from "../../ui/status.ts";
import type { Route } from "../routes/route.ts";

/**
 * What the entries and the list around them need of the session, and no more, so a test can supply
 * it by hand.
 */
type OfSession = "hasDeliveryDraft" | "hasServingLocations" | "logAnalytics" | "staffInfo";

/** What the entries look at. */
export interface NavigationEnv extends Pick<Session, OfSession> {
  /**
   * Only StatusError leads to a dot at the settings; other states are dropped there.
   */
  readonly settingsAttentionRequired: Dynamic<Status>;
  /** How the deliveries stand; without it the dashboard's entry has no dot. */
  readonly dashboardStatus: Dynamic<Status> | undefined;
  /** The entry by which drivers go on and off duty. */
  readonly driverDutyEntry: (() => void) | undefined;
  /**
   * Both entries of the fiscal part hang on this, so while it is false their title and line are
   * gone too.
   */
  readonly fiscalPrinterConfigured: Dynamic<boolean>;
  /** Absent while no cash drawer hangs on the fiscal printer. */
  readonly mOpenCashDrawer: Dynamic<(() => void) | undefined>;
}

/**
 * Apart from `run`, these are called while the list is built and not again when a value changes.
 * What can change later has to come back as a `Dynamic`. `isSeen` is asked several times for one
 * entry, for title, entry and line, so it should have no side effects.
 */
type OfEnv<T> = (env: NavigationEnv) => T;
export interface NavigationEntry {
  /**
   * The list tells the two forms apart by `typeof`, so a plain icon must not be a function itself.
   */
  readonly icon: Icon | OfEnv<Dynamic<Icon>>;
  readonly label: PlainKey;
  /**
   * Also decides who may see the entry, even where `run` takes the place of opening it. The
   * function form is for routes that need the person's own id.
   */
  readonly route: Route | ((own: StaffId) => Route);
  /** Who sees it of those who may open the route; without it all of them. */
  readonly isSeen?: OfEnv<Dynamic<boolean>>;
  /** A dot behind the label. */
  readonly status?: OfEnv<Dynamic<Status | undefined>>;
  /** What it does in place of opening the route. */
  readonly run?: OfEnv<void>;
}
/** It is there for whoever sees one of its entries. */
export interface NavigationPart {
  /**
   * Shown only while at least one of the entries is seen.
   */
  readonly title?: PlainKey;
  /** Stands between title and entries. */
  readonly first?: OfEnv<void>;
  /**
   * Keys must be unique across all parts, as the mark compares nothing but the key: the same one
   * in two parts would be marked twice. They are shown in the order written, which holds for names
   * but not for keys that look like whole numbers.
   */
  readonly entries: { readonly [item: string]: NavigationEntry };
  /** How many parts end with the line below this one; without it there is none. */
  readonly line?: number;
}

/**
 * `as const` keeps the tag a literal, without which the result wouldn't fit `Route`. No restaurant
 * is set, so `newOrder("Takeaway")` fixes just the way of fulfilment.
 */
const newOrder = (fulfillmentMethod: "Delivery" | "Takeaway" | "DineIn") =>
  ({ tag: "NewOrder", fulfillmentMethod, mRestaurantId: undefined }) as const;

/** The drawer from the top. */
export const navigationParts = [
  {
    entries: {
      Dashboard: {
        icon: icons.iconDashboard,
        label: "delivery.navigation.dashboard",
        route: { tag: "Dashboard" },
        // Each state is passed on as it is, so a waiting one shows too, unlike at the settings.
        status: ({ dashboardStatus }) => dashboardStatus ?? constDyn(undefined),
      },
    },
    line: 1,
  },
  {
    title: "views.newOrder.menuTitle2",
    entries: {
      NewDeliveryOrder: {
        icon: icons.iconDeliveryDining,
        label: "_core_types.order.fulfillmentMethod.delivery",
        route: newOrder("Delivery"),
      },
      NewTakeawayOrder: {
        icon: icons.iconShoppingBag,
        label: "_core_types.order.fulfillmentMethod.takeaway",
        route: newOrder("Takeaway"),
      },
      NewDineInOrder: {
        icon: icons.iconRestaurant,
        label: "_core_types.order.fulfillmentMethod.dineIn",
        route: newOrder("DineIn"),
      },
    },
    line: 1,
  },
  {
    entries: {
      IncomingOrders: {
        icon: icons.iconCheck,
        label: "views.incomingOrders.title2",
        route: { tag: "IncomingOrderList" },
      },
      CurrentOrders: { icon: icons.iconList, label: "views.archive.currentTitle", route: { tag: "CurrentOrders" } },
      PlannedOrders: {
        icon: icons.iconEventNote,
        label: "views.archive.plannedTitle",
        route: { tag: "PlannedOrders" },
        // Looked up once and wrapped, because the person is a plain value here; a change of
        // features shows only when the list is built again.
        isSeen: ({ staffInfo }) => constDyn(hasDevelopmentFeature(staffInfo, "Preorder")),
      },
      ServingLocations: {
        icon: icons.iconDineIn,
        label: "views.servingLocations.tablesTitle",
        route: { tag: "ServingLocations", mode: { tag: "Preview", mServingAreaId: undefined } },
        // Handed on live, so the entry appears or goes while the drawer is standing.
        isSeen: ({ hasServingLocations }) => hasServingLocations,
      },
      ArchivedOrders: { icon: icons.iconArchive, label: "views.archive.menuTitle", route: { tag: "ArchivedOrders" } },
    },
    line: 1,
  },
  {
    entries: {
      Kitchen: { icon: icons.iconKitchenDisplay, label: "views.kitchen.navigation.title", route: { tag: "Kitchen" } },
    },
  },
  {
    title: "delivery.navigation.driverSubtitle",
    // Runs inside the part, so the duty entry shows only together with My trips or My report, and
    // without one nothing is drawn.
    first: ({ driverDutyEntry }) => driverDutyEntry?.(),
    entries: {
      MyTrips: {
        icon: icons.iconLocalShipping,
        label: "delivery.navigation.myTrips",
        route: { tag: "Trips", mode: "MyTrips" },
      },
      MyReports: {
        icon: icons.iconFunctions,
        label: "delivery.navigation.myReport",
        // Staff member 40 gets the report with `driverId` 40. The Reports entry further down uses
        // the same tag with no driver set.
        route: (own) => ({ tag: "StaffReport", driverId: own, from: undefined, to: undefined }),
        // Narrows the right to the route: somebody who may open such reports but doesn't drive has
        // no report of their own to see.
        isSeen: ({ staffInfo }) => constDyn(staffInfo.isDriver),
      },
    },
    line: 1,
  },
  {
    title: "delivery.navigation.section.deliveryJobList",
    entries: {
      NewDelivery: {
        // The icon changes in place when a draft comes or goes; label and route stay the same.
        icon: ({ hasDeliveryDraft }) => hasDeliveryDraft.map((hasDraft) => (hasDraft ? icons.iconEdit : icons.iconAdd)),
        label: "delivery.navigation.newDelivery",
        route: { tag: "NewDelivery" },
      },
      UnassignedDeliveryJobs: {
        icon: icons.iconAssignment,
        label: "delivery.navigation.menu.unassignedDeliveryJobList",
        route: { tag: "DeliveryJobs", mode: "UnassignedJobs" },
      },
      AssignedDeliveryJobs: {
        icon: icons.iconAssignmentTurnedIn,
        label: "delivery.navigation.menu.assignedDeliveryJobList",
        route: { tag: "DeliveryJobs", mode: "AssignedJobs" },
      },
    },
  },
  {
    title: "delivery.navigation.section.trips",
    entries: {
      UnassignedTrips: {
        icon: icons.iconLocalShippingOutline,
        label: "delivery.navigation.menu.unassignedTrips",
        route: { tag: "Trips", mode: "UnassignedTrips" },
      },
      AssignedTrips: {
        icon: icons.iconLocalShipping,
        label: "delivery.navigation.menu.assignedTrips",
        route: { tag: "Trips", mode: "AssignedTrips" },
      },
    },
    line: 2,
  },
  {
    entries: {
      Drivers: { icon: icons.iconAssignmentInd, label: "delivery.navigation.drivers", route: { tag: "Drivers" } },
      Reports: {
        icon: icons.iconFunctions,
        label: "delivery.navigation.reports2",
        route: { tag: "StaffReport", driverId: undefined, from: undefined, to: undefined },
      },
    },
    line: 1,
  },
  {
    title: "views.settings.section.fiscalization",
    entries: {
      ManualReceipt: {
        icon: icons.iconReceiptLong,
        label: "receipt.action.issue",
        route: { tag: "ManualReceipt" },
        // Needs only the printer, so it can stand here without the cash drawer's entry.
        isSeen: ({ fiscalPrinterConfigured }) => fiscalPrinterConfigured,
      },
      CashDrawerOpen: {
        icon: icons.iconFileDownload,
        label: "receipt.action.openCashDrawer",
        route: { tag: "ManualReceipt" }, // for its rights
        // With a configured printer but no function to open the drawer the entry is hidden, and
        // likewise the other way round.
        isSeen: ({ fiscalPrinterConfigured, mOpenCashDrawer }) =>
          combine(fiscalPrinterConfigured, mOpenCashDrawer, (isReady, open) => isReady && open !== undefined),
        run({ logAnalytics, mOpenCashDrawer }) {
          // Logged here because an entry with `run` skips the usual log line for navigation.
          logAnalytics("manual_cashdrawer_open");
          // Read at the click, as the function may have changed since the entry was drawn. If it
          // has gone by then, nothing opens, though the attempt is already logged.
          mOpenCashDrawer.read()?.();
        },
      },
    },
    line: 1,
  },
  {
    entries: {
      SalesReport: {
        icon: icons.iconAccountBalance,
        label: "views.salesReport.title",
        route: { tag: "SalesReport", day: undefined, restaurantId: undefined },
      },
      CategoryReport: {
        icon: icons.iconDescription,
        label: "views.categoryReport.title",
        route: { tag: "CategoryReport", from: undefined, restaurantId: undefined, to: undefined },
      },
      WaiterSettlements: {
        icon: icons.iconWaiterReports,
        label: "order.reports.waiterReports",
        route: { tag: "WaiterSettlements", day: undefined, restaurantId: undefined, staffId: undefined },
      },
      Settings: {
        icon: icons.iconSettings,
        label: "views.settings.title",
        route: { tag: "Settings" },
        // StatusWaiting, for example, becomes undefined and shows no dot; StatusError passes
        // through.
        status: ({ settingsAttentionRequired }) =>
          settingsAttentionRequired.map((status) => (status === "StatusError" ? status : undefined)),
      },
      Help: { icon: icons.iconHelp, label: "views.help.title", route: { tag: "Help" } },
    },
  },
] as const satisfies readonly NavigationPart[];

/**
 * Takes the keys of each member of a union in turn. A plain `keyof` would keep only keys common to
 * all parts, and they share none; this way `{ Kitchen }` and `{ Drivers, Reports }` give all three
 * names. It depends on `as const satisfies` above: annotated as `NavigationPart[]`, the keys would
 * widen to any string.
 */
type KeysOf<T> = T extends unknown ? keyof T : never;
/** What a screen can mark. The last ones have no entry, and so none is marked there. */
export type NavigationItem =
  | KeysOf<(typeof navigationParts)[number]["entries"]>
  | "Licenses"
  | "MyWaiterSettlements"
  | "DriverSettlements"
  | "MyDriverSettlements"
  | "Sandbox";
