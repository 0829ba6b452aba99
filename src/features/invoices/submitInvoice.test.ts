import { expect, test, vi } from "vitest";
import type { Backend } from "../../backend/backend.ts";
import type { Day } from "../../core/day.ts";
import { runCleanupScope } from "../../core/environment.ts";
import { unsafeDecode } from "../../core/schema.ts";
import { moneyFromNumber } from "../../core/money.ts";
import { constDyn } from "../../fennic/dynamic.ts";
import { VatId } from "../../model/ids.ts";
import { testCompany, testInvoice } from "../../model/invoices/testInvoice.fixture.ts";
import { OrderInfo } from "../../model/orders/orderInfo.ts";
import { wholeOrder } from "../../model/orders/wholeOrder.fixture.ts";
import { itemOf, orderWith } from "../fiscal/soldOrders.fixture.ts";
import { testSession } from "../testSession.fixture.ts";
import { invoiceObstacle, submitInvoice } from "./submitInvoice.ts";

const { invalidation, receiptInfo, ...whole } = unsafeDecode(OrderInfo, wholeOrder);
const open: OrderInfo = { ...whole, invalidation: undefined, invoiceInfo: undefined, receiptInfo: undefined };
const invoiceInfo = { issueDate: "2025-03-10" as Day, number: "FV 1" };
const total = moneyFromNumber(990);

const [cancelled, changed, otherReceipt, onlyOne] = [
  "views.incomingOrderDetails.alreadyCancelled",
  "views.incomingOrderDetails.paymentChanged",
  "invoice.error.receiptWithoutVatId",
  "invoice.message.invoiceCannotBeReissued",
];
test.each<readonly [string, Partial<OrderInfo>, toCreate: string | undefined, toEdit: string | undefined]>([
  ["as staff know it", {}, undefined, undefined],
  ["cancelled", { invalidation, receiptInfo, total, vatId: undefined }, cancelled, cancelled],
  ["dearer than staff know", { total }, changed, changed],
  ["sold with a receipt without VAT id", { receiptInfo, total, vatId: undefined }, otherReceipt, otherReceipt],
  ["sold with a receipt for another company", { receiptInfo, vatId: VatId("5555555555") }, otherReceipt, otherReceipt],
  ["sold with this company's receipt", { receiptInfo, vatId: VatId("PL 123-456-32-18") }, undefined, undefined],
  ["invoiced, and cancelled since", { invalidation, invoiceInfo, total }, onlyOne, undefined],
])("what keeps an order from its invoice, or from a correction, that is %s", (_, changes, ...obstacles) => {
  const buyer = { ...testCompany, nip: "1234563218" };
  const obstacle = (mode: "CreateInvoice" | "EditInvoice") =>
    invoiceObstacle({ ...open, ...changes }, { buyer, mode, total: open.total });
  expect([obstacle("CreateInvoice"), obstacle("EditInvoice")]).toEqual(obstacles);
});

type Answer = Awaited<ReturnType<Backend["createInvoice"]>>;
const made: Answer = { ok: true, value: { ok: true, value: { document: testInvoice(40).document } } };
const refused: Answer = { ok: true, value: { ok: false, error: [{ message: "It has one", path: [] }] } };
const [hasIssued, hasFailed] = ["The invoice has been issued", "Failed to issue invoice: It has one"];
test.each<readonly [string, Answer, hasLooked: boolean, told: string, papers: number]>([
  ["its own, which a browser has sent twice", refused, true, hasIssued, 1],
  ["its own, though the look before it failed", made, false, hasIssued, 1],
  ["a colleague's, which the look that failed didn't show", refused, false, hasFailed, 0],
])("an order gets one invoice, which is %s", async (_, answer, hasLooked, message, papers) => {
  const order = { ...open, ...orderWith({ items: [[itemOf({ price: 40 })]], total: 40 }), receiptInfo: undefined };
  const printInvoice = vi.fn<() => Promise<void>>(async () => {});
  const showMessage = vi.fn<(text: string) => void>();
  const session = testSession({
    backend: {
      createInvoice: async () => answer,
      getInvoiceCompanyData: async () => ({ ok: true, value: { invoiceData: testInvoice(40) } }),
      getOrderDetails: async () => (hasLooked ? { ok: true, value: { order } } : { ok: false, error: "down" }),
    },
    orderStore: { order: () => constDyn(order), syncNow: async () => {} },
    print: { printInvoice },
    showMessage,
  });
  const { id: orderId, restaurantId } = order;
  const env = { ...session, exit() {}, mode: "CreateInvoice", orderId, restaurantId } as const;
  const { issueDate } = invoiceInfo;
  const dates = { dueDate: issueDate, issueDate, saleDate: issueDate };
  const entry = { ...dates, buyer: testCompany, invoiceServiceType: "ProductNames", note: "" } as const;
  runCleanupScope(() => submitInvoice(env))[0].run(entry);
  await expect.poll(() => showMessage.mock.calls).toEqual([[message]]);
  await session.owedWork.invoices.inTurn(`${orderId}`, () => {}, new AbortController().signal);
  expect(printInvoice).toHaveBeenCalledTimes(papers);
});
