import { afterAll, afterEach, beforeEach, expect, test, vi } from "vitest";
import { runCleanupScope } from "../../core/environment.ts";
import { forEachDyn } from "../../fennic/dynamic.ts";
import { ignoreLoginLinks, takeLoginCode } from "../start/loginCode.ts";
import { guardDummyLinks } from "./dummyLinks.ts";
import { everyRoute } from "./everyRoute.fixture.ts";
import type { Route } from "./route.ts";
import { routeUrlCodec, toURL } from "./routeAddress.ts";
import { makeRouter } from "./router.ts";
import type { Router } from "./router.ts";

const initial: Route = { tag: "IncomingOrderList" };
const details = everyRoute["IncomingOrderDetails?orderId=5&restaurantId=7"]!;
const kitchen: Route = { tag: "Kitchen" };

const address = window.location.href;
const open = (hash: string): void => window.history.replaceState(null, "", address.split("#", 1)[0]! + hash);
const ends: (() => void)[] = [];
/** Starts a session on the page as it stands. */
function start(before?: () => void): Router<Route> {
  const [router, end] = runCleanupScope(() => {
    before?.();
    return makeRouter(routeUrlCodec, initial);
  });
  ends.push(end);
  return router;
}
const endSession = (): void => ends.pop()!();
const shown = (router: Router<Route>) => ({
  route: router.currentRoute.read(),
  back: router.shouldDisplayBackButton.read(),
  parent: router.parentRoute.read().tag,
  hash: window.location.hash,
});
const popped = (): Promise<unknown> =>
  new Promise((resolve) => window.addEventListener("popstate", resolve, { once: true }));

/** As somebody would in the address bar. */
function typeHash(hash: string): Promise<unknown> {
  const moved = popped();
  window.location.hash = hash;
  return moved;
}

const log = vi.spyOn(console, "log");
beforeEach(() => {
  log.mockReset().mockImplementation(() => {});
});
afterAll(() => log.mockRestore());
afterEach(() => {
  while (ends.length > 0) endSession();
  sessionStorage.removeItem("parentHash");
  window.history.replaceState(null, "", address);
});

test("a start without an address shows the initial route in the one entry there is", () => {
  open("");
  const before = window.history.length;
  expect(shown(start())).toEqual({ route: initial, back: false, parent: initial.tag, hash: "#IncomingOrderList" });
  expect(window.history.length).toBe(before);
  expect(window.history.state).toEqual({ isLateralNavigation: true });
});

test("a start on a link puts the initial route below it, where the back button leads", async () => {
  open("#IncomingOrderDetails?orderId=5&restaurantId=7");
  const router = start();
  expect(shown(router)).toMatchObject({ route: details, back: true, parent: initial.tag });
  router.back();
  await popped();
  expect(shown(router)).toMatchObject({ route: initial, back: false, hash: "#IncomingOrderList" });
});

test("forward, lateral and replacing navigation, and what a reload finds again", () => {
  open("");
  const router = start();
  router.navigateLateral(kitchen);
  expect(shown(router)).toMatchObject({ route: kitchen, back: false, parent: initial.tag });
  router.navigateForward(details);
  expect(shown(router)).toMatchObject({ route: details, back: true, parent: "Kitchen" });
  const other =
    everyRoute["AddSystemPrinter?printer=%7B%22systemName%22%3A%22hp-1%22%2C%22name%22%3A%22HP+50%25%22%7D"]!;
  router.navigateReplace(other);
  const before = { ...shown(router), entries: window.history.length };
  expect(before).toMatchObject({ route: other, back: true, parent: "Kitchen" });
  endSession();
  expect({ ...shown(start()), entries: window.history.length }).toEqual(before);
  router.navigateForward(initial);
  expect(router.shouldDisplayBackButton.read()).toBe(false);
});

test("from what a screen has led to, back leads to where that screen was opened", async () => {
  open("");
  const router = start();
  router.navigateLateral(kitchen);
  router.navigateOnFrom(details);
  expect(shown(router)).toMatchObject({ route: details, back: true, parent: initial.tag });
  router.back();
  await popped();
  expect(shown(router).route).toEqual(initial);
});

test("a screen that leads on to where it was opened leaves no second entry for that", async () => {
  open("");
  const router = start();
  router.navigateForward(details);
  await typeHash("Kitchen"); // a link does the same
  router.navigateOnFrom(details);
  await popped();
  expect(shown(router).route).toEqual(details);
  router.back();
  await popped();
  expect(shown(router).route).toEqual(initial);
});

test("typed addresses: one without a screen becomes the initial one, one that was encoded once more is understood", async () => {
  open("");
  const router = start();
  await typeHash("nonsense");
  expect(shown(router)).toMatchObject({ route: initial, back: true, hash: "#IncomingOrderList" });
  expect(window.history.state).toEqual({ isLateralNavigation: false });
  await typeHash(encodeURIComponent("SearchOrders?vatId=A+B%2BC"));
  expect(shown(router)).toMatchObject({ route: { vatId: "A B+C" }, hash: "#SearchOrders?vatId=A+B%2BC" });
});

test("a screen may navigate on while it is being built", () => {
  open("");
  const router = start();
  const seen: string[] = [];
  const [, end] = runCleanupScope(() =>
    forEachDyn((route) => {
      seen.push(route.tag);
      if (route.tag === "Kitchen") router.navigateForward(initial);
    }, router.currentRoute),
  );
  router.navigateForward(kitchen);
  end();
  expect(seen).toEqual(["IncomingOrderList", "Kitchen", "IncomingOrderList"]);
  expect(shown(router)).toEqual({ route: initial, back: false, parent: "Kitchen", hash: "#IncomingOrderList" });
});

test("an ended session no longer follows the history", async () => {
  open("");
  const router = start();
  endSession();
  await typeHash("Kitchen");
  expect(router.currentRoute.read()).toEqual(initial);
});

test("a login code leaves the address before anything logs or keeps it", async () => {
  open("#Login?authCode=1005");
  const entries = window.history.length;
  expect(takeLoginCode()).toBe("1005");
  expect([window.location.hash, window.history.length]).toEqual(["", entries]);
  open("#Login?authCode=");
  expect(takeLoginCode()).toBe("");
  open(`#${toURL(details)}`);
  expect(takeLoginCode()).toBeUndefined();

  open("#Login?authCode=1005");
  const router = start(ignoreLoginLinks);
  await typeHash("Login?authCode=1005");
  router.navigateForward(kitchen);
  const traces = [log.mock.calls.flat(), sessionStorage.getItem("parentHash"), window.location.href];
  expect(JSON.stringify(traces)).toContain("goto: { isLateralNavigation: false, route: Kitchen }");
  expect(JSON.stringify(traces)).not.toContain("1005");
});

test('a link to "#" leaves the address alone', () => {
  open("#Kitchen");
  guardDummyLinks();
  const warn = vi.spyOn(console, "warn").mockImplementation(() => {});
  document.body.insertAdjacentHTML("beforeend", '<a href="#"><b>Nowhere</b></a>');
  const link = document.body.lastElementChild!;
  link.addEventListener("click", () => link.remove());
  link.querySelector("b")!.click();
  expect(window.location.hash).toBe("#Kitchen");
  expect(warn).toHaveBeenCalledOnce();
  warn.mockRestore();
});
