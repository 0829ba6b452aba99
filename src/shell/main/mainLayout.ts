import { onCleanup } from "../../core/environment.ts";
import { launch } from "../../core/task.ts";
import { reportUncaught } from "../../core/uncaught.ts";
import { delay, withTimeout } from "../../core/timer.ts";
import { reloadIfReachable } from "../../device/reloadPage.ts";
import { dynWidgetWith } from "../../fennic/dom/dynWidget.ts";
import { dynClassWhen } from "../../fennic/dom/props.ts";
import { newSlot } from "../../fennic/dom/slot.ts";
import { combine, constDyn, forEachDyn, holdUniqDyn } from "../../fennic/dynamic.ts";
import { newRef } from "../../fennic/ref.ts";
import { contentWrapper, layoutRootContent, loadingIndicator, mainContent } from "../../ui/elements.ts";
import { loadingFailed } from "../../ui/loading.ts";
import { defaultToolbar, pageWithoutToolbar, pageWithToolbar } from "../../ui/pageLayout.ts";
import type { PageLayout } from "../../ui/pageLayout.ts";
import { appToolbar } from "../../ui/toolbar.ts";
import type { Route, RouteName } from "../routes/route.ts";
import { canAccessRoute, initialRoute } from "../routes/routeRules.ts";
import { loadAllScreens, loadedScreen, loadScreen } from "../screens/screens.ts";
import { deliveryMapPlace, isDeliveryMapAvailable } from "./deliveryMapPlace.ts";
import { keepFocus } from "./keepFocus.ts";
import type { Main } from "./main.ts";

/** These show deliveries, which come some time after the start. */
const showingDeliveries: ReadonlySet<RouteName> = new Set<RouteName>([
  "DeliveryJobs",
  "AssignDeliveryJobsToTrip",
  "DeliveryJobDetails",
  "TripDetails",
  "Trips",
  "Drivers",
  "Dashboard",
  "StaffReport",
  "DriverSettlements",
]);
/** These show orders alone, which come by the connection for live data. */
const showingOrders: ReadonlySet<RouteName> = new Set<RouteName>([
  "IncomingOrderList",
  "CurrentOrders",
  "PlannedOrders",
  "ArchivedOrders",
  "Kitchen",
]);

const blankPage = pageWithoutToolbar(() => {});
/** With the whole toolbar: what keeps a page from coming is told there, and another page may be there already. */
const loadingPage = ({ globalInfo }: Main, title = constDyn("")): PageLayout =>
  pageWithToolbar({
    toolbar: { ...defaultToolbar(globalInfo), title },
    body: () => mainContent(() => loadingIndicator("")),
  });
const failedPage = (main: Main): PageLayout =>
  pageWithToolbar({
    toolbar: defaultToolbar(main.globalInfo),
    body: () => mainContent(() => loadingFailed(() => reloadIfReachable(main.timer, main.showMessage))),
  });

/** The place of the current screen. Each new route, though it may differ only in a date, starts a screen of its own. */
export function mainLayout(main: Main, firstScreenStands: () => void): void {
  const { router, staffInfo, isMapDisplayed } = main;
  const hasDeliveries = holdUniqDyn(main.deliveryStore.initialized);
  const haveFailed = holdUniqDyn(main.deliveryStore.connectionStatus.map(({ tag }) => tag === "NetworkFailure"));
  const current = newRef({ page: blankPage, waits: false });
  const shown = current.dynamic.bind(({ page, waits }) => {
    if (!waits) return constDyn(page);
    const waiting = haveFailed.map((failed) => (failed ? failedPage(main) : loadingPage(main, page.toolbar?.title)));
    return hasDeliveries.bind((isReady) => (isReady ? constDyn(page) : waiting));
  });
  const screen = newSlot(); // a screen's state lives here, apart from what it shows
  const isMapSeen = deliveryMapPlace(main);
  layoutRootContent([dynClassWhen(isMapSeen, "layout-root__content--map-sibling")], () =>
    contentWrapper(() =>
      dynWidgetWith(shown, ({ toolbar, body }) => {
        if (toolbar) appToolbar(toolbar);
        body();
      }),
    ),
  );

  function show(page: PageLayout, waits = false): void {
    isMapDisplayed.write(page.displayMap && isDeliveryMapAvailable(main));
    current.write({ page, waits });
  }
  let turn = 0;
  let stopLoading = (): void => {};
  onCleanup(() => stopLoading());

  function open(route: Route): void {
    const mine = ++turn;
    stopLoading();
    if (!canAccessRoute(staffInfo, route)) return router.navigateForward(initialRoute(staffInfo));
    current.write({ page: blankPage, waits: false });
    screen.replace(() => {}); // the old screen ends before the new one starts
    const start = loadedScreen(route);
    if (start) {
      const page = screen.replace(() => start(route, main));
      // Another turn has come when the screen itself has led on at once.
      if (mine === turn) show(page, showingDeliveries.has(route.tag));
      return;
    }
    show(loadingPage(main));
    stopLoading = launch(
      () => loadScreen(route),
      (outcome) => {
        if (outcome.ok) return open(route);
        reportUncaught(outcome.error);
        show(failedPage(main));
      },
    );
  }
  let openedName: RouteName | undefined;
  forEachDyn((route) => {
    const isSameScreen = route.tag === openedName;
    openedName = route.tag;
    if (isSameScreen) keepFocus(() => open(route));
    else open(route);
  }, router.currentRoute);
  // The others follow once the first stands with its data, which they would hold up; some people get none.
  const isFilled = combine(main.orderStore.initialized, hasDeliveries, (orders, deliveries) => orders || deliveries);
  const filled = new Promise<void>((resolve) => forEachDyn((now) => now && resolve(), isFilled));
  async function loadOthers(signal: AbortSignal): Promise<void> {
    const first = router.currentRoute.read();
    if (!showingOrders.has(first.tag)) firstScreenStands(); // it may show what else would wait
    await loadScreen(first);
    await withTimeout(main.timer, 10_000, () => filled, signal);
    firstScreenStands();
    await delay(main.timer, 1000, signal);
    await loadAllScreens();
  }
  onCleanup(launch(loadOthers, () => {}));
}
