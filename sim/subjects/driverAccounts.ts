import { add, additiveNegate, additiveSum, noMoney } from "../../src/core/money.ts";
import type { Money } from "../../src/core/money.ts";
import type { Trip } from "../../src/model/delivery/deliveryJob.ts";
import type { DriverAccountHistory } from "../../src/model/delivery/deliveryRequests.ts";
import type { AccountTransaction, TripTransactionType } from "../../src/model/delivery/driverAccount.ts";
import { TransactionId } from "../../src/model/ids.ts";
import type { StaffId } from "../../src/model/ids.ts";
import { jobsOfTrip } from "../deliveryJobs.ts";
import type { Subject } from "../subject.ts";
import type { World } from "../world.ts";

const accountOf = ({ driverAccounts }: World, driver: StaffId): DriverAccountHistory =>
  driverAccounts.get(driver) ?? { balance: noMoney, lastEarningsCalculated: undefined, transactions: [] };

/** Writes an entry, by default one of now, and gives the account as it is then. */
export function addTransaction(
  world: World,
  entry: Omit<AccountTransaction, "createdAt" | "transactionId">,
  createdAt = world.now(),
): DriverAccountHistory {
  const { driverId, amount, transactionType: type } = entry;
  const { balance, lastEarningsCalculated, transactions } = accountOf(world, driverId);
  const transactionId = TransactionId(driverId * 1000 + transactions.length);
  const account = {
    balance: add(balance, amount),
    lastEarningsCalculated: type.tag === "CalculatedEarnings" ? createdAt : lastEarningsCalculated,
    transactions: [...transactions, { ...entry, createdAt, transactionId }],
  };
  world.driverAccounts.set(driverId, account);
  return account;
}

/** What the platform books once a trip is over: its driver owes what he took, by card until the bank has confirmed it. */
export function bookTrip(world: World, { displayedId, driverId, id: tripId }: Trip): void {
  const paid = jobsOfTrip(world, tripId).flatMap(({ status }) => (status.tag === "Delivered" ? status : []));
  const enter = (tripTransactionType: TripTransactionType, amount: Money): void =>
    void addTransaction(world, {
      amount,
      driverId: driverId!,
      note: undefined,
      transactionType: { tag: "TripTransaction", amountsList: [], displayedId, tripId, tripTransactionType },
    });
  const byCard = additiveSum(paid.map(({ paidByCard }) => paidByCard));
  enter("CashPayments", additiveNegate(additiveSum(paid.map(({ paidInCash }) => paidInCash))));
  enter("CardPayments", additiveNegate(byCard));
  enter("CardPaymentsConfirmation", byCard);
}

export const driverAccounts: Subject = {
  answers: {
    getDriverAccountHistory: ({ driverId }, { world }) => accountOf(world, driverId),
    createNewDriverTransaction: (entry, { world }) =>
      entry.amount === 0
        ? { ok: false, error: [{ message: "An entry needs an amount", path: ["amount"] }] }
        : { ok: true, value: addTransaction(world, entry) },
  },
};
