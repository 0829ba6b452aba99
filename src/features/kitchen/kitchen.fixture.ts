import { onTestFinished, vi } from "vitest";
import { unsafeDecode } from "../../core/schema.ts";
import type { Json } from "../../core/schema.ts";
import { UTCTime } from "../../core/utcTime.ts";
import { newRef } from "../../fennic/ref.ts";
import type { ExternalCourierJob } from "../../model/delivery/externalCourier.ts";
import { RestaurantId } from "../../model/ids.ts";
import { DisplayConfig } from "../../model/kitchen/displayConfig.ts";
import { decodeMenuDocument, emptyMenu } from "../../model/menu/menuDocument.ts";
import type { MenuDocument } from "../../model/menu/menuDocument.ts";
import { menuIds, wholeMenu } from "../../model/menu/wholeMenu.fixture.ts";
import type { ItemInfo, ItemLifecycle } from "../../model/orders/item.ts";
import type { OrderInfo } from "../../model/orders/orderInfo.ts";
import { testRestaurant } from "../../model/staff/testStaff.fixture.ts";
import { decided, testOrder } from "../../stores/scriptedLiveData.fixture.ts";
import { testSession } from "../testSession.fixture.ts";
import type { KitchenPageEnv } from "./board.ts";

export const noon = UTCTime("2025-03-10T12:00Z");

/** A line of the test menu: "Margherita", a pizza, or "Cola". Its place in the order names it. */
export const line = (name: string, itemIndex: number, itemLifecycle?: ItemLifecycle): ItemInfo => ({
  ...decided.items[0]![1]!,
  description: { tag: "NoDescription" },
  itemInfoId: { groupIndex: 0, itemIndex },
  itemLifecycle,
  name,
  note: undefined,
});
const deliveryTime = UTCTime("2025-03-10T11:00Z");
const accepted = { ...decided.confirmation!, status: { tag: "Accepted", deliveryTime } } as const;
export const orderOf = (id: number, items: readonly ItemInfo[], changes: Partial<OrderInfo> = {}): OrderInfo =>
  testOrder(id, {
    confirmation: accepted,
    deletedItems: undefined,
    items: [items],
    orderedAt: (noon + id * 60_000) as UTCTime,
    requestedFulfillmentTime: undefined,
    ...changes,
  });

/** A kitchen that makes only drinks; all other settings are as they are before somebody chooses. */
export const drinksOnly = (changes: { readonly [label: string]: Json } = {}): DisplayConfig =>
  unsafeDecode(DisplayConfig, {
    otherProducts: [],
    products: [{ tag: "SingleProduct", product: menuIds.cola, restaurant: 42, fulfillmentMethod: null }],
    includedCategories: { 42: [menuIds.pizzas, menuIds.drinks] },
    includedProducts: { 42: [menuIds.margherita, menuIds.cola] },
    ...changes,
  });
const allDishes = unsafeDecode(DisplayConfig, { otherProducts: [], products: [] });

const read = decodeMenuDocument(wholeMenu);
const menu = read.ok ? read.value : emptyMenu;

/** The restaurants with a kitchen display; the last one has no menu. */
const kitchens = [42, 43, 99].map((id) => testRestaurant({ id: RestaurantId(id), vekKdsEnabled: true }));

/** For tests: what surrounds a kitchen display, in the test's hands. */
export function testKitchen(...orders: readonly OrderInfo[]) {
  const currentOrders = newRef(orders);
  const archiveTodayOrders = newRef<readonly OrderInfo[]>([]);
  const archiveYesterdayOrders = newRef<readonly OrderInfo[]>([]);
  const displayConfig = newRef(allDishes);
  const menus = newRef<ReadonlyMap<RestaurantId, MenuDocument>>(
    new Map([42, 43].map((id) => [RestaurantId(id), menu])),
  );
  const initialized = newRef(true);
  const jobs = newRef<ReadonlyMap<number, ExternalCourierJob>>(new Map());
  const currentTime = newRef(noon);
  const taken = { ok: true, value: { success: true } } as const;
  const report = vi.fn<KitchenPageEnv["backend"]["updateOrderItemsLifecycleRequest"]>(async () => taken);
  /** Lets reports wait for their answers until it is called, or the test ends. */
  function holdAnswers(): () => void {
    let release = (): void => {};
    const released = new Promise<typeof taken>((resolve) => (release = () => resolve(taken)));
    report.mockReturnValue(released);
    onTestFinished(release);
    return release;
  }
  const showMessage = vi.fn<KitchenPageEnv["showMessage"]>();
  const networkError = vi.fn<KitchenPageEnv["networkError"]>();
  const syncNow = vi.fn<KitchenPageEnv["orderStore"]["syncNow"]>(async () => {});
  const env = testSession({
    backend: { updateOrderItemsLifecycleRequest: report },
    currentTime: currentTime.dynamic,
    externalCourierJobsStore: { externalCourierJobs: jobs.dynamic },
    kdsSettingsStore: { displayConfigD: displayConfig.dynamic, initialized: initialized.dynamic },
    menuStore: { menusFull: menus.dynamic },
    networkError,
    orderStore: {
      currentOrders: currentOrders.dynamic,
      archiveTodayOrders: archiveTodayOrders.dynamic,
      archiveYesterdayOrders: archiveYesterdayOrders.dynamic,
      initialized: initialized.dynamic,
      syncNow,
    },
    showMessage,
    staffInfo: { restaurants: kitchens },
  });
  /** Each request as "restaurant: order/line old>new, …". */
  const reported = (): readonly string[] =>
    report.mock.calls.map(([{ restaurantId, changes }]) => {
      const texts = changes.map(
        ({ orderId, itemInfoIds, oldItemLifecycle = "", itemLifecycle }) =>
          `${orderId}/${itemInfoIds[0]!.itemIndex} ${oldItemLifecycle}>${itemLifecycle}`,
      );
      return `${restaurantId}: ${texts.join(", ")}`;
    });
  return {
    env,
    archiveTodayOrders,
    archiveYesterdayOrders,
    currentOrders,
    currentTime,
    displayConfig,
    holdAnswers,
    initialized,
    jobs,
    menus,
    networkError,
    report,
    reported,
    showMessage,
    syncNow,
  };
}
