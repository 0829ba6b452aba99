import { expect, test, vi } from "vitest";
import { page } from "vitest/browser";
import { unsafeDecode } from "../core/schema.ts";
import { el } from "../fennic/dom/builder.ts";
import { attr } from "../fennic/dom/props.ts";
import { constDyn } from "../fennic/dynamic.ts";
import { newRef } from "../fennic/ref.ts";
import { RestaurantId, ServingAreaId } from "../model/ids.ts";
import { OrderInfo } from "../model/orders/orderInfo.ts";
import type { RestaurantPhoneCall } from "../model/orders/phoneCall.ts";
import { wholeOrder } from "../model/orders/wholeOrder.fixture.ts";
import type { AlertState, ShownAlert } from "../stores/alertStore.ts";
import { emptyGlobalInfo } from "./globalInfo.ts";
import type { GlobalInfo } from "./globalInfo.ts";
import { defaultToolbar } from "./pageLayout.ts";
import type { ToolbarSettings } from "./pageLayout.ts";
import { build, drawn, find, pressId, texts } from "./testPage.fixture.ts";
import { appToolbar } from "./toolbar.ts";

const order = unsafeDecode(OrderInfo, wholeOrder);
const show = (info: Partial<GlobalInfo>, settings: Partial<ToolbarSettings> = {}): void =>
  build(() => appToolbar({ ...defaultToolbar({ ...emptyGlobalInfo, ...info }), ...settings }));
const call: RestaurantPhoneCall = {
  isActive: false,
  lastOrder: undefined,
  phoneNumber: "+48 501",
  recentlyOrderedItems: [],
  restaurantId: RestaurantId(1),
  userBadge: "Hash",
  userFullname: "   ",
  userOrdersCount: 3,
};
const banners = (): readonly string[] => texts(".banner__text").map((shown) => shown.replaceAll(/\n+/g, " | "));

test("outside a session there is the page's own button and no banner", () => {
  const goBack = vi.fn<() => void>();
  const button = newRef<ToolbarSettings["button"] extends { read(): infer B } ? B : never>("Navigation");
  show({}, { button: button.dynamic, title: constDyn("Log in"), navigationButtonClicked: goBack });
  expect(texts("header a, header svg, header h1")).toEqual(["Log in"]);
  button.write("Back");
  find("header a").click();
  expect(goBack).toHaveBeenCalledTimes(1);
  button.write(undefined);
  expect(document.querySelectorAll("header a, .banner")).toHaveLength(0);
});

test("incoming orders say where they go, how they are paid and what they cost", () => {
  const at = (fulfillmentMethod: OrderInfo["fulfillmentMethod"]): OrderInfo => ({ ...order, fulfillmentMethod });
  const location = { tag: "ServingLocation", areaId: ServingAreaId(1), areaName: "Terrace", pointName: "5" } as const;
  const goToIncomingOrders = vi.fn<() => void>();
  show({
    goToIncomingOrders,
    incomingOrdersNotification: constDyn(true),
    incomingOrders: constDyn([
      order,
      at({ tag: "Takeaway", pickupCode: undefined }),
      at({ tag: "DineIn", location }),
      at({ tag: "DineIn", location: { tag: "Table", number: 12 } }),
      at({ tag: "DineIn", location: undefined }),
    ]),
  });
  const end = "Cash and card, 73,49 zł";
  expect(banners()).toEqual([
    `New online orders | 31-147 Kraków, Długa 12, Centre, ${end} | Pick up, ${end} | ` +
      `Table 5, Terrace, ${end} | Table 12, ${end} | Dine in, ${end}`,
  ]);
  pressId("IncomingOrdersBanner.handleNow");
  expect(goToIncomingOrders).toHaveBeenCalledTimes(1);
});

test("many waiting orders leave the page below in sight on a phone", async () => {
  const before = [window.innerWidth, window.innerHeight] as const;
  await page.viewport(360, 640);
  const incomingOrders = constDyn(Array.from({ length: 8 }, () => order));
  show({ incomingOrdersNotification: constDyn(true), incomingOrders });
  const { bottom } = find(".banner").getBoundingClientRect();
  await page.viewport(...before);
  expect(bottom).toBeLessThan(320);
});

test("new orders and a caller stay right below the toolbar, however high it is, while the page scrolls", async () => {
  build(() => {
    const settings = defaultToolbar({
      ...emptyGlobalInfo,
      incomingOrdersNotification: constDyn(true),
      incomingOrders: constDyn(Array.from({ length: 8 }, () => order)),
      externallyInvalidatedOrders: constDyn([order]),
      phoneCallsStore: { ...emptyGlobalInfo.phoneCallsStore, phoneCallsD: constDyn([call]) },
    });
    appToolbar({ ...settings, extraRows: () => el("div", [attr("style", "height: 40px")]) });
    el("main", [attr("style", "height: 5000px")]);
  });
  await drawn();
  window.scrollTo(0, 3000);
  const [bar, incoming, caller, cancelled] = [
    "header",
    ".banner--online-orders",
    ".banner--incoming-call",
    ".banner:not(.banner--online-orders)",
  ].map((selector) => find(selector).getBoundingClientRect());
  const { maskImage } = getComputedStyle(find(".banner__text__limited"));
  window.scrollTo(0, 0);
  expect([bar!.top, incoming!.top, caller!.top]).toEqual([0, bar!.bottom, incoming!.bottom]);
  expect(bar!.height).toBeGreaterThan(90);
  expect(cancelled!.bottom).toBeLessThan(0);
  expect(maskImage).toContain("gradient"); // the line that the edge cuts fades out
});

test("a banner stays as it is while its list is only renewed", () => {
  const orders = newRef([order]);
  show({ externallyInvalidatedOrders: orders.dynamic });
  expect(banners()).toEqual(["Order was cancelled | Portal, 77"]);
  const before = find(".banner");
  orders.write([{ ...order }]);
  expect(find(".banner")).toBe(before);
  orders.write([]);
  expect(banners()).toEqual([]);
});

test("whoever may not open orders is told of a cancelled one without being led to it", () => {
  const actions = (): readonly string[] => texts(".banner button");
  show({ externallyInvalidatedOrders: constDyn([order]) });
  expect(actions()).toEqual(["Close", "Show notification"]);
  document.body.replaceChildren();
  show({ externallyInvalidatedOrders: constDyn([order]), goToExternallyRejectedOrders: undefined });
  expect(actions()).toEqual(["Close"]);
});

test("markup of an alert runs no code", async () => {
  await import("./sanitizeMarkup.ts"); // only its words would show as long as this is being fetched
  const alert: Omit<ShownAlert, "message"> = { icon: "<b>", mAction: undefined, dismiss() {} };
  const markup =
    "<b>Late</b><script>1</script><img src='data:,' onerror='alert(1)'><a href='javascript:alert(1)'>a</a>" +
    "<a href='https://example.com' target='_blank'>b</a>";
  show({
    alertStore: {
      alert: constDyn({
        tag: "ActiveAlerts",
        contents: [
          { ...alert, message: { tag: "Html", contents: markup } },
          { ...alert, message: { tag: "Text", contents: "<b>" } },
        ],
      }),
    },
  });
  const shown = () => [...document.querySelectorAll(".banner__text__limited")].map((element) => element.innerHTML);
  const harmless = '<b>Late</b><img src="data:,"><a>a</a><a href="https://example.com" target="_blank">b</a>';
  await expect.poll(shown).toEqual([harmless, "&lt;b&gt;"]);
  expect(find(".banner .material-icons").textContent).toBe("<b>");
});

const waiting = { tag: "WaitingForDataDownload" } as const;
const corrupted = { tag: "DownloadedDataIsCorrupted", contents: "secret" } as const;
const offline: AlertState = { tag: "NoBackendConnection", retry() {} };
test.each([
  [undefined, offline, []],
  [waiting, undefined, ["Waiting for data download"]],
  [waiting, offline, ["No internet connection"]], // a phone has no room for more
  [corrupted, offline, []],
  [
    corrupted,
    undefined,
    ["Downloaded data is corrupted | Try running the app again. If the problem persists, report a bug."],
  ],
])("connection problem %o with alerts %o", (problem, alert, expected) => {
  show({ mStoresErrorD: constDyn(problem), alertStore: { alert: constDyn(alert) } });
  expect(banners()).toEqual(expected);
});

test("a phone call names the caller, and is claimed before the order opens", () => {
  const claimed: (() => void)[] = [];
  const goToNewPhoneOrder = vi.fn<GlobalInfo["goToNewPhoneOrder"]>();
  const store = {
    ...emptyGlobalInfo.phoneCallsStore,
    phoneCallsD: constDyn([call, { ...call, userFullname: "Anna", userBadge: undefined, userOrdersCount: undefined }]),
    claimPhoneCall: (_: RestaurantPhoneCall, effect: () => void) => void claimed.push(effect),
  };
  show({ goToNewPhoneOrder, phoneCallsStore: { ...store, restaurantNames: new Map([[RestaurantId(1), "Pizza"]]) } });
  expect(banners()).toEqual(["+48 501\u{a0}[#] | Number of orders:3", "Anna"]);
  pressId("PhoneCallBanner.claimDelivery");
  expect(goToNewPhoneOrder).not.toHaveBeenCalled();
  claimed[0]!();
  expect(goToNewPhoneOrder).toHaveBeenCalledWith({ mode: "Delivery", restaurantId: RestaurantId(1) });
});
