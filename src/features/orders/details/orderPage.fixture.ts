import { vi } from "vitest";
import type { Backend } from "../../../backend/backend.ts";
import { handClock } from "../../../core/handClock.fixture.ts";
import { moneyFromNumber } from "../../../core/money.ts";
import { UTCTime } from "../../../core/utcTime.ts";
import { constDyn } from "../../../fennic/dynamic.ts";
import { newRef } from "../../../fennic/ref.ts";
import { OrdersUpdate } from "../../../model/liveData.ts";
import { emptyMenu } from "../../../model/menu/menuDocument.ts";
import { testInvoice } from "../../../model/invoices/testInvoice.fixture.ts";
import type { ConfirmOrderResult, OrderInfo } from "../../../model/orders/orderInfo.ts";
import type { TitledDocument } from "../../../model/printing/printCommand.ts";
import type { StaffChanges } from "../../../model/staff/testStaff.fixture.ts";
import { emptyDeliveryStore } from "../../../stores/deliveryStore.ts";
import { newOrderStore } from "../../../stores/orderStore.ts";
import { decided, scriptedLiveData, testOrder } from "../../../stores/scriptedLiveData.fixture.ts";
import { actionLink } from "../../../ui/link.ts";
import { build, buildPage } from "../../../ui/testPage.fixture.ts";
import type { PrintableReceipt } from "../../fiscal/receiptAction.ts";
import { itemOf, orderWith } from "../../fiscal/soldOrders.fixture.ts";
import type { PrintService } from "../../printing/printService.ts";
import { testSession } from "../../testSession.fixture.ts";
import { changed } from "../../delivery/deliveries.fixture.ts";
import { incomingOrderDetailsPage } from "./orderPage.ts";
import type { OrderPageEnv } from "./orderPageEnv.ts";

export const noon = UTCTime("2025-03-10T12:00Z");
export const waiting = (changes: Partial<OrderInfo> = {}): OrderInfo =>
  testOrder(7, {
    orderedAt: noon,
    requestedFulfillmentTime: undefined,
    canBeRejected: true,
    locale: "EN",
    ...changes,
  });
const { discounts, fulfillmentMethod, items, paymentMethod, tip, total } = orderWith({
  items: [[itemOf({ price: 20, quantity: 2 })]],
  total: 40,
});
/** An accepted order of 40 zł, to be paid in cash, for which there is no receipt yet. */
export const sold = (changes: Partial<OrderInfo> = {}): OrderInfo =>
  waiting({
    discounts,
    fulfillmentMethod,
    items,
    paymentMethod,
    tip,
    total,
    confirmation: decided.confirmation,
    invoiceInfo: undefined,
    receiptInfo: undefined,
    state: "Completed",
    ...changes,
  });
/** The same, paid in cash and by card. */
export const inParts = (cash: number, card: number): OrderInfo =>
  sold({
    paymentMethod: "CashAndCard",
    splitPaymentInfo: {
      tag: "SplitPaymentInfo",
      cardAmount: moneyFromNumber(card),
      cashAmount: moneyFromNumber(cash),
    },
  });
export const confirmed: ConfirmOrderResult = { tag: "Confirmed", status: true };

/** The page of order 7, and everything it tells its surroundings. The live data hold the given orders. */
export const openPage = (...held: readonly OrderInfo[]) => openPageAs({}, ...held);
/** The same for another member of the staff. */
export function openPageAs(staffInfo: StaffChanges, ...held: readonly OrderInfo[]) {
  const clock = handClock(noon);
  const live = scriptedLiveData();
  const success = { ok: true, value: { success: true } } as const;
  const none = { ok: false, error: "none" } as const;
  const calls = {
    archiveOrder: vi.fn<Backend["archiveOrder"]>(async () => success),
    changeOrderPaymentMethod: vi.fn<Backend["changeOrderPaymentMethod"]>(),
    confirmOrder: vi.fn<Backend["confirmOrder"]>(async () => ({
      ok: true,
      value: { success: true, result: confirmed },
    })),
    deleteVekCoupon: vi.fn<Backend["deleteVekCoupon"]>(async () => ({ ok: true, value: undefined })),
    generateVekCoupon: vi.fn<Backend["generateVekCoupon"]>(),
    getInvoice: vi.fn<Backend["getInvoice"]>(async () => none),
    getInvoiceCompanyData: vi.fn<Backend["getInvoiceCompanyData"]>(async () => ({
      ok: true,
      value: { invoiceData: testInvoice(40) },
    })),
    getOrderDetails: vi.fn<Backend["getOrderDetails"]>(async ({ orderId: id }) => {
      const order = orderStore.order!(id).read();
      return order ? { ok: true, value: { order } } : none;
    }),
    getVekCouponPromotions: vi.fn<Backend["getVekCouponPromotions"]>(async () => none),
    invalidateOrder: vi.fn<Backend["invalidateOrder"]>(),
    invoiceSendByEmail: vi.fn<Backend["invoiceSendByEmail"]>(async () => ({ ok: true, value: undefined })),
    setVatId: vi.fn<Backend["setVatId"]>(async () => success),
  };
  const changeInvoice = vi.fn<Backend["editInvoice"]>(async () => ({
    ok: true,
    value: { ok: true, value: { document: { document: [] } } },
  }));
  const told = {
    logAnalytics: vi.fn<OrderPageEnv["logAnalytics"]>(),
    networkError: vi.fn<OrderPageEnv["networkError"]>(),
    openMessageBox: vi.fn<OrderPageEnv["openMessageBox"]>(),
    showMessage: vi.fn<OrderPageEnv["showMessage"]>(),
    trackEvent: vi.fn<OrderPageEnv["trackEvent"]>(),
  };
  const ledTo = {
    editInvoice: vi.fn<OrderPageEnv["editInvoice"]>(),
    orderArchived: vi.fn<OrderPageEnv["orderArchived"]>(),
    splitOrder: vi.fn<OrderPageEnv["splitOrder"]>(),
    viewOrder: vi.fn<OrderPageEnv["viewOrder"]>(),
  };
  const printed = {
    openDrawer: vi.fn<() => void>(),
    printInvoice: vi.fn<(invoice: TitledDocument) => void>(),
    printOrder: vi.fn<PrintService["printOrder"]>(async () => {}),
    printOrderChange: vi.fn<PrintService["printOrderChange"]>(async () => {}),
    printReceipt: vi.fn<(receipt: PrintableReceipt) => void>(),
  };
  const settings = { isTablet: newRef(true), othersWait: newRef(false), receiptAutoPrint: newRef(false) };
  const session = testSession({
    ...clock,
    ...told,
    backend: { ...calls, editInvoice: changeInvoice },
    deliveryStore: emptyDeliveryStore,
    fiscal: {
      mArchivedOpenCashDrawerD: constDyn(printed.openDrawer),
      openCashDrawerOnReceiptPrintD: constDyn(false),
      printReceipt: constDyn(printed.printReceipt),
      receiptAutoPrintD: settings.receiptAutoPrint.dynamic,
      wkf: constDyn({ enabled: false, withPrinter: false }),
    },
    globalInfo: { incomingOrdersNotification: settings.othersWait.dynamic },
    isTablet: settings.isTablet.dynamic,
    menuStore: { menusFull: constDyn(new Map([[waiting().restaurantId, emptyMenu]])) },
    print: {
      autoPrint: constDyn(true),
      mPrintInvoiceD: () => constDyn(printed.printInvoice),
      printOrder: printed.printOrder,
      printOrderChange: printed.printOrderChange,
      voucherPrintersAvailable: constDyn(true),
    },
    staffInfo,
  });
  const update = (...orders: readonly OrderInfo[]) => live.send("Orders", OrdersUpdate.encode({ orders }));
  const orderStore = build(() => newOrderStore({ ...session, ...live.source, currentTimeD: session.currentTime }));
  if (held.length > 0) update(...held);
  const env: OrderPageEnv = {
    ...session,
    ...ledTo,
    orderStore,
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
  return {
    ...calls,
    ...told,
    ...ledTo,
    ...printed,
    ...settings,
    changeInvoice,
    clock,
    update,
    orderStore,
    owedWork: session.owedWork,
    leave,
  };
}

/** The backend's answer to a change of payment that it has taken. */
export const paymentTaken = { ok: true, value: { ok: true, value: changed() } } as const;

export const button = (fieldId: string): string => `[data-field-id="${fieldId}"]`;
