import { Money } from "../../core/money.ts";
import { array, enumeration, number, optional, record, string } from "../../core/schema.ts";
import type { Json, TypeOf } from "../../core/schema.ts";
import { VatRate } from "../menu/vocabulary.ts";

export const ReceiptPaymentKind = enumeration([
  "Cash",
  "Card",
  "Check",
  "Bon",
  "Credit",
  "Other",
  "Voucher",
  "WireTransfer",
]);
export type ReceiptPaymentKind = TypeOf<typeof ReceiptPaymentKind>;

/** Whether the receipt's own discounts stay or are spread over its lines, for devices that know none but these. */
export type ReceiptDiscountMode = "KeepReceiptDiscounts" | "DistributeReceiptDiscounts";

const discount = record({ name: string, value: Money }); // lowers the amount; a negative one is a surcharge
const writtenItem = record({
  description: optional(string),
  discount: optional(discount),
  price: Money,
  productName: string,
  quantity: number,
  /** Before the discount. */
  total: Money,
  vat: VatRate,
});
const writtenReceipt = record({
  discounts: array(discount),
  footerExtra: record({ info: array(string), orderNumber: optional(string) }),
  items: array(writtenItem),
  paymentMethod: array(record({ amount: Money, description: optional(string), id: ReceiptPaymentKind })),
  total: Money,
  vatId: optional(string),
});

export interface ReceiptItem extends Omit<TypeOf<typeof writtenItem>, "productName"> {
  /** The name in at most so many characters: each device has its own limit. */
  readonly productName: (maxLength: number) => string;
}
export interface FiscalReceipt extends Omit<TypeOf<typeof writtenReceipt>, "items"> {
  readonly items: readonly ReceiptItem[];
}

/** For traces only: nothing reads a receipt back. */
export const encodeFiscalReceipt = (receipt: FiscalReceipt): Json =>
  writtenReceipt.encode({
    ...receipt,
    items: receipt.items.map((item) => ({ ...item, productName: item.productName(1000) })),
  });
