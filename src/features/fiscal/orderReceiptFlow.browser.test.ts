import { beforeEach, expect, test, vi } from "vitest";
import { nowUTCTime } from "../../core/utcTime.ts";
import { newRef } from "../../fennic/ref.ts";
import type { FiscalConnection } from "../../model/fiscal/fiscalConnection.ts";
import { VatId } from "../../model/ids.ts";
import type { OrderInfo } from "../../model/orders/orderInfo.ts";
import type { ReceiptInfo } from "../../model/orders/sideRecords.ts";
import { build, dialogOpened, enter, noDialog, pressId, texts } from "../../ui/testPage.fixture.ts";
import { fiscalSession, hurryTestPrinter } from "./fiscalSession.fixture.ts";
import { orderReceiptFlow } from "./orderReceiptFlow.ts";
import type { OrderReceiptEnv } from "./orderReceiptFlow.ts";
import { itemOf, orderWith } from "./soldOrders.fixture.ts";

beforeEach(() => void vi.spyOn(console, "log").mockReturnValue());

const customer = { name: "Jan", email: "jan@example.com", phone: "601 234 567", originalPhone: null };
const soup = orderWith({ total: 10, items: [[itemOf({ price: 10 })]], customer, receiptInfo: null });
const tried: ReceiptInfo = {
  number: undefined,
  preparedOnly: true,
  printedAt: nowUTCTime(),
  printerType: "POSNET",
  receiptType: { tag: "Paper" },
  total: 1000,
  url: undefined,
};

/** An order's page with nothing but its receipt. */
function open(device: FiscalConnection, change: Partial<OrderInfo> = {}) {
  const order = newRef<OrderInfo>({ ...soup, ...change });
  const showMessage = vi.fn<OrderReceiptEnv["showMessage"]>();
  const andThen = vi.fn<() => void>();
  const [session, ask] = build(() => {
    const own = fiscalSession(device, () => order.read());
    const flow = orderReceiptFlow({
      ...own,
      deliveryVatRate: "VatB",
      order: order.dynamic,
      showMessage,
      updateReceiptInfo: (receiptInfo) => order.modify((now) => ({ ...now, receiptInfo })),
    });
    return [own, flow] as const;
  });
  return { ...session, ask: () => ask(andThen), andThen, order, showMessage };
}
const press = (name: string): void => pressId(`IncomingOrderDetails.${name}`);

test("an order gets its receipt from the test printer, and what follows doesn't wait for it", async () => {
  await hurryTestPrinter();
  const { ask, andThen, order, stored } = open({ tag: "Dummy" });
  ask();
  expect((await dialogOpened()).innerText).toMatch(/^Print receipt\?\s+Cancel\s+OK$/);
  press("accept");
  expect(andThen).toHaveBeenCalledOnce();
  await expect.poll(() => texts("pre")).toEqual([expect.stringContaining("Pizza.B 1.0 * 10.00 = 10.00")]);
  await expect.poll(() => order.read().receiptInfo).toMatchObject({ preparedOnly: false, number: "1234" });
  await expect.poll(() => stored.map((info) => info?.preparedOnly)).toEqual([true, false]);
  expect(stored[1]).toEqual(order.read().receiptInfo);
});

const posnet = { tag: "POSNET", host: "printer", port: 6666, cashDrawerEnabled: true } as const;
test("after an attempt that may have failed, staff hear of it; without a receipt the order is finished too", async () => {
  const { ask, andThen, printReceipt } = open(posnet, { receiptInfo: tried });
  ask();
  expect((await dialogOpened()).innerText).toMatch(/^Print receipt\?\s+An error occurred[^]*Cancel\s+Retry print$/);
  press("cancel");
  expect([andThen.mock.calls.length, printReceipt.mock.calls.length]).toEqual([1, 0]);
  await noDialog();
  ask();
  await dialogOpened();
  press("accept");
  expect(printReceipt.mock.calls[0]![0]).toMatchObject({ reprint: true, openCashDrawer: true });
});

test("staff read that a VAT id is wrong before it is printed, and go back to correct it", async () => {
  const { ask, andThen, order, printReceipt } = open(posnet, { vatId: VatId("123-456-32-17") });
  ask();
  expect((await dialogOpened()).innerText).toMatch(
    /^Print receipt\?\s+1234563217: Invalid VAT ID format\s+Cancel\s+OK$/,
  );
  press("cancel");
  await noDialog();
  expect([andThen.mock.calls.length, printReceipt.mock.calls.length]).toEqual([0, 0]);
  order.modify((now) => ({ ...now, vatId: VatId("PL 123-456-32-18") }));
  ask();
  expect((await dialogOpened()).innerText).toMatch(/^Print receipt\?\s+Cancel\s+OK$/);
});

test("an order that can't be sold isn't finished either", () => {
  const description = { tag: "TextDescription", description: "", vatRate: null };
  const { ask, andThen, openMessageBox } = open(posnet, {
    items: orderWith({ total: 10, items: [[itemOf({ name: "Soup", price: 10, description })]] }).items,
  });
  ask();
  expect(openMessageBox.mock.calls[0]![0]).toMatchObject({
    title: "Unable to print a receipt",
    message: 'Missing VAT for product "Soup" or its addon.',
  });
  expect(andThen).not.toHaveBeenCalled();
});

const register = { tag: "WKF", host: "localhost", port: 5897, auth: undefined, nonFiscalPrinter: undefined } as const;
test("a virtual register sends the receipt to a right address", async () => {
  const { ask, andThen, printReceipt, showMessage } = open(register);
  ask();
  const dialog = await dialogOpened();
  expect(texts("[role=dialog] .mdc-form-field")).toEqual(["Send by e-mail", "Send as SMS"]);
  const address = (): HTMLInputElement => dialog.querySelector(".mdc-text-field input")!;
  expect(address().value).toBe("jan@example.com");
  enter(address(), "");
  press("accept");
  await expect.poll(() => dialog.innerText).toMatch(/required/i);
  expect(printReceipt).not.toHaveBeenCalled();

  dialog.querySelectorAll<HTMLElement>("input[type=radio]")[1]!.click();
  expect(address().value).toBe("601 234 567");
  press("accept");
  await noDialog();
  const [receipt] = printReceipt.mock.calls[0]!;
  expect(receipt.receiptType).toEqual({ tag: "Sms", phoneNumber: "601 234 567" });
  receipt.onSuccess("17");
  expect(showMessage.mock.calls).toEqual([["The receipt has been sent"]]);
  expect(andThen).toHaveBeenCalledOnce();
});
