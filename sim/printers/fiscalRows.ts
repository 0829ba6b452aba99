import { additiveAbs, additiveNegate, Money } from "../../src/core/money.ts";
import { encodeCodePage852 } from "../../src/printers/escPos/characters.ts";
import { padSideBySide } from "../../src/printers/textLayout.ts";
import { vatLetters } from "./fiscalMemory.ts";
import type { PaperDiscount, PaperReceipt, VatSums } from "./fiscalMemory.ts";
import { vatSums } from "./fiscalWorks.ts";

/** A line of a fiscal printout: a text at each edge. */
export type Row = readonly [left: string, right?: string];

const sumRows = (sums: VatSums): readonly Row[] =>
  vatLetters.flatMap((vat) => (sums[vat] === undefined ? [] : [[`Sprzedaż ${vat}`, Money.show(sums[vat])] as const]));
const discountRow = ({ name, value }: PaperDiscount): Row => [
  `${value < 0 ? "Narzut" : "Opust"} ${name}`.trim(),
  value < 0 ? Money.show(additiveAbs(value)) : Money.show(additiveNegate(value)),
];

export const receiptRows = (receipt: PaperReceipt, receiptNumber: string): readonly Row[] => [
  ["PARAGON FISKALNY", receiptNumber],
  ...receipt.lines.flatMap(({ name, description, quantity, price, total, vat, discount }): readonly Row[] => [
    [name],
    ...(description ? [[`  ${description}`] as const] : []),
    [`  ${quantity} x ${Money.show(price)}`, `${Money.show(total)} ${vat}`],
    ...(discount && discount.value !== 0 ? [discountRow(discount)] : []),
  ]),
  ...receipt.discounts.map(discountRow),
  ...sumRows(vatSums(receipt)),
  ...(receipt.total === 0 ? [] : [["SUMA PLN", Money.show(receipt.total)] as const]), // not yet
  ...receipt.payments.map(({ name, amount }): Row => [name, Money.show(amount)]),
  ...(receipt.vatId === undefined ? [] : [["NIP nabywcy", receipt.vatId] as const]),
  ...receipt.footer.map((line): Row => [line]),
];

export const dailyReportRows = (receipts: number, sums: VatSums, day?: string): readonly Row[] => [
  day === undefined ? ["RAPORT DOBOWY"] : ["RAPORT DOBOWY", day],
  ["Paragony", String(receipts)],
  ...sumRows(sums),
];

/**
 * What the virtual cash register, which has no printer, tells the terminal to print on its own: bytes for so many characters a
 * line, in two pieces whose numbers would swap them if taken as texts.
 */
export function piecesToPrint(width: number, rows: readonly Row[]): ReadonlyMap<number, string> {
  const lines = rows.map(([left, right]) => (right === undefined ? left : padSideBySide(width, left, right)));
  const bytes = Buffer.from(encodeCodePage852(`${lines.join("\n")}\n`));
  const half = bytes.length >> 1;
  return new Map([
    [10, bytes.subarray(half).toString("base64")],
    [9, bytes.subarray(0, half).toString("base64")],
  ]);
}
