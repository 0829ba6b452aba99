import { expect, test, vi } from "vitest";
import { Money } from "../../core/money.ts";
import { emptyGlobalInfo } from "../../ui/globalInfo.ts";
import { build, complaints, dialogOpened, pressId, texts } from "../../ui/testPage.fixture.ts";
import { fiscalSession, hurryTestPrinter } from "./fiscalSession.fixture.ts";
import { manualReceiptPage } from "./manualReceiptPage.ts";
import { showLine } from "./soldOrders.fixture.ts";

function open(tag: "Dummy" | "POSNET") {
  vi.spyOn(console, "log").mockReturnValue();
  const logAnalytics = vi.fn<(event: string) => void>();
  const session = build(() => {
    const own = fiscalSession(tag === "Dummy" ? { tag } : { tag, host: "p", port: 1, cashDrawerEnabled: true });
    manualReceiptPage({ ...own, globalInfo: emptyGlobalInfo, logAnalytics }).body();
    return own;
  });
  return { ...session, logAnalytics };
}
const entry = (place: number): HTMLElement => document.querySelectorAll<HTMLElement>(".receipt-entry")[place]!;
/** Fills the fields of an entry, from the first on; an absent text leaves its field alone. */
function fill(place: number, ...values: readonly (string | undefined)[]): void {
  const inputs = entry(place).querySelectorAll("input");
  for (const [i, value] of values.entries()) {
    if (value === undefined) continue;
    inputs[i]!.value = value;
    inputs[i]!.dispatchEvent(new Event("input", { bubbles: true }));
    inputs[i]!.dispatchEvent(new Event("change", { bubbles: true }));
  }
}
const press = (label: string): void =>
  Array.from(document.querySelectorAll("button"))
    .find(({ innerText }) => innerText.endsWith(label))!
    .click();
const issue = (): void => pressId("ManualReceipt.issue");
const headlines = (): readonly string[] => texts(".form__section-headline");
const sums = (): readonly string[] => texts("output");

test("lines, discounts and a footer make a receipt that any device takes", () => {
  const { logAnalytics, printReceipt } = open("POSNET");
  issue();
  expect([complaints().length, document.activeElement]).toEqual([2, entry(0).querySelector("input")]);
  fill(0, "Sala", "0,5", "9,99");
  press("Discount to item");
  press("Add discount to receipt");
  press("Add item");
  expect(headlines()).toEqual(["Item 1", "Discount", "Item 3"]);
  fill(0, undefined, undefined, undefined, "5");
  fill(1, "Stały gość", "5");
  fill(2, "Tort", "2", "10");
  issue();
  expect(complaints()).toEqual(["Value should be less than 5.00"]);
  fill(0, undefined, undefined, undefined, "1");
  expect(sums()).toEqual(["5,00 zł", "20,00 zł", "19,00 zł"]);
  issue();
  expect(logAnalytics.mock.calls).toEqual([["manual_receipt_submit"]]);
  const [printable] = printReceipt.mock.calls[0]!;
  expect(printable).toMatchObject({ mOrderId: undefined, reprint: false, openCashDrawer: true });
  const { items, discounts, total, paymentMethod, footerExtra } = printable.mkReceipt("KeepReceiptDiscounts");
  expect(items.map(showLine)).toEqual(["Sala.B 0.5 x 9.99 = 5.00 - 1.00 Discount", "Tort.B 2 x 10.00 = 20.00"]);
  expect(discounts).toMatchObject([{ name: "Stały gość", value: 500 }]);
  expect([Money.show(total), paymentMethod]).toEqual([
    "19.00",
    [{ id: "Cash", description: undefined, amount: total }],
  ]);
  expect(footerExtra).toEqual({ orderNumber: undefined, info: [""] });
});

test("a receipt that no device would take says why; an issued one leaves an empty form", async () => {
  await hurryTestPrinter();
  const { openMessageBox, stored } = open("Dummy");
  press("Add discount to receipt");
  fill(0, "Tort", "1", "10");
  fill(1, "Wszystko", "10");
  issue();
  expect(openMessageBox.mock.calls[0]![0]).toMatchObject({
    title: "The receipt cannot be printed",
    message: "Nie można zafiskalizować: suma paragonu 0.00 nie jest dodatnia",
  });
  entry(1).querySelector("button")!.click();
  expect(headlines()).toEqual(["Item 1"]);
  issue();
  await dialogOpened();
  await expect.poll(() => texts("pre")).toEqual([expect.stringContaining("Tort.B 1.0 * 10.00")]);
  expect([headlines(), sums().at(-1), stored]).toEqual([["Item 1"], "0,00 zł", []]);
});
