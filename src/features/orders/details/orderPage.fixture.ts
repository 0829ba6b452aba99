import { vi } from "vitest";
import type { Backend } from "../../../backend/backend.ts";
import { handClock } from "../../../core/handClock.fixture.ts";
import { UTCTime } from "../../../core/utcTime.ts";
import { constDyn } from "../../../fennic/dynamic.ts";
import { OrdersUpdate } from "../../../model/liveData.ts";
import { emptyMenu } from "../../../model/menu/menuDocument.ts";
import type { ConfirmOrderResult, OrderInfo } from "../../../model/orders/orderInfo.ts";
import type { StaffChanges } from "../../../model/staff/testStaff.fixture.ts";
import { newOrderStore } from "../../../stores/orderStore.ts";
import { scriptedLiveData, testOrder } from "../../../stores/scriptedLiveData.fixture.ts";
import { actionLink } from "../../../ui/link.ts";
import { build, buildPage } from "../../../ui/testPage.fixture.ts";
import type { PrintService } from "../../printing/printService.ts";
import { testSession } from "../../testSession.fixture.ts";
import type { SessionChanges } from "../../testSession.fixture.ts";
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
export const confirmed: ConfirmOrderResult = { tag: "Confirmed", status: true };

/** The page of order 7, and everything it tells its surroundings. The live data hold the given orders. */
export const openPage = (...held: readonly OrderInfo[]) => openPageWith({}, ...held);
/** The same for another member of the staff. */
export const openPageAs = (staffInfo: StaffChanges, ...held: readonly OrderInfo[]) =>
  openPageWith({ staffInfo }, ...held);
/** The same with more of the session: `{ backend: { archiveOrder } }`. */
export function openPageWith({ backend, print, ...changes }: SessionChanges, ...held: readonly OrderInfo[]) {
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
  const session = testSession({
    ...clock,
    backend: { confirmOrder, getOrderDetails, invalidateOrder, ...backend },
    menuStore: { menusFull: constDyn(new Map([[waiting().restaurantId, emptyMenu]])) },
    print: { autoPrint: constDyn(true), printOrder, printOrderChange, ...print },
    showMessage,
    trackEvent,
    ...changes,
  });
  const update = (...orders: readonly OrderInfo[]) => live.send("Orders", OrdersUpdate.encode({ orders }));
  const orderStore = build(() => newOrderStore({ ...session, ...live.source, currentTimeD: session.currentTime }));
  if (held.length > 0) update(...held);
  const env: OrderPageEnv = {
    ...session,
    orderStore,
    orderConfirmed,
    deliveryStatuses: constDyn([]),
    editOrder: () => actionLink(() => {}),
    externalCourierJobInfoD: constDyn({
      mDeliveryJobId: undefined,
      mExternalCourierJob: undefined,
      mExternalCourierJobId: undefined,
    }),
  };
  const { restaurantId, id: orderId } = waiting();
  const leave = buildPage(() => incomingOrderDetailsPage(env, { orderId, restaurantId }));
  const told = { orderConfirmed, printOrder, printOrderChange, showMessage, trackEvent };
  const calls = { confirmOrder, getOrderDetails, invalidateOrder, ...told };
  return { ...calls, clock, update, orderStore, leave };
}
