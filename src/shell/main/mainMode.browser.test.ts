import { afterEach, beforeEach, expect, onTestFinished, test, vi } from "vitest";
import { makeBackend } from "../../backend/backend.ts";
import type { Backend } from "../../backend/backend.ts";
import type { LiveQuerySocket } from "../../backend/liveQueryConnection.ts";
import { LiveQueryServerMessage, writeFrame } from "../../backend/liveQueryProtocol.ts";
import { memoryStorage, readStorageItemMaybe } from "../../core/storage.ts";
import { hostTimer } from "../../core/timer.ts";
import { nowUTCTime } from "../../core/utcTime.ts";
import { readAppConfig } from "../../device/appConfig.ts";
import { idleDevice } from "../../device/mobileDevice.ts";
import type { MobileDevice, PushMessage } from "../../device/mobileDevice.ts";
import { memoryTexts } from "../../device/sharedTexts.ts";
import { runWidgetInSlot } from "../../fennic/dom/mount.ts";
import { newRootEvent, subscribeEventUnscoped } from "../../fennic/event.ts";
import { newRef } from "../../fennic/ref.ts";
import { testRestaurant, testStaff } from "../../model/staff/testStaff.fixture.ts";
import { userItems } from "../../model/storedItems.ts";
import { newOwedWork } from "../../stores/owedWork.ts";
import { dialogOpened, soon, texts } from "../../ui/testPage.fixture.ts";
import { writeAuthToken } from "../start/authToken.ts";
import type { MainModeEnv, PushTokenState } from "./main.ts";
import { mainMode } from "./mainMode.ts";

const page = globalThis as { config?: unknown };
const { buildPageConfig } = await import("../../device/pageConfig.ts");
delete page.config;

beforeEach(() => {
  page.config = buildPageConfig({ environment: "test" }, () => undefined);
  for (const name of ["log", "error", "warn"] as const) vi.spyOn(console, name).mockImplementation(() => {});
});
afterEach(() => {
  delete page.config;
  vi.useRealTimers();
  vi.restoreAllMocks();
  sessionStorage.clear();
  history.replaceState(null, "", location.href.split("#", 1)[0]);
});

const restaurant = testRestaurant({
  posEnabled: true,
  vekCallerEnabled: true,
  vekDeliveryEnabled: true,
  vekKdsEnabled: true,
  vekServingLocationsEnabled: true,
});
const staffInfo = testStaff({
  isOrderManager: true,
  isDriver: true,
  permissions: ["Kds_Access"],
  developmentFeatures: ["PrinterManagement"],
  restaurants: [restaurant],
});

/** Notes whatever the program does to the world outside. */
function world() {
  const acts: string[] = [];
  const handlers = new Set<() => void>();
  const changes: (() => void)[] = [];
  const install = (handler: () => void) => {
    handlers.add(handler);
    return () => void handlers.delete(handler);
  };
  const noted = Object.fromEntries(
    Object.entries(idleDevice).map(([name, member]) => {
      const call = (...args: readonly never[]): unknown => {
        acts.push(name);
        return (member as (...given: readonly never[]) => unknown)(...args);
      };
      return [name, typeof member === "function" ? call : member];
    }),
  ) as unknown as MobileDevice;
  const locate = (name: string) => () => void acts.push(name);
  const device: MobileDevice = {
    ...noted,
    onBackButton: install,
    onPause: install,
    onResume: install,
    onConfigurationChanged: (handler) => void changes.push(handler),
    onClickNotification: (handler) => void changes.push(() => handler({ id: 43 })),
    backgroundLocation: {
      initialize: locate("initialize location"),
      setStopOnStill: locate("stop on still"),
      start: locate("start location"),
      stop: locate("stop location"),
    },
  };
  const sockets = new Set<LiveQuerySocket>();
  const openSocket = (): LiveQuerySocket => {
    const socket = Object.assign(new EventTarget(), {
      readyState: 1,
      send: () => void acts.push("send"),
      close: () => void sockets.delete(socket),
    }) as unknown as LiveQuerySocket;
    acts.push("open socket");
    sockets.add(socket);
    return socket;
  };
  const fetch = (address: string): Promise<Response> => {
    const [, method] = address.split("/rpc?");
    if (method === "EventLogRequest") return Promise.resolve(new Response('{"id":"1","result":[]}'));
    acts.push(method ?? "fetch");
    return Promise.resolve(new Response("", { status: 500 }));
  };
  const backend = makeBackend({
    locale: "EN",
    appVersion: "1",
    securityPolicy: "unrestricted",
    url: "https://vek.example.com",
    authToken: "t",
    sessionId: "s",
    host: { fetch, openSocket, timer: hostTimer, now: nowUTCTime, random: () => 0 },
  });
  const push = newRootEvent<PushMessage>();
  const token = newRef<PushTokenState>({ tag: "NoToken" });
  const env: MainModeEnv = {
    staffInfo,
    backend,
    device,
    globalStorage: memoryStorage(),
    userStorage: memoryStorage(),
    owedWork: newOwedWork({ texts: memoryTexts(), stored: new Map(), now: nowUTCTime }),
    messageReceived: push.event,
    fcmToken: token.dynamic,
    openMessageBox() {},
    embedMapApiKey: "",
    config: readAppConfig(),
    deviceId: "d",
    backendUrl: "https://vek.example.com",
    authToken: "t",
    sessionId: "s",
  };
  const take = (): readonly string[] => acts.splice(0);
  return { env, handlers, changes, sockets, push, token, take };
}

type Listening = [type: string, listener: EventListener, options?: AddEventListenerOptions | boolean];
/** The listeners that are on the page itself, by type. */
function watchListeners(): () => readonly string[] {
  const known = new Map<EventListener, Set<string>>();
  const pages: readonly EventTarget[] = [window, document, document.body];
  for (const target of pages) {
    const add = target.addEventListener.bind(target) as (...args: Listening) => void;
    const remove = target.removeEventListener.bind(target) as (...args: Listening) => void;
    const nameOf = (type: string): string => `${type} on ${target.constructor.name}`;
    Object.assign(target, {
      addEventListener(...args: Listening) {
        known.set(args[1], (known.get(args[1]) ?? new Set()).add(nameOf(args[0])));
        add(...args);
      },
      removeEventListener(...args: Listening) {
        known.get(args[1])?.delete(nameOf(args[0]));
        remove(...args);
      },
    });
    onTestFinished(() => {
      for (const name of ["addEventListener", "removeEventListener"]) Reflect.deleteProperty(target, name);
    });
  }
  return () => [...known.values()].flatMap((types) => [...types]).sort();
}

test("ten sessions one after another leave nothing behind that acts", async () => {
  vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout", "setInterval", "clearInterval"] });
  const listeners = watchListeners();
  const { env, handlers, changes, sockets, push, token, take } = world();
  const sync = (...kinds: readonly string[]): void =>
    push.fire({ messageId: undefined, notification: null, payload: { sync: JSON.stringify(kinds) } });
  const during: unknown[] = [];
  const after: unknown[] = [];
  for (let i = 0; i < 10; i++) {
    const [, end] = runWidgetInSlot(document.body, () => mainMode(env));
    await vi.advanceTimersByTimeAsync(6000); // until then the network is the first screen's, which gets no data here
    take();
    sync("PhoneCalls", "Printers");
    token.write({ tag: "Token", contents: `${i}` });
    await vi.advanceTimersByTimeAsync(0);
    during.push({
      handlers: handlers.size,
      sockets: sockets.size,
      listeners: listeners(),
      calls: take().filter((act) => act !== "fetch"),
    });
    end();
    await vi.advanceTimersByTimeAsync(1000);
    after.push({ handlers: handlers.size, sockets: sockets.size, listeners: listeners() });
  }
  const calls = expect.arrayContaining(["GetUnclaimedRestaurantsPhoneCalls", "SubscribeMultiRequest"]);
  const pageOwn = ["popstate on Window", "resize on Window", "touchstart on HTMLDocument"];
  expect(during[0]).toMatchObject({ sockets: 1, calls, listeners: expect.arrayContaining(pageOwn) });
  expect(after[0]).toMatchObject({ handlers: 0, sockets: 0, listeners: expect.not.arrayContaining(pageOwn) });
  for (const state of during) expect(state).toEqual(during[0]);
  for (const state of after) expect(state).toEqual(after[0]);

  take();
  sync("PhoneCalls", "Printers", "PrintJobs", "Orders");
  token.write({ tag: "Token", contents: "late" });
  for (const change of changes) change();
  document.body.click();
  for (const type of ["popstate", "resize"]) window.dispatchEvent(new Event(type));
  await vi.advanceTimersByTimeAsync(10 * 60_000);
  expect(take()).toEqual([]);
  expect(texts("body > *").filter((shown) => shown !== "")).toEqual([]);
});

test("who is refused the live data is asked for once more, and the session ends only if the login has", async () => {
  vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout"] });
  const { env, sockets } = world();
  writeAuthToken(env.globalStorage, env.authToken);
  const stillIn = { ok: true, value: staffInfo } as const;
  const ended = { ok: false, error: { tag: "UnexpectedStatus", contents: 401 } } as const;
  const getStaffInfo = vi.fn<Backend["getStaffInfo"]>().mockResolvedValue(ended);
  for (const _ of ["the start", "a mistake"]) getStaffInfo.mockResolvedValueOnce(stillIn);
  const backend = { ...env.backend, getStaffInfo };
  const [restart, end] = runWidgetInSlot(document.body, () => mainMode({ ...env, backend }));
  const restarted = vi.fn<() => void>();
  subscribeEventUnscoped(restarted, restart);
  const error = { tag: "ClientError", msg: "Unauthorized" } as const;
  const data = writeFrame(LiveQueryServerMessage, { tag: "Error", error });
  const seen: unknown[] = [];
  for (const _ of ["the start", "a mistake", "the end"]) {
    await vi.advanceTimersByTimeAsync(12_000); // a refused connection is opened again after ten seconds
    seen.push([getStaffInfo.mock.calls.length, restarted.mock.calls.length]);
    for (const socket of sockets)
      (socket as unknown as EventTarget).dispatchEvent(new MessageEvent("message", { data }));
  }
  end();
  expect(seen).toEqual([
    [1, 0],
    [2, 0],
    [3, 1],
  ]);
});

test("the device's back button closes the drawer, then leads where the screen says", async () => {
  const { env, take } = world();
  let press = (): void => {};
  const onBackButton = (handler: () => void) => {
    press = handler;
    return () => {};
  };
  const [, end] = runWidgetInSlot(document.body, () => mainMode({ ...env, device: { ...env.device, onBackButton } }));
  const open = (): boolean | undefined => readStorageItemMaybe(userItems.drawerOpened, env.userStorage);
  expect([location.hash, open()]).toEqual(["#IncomingOrderList", false]);
  await soon(() => document.querySelector<HTMLElement>(".navigation__nav-toggle")!.click());
  expect(open()).toBe(true);
  press();
  expect([location.hash, open()]).toEqual(["#IncomingOrderList", false]);
  press();
  expect(location.hash).toBe("#CurrentOrders");
  take();
  press();
  expect([location.hash, take()]).toEqual(["#CurrentOrders", ["moveToBackground"]]);
  await soon(() => document.querySelector<HTMLElement>("[data-field-id='order/new']")!.click());
  const dialog = await dialogOpened();
  press();
  await expect.poll(() => dialog.isConnected).toBe(false);
  expect(take()).not.toContain("moveToBackground");
  end();
});

test.each([
  ["order managers", { isOrderManager: true }, 1],
  ["the kitchen", { permissions: ["Kds_Access"] }, 0],
  ["drivers", { isDriver: true }, 0],
] as const)("the device stays awake for %s", (_, rights, times) => {
  const { env, take } = world();
  const staff = testStaff({ restaurants: [restaurant], ...rights });
  const [, end] = runWidgetInSlot(document.body, () => mainMode({ ...env, staffInfo: staff }));
  const calls = (name: keyof MobileDevice) => take().filter((act) => act === name).length;
  expect(calls("enableBackgroundStuff")).toBe(times);
  end();
  expect(calls("disableBackgroundStuff")).toBe(times);
});
