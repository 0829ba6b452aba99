import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { noNewsletters } from "../src/features/till/customer/formResult.ts";
import { dayOf } from "../src/core/day.ts";
import { businessDate, utcToLocalDateTime } from "../src/core/localDateTime.ts";
import { moneyFromHundredths as money } from "../src/core/money.ts";
import type { Money } from "../src/core/money.ts";
import type { Result } from "../src/core/result.ts";
import { isObject } from "../src/core/schema.ts";
import type { Json } from "../src/core/schema.ts";
import { SortedMap } from "../src/core/sortedMap.ts";
import { nowUTCTime } from "../src/core/utcTime.ts";
import { idleDevice } from "../src/device/mobileDevice.ts";
import { withMore } from "../src/features/cart/cart.fixture.ts";
import { emptyCart, withExtraDiscount } from "../src/features/cart/cart.ts";
import type { Cart, CartContext } from "../src/features/cart/cart.ts";
import { applyCartAction } from "../src/features/cart/cartActions.ts";
import { menuEnvAt } from "../src/features/cart/menuEnv.ts";
import { restoreCart, serializeCart } from "../src/features/cart/storedCart.ts";
import { driverReports, reportTotals } from "../src/features/delivery/reports/driverReport.ts";
import { loadFiscalParts } from "../src/features/fiscal/fiscalActions.ts";
import { currentReceipt } from "../src/features/fiscal/orderReceipt.ts";
import { receiptTasks } from "../src/features/fiscal/receiptAction.ts";
import { tryUpdateInvoice } from "../src/features/invoices/editedInvoice.ts";
import { invoiceOfOrder } from "../src/features/invoices/orderInvoice.ts";
import { canChangePaymentMethod } from "../src/features/orders/details/orderRules.ts";
import { orderPrintoutDocument } from "../src/features/printing/order/orderPrintout.ts";
import { sampleConfig } from "../src/features/printing/order/printout.fixture.ts";
import { printedLines } from "../src/features/printing/printedLines.fixture.ts";
import { salesReportRows } from "../src/features/reports/salesReport.ts";
import { testSession } from "../src/features/testSession.fixture.ts";
import type { NewOrderFormResult } from "../src/features/till/customer/formResult.ts";
import { buildPlacePhoneOrderRequest } from "../src/features/till/order/checkoutRequest.ts";
import { orderTotals } from "../src/features/till/order/totals.ts";
import { changeItem, chooseAll, moveTo, splitReceipts } from "../src/features/till/split/receipts.ts";
import { keptOrder, splitOrder } from "../src/features/till/split/splitRequest.ts";
import { constDyn } from "../src/fennic/dynamic.ts";
import { withDraftItem } from "../src/model/checkout/draftItems.ts";
import { PromotionId } from "../src/model/ids.ts";
import { testCompany } from "../src/model/invoices/testInvoice.fixture.ts";
import { decodeMenuDocument, keyPromotionById, setMenuPromotions } from "../src/model/menu/menuDocument.ts";
import type { MenuDocument } from "../src/model/menu/menuDocument.ts";
import { orderLines, toOrderCompoundId } from "../src/model/orders/orderInfo.ts";
import type { OrderInfo } from "../src/model/orders/orderInfo.ts";
import { isInvalidated, orderDeliveryPrice } from "../src/model/orders/orderQuestions.ts";
import { runOnDevice } from "../src/printers/runOnDevice.ts";
import { customers } from "./customers.ts";
import { cartKeyOf } from "./orderLines.ts";
import { startElzabPrinter } from "./printers/elzab.ts";
import { fiscalDeviceNames } from "./printers/fiscalMemory.ts";
import { startFiscalRegister } from "./printers/fiscalRegister.ts";
import { vatSums } from "./printers/fiscalWorks.ts";
import { startNovitusPrinter } from "./printers/novitus.ts";
import { startPosnetPrinter } from "./printers/posnet.ts";
import { sampleRestaurantId as restaurantId } from "./sampleIds.ts";
import { sampleMenu } from "./sampleMenu.ts";
import { createWorld } from "./seed.ts";
import { deliveryInfoAt } from "./subjects/addresses.ts";
import { encodeMenuDocument } from "./subjects/menus.ts";
import { acceptedIn, changeOrder, decideOrder, staffDecision } from "./subjects/orders.ts";
import { placeOrder, randomWish } from "./subjects/placeOrder.ts";
import { newToken } from "./tokens.ts";
import * as windows from "./windows.fixture.ts";
import { pick } from "./world.ts";
import type { World } from "./world.ts";

// A restaurant's books: after any evening without trouble, whatever names a sum names the same.

const { signal } = new AbortController();
const sum = (amounts: Iterable<number>): number => [...amounts].reduce((all, one) => all + one, 0);
const given = <T>(answer: Result<T, unknown>): T => {
  if (!answer.ok) throw new Error(JSON.stringify(answer.error));
  return answer.value;
};
const rates = ["VatA", "VatB", "VatC", "VatE"] as const;
type ByRate = { readonly [rate: string]: number };

/** The sample menu at odd prices, each thing with a class of its own. */
function oddMenu(world: World): MenuDocument {
  const odd = (json: Json, key = ""): Json => {
    if (key === "vatRate") return pick(world, rates);
    if (key === "modifierVatRate" && world.random() < 0.5) return { tag: "Separate", contents: pick(world, rates) };
    if (typeof json === "number" && key === "price") return Math.round(json * (50 + 100 * world.random())) / 100;
    if (Array.isArray(json)) return json.map((one: Json) => odd(one, key));
    if (!isObject(json)) return json;
    return Object.fromEntries(
      Object.entries(json).map(([name, one]) => [name, odd(one, name === "values" ? key : name)]),
    );
  };
  return given(decodeMenuDocument(odd(encodeMenuDocument(sampleMenu))));
}

/** Nobody sells a tip. */
const owedFor = ({ tip, total }: OrderInfo): number => total - (tip?.contents ?? 0);
/** What an order sells at each class: discounts go by the share in the price. */
function soldByRate(order: OrderInfo): ByRate {
  const sold: { [rate: string]: number } = { VatA: orderDeliveryPrice(order) ?? 0 };
  for (const { description, quantity, subtotal, total } of orderLines(order)) {
    if (subtotal === 0 || description.tag === "NoDescription") continue;
    const enter = (rate = "", price: number): void =>
      void (sold[rate] = (sold[rate] ?? 0) + (price * total) / subtotal);
    enter(description.vatRate, subtotal);
    if (description.tag !== "ProductDescription") continue;
    for (const { value, vatRate } of [description, ...description.productParts].flatMap((part) => part.modifiers)) {
      if (vatRate.tag === "IncludedInProduct") continue;
      enter(vatRate.contents, quantity * value);
      enter(description.vatRate, -quantity * value);
    }
  }
  const whole = sum(Object.values(sold));
  return Object.fromEntries(Object.entries(sold).map(([rate, price]) => [rate, (price * owedFor(order)) / whole]));
}

const customer: NewOrderFormResult["customer"] = {
  email: undefined,
  fullName: "Jan",
  phone: "600100200",
  ...noNewsletters,
};

/** Gives what doesn't agree. */
async function playEvening(seed: number): Promise<readonly string[]> {
  const wrong: string[] = [];
  const compare = (what: string, found: number | undefined, expected: number, tolerance = 0): void => {
    const isRight = found !== undefined && Math.abs(found - expected) <= tolerance;
    if (!isRight) wrong.push(`SEED=${seed}, ${what}: ${found}, not ${expected}`);
  };
  const world = createWorld({ seed, now: nowUTCTime });
  for (const table of [world.orders, world.deliveryJobs, world.trips])
    for (const [id] of table.entries()) table.delete(id as never);
  for (const start of [startPosnetPrinter, startElzabPrinter, startNovitusPrinter, startFiscalRegister])
    await start(world);
  const manager = world.staff.all().find(({ name }) => name === "manager")!;
  const backend = windows.openBackend(world, newToken(world, manager), (answer) => answer());
  const orderStore = { allOrders: constDyn([]), syncNow: async () => {} };
  const session = testSession({ backend, deliveryVatRate: "VatA", now: nowUTCTime, orderStore, showMessage() {} });
  const window = windows.newWindow("till");
  const atTill = <T>(task: () => Promise<T>): Promise<T> => windows.inTime(windows.inWindow(window, task));
  const falls = (chance: number): boolean => world.random() < chance;
  const between = (least: number, most: number): Money =>
    money(least + Math.floor(world.random() * (most - least + 1)));
  const now = ({ id }: OrderInfo): OrderInfo => world.orders.get(id)!;

  // At the till

  async function contextOf({ fulfillmentMethod: { tag } }: NewOrderFormResult, code?: string): Promise<CartContext> {
    const couponCodes = code === undefined ? [] : [code];
    const promotions = given(given(await backend.getActivePromotions({ couponCodes, restaurantId }, signal)));
    const offered = new SortedMap(PromotionId, promotions.map(keyPromotionById));
    const menu = setMenuPromotions(offered, world.menus.get(restaurantId)!);
    const menuEnv = menuEnvAt(menu.catalogue, {
      locale: "PL",
      time: utcToLocalDateTime(nowUTCTime(), menu.timeZone),
      origin: tag === "DineIn" ? "Bar" : "Phone",
      fulfillmentMethod: tag === "NoContactDelivery" ? "Delivery" : tag,
    });
    return { menu, menuEnv };
  }
  /** Some dishes more, other promotions, perhaps staff's own discount. */
  function tapped(context: CartContext, before: Cart): Cart {
    let cart = before;
    for (let i = between(1, 4); i > 0; i--) {
      const contents = cartKeyOf(context.menu.catalogue, randomWish(world, context.menu, false));
      cart = withMore(context, cart, { tag: "MenuProduct", contents }, { more: between(1, 3) });
    }
    const item = cart.promotionalItems[between(0, 3)];
    if (item) cart = applyCartAction(context, { tag: "SetPromotionalItemEnabled", item, enabled: falls(0.8) }, cart);
    const prize = pick(world, [
      { tag: "PercentageDiscount", contents: between(1, 40) },
      { tag: "PriceDiscount", contents: between(1, 3000) },
    ] as const);
    return falls(0.3) ? withExtraDiscount({ name: "Rabat", prize }, cart) : cart;
  }
  async function accept(form: NewOrderFormResult, cart: Cart, old?: OrderInfo): Promise<OrderInfo | undefined> {
    const { tag } = form.fulfillmentMethod;
    const method = constDyn(tag === "NoContactDelivery" ? "Delivery" : tag);
    const totals = orderTotals(constDyn(cart), method, { result: constDyn({ ok: true, value: form }) });
    const draft = withDraftItem(null, "cartState", serializeCart(restaurantId, cart));
    const order = { cart, draft, form, locale: "PL", restaurantId, vekConfirmationType: "Other" } as const;
    const request = { ...buildPlacePhoneOrderRequest(order), existingOrderId: old?.id };
    const answer = given(await backend.placePhoneOrder(request, signal));
    if (answer.tag === "CheckoutFailure") return undefined; // too small for a delivery
    compare(`the till's sum of ${answer.result.id}`, totals.grandTotal.read(), answer.result.total);
    return answer.result;
  }
  async function takeOrder(): Promise<readonly [OrderInfo | undefined, change?: () => Promise<unknown>]> {
    const { address: deliveryAddress } = pick(world, customers);
    const customDeliveryPrice = falls(0.3) ? between(0, 2000) : undefined;
    const fulfillmentMethod = pick(world, [
      { tag: "Delivery", customDeliveryPrice, deliveryAddress },
      { tag: "Takeaway" },
      { tag: "DineIn", location: undefined },
    ] as const);
    const zone = deliveryInfoAt(world.restaurants.get(restaurantId)!, deliveryAddress.coordinates!);
    const form: NewOrderFormResult = {
      customer,
      fulfillmentMethod,
      fulfillmentTime: { isASAP: true, time: nowUTCTime() },
      origin: { tag: fulfillmentMethod.tag === "DineIn" ? "Bar" : "Phone" },
      paymentMethod: pick(world, ["Cash", "Card", "BankTransfer"]),
      typicalDeliveryPrice: fulfillmentMethod.tag === "Delivery" ? zone : undefined,
      userNote: undefined,
      vatId: undefined,
    };
    const code = falls(0.3) ? "PIZZA10" : undefined;
    const context = await contextOf(form, code);
    const withCode = applyCartAction(context, { tag: "SetCouponCode", couponCode: code }, emptyCart);
    const order = await accept(form, tapped(context, withCode));
    async function change(): Promise<unknown> {
      const today = await contextOf(form, code); // perhaps at other prices
      const { cart } = keptOrder(world.orderDrafts.get(order!.id))!;
      const { paymentMethod } = now(order!);
      return accept({ ...form, paymentMethod }, tapped(today, restoreCart(today, cart)), order);
    }
    return [order, change];
  }
  /** One guest pays for the first line, another for the rest. */
  async function split(order: OrderInfo): Promise<readonly OrderInfo[]> {
    const kept = keptOrder(world.orderDrafts.get(order.id))!;
    if (kept.cart.items.length < 2) return [order];
    const chosen = changeItem(splitReceipts(kept.cart.items), { id: "SourceOrder", index: 0 }, (one) =>
      chooseAll(one, true),
    );
    const receipts = moveTo(chosen, "DestinationOrder.0");
    const ids = toOrderCompoundId(order);
    given(await atTill(() => splitOrder({ env: session, ids, currency: "PLN", kept, receipts }, signal)));
    const parts = [now(order), world.orders.all().at(-1)!];
    const whole = sum(orderLines(order).flatMap(({ role, subtotal }) => (role === "Main" ? subtotal : [])));
    compare(`the parts of ${order.id}`, sum(parts.map(({ total }) => total)), whole);
    return parts;
  }

  /** From the web site or a platform, with discounts of single dishes and perhaps a tip. */
  function orderOnline(): OrderInfo {
    const fulfillment = pick(world, ["Delivery", "Takeaway", "DineIn", "CourierPickup"] as const);
    const origin = pick(world, [{ tag: "Online" }, { tag: "QrWaiter" }] as const); // the latter pay in the restaurant
    const placed = placeOrder(world, { restaurantId, fulfillment, origin });
    const items = placed.items.map((group) =>
      group.map((line) => {
        const value = falls(0.4) ? between(1, line.subtotal) : money(0);
        const discounts = value > 0 ? [{ name: "Promo", description: "", value }] : [];
        return { ...line, discounts, total: money(line.subtotal - value), totalDiscount: value };
      }),
    );
    const goods = sum(items.flat().map(({ total }) => total));
    const off = falls(0.5) ? between(0, goods) : money(0);
    const tip = falls(0.3) ? ({ tag: "Tip", contents: between(1, 2000) } as const) : undefined;
    changeOrder(world, placed.id, {
      items,
      discounts: [{ name: "Kupon", description: "", value: off }],
      tip,
      total: money(goods - off + (orderDeliveryPrice(placed) ?? 0) + (tip?.contents ?? 0)),
    });
    return decideOrder(world, placed, { status: acceptedIn(world, 45), source: staffDecision(manager) });
  }

  // What the guests get, and pay

  async function payMixed(order: OrderInfo): Promise<void> {
    const cashAmount = between(0, order.total);
    const amounts = { cashAmount, cardAmount: money(order.total - cashAmount) };
    const splitPaymentInfo = { tag: "SplitPaymentInfo", ...amounts } as const;
    const request = { ...toOrderCompoundId(order), paymentMethod: "CashAndCard", splitPaymentInfo } as const;
    given(given(await backend.changeOrderPaymentMethod(request, signal)));
  }
  /** Each line may be a hundredth off: discounts are rounded there. */
  function compareRates(what: string, order: OrderInfo, found: ByRate): void {
    const exact = soldByRate(order);
    const tolerance = 2 + orderLines(order).length;
    for (const rate of rates) compare(`${what}, ${rate}`, found[rate] ?? 0, exact[rate] ?? 0, tolerance);
  }
  async function printReceipt(order: OrderInfo): Promise<void> {
    // The register shares an order's discount by the prices before those of single dishes.
    const isReduced = orderLines(order).some(({ totalDiscount }) => totalDiscount > 0);
    const device = pick(
      world,
      isReduced ? fiscalDeviceNames.filter((name) => name !== "fiscalRegister") : fiscalDeviceNames,
    );
    const tasks = receiptTasks(session, {
      mOrderId: toOrderCompoundId(order),
      mkReceipt: (mode, stored = order) => currentReceipt("VatA", stored, mode),
      receiptType: device === "fiscalRegister" ? { tag: "Email", emailAddress: "jan@example.com" } : { tag: "Paper" },
      reprint: false,
      openCashDrawer: false,
      updateReceiptInfo() {},
      onSuccess() {},
    });
    const host = { ...idleDevice, fetch: windows.fetchFromRegister(world) };
    const env = { device: host, lookupPrinter: () => constDyn(undefined) };
    await atTill(() => runOnDevice(env, windows.fiscalConnectionTo(world, device), tasks, () => {}, signal));
    const printed = world.paper[device].at(-1)!;
    if (printed.tag !== "Receipt") throw new Error(`${device} has printed no receipt`);
    const what = `the receipt of ${order.id} on ${device}`;
    compare(what, printed.total, owedFor(order));
    compare(`${what}, paid`, sum(printed.payments.map(({ amount }) => amount)), owedFor(order));
    compare(`${what}, as stored`, now(order).receiptInfo?.total, owedFor(order));
    const sums = Object.entries(vatSums(printed)).map(([letter, amount]) => [`Vat${letter}`, amount] as const);
    compareRates(what, order, Object.fromEntries(sums));
  }
  async function issueInvoice(order: OrderInfo): Promise<void> {
    const day = dayOf(nowUTCTime());
    const serviceType = pick(world, ["ProductNames", "CateringService", "GastroService"] as const);
    const texts = {
      buyer: testCompany,
      dueDate: undefined,
      issueDate: day,
      note: undefined,
      saleDate: day,
      serviceType,
    };
    given(given(await backend.createInvoice({ ...invoiceOfOrder("VatA", order, serviceType)!, ...texts }, signal)));
  }
  async function checkInvoice(order: OrderInfo): Promise<void> {
    const { items, payment } = given(await backend.getInvoiceCompanyData({ orderId: order.id }, signal)).invoiceData!;
    const what = `the invoice of ${order.id}`;
    compare(what, items.total.gross, owedFor(order));
    compareRates(what, order, Object.fromEntries(items.vatRateSums.map(([rate, { gross }]) => [rate, gross])));
    if (payment.tag === "InvoicePayment") return;
    compare(`${what}, paid`, sum(payment.amounts.values()), owedFor(order));
  }
  function checkTicket(order: OrderInfo): void {
    const ticket = printedLines(orderPrintoutDocument(sampleConfig, { order, mPreviousOrder: undefined }));
    const amounts = ticket.flatMap((line) => {
      const [, amount] = /(-?[\d\s]+,\d\d)\szł$/.exec(line) ?? [];
      return amount === undefined ? [] : Number(amount.replace(/[\s,]/g, ""));
    });
    compare(`the ticket of ${order.id}`, amounts.pop(), order.total);
    compare(`the ticket of ${order.id}, added up`, sum(amounts), order.total);
  }

  async function serve(order: OrderInfo, change?: () => Promise<unknown>): Promise<void> {
    if (owedFor(order) <= 0) return;
    const isMixed = canChangePaymentMethod(order.paymentMethod) && falls(0.4);
    if (change && falls(0.3)) await change();
    if (isMixed) await payMixed(now(order));
    if (falls(0.5)) await printReceipt(now(order));
    else {
      await issueInvoice(now(order));
      if (change && falls(0.5)) {
        await change();
        if (isMixed) await payMixed(now(order)); // the terminal asks anew
        await atTill(() => tryUpdateInvoice(session, now(order), signal));
      }
      await checkInvoice(now(order));
    }
    checkTicket(now(order));
    const cancellation = { ...toOrderCompoundId(order), reason: "Gość", waiterPin: undefined };
    if (falls(0.1)) given(await backend.invalidateOrder(cancellation, signal));
  }

  for (let i = 0; i < 12; i++) {
    if (i % 6 === 0) world.menus.set(restaurantId, oddMenu(world));
    const [order, change] = falls(0.4) ? [orderOnline()] : await takeOrder();
    const isDivided = change && order?.fulfillmentMethod.tag === "DineIn" && falls(0.4);
    if (isDivided) for (const part of await split(order)) await serve(part);
    else if (order) await serve(order, change);
  }

  // The end of the day

  const day = businessDate(manager.info.timezone, manager.info.startOfDayOffset, nowUTCTime());
  const sold = world.orders.all().filter((order) => !isInvalidated(order));
  const turnover = sum(sold.map(({ total }) => total));
  const sales = given(await backend.getSalesReportDataForDate({ day, restaurantId }, signal));
  compare("the day's sales", salesReportRows(sales).at(-1)!.amounts.at(-1)![1], turnover);
  const { categories } = given(await backend.getCategoryReportData({ from: day, restaurantId, to: day }, signal));
  compare("the day's sales by category", sum(categories.map(({ total }) => total)), turnover);

  const jobs = world.deliveryJobs.all().filter(({ deliveryJob: { status } }) => status.tag === "Awaiting");
  const deliveryJobIds = jobs.map(({ deliveryJob: { id } }) => id);
  const { staffId: driverId } = world.drivers.all()[0]!;
  given(given(await backend.assignDriverToJobs({ deliveryJobIds, driverId }, signal)));
  const { id: tripId } = world.trips.all()[0]!;
  for (const tripStatus of ["InProgress", "Finished"] as const)
    given(given(await backend.changeTripStatus({ tripId, tripStatus }, signal)));
  const driven = driverReports(given(await backend.getReportDataForDate({ day, toDay: day }, signal)));
  const brought = sold.filter(({ fulfillmentMethod: { tag } }) => tag === "Delivery");
  compare(
    "what drivers brought",
    reportTotals(driven).totalValue.get("PLN") ?? 0,
    sum(brought.map(({ total }) => total)),
  );
  await windows.passTime(60_000); // what goes on in the background ends
  return wrong;
}

beforeEach(async () => {
  for (const level of ["log", "info", "warn", "error"] as const) vi.spyOn(console, level).mockReturnValue();
  await loadFiscalParts();
  windows.openHost();
});
afterEach(windows.closeHost);

// Others: SEED=7 begins with the seventh evening, EVENINGS=500 plays so many.
const first = Number(process.env["SEED"] ?? 1);
const count = Number(process.env["EVENINGS"] ?? 30);
test("after any evening, whatever names a sum names the same", { timeout: 600_000 }, async () => {
  const wrong: string[] = [];
  for (let seed = first; seed < first + count; seed++) wrong.push(...(await playEvening(seed)));
  expect(wrong).toEqual([]);
});
