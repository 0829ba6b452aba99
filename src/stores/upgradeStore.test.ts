import { afterEach, expect, test, vi } from "vitest";
import type { Backend } from "../backend/backend.ts";
import { runCleanupScope } from "../core/environment.ts";
import { handClock } from "../core/handClock.fixture.ts";
import { idleDevice } from "../device/mobileDevice.ts";
import type { Download, MobileDevice } from "../device/mobileDevice.ts";
import { inWindowTurn } from "../device/windowLocks.ts";
import { newUpgradeStore } from "./upgradeStore.ts";

type Ask = Backend["getUpgradeAvailable"];
const found: Awaited<ReturnType<Ask>> = { ok: true, value: "UpgradeAvailable" };
const none: typeof found = { ok: true, value: "AlreadyUpToDate" };

function start(device: Partial<MobileDevice>, getUpgradeAvailable = vi.fn<Ask>()) {
  const clock = handClock();
  const notifications: number[] = [];
  const scheduleNotification: MobileDevice["scheduleNotification"] = ({ id }) => void notifications.push(id);
  const clearNotification: MobileDevice["clearNotification"] = (id) => void notifications.push(-id);
  const whole = { ...idleDevice, scheduleNotification, clearNotification, ...device };
  const options = { backend: { getUpgradeAvailable }, device: whole, timer: clock.timer };
  const [store, end] = runCleanupScope(() => newUpgradeStore(options));
  return { store, end, clock, notifications, getUpgradeAvailable };
}
afterEach(() => {
  vi.unstubAllGlobals();
  vi.restoreAllMocks();
});

test("It asks the backend at the start and every four hours, and notifies once", async () => {
  const ask = vi.fn<Ask>().mockResolvedValue(found);
  const { store, end, clock, notifications } = start({}, ask);
  expect([store.upgradeAvailable.read(), store.performUpgrade]).toEqual([false, undefined]);
  await clock.pass(0);
  expect(store.upgradeAvailable.read()).toBe(true);
  ask.mockResolvedValue({ ok: false, error: "Network error" });
  await clock.pass(240 * 60_000);
  expect([ask.mock.calls.length, store.upgradeAvailable.read()]).toEqual([2, true]);
  ask.mockResolvedValue(found);
  store.checkForUpgrade();
  await clock.pass(0);
  expect(notifications).toEqual([870]);
  ask.mockResolvedValue(none);
  store.checkForUpgrade();
  await clock.pass(0);
  expect(store.upgradeAvailable.read()).toBe(false);

  ask.mockResolvedValue(found);
  store.checkForUpgrade();
  end();
  await clock.pass(240 * 60_000);
  expect([ask.mock.calls.length, notifications, clock.pending()]).toEqual([5, [870], 0]);
});

test("The host's own check comes before the backend's; its failure changes nothing", async () => {
  const error = vi.spyOn(console, "error").mockReturnValue();
  const checkForUpgrades = vi.fn<() => Promise<boolean>>().mockResolvedValue(true);
  const { store, end, clock, getUpgradeAvailable } = start({ checkForUpgrades });
  await clock.pass(0);
  checkForUpgrades.mockRejectedValue(new Error("refused"));
  store.checkForUpgrade();
  await clock.pass(0);
  expect([store.upgradeAvailable.read(), error.mock.calls.length]).toEqual([true, 1]);
  expect(getUpgradeAvailable).not.toHaveBeenCalled();
  end();
});

test("The upgrade is what the host offers", async () => {
  const location = { reload: vi.fn<() => void>(), assign: vi.fn<(url: string) => void>() };
  vi.stubGlobal("window", { location });
  vi.stubGlobal("fetch", async () => new Response());
  const run = vi.fn<() => void>();
  const actions: MobileDevice["upgradeAction"][] = [
    { tag: "ReloadApp" },
    { tag: "OpenStorePage", url: "https://store" },
    { tag: "RunShellUpgrade", run },
  ];
  for (const upgradeAction of actions) {
    const checkForUpgrades = () => Promise.resolve(false);
    const { store, end, clock, notifications } = start({ upgradeAction, checkForUpgrades });
    store.performUpgrade!();
    await clock.pass(0);
    expect(notifications).toEqual([-870]);
    end();
  }
  expect([location.reload, location.assign, run].map(({ mock }) => mock.calls)).toEqual([
    [[]],
    [["https://store"]],
    [[]],
  ]);
});

test("The newer version waits for what begins to print while its server is asked", async () => {
  const reload = vi.fn<() => void>();
  vi.stubGlobal("window", { location: { reload } });
  let answer = (): void => {};
  vi.stubGlobal("fetch", () => new Promise((resolve) => (answer = () => resolve(new Response()))));
  const { store, end, clock } = start({
    upgradeAction: { tag: "ReloadApp" },
    checkForUpgrades: () => Promise.resolve(false),
  });
  store.performUpgrade!();
  await clock.pass(0);
  let finish = (): void => {};
  const ticket = new Promise<void>((resolve) => (finish = resolve));
  void inWindowTurn("printer", () => ticket, new AbortController().signal);
  answer();
  await clock.pass(0);
  expect(reload).not.toHaveBeenCalled();
  finish();
  await expect.poll(() => reload).toHaveBeenCalledOnce();
  end();
});

test("The program stays while the network, which would bring the newer one, is away", async () => {
  const reload = vi.fn<() => void>();
  vi.stubGlobal("window", { location: { reload } });
  vi.stubGlobal("fetch", () => Promise.reject(new TypeError("Failed to fetch")));
  const { store, end, clock } = start({
    upgradeAction: { tag: "ReloadApp" },
    checkForUpgrades: () => Promise.resolve(false),
  });
  store.performUpgrade!();
  await clock.pass(0);
  const { isShown, error } = store.download;
  expect([reload.mock.calls, isShown.read(), error.read()]).toEqual([[], true, "Internet connection error"]);
  end();
});

test("A hidden download goes on, and shows itself again when it is asked for or fails", () => {
  let download: Download | undefined;
  let downloads = 0;
  const begin = (given: Download): void => {
    download = given;
    downloads++;
  };
  const { store, end } = start({
    upgradeAction: { tag: "DownloadAndInstall", start: begin },
    checkForUpgrades: () => Promise.resolve(false),
  });
  const { isShown, progress, error } = store.download;
  const shown = (): unknown[] => [isShown.read(), progress.read(), error.read()];
  store.performUpgrade!();
  download!.onProgress(42);
  expect(shown()).toEqual([true, 42, undefined]);
  isShown.write(false);
  download!.onProgress(43);
  expect(shown()).toEqual([false, 43, undefined]);
  store.performUpgrade!();
  expect([...shown(), downloads]).toEqual([true, 43, undefined, 1]);
  isShown.write(false);
  download!.onError("disk full");
  expect(shown()).toEqual([true, 43, "disk full"]);
  store.performUpgrade!();
  expect([...shown(), downloads]).toEqual([true, 0, undefined, 2]);
  download!.onDownloadSuccess();
  expect(shown()).toEqual([false, 0, undefined]);
  end();
});
