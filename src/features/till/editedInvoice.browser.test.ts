import { expect, test, vi } from "vitest";
import type { Backend } from "../../backend/backend.ts";
import type { Invoice } from "../../model/invoices/invoice.ts";
import { testCompany, testInvoice } from "../../model/invoices/testInvoice.fixture.ts";
import { build, dialogOpened, press } from "../../ui/testPage.fixture.ts";
import { itemOf, orderWith } from "../fiscal/soldOrders.fixture.ts";
import type { Session } from "../session.ts";
import { testSession } from "../testSession.fixture.ts";
import { invoiceCheck, tryUpdateInvoice } from "./editedInvoice.ts";

const order = orderWith({ items: [[itemOf({ price: 20, quantity: 2 })]], total: 40 });

/** The check before a changed order is placed, once the order's invoice is there. */
async function checkWith(invoiceData: Invoice | undefined) {
  const getInvoiceCompanyData = vi.fn<Backend["getInvoiceCompanyData"]>(async () => ({
    ok: true,
    value: { invoiceData },
  }));
  const edited = { ...testSession({ backend: { getInvoiceCompanyData } }), originalOrderInfo: order };
  const check = build(() => invoiceCheck(edited));
  const goOn = vi.fn<(invoice: Invoice | undefined) => void>();
  check(goOn);
  expect(goOn).not.toHaveBeenCalled(); // nobody knows yet
  await vi.waitFor(() => expect(getInvoiceCompanyData.mock.settledResults[0]?.type).toBe("fulfilled"));
  check(goOn);
  return goOn;
}

test("staff are asked before a change reaches an invoice", async () => {
  const invoice = testInvoice(20);
  const goOn = await checkWith(invoice);
  await dialogOpened();
  expect(goOn).not.toHaveBeenCalled();
  press("[data-field-id='ConfirmEditInvoiceDialog.accept']");
  expect(goOn.mock.calls).toEqual([[invoice]]);
});

test("without an invoice nobody is asked", async () => {
  expect((await checkWith(undefined)).mock.calls).toEqual([[undefined]]);
});

test("the invoice follows the order and keeps all else, at the second attempt too", async () => {
  const invoice = testInvoice(20, { note: "Stolik 5", serviceType: undefined });
  const editInvoice = vi.fn<Backend["editInvoice"]>(async () => ({ ok: false, error: "down" }));
  const openMessageBox = vi.fn<Session["openMessageBox"]>();
  const showMessage = vi.fn<Session["showMessage"]>();
  const env = testSession({ backend: { editInvoice }, openMessageBox, showMessage });
  await tryUpdateInvoice(env, invoice, order, new AbortController().signal);
  expect(showMessage).not.toHaveBeenCalled();

  editInvoice.mockResolvedValueOnce({ ok: true, value: { ok: true, value: { document: { document: [] } } } });
  openMessageBox.mock.calls[0]![0].mAction!.action();
  await vi.waitFor(() => expect(showMessage).toHaveBeenCalledWith("Saved changes"));
  const [first, second] = editInvoice.mock.calls.map(([request]) => request);
  expect(second).toEqual(first);
  expect(first).toMatchObject({
    buyer: testCompany,
    issueDate: invoice.issueDate,
    items: { items: [{ name: "Pizza.B", quantity: 2, total: 4000 }], serviceType: "ProductNames" },
    note: "Stolik 5",
    orderId: order.id,
    paymentMethod: "Other",
    serviceType: undefined,
  });
});
