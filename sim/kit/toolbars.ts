import { unsafeDecode } from "../../src/core/schema.ts";
import { text } from "../../src/fennic/dom/builder.ts";
import { constDyn } from "../../src/fennic/dynamic.ts";
import { newRef } from "../../src/fennic/ref.ts";
import { RestaurantId } from "../../src/model/ids.ts";
import { OrderInfo } from "../../src/model/orders/orderInfo.ts";
import type { RestaurantPhoneCall } from "../../src/model/orders/phoneCall.ts";
import { wholeOrder } from "../../src/model/orders/wholeOrder.fixture.ts";
import { emptyGlobalInfo } from "../../src/ui/globalInfo.ts";
import type { GlobalInfo } from "../../src/ui/globalInfo.ts";
import { iconPrint, iconSort } from "../../src/ui/icons.ts";
import { defaultToolbar } from "../../src/ui/pageLayout.ts";
import type { ToolbarSettings } from "../../src/ui/pageLayout.ts";
import { appToolbar, toolbarIconButton, toolbarLabelledButton } from "../../src/ui/toolbar.ts";
import {
  moreMenu,
  toolbarMenu,
  toolbarMenuAction,
  toolbarMenuItem,
  toolbarMenuToggle,
} from "../../src/ui/toolbarMenu.ts";
import { windowAtLeast } from "../../src/ui/windowSize.ts";
import { actionToolbar } from "../../src/ui/actionMenu.ts";
import type { Demos } from "./page.ts";

const nothing = (): void => {};
const toolbar = (changes: Partial<ToolbarSettings>) => (): void =>
  appToolbar({ ...defaultToolbar(emptyGlobalInfo), ...changes });
const withBanner = (changes: Partial<GlobalInfo>) =>
  toolbar({
    title: constDyn("Orders"),
    globalInfo: { ...emptyGlobalInfo, navigationButtonToDisplay: constDyn("MenuButton"), ...changes },
  });

const order = unsafeDecode(OrderInfo, wholeOrder);
const takeaway: OrderInfo = { ...order, fulfillmentMethod: { tag: "Takeaway", pickupCode: undefined } };
const call: RestaurantPhoneCall = {
  isActive: false,
  lastOrder: undefined,
  phoneNumber: "+48 501 502 503",
  recentlyOrderedItems: [],
  restaurantId: order.restaurantId,
  userBadge: "Hash",
  userFullname: "Anna Kowalska",
  userOrdersCount: 3,
};
const alert = { icon: "\ue002", dismiss: nothing, mAction: { name: "Read more", onClick: nothing } };
const sorting = newRef("alphabetic");
const timer = newRef(true);

const action = {
  label: "generic.print",
  icon: iconPrint,
  analyticsId: "kit_print",
  isAvailable: constDyn(true),
  run: nothing,
} as const;

function actions(): void {
  toolbarLabelledButton({ label: "Print", icon: iconPrint, testId: "Kit.print", action: nothing });
  toolbarIconButton({ title: "Print", icon: iconPrint, testId: "Kit.printIcon", action: nothing });
  toolbarMenu({ testId: "Kit.sort", icon: iconSort, name: "Sort order" }, () => {
    for (const by of ["alphabetic", "as in the menu"]) {
      const selected = sorting.dynamic.map((now) => now === by);
      toolbarMenuItem({ testId: `Kit.${by}`, label: by, selected, action: () => sorting.write(by) });
    }
    toolbarMenuToggle({ testId: "Kit.timer", label: "Show the time left", value: timer, action: nothing });
  });
  moreMenu("Kit.more", () => {
    toolbarMenuItem({ testId: "Kit.again", label: "Print once more", icon: iconPrint, action: nothing });
    toolbarMenuAction("Kit.invoice", "Issue an invoice for a company that has a long name", nothing);
  });
}

export const demos: Demos = {
  "Start-up": toolbar({ button: constDyn("Logo") }),
  "Actions and menus": toolbar({
    button: constDyn("Back"),
    title: constDyn("Order 1204 of Anna Kowalska, Długa 15/3, Kraków"),
    extraButtons: actions,
    extraRows: () => text("An extra row"),
  }),
  "Three actions beside a title, on a phone too": toolbar({
    button: constDyn("Back"),
    title: constDyn("Order 1204"),
    extraButtons() {
      for (const label of ["Ticket", "Receipt"]) {
        toolbarLabelledButton({ label, icon: iconPrint, testId: `Kit.${label}`, action: nothing });
      }
      moreMenu("Kit.furtherActions", () => toolbarMenuItem({ testId: "Kit.split", label: "Split", action: nothing }));
    },
  }),
  "Actions from a table": toolbar({
    title: constDyn("Delivery P7"),
    extraButtons: () =>
      actionToolbar({ menuId: "Kit.actions", isTablet: windowAtLeast(768), logAnalytics: nothing }, [
        [{ ...action, testId: "Kit.first", place: "WideToolbar" }],
        [{ ...action, testId: "Kit.second" }],
      ]),
  }),
  "New online orders": withBanner({
    incomingOrdersNotification: constDyn(true),
    incomingOrders: constDyn([order, takeaway]),
  }),
  "Cancelled, update": withBanner({
    externallyInvalidatedOrders: constDyn([order]),
    upgradeStore: { upgradeAvailable: constDyn(true), performUpgrade: nothing, checkForUpgrade: nothing },
  }),
  Alerts: withBanner({
    alertStore: {
      alert: constDyn({
        tag: "ActiveAlerts",
        contents: [
          { ...alert, message: { tag: "Text", contents: "Card payments are down. ".repeat(30) } },
          {
            ...alert,
            mAction: undefined,
            message: {
              tag: "Html",
              contents: "Deliveries are <b>late</b>: <a href='https://example.com'>why</a><img src=x onerror=alert(1)>",
            },
          },
        ],
      }),
    },
  }),
  "No data": withBanner({ mStoresErrorD: constDyn({ tag: "WaitingForDataDownload" }) }),
  "Broken data": withBanner({ mStoresErrorD: constDyn({ tag: "DownloadedDataIsCorrupted", contents: "" }) }),
  Offline: withBanner({
    mStoresErrorD: constDyn({ tag: "WaitingForDataDownload" }),
    alertStore: { alert: constDyn({ tag: "NoBackendConnection", retry: nothing }) },
  }),
  "Phone calls": withBanner({
    phoneCallsStore: {
      ...emptyGlobalInfo.phoneCallsStore,
      phoneCallsD: constDyn([call, { ...call, isActive: true, userFullname: undefined, userBadge: undefined }]),
      restaurantNames: new Map([
        [order.restaurantId, "Pizza Place"],
        [RestaurantId(1), "Sushi Place"],
      ]),
    },
  }),
};
