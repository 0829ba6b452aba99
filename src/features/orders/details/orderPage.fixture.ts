import { vi } from "vitest";
import type { Backend } from "../../../backend/backend.ts";
import { handClock } from "../../../core/handClock.fixture.ts";
import { TZLabel } from "../../../core/localDateTime.ts";
import { memoryStorage } from "../../../core/storage.ts";
import { UTCTime } from "../../../core/utcTime.ts";
import { newSlot } from "../../../fennic/dom/slot.ts";
import { constDyn } from "../../../fennic/dynamic.ts";
import { OrdersUpdate } from "../../../model/liveData.ts";
import { emptyMenu } from "../../../model/menu/menuDocument.ts";
import type { ConfirmOrderResult, OrderInfo } from "../../../model/orders/orderInfo.ts";
import type { StaffInfo } from "../../../model/staff/staffInfo.ts";
import { newOrderStore } from "../../../stores/orderStore.ts";
import { newOwedPrintouts } from "../../../stores/owedPrintouts.ts";
import { scriptedLiveData, testOrder } from "../../../stores/scriptedLiveData.fixture.ts";
import { emptyGlobalInfo } from "../../../ui/globalInfo.ts";
import { build } from "../../../ui/testPage.fixture.ts";
import { appToolbar } from "../../../ui/toolbar.ts";
import type { PrintService } from "../../printing/printService.ts";
import type { OrderPageEnv } from "./currentOrder.ts";
import { incomingOrderDetailsPage } from "./orderPage.ts";

export const noon = UTCTime("2025-03-10T12:00Z");
export const waiting = (changes: Partial<OrderInfo> = {}): OrderInfo =>
  testOrder(7, {
    orderedAt: noon,
    requestedFulfillmentTime: undefined,
    canBeRejected: true,
    locale: "EN",
    ...changes,
  });
const anna = {
  timezone: TZLabel("Europe/Warsaw"),
  startOfDayOffset: 0,
  country: "PL",
  developmentFeatures: new Set(),
  permissions: new Set(),
  restaurants: [],
  staffId: 5,
  username: "anna",
} as unknown as StaffInfo;
export const confirmed: ConfirmOrderResult = { tag: "Confirmed", status: true };

/** The page of order 7, and everything it tells its surroundings. */
export const openPage = (...held: readonly OrderInfo[]) => openPageAs({}, ...held);
/** The same for another member of the staff. */
export function openPageAs(staff: Partial<StaffInfo>, ...held: readonly OrderInfo[]) {
  const staffInfo = { ...anna, ...staff };
  const clock = handClock(noon);
  const live = scriptedLiveData();
  const confirmOrder = vi.fn<Backend["confirmOrder"]>(async () => ({
    ok: true,
    value: { success: true, result: confirmed },
  }));
  const getOrderDetails = vi.fn<Backend["getOrderDetails"]>(async () => ({ ok: false, error: "none" }));
  const invalidateOrder = vi.fn<Backend["invalidateOrder"]>();
  const printOrder = vi.fn<PrintService["printOrder"]>(async () => {});
  const printOrderChange = vi.fn<PrintService["printOrderChange"]>(async () => {});
  const orderConfirmed = vi.fn<OrderPageEnv["orderConfirmed"]>();
  const showMessage = vi.fn<OrderPageEnv["showMessage"]>();
  const trackEvent = vi.fn<OrderPageEnv["trackEvent"]>();
  const backend = { confirmOrder, getOrderDetails, invalidateOrder } as Partial<Backend> as Backend;
  const update = (...orders: readonly OrderInfo[]) => live.send("Orders", OrdersUpdate.encode({ orders }));
  const [orderStore, page] = build(() => {
    const store = newOrderStore({ ...live.source, backend, staffInfo, currentTimeD: constDyn(noon) });
    if (held.length > 0) update(...held);
    const env = {
      ...clock,
      backend,
      deliveryStatuses: constDyn([]),
      editOrder: () => {},
      embedMapApiKey: "",
      externalCourierJobInfoD: constDyn({
        mDeliveryJobId: undefined,
        mExternalCourierJob: undefined,
        mExternalCourierJobId: undefined,
      }),
      globalInfo: emptyGlobalInfo,
      isTablet: constDyn(true),
      logAnalytics: () => {},
      menuStore: { menusFull: constDyn(new Map([[waiting().restaurantId, emptyMenu]])) },
      orderConfirmed,
      orderStore: store,
      owedPrintouts: newOwedPrintouts(memoryStorage(), clock.now),
      print: { autoPrint: constDyn(true), printOrder, printOrderChange },
      showMessage,
      staffInfo,
      trackEvent,
    } as unknown as OrderPageEnv;
    const slot = newSlot();
    const { restaurantId, id: orderId } = waiting();
    slot.replace(() => {
      const { toolbar, body } = incomingOrderDetailsPage(env, { orderId, restaurantId });
      appToolbar(toolbar!);
      body();
    });
    return [store, slot] as const;
  });
  const told = { orderConfirmed, printOrder, printOrderChange, showMessage, trackEvent };
  const calls = { confirmOrder, getOrderDetails, invalidateOrder, ...told };
  return { ...calls, clock, update, orderStore, page };
}

export const press = (selector: string, place = 0): void =>
  document.querySelectorAll<HTMLElement>(selector)[place]!.click();
