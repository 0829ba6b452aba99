import { errorText } from "../../core/errorText.ts";
import { additiveNegate, Money } from "../../core/money.ts";
import type { Result } from "../../core/result.ts";
import { number } from "../../core/schema.ts";
import { delay, hostTimer } from "../../core/timer.ts";
import { elPlain, text } from "../../fennic/dom/builder.ts";
import { translateText } from "../../i18n/texts.ts";
import type { FiscalReceipt } from "../../model/fiscal/fiscalReceipt.ts";
import type { DeviceLink } from "../deviceTask.ts";
import { newDriver, nothing } from "../driver.ts";
import type { ReceiptDevice } from "../driver.ts";
import { Refusal } from "../outcome.ts";
import type { FiscalTaskError } from "../outcome.ts";

// A fiscal printer that exists only in the terminal.

export interface DummyLink extends Pick<DeviceLink, "updateStatus"> {
  /** What the printer would need time for: a line in the log, and a second. */
  readonly pretend: (action: string) => Promise<void>;
}

const failure = (error: string): FiscalTaskError => ({ title: "", message: "", error });

export async function runDummyFiscalTask<T>(
  updateStatus: (text: string) => void,
  task: (link: DummyLink) => Promise<T>,
  signal: AbortSignal,
): Promise<Result<T, FiscalTaskError>> {
  const second = (): Promise<void> => delay(hostTimer, 1000, signal);
  async function pretend(action: string): Promise<void> {
    console.log(action);
    await second();
  }
  async function outcome(): Promise<Result<T, FiscalTaskError>> {
    try {
      return { ok: true, value: await task({ updateStatus, pretend }) };
    } catch (error) {
      if (error instanceof Refusal) return { ok: false, error: error.dialog };
      throw error;
    }
  }
  try {
    updateStatus(`${translateText("print.progress.connecting_")}...`);
    await second();
    updateStatus(translateText("print.progress.connected"));
    const result = await outcome();
    await second();
    return result;
  } catch (error) {
    if (signal.aborted) throw error;
    console.error(`DummyPOS: error: ${errorText(error)}`);
    return { ok: false, error: failure(errorText(error)) };
  }
}

const discountText = ({ name, value }: FiscalReceipt["discounts"][number]): string =>
  `UPUST: ${name} = ${Money.show(additiveNegate(value))}`;

/** The receipt as the printer would print it. In Polish, like all that fiscal devices say. */
export function dummyReceiptText({
  items,
  discounts,
  total,
  paymentMethod,
  vatId,
  footerExtra,
}: FiscalReceipt): string {
  const { orderNumber, info } = footerExtra;
  const frame = "-- NIEFISKALNY --";
  const lines = [
    frame,
    ...items.flatMap((item) => {
      const sum = `${number.show(item.quantity)} * ${Money.show(item.price)} = ${Money.show(item.total)}`;
      return [
        `* ${item.productName(80)} ${sum} (${item.vat}) `,
        item.description !== undefined && `  OPIS: ${item.description}`,
        item.discount && `  ${discountText(item.discount)}`,
      ];
    }),
    ...discounts.map((discount) => `* ${discountText(discount)}`),
    "----",
    `Razem: ${Money.show(total)}`,
    ...paymentMethod.map(({ id, description }) => `Sposób zapłaty: ${id}${description ? ` - ${description}` : ""}`),
    vatId !== undefined && `NIP: ${vatId}`,
    orderNumber !== undefined && `Numer zamówienia: ${orderNumber}`,
    ...info.map((line) => `Info: ${line}`),
    frame,
  ];
  return lines.flatMap((line) => (typeof line === "string" ? `${line}\n` : [])).join("");
}

function openDummyCashDrawer(link: DummyLink): Promise<void> {
  link.updateStatus(translateText("print.progress.openingCashDrawer"));
  return link.pretend("OPENING CASH DRAWER");
}
function printDummyDailyReport(link: DummyLink): Promise<void> {
  link.updateStatus(translateText("print.progress.printingDailyReport"));
  return link.pretend("PRINTING DAILY REPORT");
}

const dummyReceiptDevice: ReceiptDevice<DummyLink> = {
  printerType: "Dummy",
  discounts: "KeepReceiptDiscounts",
  async print(link, receipt, { issued }) {
    link.updateStatus(translateText("receipt.progress.printing"));
    const printed = dummyReceiptText(receipt);
    console.log(printed);
    await issued();
    return { number: "1234", shown: () => elPlain("pre", () => text(printed)) };
  },
  openDrawer: openDummyCashDrawer,
  reserveFailed: failure,
};

export const dummyDriver = newDriver<unknown, DummyLink>({
  run: (_, updateStatus, task, signal) => runDummyFiscalTask(updateStatus, task, signal),
  receiptDevice: () => dummyReceiptDevice,
  printDocument: nothing,
  openCashDrawer: openDummyCashDrawer,
  dailyReport: printDummyDailyReport,
  testConnection: nothing,
  cancelReceipt: nothing,
});
