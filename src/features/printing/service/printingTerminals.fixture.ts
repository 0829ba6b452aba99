import { afterEach, beforeEach, vi } from "vitest";
import { NodeSocket } from "../../../../sim/hosts/nodeSocket.ts";
import { logIn } from "../../../../sim/logIn.ts";
import { startEscPosPrinter } from "../../../../sim/printers/escPosPrinters.ts";
import { drinks, pizzas, sampleRestaurantId } from "../../../../sim/sampleIds.ts";
import { startSimulator } from "../../../../sim/startSimulator.ts";
import type { RunningSimulator } from "../../../../sim/startSimulator.ts";
import { acceptedIn, decideOrder } from "../../../../sim/subjects/orders.ts";
import { placeOrder } from "../../../../sim/subjects/placeOrder.ts";
import type { Backend } from "../../../backend/backend.ts";
import { runCleanupScope } from "../../../core/environment.ts";
import { memoryStorage } from "../../../core/storage.ts";
import { hostTimer } from "../../../core/timer.ts";
import { nowUTCTime } from "../../../core/utcTime.ts";
import { hostGlobals } from "../../../device/hostGlobals.ts";
import { idleDevice } from "../../../device/mobileDevice.ts";
import type { MobileDevice } from "../../../device/mobileDevice.ts";
import { memoryTexts } from "../../../device/sharedTexts.ts";
import { constDyn, newRootDynamic } from "../../../fennic/dynamic.ts";
import { IntegrationId } from "../../../model/ids.ts";
import type { RestaurantId } from "../../../model/ids.ts";
import type { MenuDocument } from "../../../model/menu/menuDocument.ts";
import type { OrderInfo } from "../../../model/orders/orderInfo.ts";
import { openOwedWork } from "../../../stores/owedWork.ts";
import type { Message } from "../../../ui/messageBox.ts";
import { loadFiscalizationSettings } from "../../fiscal/fiscalSettings.ts";
import { newPrintService } from "./newPrintService.ts";

// Two terminals of one restaurant with a printer each, the real protocols between them all.

export const { signal } = new AbortController();
/** What a test adds here ends with it. */
export const cleanups: (() => unknown)[] = [];
export let simulator: RunningSimulator;
/** For the start of a test file: each test gets a restaurant with a printer in the kitchen and one at the bar. */
export function openRestaurant(): void {
  beforeEach(startAll);
  afterEach(endAll);
}
async function startAll(): Promise<void> {
  for (const level of ["log", "info", "error"] as const) vi.spyOn(console, level).mockReturnValue();
  hostGlobals.Socket = NodeSocket;
  simulator = await startSimulator();
  const { world } = simulator;
  const devices = [await startEscPosPrinter(world, "kitchen"), await startEscPosPrinter(world, "bar")];
  cleanups.push(simulator.close, ...devices.map((device) => () => device.close()));
}
async function endAll(): Promise<void> {
  for (const clean of cleanups.splice(0).reverse()) await clean();
  delete hostGlobals.Socket;
  delete (globalThis as { VEK?: unknown }).VEK;
  vi.restoreAllMocks();
}

/** Seconds are long in a test. */
export function hurry(): void {
  const { setTimeout: inTime } = hostTimer;
  vi.spyOn(hostTimer, "setTimeout").mockImplementation((ms, task) => inTime(ms < 1000 ? ms : ms / 10, task));
}

export const newDeviceStorage = () => ({ texts: memoryTexts(), userStorage: memoryStorage() });
/** The printing of a terminal, and what its staff have seen of it. */
export async function terminal(
  code: string,
  changes: Partial<Backend> = {},
  host: Partial<MobileDevice> = {},
  { texts, userStorage } = newDeviceStorage(),
) {
  const backend = { ...(await logIn(simulator.url, code)), ...changes };
  const staffInfo = await backend.getStaffInfo({ deviceInfo: undefined }, signal);
  if (!staffInfo.ok) throw new Error("Not logged in");
  const seen: string[] = [];
  const boxes: Message[] = [];
  const orders = newRootDynamic<readonly OrderInfo[]>([]);
  const planned = newRootDynamic<readonly OrderInfo[]>([]);
  const cancelled = newRootDynamic<readonly OrderInfo[]>([]);
  const initialized = newRootDynamic(false);
  const menus = newRootDynamic<ReadonlyMap<RestaurantId, MenuDocument>>(new Map());
  const fiscalizationSettings = runCleanupScope(() => loadFiscalizationSettings(userStorage))[0];
  const owedWork = await openOwedWork(texts, nowUTCTime);
  const [print, end] = runCleanupScope(() =>
    newPrintService({
      backend,
      userStorage,
      owedWork,
      staffInfo: staffInfo.value,
      device: {
        ...idleDevice,
        ...host,
        scheduleNotification: ({ title, text }) => void seen.push(`${title}: ${text}`),
      },
      orderStore: {
        currentOrders: orders.dynamic,
        allOrders: cancelled.dynamic,
        initialized: initialized.dynamic,
        plannedOrders: planned.dynamic,
      },
      menuStore: {
        menusFull: menus.dynamic,
        syncNow: async () => menus.set(new Map(simulator.world.menus.entries())),
      },
      servingLocationsStore: { servingLocations: constDyn(new Map()) },
      timer: hostTimer,
      trackEvent: () => {},
      fiscalizationSettings,
      showFailure: (text, titles) => void seen.push([text, ...titles.map((title) => `(${title})`)].join(" ")),
      openMessageBox(box) {
        boxes.push(box);
        seen.push(`${box.title}: ${box.message}`);
      },
    }),
  );
  cleanups.push(end);
  return { print, seen, boxes, end, backend, orders, cancelled, planned, initialized, fiscalizationSettings };
}

export const meal = [{ dish: [pizzas.margherita] }, { dish: [drinks.cola] }] as const;
export const newOrder = (): OrderInfo =>
  placeOrder(simulator.world, { restaurantId: sampleRestaurantId, fulfillment: "Takeaway", dishes: meal });
export const request = () => ({
  restaurantId: sampleRestaurantId,
  catalogue: simulator.world.menus.get(sampleRestaurantId)!.catalogue,
  siteUrl: undefined,
});
/** The numbers of the orders whose tickets have come out whole, the lowest first. */
export const tickets = (printer: "kitchen" | "bar") =>
  simulator.world.paper[printer]
    .filter(({ isCut }) => isCut)
    .map(({ text }) => Number(/ID (\d+)/.exec(text)?.[1]))
    .sort((a, b) => a - b);
export const tick = (ms: number) => new Promise((resolve) => setTimeout(resolve, ms));

/** As an integration does it. */
export const confirmed = (order: OrderInfo) =>
  decideOrder(simulator.world, order, {
    status: acceptedIn(simulator.world, 45),
    source: { tag: "APIIntegration", integration: IntegrationId(12) },
  });
