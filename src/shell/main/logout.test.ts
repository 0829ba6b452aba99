import { expect, onTestFinished, test, vi } from "vitest";
import { runCleanupScope } from "../../core/environment.ts";
import { handClock } from "../../core/handClock.fixture.ts";
import { memoryStorage } from "../../core/storage.ts";
import { patienceForWork } from "../../device/reloadPage.ts";
import { inWindowTurn } from "../../device/windowLocks.ts";
import { line, orderOf, testKitchen } from "../../features/kitchen/kitchen.fixture.ts";
import { itemReports } from "../../features/kitchen/itemLifecycle.ts";
import { constDyn } from "../../fennic/dynamic.ts";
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

function printReceipt(): () => void {
  let finish = (): void => {};
  void inWindowTurn("printer", () => new Promise<void>((resolve) => (finish = resolve)), new AbortController().signal);
  return () => finish();
}
function reportDish(): () => void {
  const dish = line("Margherita", 0);
  const order = orderOf(1, [dish]);
  const { env, holdAnswers } = testKitchen(order);
  const answer = holdAnswers();
  const [{ report }, end] = runCleanupScope(() => itemReports(env, constDyn([order])));
  onTestFinished(end);
  report(order.restaurantId, [{ orderId: order.id, items: [dish], itemLifecycle: "Cooked" }]);
  return answer;
}
test.each([
  ["a receipt prints", printReceipt],
  ["the kitchen's report is on its way", reportDish],
])("whoever logs out while %s waits for its end", async (_, begin) => {
  const { timer, pass } = handClock();
  const acts: string[] = [];
  const finish = begin();
  performLogout({
    backend: { logout: async () => (acts.push("logout"), { ok: true, value: undefined }) },
    device: { backgroundLocation: undefined },
    globalStorage: memoryStorage(),
    timer,
    vekCaller: undefined,
    reloadPage: () => void acts.push("reload"),
  });
  await pass(patienceForWork - 1);
  expect(acts).toEqual([]);
  finish();
  await expect.poll(() => acts).toEqual(["logout", "reload"]);
});
