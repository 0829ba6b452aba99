import { expect, test, vi } from "vitest";
import type { Backend } from "../../backend/backend.ts";
import { moneyFromNumber } from "../../core/money.ts";
import type { Day } from "../../core/day.ts";
import { unsafeDecode } from "../../core/schema.ts";
import { UTCTime } from "../../core/utcTime.ts";
import { constDyn } from "../../fennic/dynamic.ts";
import { newRef } from "../../fennic/ref.ts";
import { VatId } from "../../model/ids.ts";
import type { Invoice } from "../../model/invoices/invoice.ts";
import type { CreateInvoiceRequest } from "../../model/invoices/invoiceRequests.ts";
import { testInvoice } from "../../model/invoices/testInvoice.fixture.ts";
import { OrderInfo } from "../../model/orders/orderInfo.ts";
import { wholeOrder } from "../../model/orders/wholeOrder.fixture.ts";
import type { TitledDocument } from "../../model/printing/printCommand.ts";
import { buildPage, byId, dialogOpened, find, inputOf, pressId, soon, texts } from "../../ui/testPage.fixture.ts";
import { itemOf, orderWith } from "../fiscal/soldOrders.fixture.ts";
import { testSession } from "../testSession.fixture.ts";
import { editInvoicePage } from "./editInvoicePage.ts";
import type { EditInvoiceEnv } from "./editInvoiceState.ts";

const vatId = VatId("1234563218");
const company = { name: "Złota Kaczka", street: "Długa", streetNumber: "5", city: "Kraków", postcode: "31-146" };
const printout = [{ tag: "Separator" }] as const;
const sold = orderWith({ items: [[itemOf({ price: 20, quantity: 2 })]], total: 40 });
const order = (changes: Partial<OrderInfo> = {}): OrderInfo => ({
  ...sold,
  invoiceInfo: undefined,
  receiptInfo: undefined,
  vatId,
  ...changes,
});
const { invalidation, receiptInfo } = unsafeDecode(OrderInfo, wholeOrder);
const invoiceInfo = { issueDate: "2025-03-01" as Day, number: "FV 1" };

/** What the backend keeps of a request. */
const invoiceOf = ({
  buyer,
  issueDate,
  note,
  payment,
  saleDate,
  serviceType,
  ...sent
}: CreateInvoiceRequest): Invoice =>
  testInvoice(40, {
    buyer,
    document: { document: printout },
    dueDate: sent.dueDate ?? issueDate,
    issueDate,
    note,
    payment: payment!,
    saleDate,
    serviceType,
  });

interface Surroundings {
  readonly mode?: EditInvoiceEnv["mode"];
  /** The live data have it from the beginning. */
  readonly held?: OrderInfo | "later";
  /** The live data never have it, and nothing is printed here. */
  readonly isOld?: boolean;
  readonly stored?: Invoice;
  /** The stored invoice can't be had at once. */
  readonly isOffline?: boolean;
}
/** The page of one order. The backend issues invoices; tests make it do otherwise. */
function open({ mode = "CreateInvoice", held = order(), isOffline = false, isOld = false, stored }: Surroundings = {}) {
  const live = newRef<OrderInfo | undefined>(held === "later" ? undefined : held);
  let kept = stored;
  const elsewhere: Partial<OrderInfo> = {};
  const success = { ok: true, value: { ok: true, value: { document: { document: printout } } } } as const;
  const issue = async (request: CreateInvoiceRequest): Promise<typeof success> => {
    kept = invoiceOf(request);
    return success;
  };
  const createInvoice = vi.fn<Backend["createInvoice"]>(issue);
  const editInvoice = vi.fn<Backend["editInvoice"]>(issue);
  const getInvoiceCompanyData = vi.fn<Backend["getInvoiceCompanyData"]>(async () => ({
    ok: true,
    value: { invoiceData: kept },
  }));
  if (isOffline) getInvoiceCompanyData.mockResolvedValueOnce({ ok: false, error: "offline" });
  const printed: TitledDocument[] = [];
  const exit = vi.fn<() => void>();
  const told = vi.fn<(text: string) => void>();
  const session = testSession({
    backend: {
      createInvoice,
      editInvoice,
      getInvoiceCompanyData,
      getOrderDetails: async () => {
        const known = live.read() ?? order();
        return { ok: true, value: { order: { ...known, ...(kept && { invoiceInfo }), ...elsewhere } } };
      },
      url: "",
      requestHeaders: [],
      fetch: async () => new Response(JSON.stringify(company)),
    },
    networkError: told,
    now: () => UTCTime("2025-03-10T12:00Z"),
    orderStore: {
      order: () => (isOld ? constDyn(undefined) : live.dynamic),
      syncNow: async () => {},
    },
    print: {
      mPrintInvoiceD: () => constDyn(isOld ? undefined : () => {}),
      async printInvoice(_, invoice) {
        if (!isOld) printed.push(invoice);
      },
    },
    showMessage: told,
  });
  const { id: orderId, restaurantId } = order();
  const leave = buildPage(() => editInvoicePage({ ...session, mode, orderId, restaurantId, exit }));
  return {
    live,
    /** The live data don't know yet. */
    changeElsewhere: (changes: Partial<OrderInfo>) => void Object.assign(elsewhere, changes),
    createInvoice,
    editInvoice,
    getInvoiceCompanyData,
    printed,
    exit,
    told,
    leave,
  };
}

const accept = (): HTMLButtonElement => byId("EditInvoice.accept") as HTMLButtonElement;
const canAccept = (): Promise<void> => expect.poll(() => accept().disabled).toBe(false);
const press = async (): Promise<void> => {
  await canAccept();
  accept().click();
};
const input = (id: string): HTMLInputElement => inputOf(id);
function type(id: string, text: string): void {
  input(id).value = text;
  for (const name of ["input", "change"]) input(id).dispatchEvent(new Event(name, { bubbles: true }));
}
const services = (): readonly string[] =>
  Array.from(document.querySelectorAll<HTMLInputElement>("input[type=radio]"), ({ checked, disabled }) =>
    [checked && "chosen", disabled && "disabled"].filter(Boolean).join(" "),
  );

test("an order's VAT id is all that its invoice needs", async () => {
  const { createInvoice, exit, printed } = open();
  type("EditInvoice.note", "  ");
  await press();
  await expect.poll(() => exit).toHaveBeenCalledOnce();
  const { postcode: postCode, ...others } = company;
  expect(createInvoice.mock.calls[0]![0]).toMatchObject({
    buyer: { ...others, postCode, nip: vatId, apartmentNumber: undefined },
    dueDate: undefined,
    issueDate: "2025-03-10",
    items: { items: [{ name: "Pizza.B", quantity: 2, total: 4000 }] },
    note: undefined,
    paymentMethod: "Other",
    payment: { tag: "InvoicePayment", method: "Cash" },
    serviceType: "ProductNames",
  });
  await expect.poll(() => printed).toEqual([{ title: `Invoice for order No. ${order().id}`, document: printout }]);
});

test("only an order that is there and has no receipt lets staff choose; a transfer has a due date", async () => {
  const { live, createInvoice } = open({ held: "later" });
  const state = () => [input("nip").disabled, services(), document.querySelectorAll("[type=date]").length];
  expect(state()).toEqual([true, ["chosen", "disabled", "disabled"], 2]);
  live.write(order({ vatId: undefined, paymentMethod: "BankTransfer" }));
  expect(state()).toEqual([false, ["chosen", "", ""], 3]);
  type("nip", vatId);
  await canAccept();
  type("EditInvoice.dueDate", "");
  expect(accept().disabled).toBe(true);
  type("EditInvoice.dueDate", "2025-03-24");
  live.write(order({ vatId: VatId("5555555555"), paymentMethod: "BankTransfer" }));
  await press();
  await expect.poll(() => createInvoice).toHaveBeenCalledOnce();
  expect(createInvoice.mock.calls[0]![0]).toMatchObject({ dueDate: "2025-03-24", buyer: { nip: vatId } });
});

test("an order's VAT id that is on its receipt is good for its invoice, however it was typed", async () => {
  const { createInvoice, exit } = open({ held: order({ receiptInfo, vatId: VatId("PL 123-456-32-18") }) });
  expect([input("nip").disabled, input("nip").value]).toEqual([true, vatId]);
  await press();
  await expect.poll(() => exit).toHaveBeenCalledOnce();
  expect(createInvoice.mock.calls[0]![0].buyer.nip).toBe(vatId);
});

test("while an invoice is being issued nothing more is sent, and its printout doesn't wait for the page", async () => {
  const { createInvoice, exit, leave, printed } = open();
  let end = (): void => {};
  const issue = createInvoice.getMockImplementation()!;
  createInvoice.mockImplementation(async (...call) => {
    await new Promise<void>((resolve) => (end = resolve));
    return issue(...call);
  });
  await press();
  await expect.poll(() => createInvoice).toHaveBeenCalledOnce();
  expect(accept().disabled).toBe(true);
  leave();
  end();
  await expect.poll(() => printed).toHaveLength(1);
  expect([createInvoice.mock.calls.length, exit.mock.calls.length]).toEqual([1, 0]);
});

test("an invoice that seemed to fail is known by the live data: once they show it, it is printed", async () => {
  const { live, createInvoice, exit, getInvoiceCompanyData, printed, told } = open();
  const issue = createInvoice.getMockImplementation()!;
  createInvoice.mockImplementation(async (...call) => {
    await issue(...call);
    return { ok: false, error: "offline" };
  });
  getInvoiceCompanyData.mockResolvedValueOnce({ ok: false, error: "offline" });
  await press();
  await expect.poll(() => told).toHaveBeenCalledWith("Failed to issue invoice: offline");
  live.write(order({ invoiceInfo }));
  await expect.poll(() => [exit.mock.calls.length, printed.length]).toEqual([1, 1]);
  expect(createInvoice).toHaveBeenCalledOnce();
});

const hasIssued = "The invoice has been issued";

test("an invoice whose answer got lost is found at once", async () => {
  const { createInvoice, exit, printed, told } = open();
  const issue = createInvoice.getMockImplementation()!;
  createInvoice.mockImplementation(async (...call) => {
    await issue(...call);
    return { ok: false, error: "lost" };
  });
  await press();
  await expect.poll(() => [exit.mock.calls.length, printed.length]).toEqual([1, 1]);
  expect(told.mock.calls).toEqual([[hasIssued]]);
});

test("an old order's invoice that seemed to fail is found again, also where none is printed", async () => {
  const { createInvoice, exit, getInvoiceCompanyData, told } = open({ isOld: true });
  const issue = createInvoice.getMockImplementation()!;
  createInvoice.mockImplementation(async (...call) => {
    await issue(...call);
    return { ok: false, error: "lost" };
  });
  for (const error of ["offline", "still offline"]) getInvoiceCompanyData.mockResolvedValueOnce({ ok: false, error });
  for (const error of ["lost", "still offline"]) {
    await press();
    await expect.poll(() => told).toHaveBeenLastCalledWith(`Failed to issue invoice: ${error}`);
  }
  await press();
  await expect.poll(() => told).toHaveBeenLastCalledWith(hasIssued);
  expect([createInvoice.mock.calls.length, exit.mock.calls.length]).toEqual([1, 1]);
});

test("the backend's reasons are shown; an invoice from elsewhere isn't issued again", async () => {
  const { live, createInvoice, exit, printed, told } = open();
  const reasons = ["Closed month", "No series"].map((message) => ({ message, path: [] }));
  createInvoice.mockResolvedValueOnce({ ok: true, value: { ok: false, error: reasons } });
  await press();
  await expect.poll(() => told).toHaveBeenLastCalledWith("Failed to issue invoice: Closed month; No series");
  live.write(order({ invoiceInfo }));
  await press();
  await expect.poll(() => told).toHaveBeenLastCalledWith("The invoice cannot be re-issued.");
  expect([createInvoice.mock.calls.length, exit.mock.calls.length, printed]).toEqual([1, 0, []]);
});

const costsMore = "Somebody has changed this order. Check the payment.";
const otherReceipt = "The order has a receipt without this VAT ID, so it can't get this invoice.";
test.each<[string, Partial<OrderInfo>, told: string]>([
  ["cancelled", { invalidation }, "The order has already been cancelled."],
  ["made dearer", { total: moneyFromNumber(990) }, costsMore],
  ["sold with a receipt without VAT id", { receiptInfo, vatId: undefined }, otherReceipt],
  ["sold with a receipt for another company", { receiptInfo, vatId: VatId("5555555555") }, otherReceipt],
  ["sold with a receipt for the same company", { receiptInfo, vatId: VatId("123-456-32-18") }, hasIssued],
])("an order that a colleague has meanwhile %s gets only an invoice that it may have", async (_, changes, message) => {
  const { createInvoice, changeElsewhere, told } = open();
  changeElsewhere(changes);
  await press();
  await expect.poll(() => told.mock.calls).toEqual([[message]]);
  expect(createInvoice).toHaveBeenCalledTimes(message === hasIssued ? 1 : 0);
});

test.each<readonly [OrderInfo["paymentMethod"], told: readonly string[]]>([
  ["Card", [costsMore, hasIssued]],
  ["CashAndCard", [costsMore, costsMore]], // the order's page asks how much of each
])(
  "whoever has read that an order paid by %s costs more now goes on if that is all there is to know",
  async (paymentMethod, messages) => {
    const { changeElsewhere, told } = open({ held: order({ paymentMethod }) });
    changeElsewhere({ paymentMethod, total: moneyFromNumber(990) });
    for (const count of [1, 2]) {
      await press();
      await expect.poll(() => told.mock.calls.flat()).toEqual(messages.slice(0, count));
    }
  },
);

test("a correction starts from the stored invoice; one without a kind of names must get one", async () => {
  const buyer = {
    apartmentNumber: "7",
    bdo: "000123",
    city: "Łódź",
    name: "As it was",
    nip: "1",
    postCode: "90-001",
    street: "Piotrkowska",
    streetNumber: "1",
  };
  const days = { issueDate: "2025-03-01" as Day, saleDate: "2025-02-28" as Day };
  const stored = testInvoice(40, { ...days, buyer, note: "Thank you", serviceType: undefined });
  const surroundings = { mode: "EditInvoice", held: order({ invoiceInfo }), isOffline: true, stored } as const;
  const { editInvoice, exit, printed } = open(surroundings);
  await soon(() => find("main button").click());
  await expect.poll(() => texts(".invoice-buyer__summary")).toEqual(["As it was\nPiotrkowska 1 / 7\n90-001 Łódź"]);
  expect([services(), accept().disabled]).toEqual([["", "", ""], true]);
  expect(texts(".form__error-message")).toEqual(["Required"]);
  document.querySelectorAll<HTMLInputElement>("input[type=radio]")[1]!.click();
  await press();
  await dialogOpened();
  pressId("EditInvoice.submit");
  await expect.poll(() => exit).toHaveBeenCalledOnce();
  expect(editInvoice.mock.calls[0]![0]).toMatchObject({
    ...days,
    buyer: { ...buyer, nip: vatId },
    dueDate: undefined,
    note: "Thank you",
    serviceType: "CateringService",
  });
  await expect.poll(() => printed).toHaveLength(1);
});

test("a correction of the due date alone that is refused is told, and the old invoice isn't taken for it", async () => {
  const payment = { tag: "InvoicePayment", method: "BankTransfer" } as const;
  const held = order({ invoiceInfo, paymentMethod: "BankTransfer" });
  const { editInvoice, exit, printed, told } = open({
    mode: "EditInvoice",
    held,
    stored: testInvoice(40, { payment }),
  });
  const refusal = { ok: false, error: [{ message: "Closed month", path: [] }] } as const;
  editInvoice.mockResolvedValueOnce({ ok: true, value: refusal });
  await soon(() => type("EditInvoice.dueDate", "2025-03-24"));
  for (const outcome of [told, exit]) {
    await press();
    await dialogOpened();
    pressId("EditInvoice.submit");
    await expect.poll(() => outcome).toHaveBeenCalledOnce();
  }
  expect(told).toHaveBeenCalledWith("Failed to issue invoice: Closed month");
  expect(editInvoice.mock.calls.map(([{ dueDate }]) => dueDate)).toEqual(["2025-03-24", "2025-03-24"]);
  await expect.poll(() => printed).toHaveLength(1);
});

test("an order whose invoice is to be corrected though it has none gets one, whatever the backend says", async () => {
  const { createInvoice, editInvoice, exit } = open({ mode: "EditInvoice", isOffline: true });
  await soon(() => type("nip", "5555555555"));
  await press();
  await dialogOpened();
  pressId("EditInvoice.submit");
  await expect.poll(() => exit).toHaveBeenCalledOnce();
  expect([createInvoice.mock.calls.length, editInvoice.mock.calls.length]).toEqual([1, 0]);
});
