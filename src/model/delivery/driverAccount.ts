import { seconds } from "../../core/containers.ts";
import { Money } from "../../core/money.ts";
import { array, enumeration, int, number, optional, record, sum, string } from "../../core/schema.ts";
import type { Schema, SumOf, TypeOf } from "../../core/schema.ts";
import { UTCTime } from "../../core/utcTime.ts";
import { StaffId, TransactionId, TripId } from "../ids.ts";

export const TripTransactionType = enumeration(["CashPayments", "CardPayments", "CardPaymentsConfirmation"]);
export type TripTransactionType = TypeOf<typeof TripTransactionType>;

const tripSubtransaction = record({ subamount: Money, timestamp: optional(UTCTime) });
/** One payment collected on a trip. */
export interface TripSubtransaction extends TypeOf<typeof tripSubtransaction> {}
export const TripSubtransaction: Schema<TripSubtransaction> = tripSubtransaction;

const earningsInput = record({
  deliveryFees: Money,
  manualAdjustment: Money,
  totalDeliveryJobs: int,
  totalDistance: number,
  totalTimeHoliday: seconds,
  totalTimeWorkday: seconds,
  totalTrips: int,
});
/** What a driver did in a period; the distance is in kilometres. */
export interface EarningsInput extends TypeOf<typeof earningsInput> {}
export const EarningsInput: Schema<EarningsInput> = earningsInput;

const linearFormula = record({
  deliveryFeesPercentage: optional(int),
  deliveryJobRate: optional(Money),
  distanceRate: optional(Money),
  holidayHourRate: optional(Money),
  tripRate: optional(Money),
  workdayHourRate: optional(Money),
});
/** What a driver earns for each of the quantities. */
export interface LinearFormula extends TypeOf<typeof linearFormula> {}
export const LinearFormula: Schema<LinearFormula> = linearFormula;

const period = record({ from: UTCTime, to: UTCTime });
export interface Period extends TypeOf<typeof period> {}
export const Period: Schema<Period> = period;

const accountTransactionType = sum({
  SettlementCash: [],
  SettlementKind: [],
  Expense: [],
  Deposit: [],
  Loan: [],
  TripTransaction: {
    amountsList: array(TripSubtransaction),
    displayedId: int,
    tripId: TripId,
    tripTransactionType: TripTransactionType,
  },
  CalculatedEarnings: { formula: LinearFormula, formulaName: string, input: EarningsInput, period: Period },
});
/** The first five are entered by hand, the other two made by the backend. */
export type AccountTransactionType = SumOf<typeof accountTransactionType>;
export const AccountTransactionType: Schema<AccountTransactionType> = accountTransactionType;

const accountTransaction = record({
  amount: Money,
  createdAt: UTCTime,
  driverId: StaffId,
  note: optional(string),
  transactionId: TransactionId,
  transactionType: AccountTransactionType,
});
/** One entry of a driver's account with the restaurant. */
export interface AccountTransaction extends TypeOf<typeof accountTransaction> {}
export const AccountTransaction: Schema<AccountTransaction> = accountTransaction;
