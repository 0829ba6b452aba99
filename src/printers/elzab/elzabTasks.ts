import { additiveAbs, Money } from "../../core/money.ts";
import { number } from "../../core/schema.ts";
import type { FiscalReceipt, ReceiptItem, ReceiptPaymentKind } from "../../model/fiscal/fiscalReceipt.ts";
import { firstCharacters, withoutControls } from "../bytes.ts";
import { newDriver } from "../driver.ts";
import type { ReceiptDevice, ReceiptProgress } from "../driver.ts";
import { Refusal } from "../outcome.ts";
import { elzabPrintingFailed } from "./elzabErrors.ts";
import { elzabCommand, elzabQuery, runElzabTask } from "./elzabPrinter.ts";
import type { ElzabLink } from "./elzabPrinter.ts";
import { printNonFiscalOnElzab } from "./elzabPrintout.ts";

// A command has fields, a field has parts, and these have parts again: each begins with its letter.
const [group, record, unit] = ["\x1d", "\x1e", "\x1f"];

const paymentNames: { readonly [K in ReceiptPaymentKind]: string } = {
  Cash: "gotówka",
  Card: "karta",
  Check: "czek",
  Bon: "bon",
  Credit: "kredyt",
  Other: "inna",
  Voucher: "voucher",
  WireTransfer: "online",
};

const amount = (value: Money): string => Money.show(value).replace(".", ",");
const text = (limit: number, value: string): string => withoutControls(firstCharacters(limit, value));

const discountParts = ({ name, value }: FiscalReceipt["discounts"][number]): string =>
  [`A${value > 0 ? "t" : "f"}`, `B${amount(additiveAbs(value))}`, `D${text(30, name)}`].join(unit);

/** Three lines of 36 characters. */
function descriptionParts(description: string): string {
  let rest = withoutControls(description);
  const parts = ["A", "B", "C"].map((letter) => {
    const line = firstCharacters(36, rest);
    rest = rest.slice(line.length);
    return letter + line;
  });
  return parts.filter((part, i) => i === 0 || part.length > 1).join(unit);
}

function itemCommand({ productName, vat, quantity, price, total, description, discount }: ReceiptItem): string {
  const parts = [
    `A${withoutControls(productName(40))}`,
    `B${vat.slice(-1)}`,
    `C${number.show(quantity).replace(".", ",")}`,
    `D${amount(price)}`,
    `E${amount(total)}`,
  ];
  if (description !== undefined) parts.push(`H${descriptionParts(description)}`);
  if (discount !== undefined) parts.push(`I${discountParts(discount)}`);
  return `LIT${group}G${parts.join(record)}`;
}

/** All that makes a receipt, but its end. */
function receiptCommands({ items, discounts, paymentMethod, vatId, footerExtra }: FiscalReceipt) {
  const { orderNumber, info } = footerExtra;
  const footer = orderNumber === undefined ? info : [orderNumber, ...info];
  return [
    "LOR",
    ...items.map(itemCommand),
    ...discounts.map((discount) => `LDS${group}IA${discountParts(discount)}`),
    ...paymentMethod.map((payment, i) => {
      const parts = [`A${i + 1}`, `B${paymentNames[payment.id]}`, `C${amount(payment.amount)}`];
      return `LBP${group}K${parts.join(record)}`;
    }),
    ...(vatId === undefined ? [] : [`LNP${group}OA${withoutControls(vatId)}`]),
    ...footer.map((line) => `LAL${group}QAA${text(30, line)}`),
  ];
}

const elzabLastNumber = (link: ElzabLink): Promise<string> =>
  elzabQuery(link, "SER", (reader) => {
    reader.expect(`${group}J`);
    return reader.takeWhile(/\d/, "a digit");
  });

/** Gives the receipt's number. */
async function elzabPrintReceipt(
  link: ElzabLink,
  receipt: FiscalReceipt,
  { closing, issued }: ReceiptProgress,
): Promise<string> {
  for (const command of receiptCommands(receipt)) await elzabCommand(link, command);
  await closing();
  await elzabCommand(link, `LCL${group}RA${amount(receipt.total)}`);
  await issued();
  return elzabLastNumber(link);
}

export const elzabOpenCashDrawer = (link: ElzabLink): Promise<void> => elzabCommand(link, "LDO");

export const elzabDailyReport = (link: ElzabLink): Promise<void> => elzabCommand(link, `RRP${group}I1${group}J1`);

interface ElzabDeviceInfo {
  readonly modelName: string;
  readonly modelNo: string;
  readonly firmwareVersionName: string;
  readonly firmwareVersionNo: string;
}
export const elzabDeviceInfo = (link: ElzabLink): Promise<ElzabDeviceInfo> =>
  elzabQuery(link, "XTR", (reader) => {
    function field(letter: string): string {
      reader.expect(group + letter);
      return reader.takeWhile(/[ -\xff]/);
    }
    const info = {
      modelName: field("B"),
      modelNo: field("C"),
      firmwareVersionName: field("D"),
      firmwareVersionNo: field("E"),
    };
    for (const letter of "FGHIJ") field(letter);
    return info;
  });

export const elzabReceiptDevice: ReceiptDevice<ElzabLink> = {
  printerType: "ElZab",
  discounts: "KeepReceiptDiscounts",
  lastNumber: elzabLastNumber,
  print: async (link, receipt, progress) => ({ number: await elzabPrintReceipt(link, receipt, progress) }),
  openDrawer: elzabOpenCashDrawer,
  reserveFailed: elzabPrintingFailed,
};

export const elzabDriver = newDriver({
  run: runElzabTask,
  receiptDevice: () => elzabReceiptDevice,
  printDocument: (link, document) => printNonFiscalOnElzab(document, (text) => elzabCommand(link, text)),
  openCashDrawer: elzabOpenCashDrawer,
  dailyReport: elzabDailyReport,
  testConnection: elzabDeviceInfo,
  cancelReceipt: () => Promise.reject(new Refusal(elzabPrintingFailed("The printer has no command for this"))),
});
