import { expect, test } from "vitest";
import type { Day } from "../../core/day.ts";
import { unsafeDecode } from "../../core/schema.ts";
import { moneyFromNumber } from "../../core/money.ts";
import { VatId } from "../../model/ids.ts";
import { testCompany } from "../../model/invoices/testInvoice.fixture.ts";
import { OrderInfo } from "../../model/orders/orderInfo.ts";
import { wholeOrder } from "../../model/orders/wholeOrder.fixture.ts";
import { invoiceObstacle } from "./submitInvoice.ts";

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
