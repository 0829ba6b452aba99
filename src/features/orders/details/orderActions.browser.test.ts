import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { userEvent } from "vitest/browser";
import type { Day } from "../../../core/day.ts";
import { SortedMap } from "../../../core/sortedMap.ts";
import { Locale } from "../../../i18n/locale.ts";
import { PromotionId, VatId } from "../../../model/ids.ts";
import type { Promotion } from "../../../model/promotions/promotion.ts";
import type { CouponInfo } from "../../../model/orders/sideRecords.ts";
import { testRestaurant } from "../../../model/staff/testStaff.fixture.ts";
import type { StaffChanges } from "../../../model/staff/testStaff.fixture.ts";
import { dialogOpened, find, press, soon, texts, wait } from "../../../ui/testPage.fixture.ts";
import { button, inParts, openPage, openPageAs, paymentTaken, sold } from "./orderPage.fixture.ts";

beforeEach(() => void vi.spyOn(console, "log").mockReturnValue());
afterEach(() => vi.restoreAllMocks());

const noDialog = () => expect.poll(() => texts("[role=dialog]")).toEqual([]);
const accountant: StaffChanges = {
  isOrderManager: true,
  permissions: ["Invoices_Access", "Invoices_Edit"],
  restaurants: [testRestaurant({ posEnabled: true, vekInvoicingEnabled: true })],
};
const invoiceInfo = { issueDate: "2025-03-10" as Day, number: "FV 1" };
const atTable = sold({
  canBeInvalidatedFromVentarro: true,
  fulfillmentMethod: { tag: "DineIn", location: undefined },
  hasOrderDraft: true,
  originV2: { tag: "Bar" },
});

const inToolbar = (): readonly string[] => texts(".mdc-toolbar__section--align-end > a > span:last-child");
/** A line between two groups is "-". */
const inMenu = (): readonly string[] =>
  Array.from(
    document.querySelectorAll("[role=menu] > *"),
    (item) => item.querySelector(".list__col--main")?.textContent ?? "-",
  );

test("on a phone what is used most has a button; the rest is in the menu, which has no line without a group", () => {
  const { isTablet, update } = openPageAs(accountant, atTable);
  expect([inToolbar(), inMenu()]).toEqual([
    ["Call", "Split", "Ticket", "Receipt"],
    ["Issue invoice", "-", "Cancel order"],
  ]);
  isTablet.write(false);
  expect([inToolbar(), inMenu()]).toEqual([
    ["Ticket", "Receipt"],
    ["Issue invoice", "-", "Call", "Split", "Cancel order"],
  ]);
  update({
    ...atTable,
    canBeInvalidatedFromVentarro: false,
    customer: { ...atTable.customer, phone: undefined },
    invoiceInfo,
  });
  expect([inToolbar(), inMenu()]).toEqual([["Ticket"], ["Edit invoice", "Print invoice copy", "Send invoice"]]);
});

test("a ticket that isn't printed isn't announced", async () => {
  const { printOrder, showMessage } = openPage(sold());
  let end = (): void => {};
  printOrder.mockImplementation(() => new Promise((resolve) => (end = resolve)));
  const ticket = (): void => press("[data-testid='Order.print']");
  const counts = () => [printOrder.mock.calls.length, showMessage.mock.calls.length];
  ticket();
  await expect.poll(counts).toEqual([1, 1]);
  ticket();
  expect(counts()).toEqual([1, 1]);
  end();
  await expect.poll(() => texts(".order-progress")).toEqual([]);
  ticket();
  await expect.poll(counts).toEqual([2, 2]);
});

test("an invoice waits for the payment, but leads nobody away who has gone", async () => {
  const unpaid = sold({ paymentMethod: "Offline" });
  const { changeOrderPaymentMethod, editInvoice, leave, update } = openPageAs(accountant, unpaid);
  let take = (): void => {};
  changeOrderPaymentMethod.mockImplementation(() => new Promise((resolve) => (take = () => resolve(paymentTaken))));
  async function issue(): Promise<void> {
    press("[data-testid='Order.orderDetailsContextMenu.issueInvoice']");
    await soon(() => press(button("ChangePaymentMethod.submit")));
    await noDialog();
  }
  await issue();
  expect(editInvoice).not.toHaveBeenCalled();
  take();
  await expect.poll(() => editInvoice.mock.calls).toEqual([["CreateInvoice"]]);
  update({ ...unpaid, userNote: "" });
  await issue();
  leave();
  take();
  await wait(20);
  expect(editInvoice).toHaveBeenCalledTimes(1);
});

test("an invoice is corrected once the amounts make the total again", async () => {
  const { changeOrderPaymentMethod, editInvoice } = openPageAs(accountant, { ...inParts(30, 5), invoiceInfo });
  changeOrderPaymentMethod.mockResolvedValue(paymentTaken);
  press("[data-testid='Order.orderDetailsContextMenu.editInvoice']");
  await soon(() => press(button("ChangePaymentMethod.submit")));
  expect(editInvoice).not.toHaveBeenCalled();
  await expect.poll(() => editInvoice.mock.calls).toEqual([["EditInvoice"]]);
});

test("an invoice is sent where the customer wants it, and a failure leaves the address there", async () => {
  const { getInvoice, invoiceSendByEmail, printInvoice, showMessage } = openPageAs(accountant, sold({ invoiceInfo }));
  press("[data-testid='Order.orderDetailsContextMenu.sendInvoice']");
  await dialogOpened();
  const address = find(`${button("SendInvoiceDialog.email")} input`) as HTMLInputElement;
  expect(address.value).toBe("jan@example.com");
  const submit = (): void => press(button("SendInvoiceDialog.submit"));
  await userEvent.fill(address, "jan@");
  submit();
  expect(texts(".mdc-text-field-helper-text")).toEqual(["Invalid email address"]);
  await userEvent.fill(address, " biuro@example.com ");
  submit();
  const told = (text: string) => expect.poll(() => showMessage.mock.lastCall?.[0]).toBe(text);
  await told("Failed to download invoice. Please try again later");
  const document = [{ tag: "Separator" }] as const;
  getInvoice.mockResolvedValue({ ok: true, value: { document: { document } } });
  invoiceSendByEmail.mockResolvedValueOnce({ ok: false, error: "full" });
  submit();
  await told("Failed to send email");
  submit();
  await told("Invoice has been sent");
  expect(invoiceSendByEmail.mock.lastCall![0]).toMatchObject({
    email: "biuro@example.com",
    invoiceHtml: expect.stringContaining("<"),
    orderId: 7,
  });
  await noDialog();
  press("[data-testid='Order.orderDetailsContextMenu.printInvoice']");
  await expect.poll(() => printInvoice.mock.calls).toEqual([[{ title: "Invoice for order No. 7", document }]]);
});

test.each([
  ["", undefined],
  ["  ", ""],
  [" 123-456 ", "123-456"],
])("the VAT id %j is sent as %j", async (entered, sent) => {
  const { setVatId } = openPage(sold({ vatId: VatId("5") }));
  press(button("OrderDetails.editVatId"));
  await dialogOpened();
  await userEvent.fill(find(`${button("VatIdDialog.vatId")} input`), entered);
  press(button("VatIdDialog.submit"));
  await noDialog();
  expect(setVatId.mock.calls.map(([{ vatId }]) => vatId)).toEqual([sent]);
});

const promotion = (id: number, name?: string, locale: Locale = "EN"): Promotion =>
  ({ id: PromotionId(id), name: new SortedMap(Locale, name === undefined ? [] : [[locale, name]]) }) as Promotion;
const coupon: CouponInfo = { code: "ABC", expiresOn: undefined, promotionName: "Dip" };

/** The promotions are asked for as soon as the order is there. */
async function openWithPromotions(...promotions: readonly Promotion[]) {
  const page = openPage();
  page.getVekCouponPromotions.mockResolvedValue({ ok: true, value: { promotions } });
  page.generateVekCoupon.mockResolvedValue({ ok: true, value: { coupon } });
  page.update(sold({ generatedCoupons: [] }));
  await soon(() => press(button("OrderDetails.addCoupon")));
  return page;
}
const deleteButtons = () => texts(button("OrderDetails.deleteCoupon")).length;

test("for the only promotion there is a coupon at once; of two equal ones one can be taken back", async () => {
  const { deleteVekCoupon, generateVekCoupon, update } = await openWithPromotions(promotion(3, "Dip"));
  await expect.poll(deleteButtons).toBe(1);
  expect(generateVekCoupon.mock.calls[0]![0]).toMatchObject({ orderId: 7, promotionId: 3 });
  update(sold({ generatedCoupons: [coupon, coupon] }));
  press(button("OrderDetails.deleteCoupon"));
  await expect.poll(deleteButtons).toBe(1);
  expect(deleteVekCoupon.mock.calls[0]![0].couponInfo).toEqual(coupon);
});

test("of several promotions staff choose one, by its name as far as it has one", async () => {
  const { generateVekCoupon } = await openWithPromotions(promotion(3, "Dip"), promotion(4), promotion(5, "Sos", "PL"));
  await dialogOpened();
  expect(texts("[role=dialog] li")).toEqual(["Dip", "4", "Sos"]);
  press("[role=dialog] li input", 1);
  press(button("SelectDialog.submit"));
  await noDialog();
  expect(generateVekCoupon.mock.calls.map(([{ promotionId }]) => promotionId)).toEqual([4]);
});
