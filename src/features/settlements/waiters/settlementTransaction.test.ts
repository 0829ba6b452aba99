/*
 * Checks how a staff transaction is described: its label, icon and total for different mixes of
 * cash, card and online money, then its info text and where a tap leads. The fixtures at the top
 * are plain transaction types, and `transaction` wraps one in amounts and a fixed time. The second
 * test runs a single list of types through both the text and the action, so expected values are
 * matched by position.
 */
import { expect, test } from "vitest";
import { moneyFromNumber } from "../../../core/money.ts";
import { UTCTime } from "../../../core/utcTime.ts";
import { DeliveryJobId, OrderId } from "../../../model/ids.ts";
import type { Transaction, TransactionType } from "../../../model/staff/transactions.ts";
import { iconAttachMoney, iconCreditCard, iconLocalAtm } from "../../../ui/icons.ts";
import {
  settlementTotal,
  transactionDetailsAction,
  transactionInfoText,
  transactionKindLabel,
  transactionPaymentIcon,
} from "./settlementTransaction.ts";

const order: TransactionType = { tag: "Order", orderId: OrderId(7), shortId: "P7" };
/**
 * The order is known by id but has no short id, which is the case where the text has to fall back
 * to a question mark.
 */
const job = { deliveryJobId: DeliveryJobId(3), mOrderId: OrderId(8), orderShortId: undefined, tripDisplayedId: 12 };
const delivery: TransactionType = { tag: "Delivery", ...job };
const withdrawal: TransactionType = { tag: "Withdrawal" };
const settlement: TransactionType = { tag: "Settlement" };

/**
 * Amounts are given as cash, card, online, and those left off the end are zero: `[-50]` is 50 in
 * cash going out.
 */
const transaction = (transactionType: TransactionType, [cash = 0, card = 0, online = 0]: readonly number[] = []) => ({
  amountCash: moneyFromNumber(cash),
  amountCard: moneyFromNumber(card),
  amountOnline: moneyFromNumber(online),
  createdAt: UTCTime("2024-03-05T12:00Z"),
  transactionType,
});
/**
 * Icons become words, so that a failed comparison can be read.
 */
const icons = new Map([
  [iconAttachMoney, "cash"],
  [iconCreditCard, "card"],
  [iconLocalAtm, "other"],
]);
/**
 * Amounts are held in hundredths, so dividing by 100 gives back the figures used in the table.
 */
const shown = (one: Transaction) => [
  transactionKindLabel(one),
  icons.get(transactionPaymentIcon(one)),
  settlementTotal(one) / 100,
];

// The signs matter for the total but not for the label: -10 in cash and 10 by card are still mixed
// payments, though they add up to 0. Likewise -20 and 5 make -15, expected as 15.
test.each<[TransactionType, readonly number[], readonly [label: string, icon: string, total: number]]>([
  [order, [-10, 10], ["Mixed payments", "other", 0]],
  [order, [20, 0, 5], ["Cash payments", "cash", 25]],
  [order, [0, 20], ["Card payments", "card", 20]],
  [delivery, [0, 0, 20], ["Online payments", "other", 20]],
  [order, [], ["Other payments", "other", 0]],
  [withdrawal, [-50], ["Cash withdrawal", "cash", 50]],
  [settlement, [-20, 5], ["Mixed settlement", "other", 15]],
  [settlement, [-20], ["Cash settlement", "cash", 20]],
  [settlement, [0, -20], ["Card payments settlement", "card", 20]],
  [settlement, [0, 0, 20], ["Other settlement", "other", 20]],
])("%o with %o", (type, amounts, expected) => {
  expect(shown(transaction(type, amounts))).toEqual(expected);
});

test("a transaction names what was paid, and leads there", () => {
  const types = [order, { ...order, shortId: undefined }, delivery, { ...delivery, mOrderId: undefined }, settlement];
  const texts = ["Order #P7", "Order #7", "Trip 12, Order #?", "Trip 12, Order #?", undefined];
  expect(types.map((type) => transactionInfoText(transaction(type)))).toEqual(texts);

  // Records which callback each type calls, with or without access to delivery jobs. A fresh list
  // for each type keeps the calls apart, and an empty string means that nothing was opened.
  const opened = (dispatches: boolean) =>
    types.map((type) => {
      const calls: string[] = [];
      transactionDetailsAction(transaction(type), {
        goToOrderDetails: (id) => calls.push(`order ${id}`),
        goToDeliveryJobDetails: dispatches ? (id) => calls.push(`job ${id}`) : undefined,
      });
      return calls.join();
    });
  expect(opened(true)).toEqual(["order 7", "order 7", "job 3", "job 3", ""]);
  // Without access a delivery falls back to its order, and without a known order it opens nothing.
  expect(opened(false)).toEqual(["order 7", "order 7", "order 8", "", ""]);
});
