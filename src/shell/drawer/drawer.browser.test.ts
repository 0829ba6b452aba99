/*
 * Drives the real drawer in a browser through clicks, touches, keys and viewport sizes, and reads
 * the outcome from the DOM and from the refs behind it. `open` builds the drawer with a toolbar in
 * the page and hands back the refs and a spy, so a test can play the router or whoever else writes
 * the open flag. A choice of screen only reaches the spy; the current route moves when a test
 * writes it. Tests that depend on width set the viewport before `open`, and most call `drawn`
 * before they move the drawer, since until its first frame it only toggles a class.
 */
import { afterEach, expect, test, vi } from "vitest";
import { page } from "vitest/browser";
import { OrderId, RestaurantId, StaffId } from "../../model/ids.ts";
import { el, text } from "../../fennic/dom/builder.ts";
import { withClass } from "../../fennic/dom/props.ts";
import { constDyn } from "../../fennic/dynamic.ts";
import { newRef } from "../../fennic/ref.ts";
import type { StaffInfo } from "../../model/staff/staffInfo.ts";
import { testRestaurant, testStaff } from "../../model/staff/testStaff.fixture.ts";
import type { StaffChanges } from "../../model/staff/testStaff.fixture.ts";
import { layoutRoot, layoutRootContent } from "../../ui/elements.ts";
import { emptyGlobalInfo } from "../../ui/globalInfo.ts";
import { defaultToolbar } from "../../ui/pageLayout.ts";
import type { Status } from "../../ui/status.ts";
import { mdcSwitch } from "../../ui/switch.ts";
import { appToolbar } from "../../ui/toolbar.ts";
import { build, byId, drawn, find, pressId, wait } from "../../ui/testPage.fixture.ts";
import type { Route } from "../routes/route.ts";
import { navigationDrawer } from "./drawer.ts";
import type { NavigationDrawerEnv } from "./drawer.ts";

const initial = { width: window.innerWidth, height: window.innerHeight };
// The promise is returned so that the next test doesn't start before the window has its first size
// again.
afterEach(() => page.viewport(initial.width, initial.height));

const restaurant = testRestaurant({
  posEnabled: true,
  vekDeliveryEnabled: true,
  vekKdsEnabled: true,
  vekServingLocationsEnabled: true,
});
/**
 * The rights are spread last, so a test could replace the id or the restaurant too.
 */
const staff = (rights: StaffChanges): StaffInfo =>
  testStaff({ staffId: StaffId(40), restaurants: [restaurant], ...rights });
const manager = staff({ isOrderManager: true, isDispatcher: true });

/**
 * Asks the toolbar for its menu button, which the focus tests look up.
 */
const globalInfo = { ...emptyGlobalInfo, navigationButtonToDisplay: constDyn("MenuButton" as const) };
/**
 * Starts open, with Help as both current and parent route. What is given is spread last and wins,
 * but the returned refs are those made here: a test that passes its own `currentRoute` can't steer
 * it through the result.
 */
function open(given: Partial<NavigationDrawerEnv> = {}) {
  const drawerOpened = newRef(true);
  const currentRoute = newRef<Route>({ tag: "Help" });
  const parentRoute = newRef<Route>({ tag: "Help" });
  const selected = vi.fn<(route: Route) => void>();
  const env: NavigationDrawerEnv = {
    staffInfo: manager,
    drawerOpened,
    currentRoute: currentRoute.dynamic,
    parentRoute: parentRoute.dynamic,
    navigationItemSelected: selected,
    homeScreen() {},
    logAnalytics() {},
    hasDeliveryDraft: constDyn(false),
    hasServingLocations: constDyn(true),
    mapDisplayed: constDyn(false),
    settingsAttentionRequired: constDyn("StatusSuccess"),
    dashboardStatus: undefined,
    driverDutyEntry: undefined,
    fiscalPrinterConfigured: constDyn(false),
    mOpenCashDrawer: constDyn(undefined),
    displaySandbox: false,
    onAppExit: undefined,
    ...given,
  };
  build(() =>
    layoutRoot(() => {
      navigationDrawer(env);
      layoutRootContent(() => appToolbar(defaultToolbar(globalInfo)));
    }),
  );
  return { drawerOpened, currentRoute, parentRoute, selected };
}
/**
 * The item names in the order shown. The prefix "Navigation." has 11 characters, so
 * "Navigation.Settings" gives "Settings". The logo and the footer lie outside `nav` and don't
 * count.
 */
const entries = (): readonly string[] =>
  Array.from(document.querySelectorAll("nav a"), (entry) => entry.getAttribute("data-field-id")!.slice(11));
/**
 * Not for Help while the exit entry is there: both links then carry "Navigation.Help".
 */
const entry = (item: string): HTMLElement => byId(`Navigation.${item}`);
const marked = (): readonly string[] =>
  Array.from(document.querySelectorAll(".mdc-list-item--activated"), (shown) => shown.textContent);
/**
 * A closing drawer keeps its open class until the movement ends, so both classes have to be looked
 * at.
 */
const isOpen = (): boolean => find("aside").matches(".mdc-drawer--open:not(.mdc-drawer--closing)");

test("nothing stands alone: a heading or line has an entry of its own", () => {
  open({ staffInfo: staff({ isDriver: true }), driverDutyEntry: () => text("On duty") });
  // Each child becomes its tag name and its text, so a divider is a bare "HR". Only elements are
  // matched; the duty text is a plain text node and is checked on its own below.
  const shown = Array.from(document.querySelectorAll("nav > *"), ({ tagName, textContent }) => tagName + textContent);
  // The pattern drops everything outside printable ASCII, such as icon characters. A driver
  // without other rights sees none of the upper areas, so their titles and lines must be missing
  // as well.
  expect(shown.map((line) => line.replaceAll(/[^ -~]/g, ""))).toEqual([
    "H6Driver",
    "AMy trips",
    "AMy report",
    "HR",
    "ASettings",
    "AHelp",
  ]);
  expect(find("nav").textContent).toContain("On duty");
});

test("the entry of the current screen is marked, or of the one it was opened from", () => {
  const { currentRoute, parentRoute, selected } = open();
  expect(marked()).toEqual([expect.stringContaining("Help")]);
  parentRoute.write({ tag: "CurrentOrders" });
  // The details of an incoming order have no entry, so the mark falls back to the parent route,
  // CurrentOrders.
  currentRoute.write({ tag: "IncomingOrderDetails", orderId: OrderId(5), restaurantId: RestaurantId(7) });
  expect(marked()).toEqual([expect.stringContaining("Current")]);
  entry("AssignedTrips").click();
  expect(selected).toHaveBeenCalledWith({ tag: "Trips", mode: "AssignedTrips" });
  expect(marked()).toEqual([expect.stringContaining("Current")]); // until the router says otherwise
});

// The cash drawer's entry needs both a configured fiscal printer and a function to call; with
// either one missing it wouldn't be there to click.
test("the cash drawer opens without a change of screen; states show as dots", () => {
  const openCashDrawer = vi.fn<() => void>();
  const settings = newRef<Status>("StatusSuccess");
  const { selected } = open({
    fiscalPrinterConfigured: constDyn(true),
    mOpenCashDrawer: constDyn(openCashDrawer),
    dashboardStatus: constDyn("StatusWaiting"),
    settingsAttentionRequired: settings.dynamic,
  });
  entry("CashDrawerOpen").click();
  expect(openCashDrawer).toHaveBeenCalledTimes(1);
  expect(selected).not.toHaveBeenCalled();
  expect(marked()).toEqual([expect.stringContaining("Help")]);
  expect(entry("Dashboard").querySelector(".status--waiting")).not.toBeNull();
  // Settings lets only StatusError through, so success shows no dot, while the dashboard passes on
  // its waiting state unchanged.
  expect(entry("Settings").querySelector(".status")).toBeNull();
  settings.write("StatusError");
  expect(entry("Settings").querySelector(".status--error")).not.toBeNull();
});

test("beside the page it stays open after a choice, above it it goes", async () => {
  // 1000 lies between the limits 840 and 1200: the drawer stands beside the page, but doesn't open
  // by itself.
  await page.viewport(1000, 600);
  const { drawerOpened, selected } = open();
  entry("Settings").click();
  expect(drawerOpened.read()).toBe(true);
  // Going below 840 builds a new `aside`, so the element is looked up afresh each time. The open
  // flag lives outside it and stays true.
  await page.viewport(800, 600);
  await expect.poll(() => find("aside").className).toContain("mdc-drawer--modal");
  await drawn();
  entry("Settings").click();
  // Both clicks arrived: the choice is reported first, and only the modal form then writes the
  // flag.
  expect(selected).toHaveBeenCalledTimes(2);
  expect(drawerOpened.read()).toBe(false);
  await expect.poll(() => find("aside").className).not.toContain("mdc-drawer--open");
});

test("it opens and closes with the window's width, also when that changes at once", async () => {
  await page.viewport(1300, 600);
  const { drawerOpened } = open();
  await drawn();
  // From 1300 to 700 both limits are crossed at once: the flag turns false while the drawer is
  // rebuilt in its modal form.
  await page.viewport(700, 600);
  await expect.poll(() => drawerOpened.read()).toBe(false);
  // Gives a movement time to end, so that the settled classes are checked.
  await wait(400);
  await expect.poll(() => find("aside").className).not.toMatch(/--(open|closing)/);
  await page.viewport(1300, 600);
  await expect.poll(isOpen).toBe(true);
  // Read after the drawer shows as open, because a late "closed" event would have written false.
  expect(drawerOpened.read()).toBe(true);
});

test("what it is told while it moves is done afterwards", async () => {
  await page.viewport(1000, 600);
  const { drawerOpened } = open();
  await drawn();
  drawerOpened.write(false);
  await expect.poll(() => find("aside").className).not.toContain("mdc-drawer--open");
  drawerOpened.write(true);
  // Short enough to fall into the opening movement, during which the component ignores the order
  // to close. It can only end closed if the flag is read again once it has opened.
  await wait(30);
  drawerOpened.write(false);
  await expect.poll(() => find("aside").className).not.toContain("mdc-drawer--open");
});

test("the focus is back at the toolbar however it was closed", async () => {
  await page.viewport(500, 600);
  const { drawerOpened } = open();
  await drawn();
  drawerOpened.write(false);
  // The focus is then on the body, which counts as nobody having it, just like a focus left inside
  // the drawer.
  (document.activeElement as HTMLElement).blur(); // as a touch beside the drawer does
  await expect.poll(() => document.activeElement).toBe(find(".navigation__nav-toggle"));
});

test("a swipe to the left closes it, one down the list doesn't", async () => {
  await page.viewport(500, 600);
  const { drawerOpened } = open();
  await drawn();
  const target = find("aside");
  const touch = (type: string, clientX: number, clientY: number): boolean =>
    target.dispatchEvent(
      new TouchEvent(type, { touches: [new Touch({ identifier: 1, target, clientX, clientY })], bubbles: true }),
    );
  touch("touchstart", 200, 100);
  // 10 to the left against 60 down: the vertical part is larger, so this is scrolling.
  touch("touchmove", 190, 160);
  expect(isOpen()).toBe(true);
  // Measured from the start again: 100 to the left against 60 down, which closes.
  touch("touchmove", 100, 160);
  expect(isOpen()).toBe(false);
  // The swipe tells only the component; the flag follows when the movement has ended, hence the
  // poll.
  await expect.poll(() => drawerOpened.read()).toBe(false);
});

test("the program asks before it closes, on a phone too, where the drawer holds the keyboard", async () => {
  await page.viewport(500, 600);
  const onAppExit = vi.fn<() => void>();
  const { drawerOpened } = open({ staffInfo: staff({}), onAppExit });
  // Closed before the first frame, so only the class changes. The opening after `drawn` then goes
  // through the component, which takes the focus into the drawer.
  drawerOpened.write(false);
  await drawn();
  drawerOpened.write(true);
  await expect.poll(() => find("aside").contains(document.activeElement)).toBe(true);
  // The ends of the tab order: the toggle in the header and, as there is no sandbox link, the exit
  // entry.
  const [first, last] = [find("aside button"), [...document.querySelectorAll<HTMLElement>("aside a")].at(-1)!];
  for (const [shiftKey, reached] of [
    [false, first],
    [true, last],
  ] as const) {
    // A key event made by script moves no focus. It only tells the direction; the next line moves
    // the focus out, as the browser would, and it must land at the other end of the drawer.
    document.dispatchEvent(new KeyboardEvent("keydown", { key: "Tab", shiftKey }));
    find(".navigation__nav-toggle").focus();
    expect(document.activeElement).toBe(reached);
  }
  // The second Help is the exit entry, which shares the item name.
  expect(entries()).toEqual(["Settings", "Help", "Help"]);
  last.click();
  await expect.poll(() => document.querySelector(".mdc-dialog--open")).not.toBeNull();
  // The exit entry doesn't close the drawer, so the dialog must hold the focus against a modal
  // drawer that is still open.
  expect(find(".mdc-dialog--open").contains(document.activeElement)).toBe(true);
  expect(onAppExit).not.toHaveBeenCalled();
  pressId("Navigation.accept");
  expect(onAppExit).toHaveBeenCalledTimes(1);
});

test("a tap on the label of the duty switch turns it once, also while it is the first entry", () => {
  const isOnDuty = newRef(false);
  const driverDutyEntry = (): void =>
    el("label", [withClass("mdc-list-item")], () => mdcSwitch(constDyn(false), isOnDuty));
  const { selected } = open({ staffInfo: staff({ isDriver: true }), driverDutyEntry });
  find("nav label").click();
  // Turned twice it would be false again.
  expect(isOnDuty.read()).toBe(true);
  entry("Settings").click();
  // One call, from Settings: the tap on the label chose no screen.
  expect(selected).toHaveBeenCalledTimes(1);
});
