import type { Backend } from "../../../backend/backend.ts";
import { Money } from "../../../core/money.ts";
import type { Result } from "../../../core/result.ts";
import { equal, optional, record, string } from "../../../core/schema.ts";
import { delay } from "../../../core/timer.ts";
import type { Timer } from "../../../core/timer.ts";
import type {
  CreateNewDriverTransactionRequest,
  DriverAccountHistory,
} from "../../../model/delivery/deliveryRequests.ts";
import { AccountTransactionType } from "../../../model/delivery/driverAccount.ts";
import type { StaffId, TransactionId } from "../../../model/ids.ts";
import { commandResult } from "../../delivery/deliveryCommands.ts";
import type { CommandFailure } from "../../delivery/deliveryCommands.ts";

export type NewEntry = Omit<CreateNewDriverTransactionRequest, "driverId">;
const contents = record({ amount: Money, note: optional(string), transactionType: AccountTransactionType });

interface Booked {
  /** As it is now. */
  readonly account: DriverAccountHistory;
  /** How often the entry has come on it, where that may be too often or too rarely and staff have to check it. */
  readonly timesToCheck: number | undefined;
}

/** What staff saw owed when they settled is owed no more: nothing has been entered. */
interface BalanceChanged {
  readonly tag: "BalanceChanged";
  readonly account: DriverAccountHistory;
}
export type BookingFailure = BalanceChanged | CommandFailure;

interface EntryBookingEnv {
  readonly backend: Pick<Backend, "createNewDriverTransaction" | "getDriverAccountHistory">;
  readonly driverId: StaffId;
  readonly timer: Timer;
}
/** Milliseconds between one look at the account and the next, while it can't be read. */
const pauses = [1000, 3000];

/**
 * Puts entries on a driver's account. Answers get lost, and a browser repeats a call whose connection breaks before the answer:
 * what has come of an entry only the account knows. It doesn't tell a repeated one from a colleague's, so nothing is ever taken
 * back here.
 */
export function entryBooking({ backend, driverId, timer }: EntryBookingEnv) {
  /** What stood on the account before a call that failed. An entry that has come since isn't sent again. */
  let knownBeforeFailure: ReadonlySet<TransactionId> | undefined;

  async function look(signal: AbortSignal): Promise<Result<DriverAccountHistory, CommandFailure>> {
    const answer = await backend.getDriverAccountHistory({ driverId }, signal);
    return answer.ok ? answer : { ok: false, error: { tag: "Failed", contents: answer.error } };
  }
  async function lookPatiently(signal: AbortSignal): ReturnType<typeof look> {
    for (const pause of pauses) {
      const account = await look(signal);
      if (account.ok) return account;
      await delay(timer, pause, signal);
    }
    return look(signal);
  }

  /** `owed` is the balance that a settlement is about. */
  return async (
    entry: NewEntry,
    owed: Money | undefined,
    signal: AbortSignal,
  ): Promise<Result<Booked, BookingFailure>> => {
    const before = await look(signal);
    if (!before.ok) return before;
    const known = knownBeforeFailure ?? new Set(before.value.transactions.map((one) => one.transactionId));
    const timesOn = ({ transactions }: DriverAccountHistory): number =>
      transactions.filter((one) => !known.has(one.transactionId) && equal(contents, one, entry)).length;
    function booked(account: DriverAccountHistory, isSure = timesOn(account) < 2): Result<Booked, never> {
      knownBeforeFailure = undefined; // staff see now what has come of everything
      return { ok: true, value: { account, timesToCheck: isSure ? undefined : timesOn(account) } };
    }

    if (timesOn(before.value) > 0) return booked(before.value, false);
    if (owed !== undefined && owed !== before.value.balance) {
      return { ok: false, error: { tag: "BalanceChanged", account: before.value } };
    }
    const answer = commandResult(await backend.createNewDriverTransaction({ ...entry, driverId }, signal));
    if (answer.ok) return booked(answer.value);
    const after = await lookPatiently(signal); // also after a refusal: it may only be the repeated call's
    if (after.ok && timesOn(after.value) > 0) return booked(after.value);
    if (answer.error.tag === "Failed") knownBeforeFailure = known;
    return answer;
  };
}
