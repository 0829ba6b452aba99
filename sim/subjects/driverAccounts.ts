import { add } from "../../src/core/money.ts";
import type { DriverAccountHistory } from "../../src/model/delivery/deliveryRequests.ts";
import type { AccountTransaction } from "../../src/model/delivery/driverAccount.ts";
import { TransactionId } from "../../src/model/ids.ts";
import type { StaffId } from "../../src/model/ids.ts";
import { moneyFromNumber } from "../../src/core/money.ts";
import type { Subject } from "../subject.ts";
import type { World } from "../world.ts";

const accountOf = ({ driverAccounts }: World, driver: StaffId): DriverAccountHistory =>
  driverAccounts.get(driver) ?? { balance: moneyFromNumber(0), lastEarningsCalculated: undefined, transactions: [] };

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

export const driverAccounts: Subject = {
  answers: {
    getDriverAccountHistory: ({ driverId }, { world }) => accountOf(world, driverId),
    createNewDriverTransaction: (entry, { world }) =>
      entry.amount === 0
        ? { ok: false, error: [{ message: "An entry needs an amount", path: ["amount"] }] }
        : { ok: true, value: addTransaction(world, entry) },
  },
};
