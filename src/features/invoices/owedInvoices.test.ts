import { expect, test, vi } from "vitest";
import type { Backend } from "../../backend/backend.ts";
import type { Day } from "../../core/day.ts";
import { moneyFromNumber } from "../../core/money.ts";
import { UTCTime } from "../../core/utcTime.ts";
import { memoryTexts } from "../../device/sharedTexts.ts";
import { whenTurnsEnd } from "../../device/windowLocks.ts";
import { OrderId, RestaurantId } from "../../model/ids.ts";
import type { Invoice } from "../../model/invoices/invoice.ts";
import type { CreateInvoiceRequest } from "../../model/invoices/invoiceRequests.ts";
import { testCompany, testInvoice } from "../../model/invoices/testInvoice.fixture.ts";
import type { SentInvoice } from "../../model/invoices/sentInvoice.ts";
import { openOwedWork } from "../../stores/owedWork.ts";
import { testSession } from "../testSession.fixture.ts";
import { resumeInvoices } from "./owedInvoices.ts";

const day = "2025-03-10" as Day;
const payment = { tag: "InvoicePayment", method: "BankTransfer" } as const;
const correctedInvoice = (changes: Partial<Invoice> = {}): Invoice => testInvoice(40, { payment, ...changes });
const request: CreateInvoiceRequest = {
  buyer: testCompany,
  discountItems: { items: [{ name: "Regular", value: moneyFromNumber(3) }] },
  dueDate: day,
  issueDate: day,
  items: {
    items: [
      {
        discounts: [{ name: "Promo", value: moneyFromNumber(2) }],
        name: "Pizza.B",
        quantity: 1,
        total: moneyFromNumber(45),
        vatRate: "VatB",
      },
    ],
    serviceType: "ProductNames",
  },
  note: undefined,
  orderId: OrderId(7),
  payment,
  paymentMethod: "Other",
  saleDate: day,
  serviceType: "ProductNames",
};
/** The program was closed after it had sent the invoice, and starts anew twice. */
async function restart(isNew: boolean, invoiceData: Invoice | undefined, more: Partial<SentInvoice> = {}) {
  const printed: string[] = [];
  const getInvoiceCompanyData = vi.fn<Backend["getInvoiceCompanyData"]>(async () => ({
    ok: true,
    value: { invoiceData },
  }));
  const session = testSession({
    backend: { getInvoiceCompanyData },
    now: () => UTCTime("2025-03-10T12:00Z"),
    print: { printInvoice: async (_, { title }) => void printed.push(title) },
  });
  const { invoices } = session.owedWork;
  const sent = { document: undefined, hasFailed: false, isNew, request, restaurantId: RestaurantId(3), ...more };
  await invoices.inTurn("7", (note) => note.write(sent), new AbortController().signal);
  for (let i = 0; i < 2; i++) {
    resumeInvoices(session);
    await new Promise((resolve) => setTimeout(resolve));
  }
  return [printed, invoices.all().length];
}
const printedOnce = [["Invoice for order No. 7"], 0];
const none = [[], 0];

test.each<readonly [string, boolean, Invoice | undefined, typeof printedOnce]>([
  ["a new invoice", true, testInvoice(40, { note: "as the backend words it" }), printedOnce],
  ["none: the call never got there", true, undefined, none],
  [
    "one for another company, from elsewhere",
    true,
    testInvoice(40, { buyer: { ...testCompany, nip: "5555555555" } }),
    none,
  ],
  ["a corrected invoice", false, correctedInvoice(), printedOnce],
  ["the invoice before its correction", false, correctedInvoice({ note: "Thank you" }), none],
  ["the invoice before the order was changed", false, testInvoice(45, { payment }), none],
  ["the invoice with its old due date", false, correctedInvoice({ dueDate: "2025-03-17" as Day }), none],
  ["the invoice from before the order was paid otherwise", false, testInvoice(40), none],
])("a closed program owes an invoice, and the backend has %s", async (_, isNew, invoice, outcome) => {
  expect(await restart(isNew, invoice)).toEqual(outcome);
});

test("an invoice that staff were told had failed is theirs to print: a colleague may have issued it since", async () => {
  expect(await restart(true, testInvoice(40), { hasFailed: true })).toEqual(none);
});

test("an invoice that was there when the program was closed is printed as it is, without asking once more", async () => {
  const { document } = testInvoice(40);
  expect(await restart(true, undefined, { document })).toEqual(printedOnce);
});

test("an invoice that staff have sent again in another window is printed, though it had failed before", async () => {
  const [now, texts, { signal }] = [() => UTCTime("2025-03-10T12:00Z"), memoryTexts(), new AbortController()];
  const sent = { document: undefined, hasFailed: true, isNew: true, request, restaurantId: RestaurantId(3) };
  const { invoices } = await openOwedWork(texts, now);
  await invoices.inTurn("7", (note) => note.write(sent), signal);
  const owedWork = await openOwedWork(texts, now);
  const { document } = testInvoice(40);
  await invoices.inTurn("7", (note) => note.write({ ...sent, document, hasFailed: false }), signal);
  const printInvoice = vi.fn<() => Promise<void>>(async () => {});
  resumeInvoices(testSession({ owedWork, print: { printInvoice } }));
  await whenTurnsEnd(signal);
  expect(printInvoice).toHaveBeenCalledTimes(1);
});
