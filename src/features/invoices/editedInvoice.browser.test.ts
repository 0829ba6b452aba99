import { expect, test, vi } from "vitest";
import type { Backend } from "../../backend/backend.ts";
import { testCompany, testInvoice } from "../../model/invoices/testInvoice.fixture.ts";
import { build, dialogOpened, press } from "../../ui/testPage.fixture.ts";
import { itemOf, orderWith } from "../fiscal/soldOrders.fixture.ts";
import type { Session } from "../session.ts";
import { testSession } from "../testSession.fixture.ts";
import { invoiceCheck, tryUpdateInvoice } from "./editedInvoice.ts";

const order = orderWith({ items: [[itemOf({ price: 20, quantity: 2 })]], total: 40 });

test("staff are asked before a change reaches an invoice, and only then", async () => {
  const goOn = vi.fn<() => void>();
  const check = build(invoiceCheck);
  check(false, goOn);
  expect(goOn).toHaveBeenCalledOnce();
  check(true, goOn);
  await dialogOpened();
  expect(goOn).toHaveBeenCalledOnce();
  press("[data-field-id='ConfirmEditInvoiceDialog.accept']");
  expect(goOn).toHaveBeenCalledTimes(2);
});

test("the invoice follows the order and keeps all else, even if it can be neither read nor changed at first", async () => {
  const invoice = testInvoice(20, { note: "Stolik 5", serviceType: undefined });
  const editInvoice = vi.fn<Backend["editInvoice"]>(async () => ({ ok: false, error: "down" }));
  const openMessageBox = vi.fn<Session["openMessageBox"]>();
  const showMessage = vi.fn<Session["showMessage"]>();
  const getInvoiceCompanyData = vi.fn<Backend["getInvoiceCompanyData"]>(async () => ({
    ok: true,
    value: { invoiceData: invoice },
  }));
  getInvoiceCompanyData.mockResolvedValueOnce({ ok: false, error: "down" });
  const getOrderDetails: Backend["getOrderDetails"] = async () => ({ ok: true, value: { order } });
  const backend = { editInvoice, getInvoiceCompanyData, getOrderDetails };
  const env = testSession({ backend, openMessageBox, showMessage });
  const shown = { ...order, items: [] }; // a colleague has added what is there by now
  await tryUpdateInvoice(env, shown, new AbortController().signal);
  const tryAgain = (): void => openMessageBox.mock.lastCall![0].mAction!.action();
  tryAgain();
  await expect.poll(() => openMessageBox).toHaveBeenCalledTimes(2);
  expect(showMessage).not.toHaveBeenCalled();

  editInvoice.mockResolvedValueOnce({ ok: true, value: { ok: true, value: { document: { document: [] } } } });
  tryAgain();
  await expect.poll(() => showMessage).toHaveBeenCalledWith("Saved changes");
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

  // The page of a failed attempt may still wait for the payment that another one has set.
  const { payment } = first!;
  getInvoiceCompanyData.mockResolvedValue({ ok: true, value: { invoiceData: { ...invoice, payment: payment! } } });
  await tryUpdateInvoice(env, order, new AbortController().signal, true);
  expect(editInvoice).toHaveBeenCalledTimes(2);
});
