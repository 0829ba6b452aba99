import { Money } from "../../core/money.ts";
import { enumeration, sum } from "../../core/schema.ts";
import type { Schema, SumOf, TypeOf } from "../../core/schema.ts";

export const PaymentMethod = enumeration([
  "Cash",
  "Online",
  "Card",
  "Prepaid",
  "Offline",
  "CashAndCard",
  "BankTransfer",
]);
export type PaymentMethod = TypeOf<typeof PaymentMethod>;

const splitPaymentInfo = sum({ SplitPaymentInfo: { cardAmount: Money, cashAmount: Money } });
export type SplitPaymentInfo = SumOf<typeof splitPaymentInfo>;
export const SplitPaymentInfo: Schema<SplitPaymentInfo> = splitPaymentInfo;

const tip = sum({ Tip: [Money] });
export type Tip = SumOf<typeof tip>;
export const Tip: Schema<Tip> = tip;
