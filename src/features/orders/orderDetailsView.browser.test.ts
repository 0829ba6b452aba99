import { expect, test, vi } from "vitest";
import { page } from "vitest/browser";
import { Day } from "../../core/day.ts";
import { TZLabel } from "../../core/localDateTime.ts";
import { moneyFromNumber } from "../../core/money.ts";
import { unsafeDecode } from "../../core/schema.ts";
import type { Json } from "../../core/schema.ts";
import { constDyn } from "../../fennic/dynamic.ts";
import { newRef } from "../../fennic/ref.ts";
import { testCourierJob } from "../../model/delivery/testCourierJob.fixture.ts";
import { DeliveryJobId, VatId } from "../../model/ids.ts";
import { OrderInfo } from "../../model/orders/orderInfo.ts";
import { wholeOrder } from "../../model/orders/wholeOrder.fixture.ts";
import { testStaff } from "../../model/staff/testStaff.fixture.ts";
import { actionLink } from "../../ui/link.ts";
import { build, byId, drawn, find, inOneLine, pressId, texts } from "../../ui/testPage.fixture.ts";
import type { OrderCourier, OrderDeliveryStatus } from "./orderDelivery.ts";
import { orderDetailsView } from "./orderDetailsView.ts";
import type { OrderDetailsInput } from "./orderDetailsView.ts";

const whole = unsafeDecode(OrderInfo, wholeOrder);
/** An order of which only the necessary is known. */
const bare: OrderInfo = {
  ...whole,
  archivization: undefined,
  confirmation: undefined,
  customer: { email: undefined, name: undefined, originalPhone: undefined, phone: undefined },
  customerCompletedOrders: undefined,
  externalId: undefined,
  fulfillmentMethod: { tag: "Takeaway", pickupCode: undefined },
  generatedCoupons: [],
  invalidation: undefined,
  invoiceInfo: undefined,
  previousReview: undefined,
  receiptInfo: undefined,
  requestedFulfillmentTime: undefined,
  shortId: undefined,
  userNote: undefined,
  vatId: undefined,
  waiterName: undefined,
};
const waiting: OrderInfo = { ...whole, archivization: undefined, confirmation: undefined, invalidation: undefined };
const noCourier: OrderCourier = {
  mDeliveryJobId: undefined,
  mExternalCourierJob: undefined,
  mExternalCourierJobId: undefined,
};

function show(order: OrderInfo, more: Partial<OrderDetailsInput> = {}): void {
  const nothing = (): void => {};
  build(() =>
    orderDetailsView({
      order,
      staffInfo: testStaff(),
      showMap: nothing,
      timezone: TZLabel("Europe/Warsaw"),
      country: "PL",
      displayOrderId: true,
      deliveryStatuses: constDyn([]),
      vekCourierMarketEnabled: true,
      externalCourierJobInfoD: constDyn(noCourier),
      editOrder: () => actionLink(nothing),
      canAddCouponsD: constDyn(false),
      addCoupon: nothing,
      deleteCoupon: nothing,
      changePaymentMethodDialog: nothing,
      openExternalCourierDialog: nothing,
      editVatIdDialog: nothing,
      withFooter: constDyn(false),
      today: constDyn(Day("2024-03-05")),
      ...more,
    }),
  );
}
/** Label and value of each row. */
function rows(): { readonly [label: string]: string } {
  const all = Array.from(document.querySelectorAll("tr"), ({ cells }) => [
    inOneLine(cells[0]!.innerText),
    inOneLine(cells[1]!.innerText),
  ]);
  return Object.fromEntries(all) as { readonly [label: string]: string };
}
const buttons = (): readonly string[] =>
  Array.from(document.querySelectorAll<HTMLElement>("td button"), (button) => button.dataset["fieldId"]!);

test("a whole order shows all that is known of it", () => {
  show(whole);
  expect(rows()).toEqual({
    "Order ID": "1234567",
    Number: "A17",
    Created: "05.03.2024 11:15",
    Restaurant: "Pizza Place",
    Origin: "Portal, 77",
    Customer: "Jan 600 100 200",
    "Vat ID": "6762499998",
    "Zone name": "Centre 2.7 km",
    "Delivery address": "Długa 12/5, Kraków",
    "Customer completed orders": "7",
    "Order for a specific time": "12:30",
    Status: "Cancelled: by Wolt integration: changed her mind Online payment has been refunded",
    Delivery: "Delivery",
    "Accepted by": "Ola",
    "Closed by": "Eve",
    "Payment method": "Cash and card",
    Coupons: "XYZ Spring",
    Total: "73,49 zł",
    Fiscalized: "11:20 (W000123)",
  });
  expect(buttons()).toEqual(["", "OrderDetails.changePaymentMethod", "OrderDetails.deleteCoupon"]);
  expect(texts(".order-lines > li:first-child .list__col").map((shown) => shown.replaceAll("\u{a0}", " "))).toEqual([
    "Half and half\nPizza\nLarge, Thin\n\u{e26c} well done\n\u{e15b} Onion\n\u{e145} 2 × Olives\n% Happy hour (5,00 zł)",
    "2 pcs.",
    "66,50 zł\n61,50 zł",
  ]);
});

test("a phone shows the customer's note at once, and in its place below the dishes at the end", async () => {
  const before = [window.innerWidth, window.innerHeight] as const;
  await page.viewport(360, 640);
  show({ ...waiting, userNote: "No nuts!" });
  const note = find(".customer-note");
  const top = (): number => note.getBoundingClientRect().top;
  const dishesEnd = (): number => find(".order-lines").getBoundingClientRect().bottom;
  await drawn(); // what sticks finds its place when the page is drawn
  const atFirst = { isInSight: top() < 600, isLast: top() >= dishesEnd() };
  window.scrollTo(0, document.documentElement.scrollHeight);
  const atTheEnd = { isInSight: top() < 600, isLast: top() >= dishesEnd() };
  await page.viewport(...before);
  expect([atFirst, atTheEnd]).toEqual([
    { isInSight: true, isLast: false },
    { isInSight: true, isLast: true },
  ]);
});

test("on a phone a long note leaves the order in sight, and stays in its place once the order is answered", async () => {
  const before = [window.innerWidth, window.innerHeight] as const;
  await page.viewport(360, 640);
  const userNote = "No nuts! ".repeat(60);
  const place = async (order: OrderInfo) => {
    document.body.replaceChildren();
    show({ ...order, userNote });
    await drawn();
    return find(".customer-note").getBoundingClientRect();
  };
  const [open, answered] = [await place(waiting), await place(whole)];
  await page.viewport(...before);
  expect(open.bottom).toBe(640);
  expect(open.height).toBeLessThan(150);
  expect(answered.top).toBeGreaterThan(640);
  expect(answered.height).toBeGreaterThan(300);
});

test("an order of which little is known keeps the rows that always stand", () => {
  const customer = { ...bare.customer, name: "", phone: "" };
  const items = bare.items.map((group) => group.map((line) => ({ ...line, note: "" })));
  const tip = { tag: "Tip", contents: moneyFromNumber(0) } as const;
  show({ ...bare, customer, items, tip, discounts: [], paymentMethod: "Offline" });
  expect(rows()).toEqual({
    "Order ID": "1234567",
    Created: "11:15",
    Restaurant: "Pizza Place",
    Origin: "Portal",
    Customer: "",
    "Vat ID": "",
    "Order for a specific time": "As soon as possible",
    Delivery: "Pick up",
    "Payment method": "",
    Total: "73,49 zł",
  });
  expect(buttons()).toEqual(["OrderDetails.addVatId", "OrderDetails.changePaymentMethod"]);
  const count = (selector: string): number => document.querySelectorAll(selector).length;
  expect([count(".order-lines > li"), count(".order-line__wishes"), count(".order-notes")]).toEqual([3, 3, 0]);
  expect(count("td a")).toBe(0);
});

test("markup and endless words from outside stay text inside the page", () => {
  const hostile = `<img src=x onerror="alert(1)"><script>alert(2)</script>${"x".repeat(300)}`;
  const free =
    /^(name|note|choice|parameter|category|product|modifier|modifierItem|freebie|message|content|userNote|code|shortId|number|displayId|\w+Name|formattedAddress)$/;
  const poisoned = (json: Json, key = ""): Json => {
    if (typeof json === "string") return free.test(key) ? hostile : json;
    if (Array.isArray(json)) return json.map((one) => poisoned(one as Json, key));
    if (typeof json !== "object" || json === null) return json;
    return Object.fromEntries(Object.entries(json).map(([name, value]) => [name, poisoned(value as Json, name)]));
  };
  show(unsafeDecode(OrderInfo, poisoned(wholeOrder)));
  expect(document.querySelectorAll(".order-details :is(img, script)")).toHaveLength(0);
  expect(find(".order-details").innerText.split("<script>").length - 1).toBeGreaterThan(25);
  expect(document.documentElement.scrollWidth).toBeLessThanOrEqual(window.innerWidth);
});

test("each part of a product has its heading and choices, a single part none", () => {
  const description = whole.items[0]![0]!.description;
  if (description.tag !== "ProductDescription") throw new Error("The line is no product");
  const [part] = description.productParts;
  const line = { ...whole.items[0]![0]!, discounts: [], note: undefined };
  const productParts = [part!, { ...part!, product: "Diavola", parameters: [] }];
  show({ ...bare, items: [[{ ...line, description: { ...description, productParts } }]] });
  expect(texts(".item-part").map((shown) => shown.slice(2))).toEqual(["Margherita", "Diavola"]);
  expect(texts(".mdc-list-item__secondary-text")[0]).toBe("Pizza\nLarge");
  expect([find(".item-part__left").closest("li"), find(".item-part__right").closest("li")]).toEqual([
    find(".order-lines > li"),
    find(".order-lines > li"),
  ]);
});

test("a VAT id can be changed until there is a receipt, in the till for an order of the till", () => {
  const vatId = VatId("6762499998");
  const receipt = whole.receiptInfo;
  const cases: readonly Partial<OrderInfo>[] = [
    { vatId },
    { vatId, hasOrderDraft: true },
    { vatId, receiptInfo: receipt },
    { receiptInfo: receipt },
    {},
  ];
  const shown = cases.map((fields) => {
    const before = buttons().length;
    show({ ...bare, paymentMethod: "Online", ...fields });
    return buttons().slice(before);
  });
  expect(shown).toEqual([["OrderDetails.editVatId"], [], [], [], ["OrderDetails.addVatId"]]);
});

test("a receipt is told of once it has come out, not when it is announced", () => {
  const { receiptInfo } = whole;
  show({ ...bare, receiptInfo: { ...receiptInfo!, preparedOnly: true } });
  expect(rows()["Fiscalized"]).toBeUndefined();
  show({ ...bare, receiptInfo });
  expect(rows()["Fiscalized"]).toBeDefined();
});

const delivery = (changes: Partial<OrderDeliveryStatus> = {}): OrderDeliveryStatus => ({
  deliveryJobId: DeliveryJobId(5),
  deliveryJobStatus: { tag: "Awaiting" },
  tripRef: undefined,
  tripStatus: undefined,
  openDeliveryJob: vi.fn<() => void>(),
  ...changes,
});
test("deliveries follow the store without being rebuilt under the finger", () => {
  const statuses = newRef<readonly OrderDeliveryStatus[]>([delivery()]);
  const courier = newRef(noCourier);
  const withDraft = { ...bare, hasOrderDraft: true };
  show(withDraft, { deliveryStatuses: statuses.dynamic, externalCourierJobInfoD: courier.dynamic });
  const button = byId("OrderDetails.openDeliveryJob");
  byId("Order.edit");
  statuses.write([delivery()]);
  expect(button.isConnected).toBe(true);
  statuses.write([delivery({ deliveryJobStatus: { tag: "InDelivery" }, tripStatus: "InProgress" })]);
  expect([button.isConnected, find(".icon-status").title]).toEqual([false, "In delivery"]);
  expect(document.querySelector("[data-field-id='Order.edit']")).toBeNull();
  courier.write({ ...noCourier, mExternalCourierJob: testCourierJob() });
  expect([rows()["Delivery"], document.querySelector("td [data-field-id='OrderDetails.openDeliveryJob']")]).toEqual([
    "Delivery job",
    null,
  ]);
});

test("the courier's row tells of the booked one or offers to book one", () => {
  const courier = newRef(noCourier);
  const open = vi.fn<(job: DeliveryJobId) => void>();
  const order = { ...bare, fulfillmentMethod: whole.fulfillmentMethod };
  show(order, { externalCourierJobInfoD: courier.dynamic, openExternalCourierDialog: open });
  const row = (change: Partial<OrderCourier>): string | undefined => {
    courier.write({ ...noCourier, ...change });
    return rows()["External courier"];
  };
  const mDeliveryJobId = DeliveryJobId(5);
  expect(row({})).toBeUndefined();
  expect(row({ mDeliveryJobId })).toBe("");
  pressId("OrderDetails.openExternalCourierDialog");
  expect(open).toHaveBeenCalledWith(mDeliveryJobId);
  expect(row({ mDeliveryJobId, mExternalCourierJob: testCourierJob() })).toBe("Rider (13:00)");
  expect((byId("OrderDetails.openExternalCourierDialog") as HTMLButtonElement).disabled).toBe(true);
  expect(row({ mDeliveryJobId, mExternalCourierJob: testCourierJob({ state: { tag: "Rejected" } }) })).toBe(
    "External delivery order rejected by Rider",
  );
  expect(row({ mExternalCourierJob: testCourierJob({ state: { tag: "CancellationFailed" } }) })).toBe(
    "Delivery cancellation failed, contact Rider",
  );
});

test("coupons have a row while one can be made, and the time follows the date", () => {
  const canAdd = newRef(false);
  const today = newRef(Day("2024-03-04"));
  const requested = { ...bare, requestedFulfillmentTime: whole.requestedFulfillmentTime };
  show(requested, { canAddCouponsD: canAdd.dynamic, today: today.dynamic });
  expect([rows()["Coupons"], rows()["Order for a specific time"]]).toEqual([undefined, "05.03.2024 12:30"]);
  canAdd.write(true);
  today.write(Day("2024-03-05"));
  expect([rows()["Coupons"], rows()["Order for a specific time"]]).toEqual(["", "12:30"]);
});
