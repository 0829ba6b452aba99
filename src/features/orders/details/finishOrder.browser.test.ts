import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { userEvent } from "vitest/browser";
import type { Backend } from "../../../backend/backend.ts";
import { moneyFromNumber } from "../../../core/money.ts";
import { addMilliseconds } from "../../../core/utcTime.ts";
import { whenTurnsEnd } from "../../../device/windowLocks.ts";
import type { OutgoingOrder } from "../../../model/checkout/outgoingOrder.ts";
import { VatId } from "../../../model/ids.ts";
import { testRestaurant } from "../../../model/staff/testStaff.fixture.ts";
import { decided, testOrder } from "../../../stores/scriptedLiveData.fixture.ts";
import { dialogOpened, drawn, find, press, soon, texts, wait } from "../../../ui/testPage.fixture.ts";
import { itemOf, orderWith } from "../../fiscal/soldOrders.fixture.ts";
import { draftOf, outgoing } from "../../till/outbox/outgoing.fixture.ts";
import { button, inParts, openPage, openPageAs, paymentTaken, sold } from "./orderPage.fixture.ts";

beforeEach(() => void vi.spyOn(console, "log").mockReturnValue());
afterEach(() => vi.restoreAllMocks());

const actions = (): readonly string[] => texts("footer .mdc-button__label");
const finish = (): void => press("footer .mdc-button--raised");
const choose = async (method: string): Promise<void> => {
  await soon(() => press(`[data-option-id=${method}] input`));
  press(button("ChangePaymentMethod.submit"));
};
const answerReceipt = (answer: "accept" | "cancel") => soon(() => press(button(`IncomingOrderDetails.${answer}`)));
const enterPin = async (pin: string): Promise<void> => {
  await userEvent.fill(await soon(() => find(`${button("PinDialog.pin")} input`)), pin);
};
const noDialog = () => expect.poll(() => texts("[role=dialog]")).toEqual([]);
const shownPayment = (): string =>
  find(`tr:has(${button("OrderDetails.changePaymentMethod")}) td > div > span`).innerText;
type ArchiveAnswer = Awaited<ReturnType<Backend["archiveOrder"]>>;
const wrongPin: ArchiveAnswer = { ok: false, error: { tag: "RPCError", contents: { code: 2, message: "" } } };

const invoicing = {
  isOrderManager: true,
  permissions: ["Invoices_Access", "Invoices_Edit"],
  restaurants: [testRestaurant({ posEnabled: true, vekInvoicingEnabled: true })],
} as const;

test("an order that is still to be paid is finished once that is settled", async () => {
  const page = openPage(sold({ paymentMethod: "Offline" }));
  page.changeOrderPaymentMethod.mockResolvedValue(paymentTaken);
  expect(actions()).toEqual(["Finish"]);
  finish();
  await dialogOpened();
  press(button("ChangePaymentMethodDialog.close"));
  await noDialog();
  expect([page.changeOrderPaymentMethod.mock.calls, page.archiveOrder.mock.calls]).toEqual([[], []]);
  finish();
  await choose("Card");
  await expect.poll(() => page.orderArchived).toHaveBeenCalledOnce();
  const payment = { paymentMethod: "Card", splitPaymentInfo: undefined };
  expect(page.changeOrderPaymentMethod.mock.calls[0]![0]).toEqual({ orderId: 7, restaurantId: 42, ...payment });
  expect(page.archiveOrder.mock.calls[0]![0]).toEqual({ orderId: 7, restaurantId: 42, staffPIN: undefined });
  expect(page.orderStore.allOrders.read()).toMatchObject([
    { ...payment, lifecycle: "Archived", archivization: { staffName: "anna" } },
  ]);
  expect([page.openDrawer.mock.calls.length, page.printReceipt.mock.calls]).toEqual([1, []]);
  expect(page.showMessage.mock.calls.map(([text]) => text)).toEqual(["The order has been moved to archive"]);
  expect(page.logAnalytics.mock.calls).toEqual([["incomingorderdetails_archive"]]);
});

test("a tap meant for Accept doesn't finish an order that a colleague has just accepted", async () => {
  const { archiveOrder, orderArchived, update } = openPage(sold({ confirmation: undefined }));
  update(sold());
  finish();
  await wait(600);
  expect(archiveOrder).not.toHaveBeenCalled();
  finish();
  await expect.poll(() => orderArchived).toHaveBeenCalledOnce();
});

test("an order isn't finished while its change is still being sent from here", async () => {
  const { archiveOrder, orderArchived, owedWork, showMessage } = openPage(sold());
  const change = outgoing(draftOf(1), { edited: { draft: undefined, orderInfo: sold() } });
  const note = (state: OutgoingOrder["state"]) =>
    owedWork.orders.inTurn("7", ({ write }) => write({ ...change, state }), new AbortController().signal);
  await note({ tag: "Sent" });
  finish();
  expect(showMessage.mock.calls).toEqual([[expect.stringContaining("Table 5: Not sent yet.")]]);
  await note({ tag: "Placed", order: sold() });
  expect(archiveOrder).not.toHaveBeenCalled();
  finish();
  await expect.poll(() => orderArchived).toHaveBeenCalledOnce();
});

test("nobody is asked how a cancelled order was paid", async () => {
  const { orderArchived } = openPage(sold({ invalidation: decided.invalidation, paymentMethod: "Offline" }));
  finish();
  await expect.poll(() => orderArchived).toHaveBeenCalledOnce();
});

test("a refused PIN is asked for again, the receipt isn't", async () => {
  const page = openPageAs({ isSharedAccount: true }, sold());
  page.receiptAutoPrint.write(true);
  page.archiveOrder.mockResolvedValueOnce(wrongPin);
  expect([actions(), texts("[data-testid='Order.printReceipt']")]).toEqual([["Finish", "Finish and fiscalize"], []]);
  finish();
  await enterPin("999");
  await answerReceipt("accept");
  await expect.poll(() => texts("[role=dialog]").join()).toContain("Authorization failed");
  await enterPin("042");
  await expect.poll(() => page.orderArchived).toHaveBeenCalledOnce();
  expect(page.archiveOrder.mock.calls.map(([{ staffPIN }]) => staffPIN)).toEqual([999, 42]);
  expect(page.printReceipt).toHaveBeenCalledOnce();
});

test("the receipt waits for the VAT id that staff have just entered, and has it before the live data do", async () => {
  const { printReceipt, receiptAutoPrint, setVatId } = openPage(sold({ vatId: VatId("5") }));
  receiptAutoPrint.write(true);
  let answer = (): void => {};
  setVatId.mockReturnValueOnce(
    new Promise((resolve) => (answer = () => resolve({ ok: true, value: { success: true } }))),
  );
  press(button("OrderDetails.editVatId"));
  await dialogOpened();
  await userEvent.fill(find(`${button("VatIdDialog.vatId")} input`), "1234563218");
  press(button("VatIdDialog.submit"));
  await noDialog();
  finish();
  await wait(50);
  expect(texts("[role=dialog]")).toEqual([]);
  answer();
  await answerReceipt("accept");
  await expect.poll(() => printReceipt).toHaveBeenCalledOnce();
  expect(printReceipt.mock.calls[0]![0].mkReceipt("KeepReceiptDiscounts").vatId).toBe("1234563218");
});

test.each(["accept", "cancel"] as const)(
  "a receipt shows the order as it is when staff answer; without one it is finished too: %s",
  async (answer) => {
    const { orderArchived, printReceipt, receiptAutoPrint, update } = openPage(sold());
    receiptAutoPrint.write(true);
    finish();
    await dialogOpened();
    update(sold({ paymentMethod: "Card" }));
    await answerReceipt(answer);
    await expect.poll(() => orderArchived).toHaveBeenCalledTimes(1);
    const payments = printReceipt.mock.calls.map(
      ([receipt]) => receipt.mkReceipt("KeepReceiptDiscounts").paymentMethod,
    );
    expect(payments).toMatchObject(answer === "accept" ? [[{ id: "Card", amount: moneyFromNumber(40) }]] : []);
  },
);

test.each([
  ["cancelled", { invalidation: decided.invalidation }, "The order has already been cancelled."],
  ["finished", { lifecycle: "Archived" }, "The order has been moved to archive"],
] as const)("an order that was %s elsewhere while staff were asked stays as it is", async (_, change, message) => {
  const page = openPageAs({ isSharedAccount: true }, sold({ paymentMethod: "Offline" }));
  finish();
  await enterPin("042");
  await dialogOpened();
  page.update(sold({ paymentMethod: "Offline", ...change }));
  await choose("Cash");
  expect(page.showMessage.mock.calls).toEqual([[message]]);
  await noDialog();
  expect([page.changeOrderPaymentMethod.mock.calls, page.archiveOrder.mock.calls]).toEqual([[], []]);
});

test("a payment that a colleague has settled meanwhile stays", async () => {
  const page = openPage(sold({ paymentMethod: "Offline" }));
  finish();
  await dialogOpened();
  page.update(sold({ paymentMethod: "Card" }));
  await choose("Cash");
  await noDialog();
  expect(page.showMessage.mock.calls).toEqual([["Somebody has changed this order. Check the payment."]]);
  expect(page.archiveOrder).not.toHaveBeenCalled();
  finish();
  await expect.poll(() => page.orderArchived).toHaveBeenCalledOnce();
  expect(page.changeOrderPaymentMethod).not.toHaveBeenCalled();
});

test("whoever settles a payment while a colleague settles it otherwise is asked to check it", async () => {
  const { changeOrderPaymentMethod, showMessage, update } = openPage(sold({ paymentMethod: "Offline" }));
  changeOrderPaymentMethod.mockImplementation(async () => {
    update(sold({ paymentMethod: "Cash" }));
    return paymentTaken;
  });
  press(button("OrderDetails.changePaymentMethod"));
  await choose("Card");
  await expect.poll(() => showMessage.mock.calls).toEqual([["Somebody has changed this order. Check the payment."]]);
  expect(shownPayment()).toBe("Cash payment");
});

test("a payment is confirmed for the sum that is due by then", async () => {
  const { changeOrderPaymentMethod, orderArchived, update } = openPage(sold({ paymentMethod: "Offline" }));
  changeOrderPaymentMethod.mockResolvedValue(paymentTaken);
  finish();
  await dialogOpened();
  update(sold({ paymentMethod: "Offline", total: moneyFromNumber(52) }));
  await choose("Card");
  await expect.poll(() => texts(".payment-due")).toEqual(["Payment due: 52,00 zł"]);
  expect(changeOrderPaymentMethod).not.toHaveBeenCalled();
  press(button("ChangePaymentMethod.submit"));
  await expect.poll(() => orderArchived).toHaveBeenCalledOnce();
  expect(changeOrderPaymentMethod.mock.calls.map(([{ paymentMethod }]) => paymentMethod)).toEqual(["Card"]);
});

test("a payment that was refused is taken back, unless the order shows something newer", async () => {
  const { changeOrderPaymentMethod, leave, networkError, showMessage, update } = openPage(sold());
  const error = ["No terminal", "No cash"].map((message) => ({ message, path: [] }));
  let refuse = (): void => {};
  changeOrderPaymentMethod.mockImplementation(
    () => new Promise((resolve) => (refuse = () => resolve({ ok: true, value: { ok: false, error } }))),
  );
  async function change(): Promise<void> {
    press(button("OrderDetails.changePaymentMethod"));
    await choose("Card");
    await noDialog();
    expect(shownPayment()).toBe("Card on delivery");
  }
  await change();
  refuse();
  await expect.poll(() => networkError.mock.calls).toEqual([["No terminal, No cash"]]);
  expect(shownPayment()).toBe("Cash payment");
  await change();
  update(sold({ paymentMethod: "CashAndCard" }));
  refuse();
  await expect.poll(() => networkError).toHaveBeenCalledTimes(2);
  expect(shownPayment()).toBe("Cash and card");
  await change();
  leave();
  refuse();
  await expect.poll(() => showMessage.mock.calls[0]?.[0]).toBe("A17: Payment method: No terminal, No cash");
});

test.each(["a changed payment", "a finished order"])("the program isn't closed before %s is sent", async (what) => {
  const { archiveOrder, changeOrderPaymentMethod } = openPage(sold());
  let answer = (): void => {};
  const answered = new Promise<void>((resolve) => (answer = resolve));
  changeOrderPaymentMethod.mockReturnValue(answered.then(() => paymentTaken));
  archiveOrder.mockReturnValue(answered.then(() => ({ ok: true, value: { success: true } })));
  if (what === "a finished order") finish();
  else {
    press(button("OrderDetails.changePaymentMethod"));
    await choose("Card");
    await noDialog();
  }
  const close = vi.fn<() => void>();
  void whenTurnsEnd(new AbortController().signal).then(close);
  await drawn();
  expect(close).not.toHaveBeenCalled();
  answer();
  await expect.poll(() => close).toHaveBeenCalledOnce();
});

test("an invoice follows a payment whose answer and whose order are both out of reach", async () => {
  const { invoiceInfo } = testOrder(1);
  const page = openPageAs(invoicing, sold({ invoiceInfo }));
  page.changeOrderPaymentMethod.mockImplementation(async () => {
    const updatedAt = addMilliseconds(sold().updatedAt, 1000);
    page.update(sold({ invoiceInfo, paymentMethod: "Card", splitPaymentInfo: undefined, updatedAt }));
    page.getOrderDetails.mockResolvedValueOnce({ ok: false, error: "Offline" });
    return { ok: false, error: "Offline" };
  });
  press(button("OrderDetails.changePaymentMethod"));
  await choose("Card");
  await soon(() => press(button("ConfirmEditInvoiceDialog.accept")));
  await expect.poll(() => page.changeInvoice).toHaveBeenCalledOnce();
  expect(page.changeInvoice.mock.calls[0]![0].payment).toEqual({ tag: "InvoicePayment", method: "Card" });
});

test("an invoice follows the payment, once staff know that it will", async () => {
  const { invoiceInfo } = testOrder(1);
  const page = openPageAs(invoicing, sold({ invoiceInfo }));
  page.changeOrderPaymentMethod.mockImplementation(async () => {
    page.update(sold({ invoiceInfo, paymentMethod: "Card" }));
    return paymentTaken;
  });
  press(button("OrderDetails.changePaymentMethod"));
  await choose("Card");
  await soon(() => press(button("ConfirmEditInvoiceDialog.cancel")));
  await noDialog();
  expect(page.changeOrderPaymentMethod).not.toHaveBeenCalled();
  press(button("OrderDetails.changePaymentMethod"));
  await choose("Card");
  await soon(() => press(button("ConfirmEditInvoiceDialog.accept")));
  await expect.poll(() => page.showMessage).toHaveBeenCalledWith("Saved changes");
  expect(page.changeInvoice.mock.calls.map(([{ payment }]) => payment)).toEqual([
    { tag: "InvoicePayment", method: "Card" },
  ]);
});

test("how a colleague changes a payment holds, and nobody is asked to change it again", async () => {
  const { changeOrderPaymentMethod, clock, showMessage, update } = openPage(sold());
  changeOrderPaymentMethod.mockResolvedValue(paymentTaken);
  press(button("OrderDetails.changePaymentMethod"));
  await choose("Card");
  await noDialog();
  update(sold({ paymentMethod: "Card" }));
  expect(shownPayment()).toBe("Card on delivery");
  update(sold()); // the guest pays in cash
  expect(shownPayment()).toBe("Cash payment");
  await clock.pass(60_000);
  await wait(20);
  expect(showMessage).not.toHaveBeenCalled();
});

test("amounts that were typed against another total aren't sent", async () => {
  const { changeOrderPaymentMethod, update } = openPage(sold());
  press(button("OrderDetails.changePaymentMethod"));
  await dialogOpened();
  press("[data-option-id=Mixed] input");
  update(sold({ total: moneyFromNumber(52) }));
  press(button("ChangePaymentMethod.submit"));
  await expect.poll(() => texts(".alert")).toEqual(["Underpaid: 12,00 zł"]);
  expect(changeOrderPaymentMethod).not.toHaveBeenCalled();
});

test("amounts that don't make the total any more are asked for, and once confirmed not again", async () => {
  const { archiveOrder, changeOrderPaymentMethod, orderArchived, showMessage, update } = openPage(inParts(30, 10));
  changeOrderPaymentMethod.mockResolvedValue({ ok: true, value: { ok: false, error: [] } });
  archiveOrder.mockResolvedValueOnce({ ok: true, value: { success: false } });
  update({ ...inParts(30, 10), total: moneyFromNumber(52) });
  finish();
  await expect.poll(() => texts(".alert")).toEqual(["Underpaid: 12,00 zł"]);
  press(button("ChangePaymentMethod.submit"));
  await expect.poll(() => showMessage).toHaveBeenCalledOnce();
  finish();
  await expect.poll(() => orderArchived).toHaveBeenCalledOnce();
  expect(changeOrderPaymentMethod).not.toHaveBeenCalled();
});

test.each([
  ["a PIN", () => enterPin("042")],
  ["a receipt, which they don't want", () => answerReceipt("cancel")],
  ["a receipt, which they want", () => answerReceipt("accept")],
])("an order whose total changes while staff are asked for %s isn't finished", async (asked, answer) => {
  const page = openPageAs({ isSharedAccount: asked === "a PIN" }, sold());
  page.receiptAutoPrint.write(asked !== "a PIN");
  const { items, total } = orderWith({ items: [[itemOf({ price: 20, quantity: 3 })]], total: 60 });
  finish();
  await dialogOpened();
  page.update(sold({ items, total }));
  await answer();
  await expect
    .poll(() => page.showMessage.mock.calls)
    .toEqual([["Somebody has changed this order. Check the payment."]]);
  await noDialog();
  expect([page.archiveOrder.mock.calls, page.printReceipt.mock.calls]).toEqual([[], []]);
  finish();
  await answer();
  await expect.poll(() => page.orderArchived).toHaveBeenCalledOnce();
});

test("no receipt is offered for another sum than staff have seen", async () => {
  const page = openPage(sold());
  page.receiptAutoPrint.write(true);
  vi.spyOn(page.orderStore, "syncNow").mockImplementation(async () => {
    void page.update(sold({ total: moneyFromNumber(60) }));
  });
  finish();
  await expect.poll(() => page.showMessage).toHaveBeenCalledOnce();
  expect(texts("[role=dialog]")).toEqual([]);
});

test("who leaves before the receipt could be offered is told so, and led back", async () => {
  const { archiveOrder, leave, receiptAutoPrint, showMessage, viewOrder } = openPage(sold());
  receiptAutoPrint.write(true);
  finish();
  leave();
  await expect.poll(() => showMessage.mock.calls[0]?.[0]).toBe("A17: Print receipt?");
  showMessage.mock.calls[0]![1]!.actionHandler();
  expect(viewOrder.mock.calls[0]![0].id).toBe(7);
  expect(archiveOrder).not.toHaveBeenCalled();
});

test("an order that can't be finished says why", async () => {
  const { archiveOrder, orderArchived, showMessage } = openPage(sold());
  archiveOrder.mockResolvedValue({ ok: true, value: { success: false } });
  finish();
  await expect
    .poll(() => showMessage.mock.calls)
    .toEqual([[expect.stringMatching(/^Finish: Sorry, there was an issue/)]]);
  expect(orderArchived).not.toHaveBeenCalled();
});
