import { Day } from "../../core/day.ts";
import { Money } from "../../core/money.ts";
import { array, enumeration, int, optional, record, sum, string } from "../../core/schema.ts";
import type { Schema, SumOf, TypeOf } from "../../core/schema.ts";
import { set } from "../../core/sortedMap.ts";
import { UTCTime } from "../../core/utcTime.ts";
import { DeliveryJobId, OrderId, RestaurantId, StaffId } from "../ids.ts";

export const TransactionDiscriminant = enumeration(["Order", "Delivery", "Withdrawal", "Settlement"]);
export type TransactionDiscriminant = TypeOf<typeof TransactionDiscriminant>;

/** The kinds of transactions that a summary counts. */
export const TransactionFilter = set(TransactionDiscriminant);
export type TransactionFilter = TypeOf<typeof TransactionFilter>;

const transactionType = sum({
  Order: { orderId: OrderId, shortId: optional(string) },
  Delivery: {
    deliveryJobId: DeliveryJobId,
    mOrderId: optional(OrderId),
    orderShortId: optional(string),
    tripDisplayedId: int,
  },
  Withdrawal: [],
  Settlement: [],
});
export type TransactionType = SumOf<typeof transactionType>;
export const TransactionType: Schema<TransactionType> = transactionType;

const amounts = { amountCard: Money, amountCash: Money, amountOnline: Money };

const transaction = record({ ...amounts, createdAt: UTCTime, transactionType: TransactionType });
export interface Transaction extends TypeOf<typeof transaction> {}
export const Transaction: Schema<Transaction> = transaction;

const staffTransactionSummary = record({ ...amounts, staffId: StaffId, staffName: string });
export interface StaffTransactionSummary extends TypeOf<typeof staffTransactionSummary> {}
export const StaffTransactionSummary: Schema<StaffTransactionSummary> = staffTransactionSummary;

const scope = { reportingDay: Day, restaurantId: RestaurantId, transactionFilter: TransactionFilter };

const getRestaurantTransactionSummary = record(scope);
export interface GetRestaurantTransactionSummaryWithFilter extends TypeOf<typeof getRestaurantTransactionSummary> {}
export const GetRestaurantTransactionSummaryWithFilter: Schema<GetRestaurantTransactionSummaryWithFilter> =
  getRestaurantTransactionSummary;

const restaurantTransactionSummary = record({ summary: array(StaffTransactionSummary) });
export interface RestaurantTransactionSummary extends TypeOf<typeof restaurantTransactionSummary> {}
export const RestaurantTransactionSummary: Schema<RestaurantTransactionSummary> = restaurantTransactionSummary;

const getStaffTransactions = record({ ...scope, staffId: StaffId });
export interface GetStaffTransactionsWithFilter extends TypeOf<typeof getStaffTransactions> {}
export const GetStaffTransactionsWithFilter: Schema<GetStaffTransactionsWithFilter> = getStaffTransactions;

const staffTransactions = record({ summary: StaffTransactionSummary, transactions: array(Transaction) });
export interface StaffTransactions extends TypeOf<typeof staffTransactions> {}
export const StaffTransactions: Schema<StaffTransactions> = staffTransactions;
