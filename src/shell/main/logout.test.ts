import { expect, test, vi } from "vitest";
import { handClock } from "../../core/handClock.fixture.ts";
import { memoryStorage } from "../../core/storage.ts";
import { patienceForPaper } from "../../device/reloadPage.ts";
import { inWindowTurn } from "../../device/windowLocks.ts";
import { newRef } from "../../fennic/ref.ts";
import { patienceAtEnd, performLogout } from "./logout.ts";

test("people are logged out though the backend never answers", async () => {
  const { timer, pass } = handClock();
  const globalStorage = memoryStorage();
  for (const key of ["authToken", "staffInfo", "deviceId"]) globalStorage.setRawItem(key, '"x"');
  const reloadPage = vi.fn<() => void>();
  const vekCaller = { enable: newRef(true) };
  const backend = { logout: () => new Promise<never>(() => {}) };
  performLogout({ backend, device: { backgroundLocation: undefined }, globalStorage, timer, vekCaller, reloadPage });
  await pass(patienceAtEnd - 1);
  expect(reloadPage).not.toHaveBeenCalled();
  await pass(1);
  await pass(0);
  expect(reloadPage).toHaveBeenCalledTimes(1);
  expect([[...globalStorage.items.keys()], vekCaller.enable.read()]).toEqual([["deviceId"], false]);
});

test("whoever logs out while a receipt prints leaves it whole", async () => {
  const { timer, pass } = handClock();
  const acts: string[] = [];
  let finish = (): void => {};
  const { signal } = new AbortController();
  void inWindowTurn("printer", () => new Promise<void>((resolve) => (finish = resolve)), signal);
  performLogout({
    backend: { logout: async () => (acts.push("logout"), { ok: true, value: undefined }) },
    device: { backgroundLocation: undefined },
    globalStorage: memoryStorage(),
    timer,
    vekCaller: undefined,
    reloadPage: () => void acts.push("reload"),
  });
  await pass(patienceForPaper - 1);
  expect(acts).toEqual([]);
  finish();
  await vi.waitFor(() => expect(acts).toEqual(["logout", "reload"]));
});
