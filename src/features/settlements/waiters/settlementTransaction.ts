/*
 * Turns staff transactions and their summaries into what the settlement pages show: totals,
 * labelled amounts, a kind, an icon, an info text and a place to go. Both label and icon rest on
 * `meansOf`, which looks at cash and card only; online money matters just for the total and for
 * the label of a payment. The functions keep no state, and navigation goes through callbacks that
 * the page passes in.
 */
import { additiveAbs, additiveSum } from "../../../core/money.ts";
import type { Money } from "../../../core/money.ts";
import { SortedSet } from "../../../core/sortedMap.ts";
import { translateText, translateWith } from "../../../i18n/texts.ts";
import type { DeliveryJobId, OrderId } from "../../../model/ids.ts";
import { TransactionDiscriminant } from "../../../model/staff/transactions.ts";
import type { StaffTransactionSummary, Transaction, TransactionFilter } from "../../../model/staff/transactions.ts";
import { iconAttachMoney, iconCreditCard, iconLocalAtm } from "../../../ui/icons.ts";
import type { Icon } from "../../../ui/icons.ts";
import type { NamedAmounts } from "../../reports/reportPage.ts";

/** Deliveries are settled with their drivers. */
export const settlementsTransactionFilter: TransactionFilter = new SortedSet(TransactionDiscriminant, [
  "Order",
  "Withdrawal",
  "Settlement",
]);

/**
 * Single transactions and summaries both have these fields, so one total function serves the two.
 */
type Amounts = Pick<Transaction, "amountCard" | "amountCash" | "amountOnline">;

/** Without sign, as every amount here: whether it came in or went out is told in words. */
export const settlementTotal = ({ amountCard, amountCash, amountOnline }: Amounts): Money =>
  additiveAbs(additiveSum([amountCash, amountCard, amountOnline]));

/**
 * The order is relied on: the table of all staff has its columns in it, and the card of one person
 * pairs icons with it by index. The total is taken from the signed amounts, so it can differ from
 * the sum of the three shown: cash -20 and card 5 appear as 20 and 5, with a total of 15.
 */
export const settlementAmounts = (summary: StaffTransactionSummary): NamedAmounts => [
  [translateText("settlements.summary.cashTotal"), additiveAbs(summary.amountCash)],
  [translateText("settlements.summary.cardTotal"), additiveAbs(summary.amountCard)],
  [translateText("settlements.summary.onlineTotal"), additiveAbs(summary.amountOnline)],
  [translateText("settlements.summary.total"), settlementTotal(summary)],
];

// One transaction

const isNonZeroMoney = (amount: Money): boolean => amount !== 0;

/**
 * Tests for non-zero and not for positive, since money paid out is negative. Undefined means
 * neither cash nor card, so online money alone ends up there too.
 */
function meansOf({ amountCard, amountCash }: Amounts): "card" | "cash" | "mixed" | undefined {
  if (isNonZeroMoney(amountCash)) return isNonZeroMoney(amountCard) ? "mixed" : "cash";
  return isNonZeroMoney(amountCard) ? "card" : undefined;
}

/**
 * There is no default case, so a new tag without a label fails to compile.
 */
export function transactionKindLabel(transaction: Transaction): string {
  const means = meansOf(transaction);
  switch (transaction.transactionType.tag) {
    case "Withdrawal":
      return translateText("settlements.transaction.withdrawal");
    case "Settlement":
      // Online money has no label of its own in a settlement and falls under the other ones.
      return translateText(`settlements.transaction.settlement.${means ?? "other_"}`);
    case "Order":
    case "Delivery": {
      // Only used when there is neither cash nor card: 20 in cash with 5 online is still labelled
      // as cash.
      const others = isNonZeroMoney(transaction.amountOnline) ? "online" : "other_";
      return translateText(`settlements.transaction.payment.${means ?? others}`);
    }
  }
}

/**
 * Mixed, online and empty transactions share the last icon.
 */
export function transactionPaymentIcon(transaction: Transaction): Icon {
  const means = meansOf(transaction);
  if (means === "cash") return iconAttachMoney;
  return means === "card" ? iconCreditCard : iconLocalAtm;
}

const orderName = (id: string): string => translateWith("settlements.transaction.order.info", { id });

/**
 * An order without a short id is named by its numeric id. A delivery shows "?" instead, even when
 * its order id is known.
 */
export function transactionInfoText({ transactionType: type }: Transaction): string | undefined {
  switch (type.tag) {
    case "Order":
      return orderName(type.shortId ?? `${type.orderId}`);
    case "Delivery":
      return `${translateWith("delivery.trips.name", { id: `${type.tripDisplayedId}` })}, ${orderName(type.orderShortId ?? "?")}`;
    case "Withdrawal":
    case "Settlement":
      return undefined;
  }
}

export interface TransactionTargets {
  readonly goToOrderDetails: (id: OrderId) => void;
  /** Absent for whoever may not see it. */
  readonly goToDeliveryJobDetails: ((id: DeliveryJobId) => void) | undefined;
}
/** Opens what was paid. Withdrawals and settlements lead nowhere. */
export function transactionDetailsAction(
  { transactionType: type }: Transaction,
  { goToOrderDetails, goToDeliveryJobDetails }: TransactionTargets,
): void {
  // Ends at the next line for an order, as that lets only deliveries through.
  if (type.tag === "Order") goToOrderDetails(type.orderId);
  if (type.tag !== "Delivery") return;
  // The delivery job is preferred; its order is the fallback for those without access to jobs. If
  // that order is unknown too, the tap does nothing.
  if (goToDeliveryJobDetails) goToDeliveryJobDetails(type.deliveryJobId);
  else if (type.mOrderId !== undefined) goToOrderDetails(type.mOrderId);
}
