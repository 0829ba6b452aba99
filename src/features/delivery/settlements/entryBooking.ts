import type { Backend } from "../../../backend/backend.ts";
import { additiveNegate, Money, scale } from "../../../core/money.ts";
import type { Result } from "../../../core/result.ts";
import { equal, optional, record, string } from "../../../core/schema.ts";
import { delay } from "../../../core/timer.ts";
import type { Timer } from "../../../core/timer.ts";
import type {
  CreateNewDriverTransactionRequest as Entry,
  DriverAccountHistory,
} from "../../../model/delivery/deliveryRequests.ts";
import { AccountTransactionType } from "../../../model/delivery/driverAccount.ts";
import type { TransactionId } from "../../../model/ids.ts";
import { commandResult } from "../deliveryCommands.ts";
import type { CommandFailure } from "../deliveryCommands.ts";

type Booked = Result<DriverAccountHistory, CommandFailure>;
const contents = record({ amount: Money, note: optional(string), transactionType: AccountTransactionType });

interface Attempt {
  readonly entry: Entry;
  /** What stood on the account before. */
  readonly known: ReadonlySet<TransactionId>;
}
/** How often the entry has come on the account since, less what has been booked back. */
function timesBooked({ entry, known }: Attempt, { transactions }: DriverAccountHistory): number {
  const added = transactions.filter((one) => !known.has(one.transactionId));
  const count = (amount: Money): number => added.filter((one) => equal(contents, one, { ...entry, amount })).length;
  return count(entry.amount) - count(additiveNegate(entry.amount));
}

/** While the account can't be read: so many milliseconds until the next look, and the one after it. */
const pauses = [1000, 3000];
const corrections = 4;

interface EntryBookingEnv {
  readonly backend: Pick<Backend, "createNewDriverTransaction" | "getDriverAccountHistory">;
  readonly timer: Timer;
  /** Hears of an entry that is there so many times in place of once, and stays so. */
  readonly tell: (entry: Entry, times: number) => void;
}
/**
 * Puts entries on one driver's account, each once, and gives the account as it is then. An answer may get lost, and a browser
 * repeats a call whose connection breaks before it: what has come of an entry only the account knows.
 */
export function entryBooking({ backend, timer, tell }: EntryBookingEnv) {
  /** Those whose fate nobody knows. */
  let open: readonly Attempt[] = [];

  async function look({ driverId }: Entry, signal: AbortSignal): Promise<Booked> {
    const answer = await backend.getDriverAccountHistory({ driverId }, signal);
    return answer.ok ? answer : { ok: false, error: { tag: "Failed", contents: answer.error } };
  }
  /** Also what is refused may be there: a repeated call meets the first one's effect. */
  async function send(
    entry: Entry,
    isThere: (account: DriverAccountHistory) => boolean,
    signal: AbortSignal,
  ): Promise<Booked> {
    const answer = commandResult(await backend.createNewDriverTransaction(entry, signal));
    if (answer.ok) return answer;
    let now = await look(entry, signal);
    for (const pause of pauses) {
      if (now.ok) break;
      await delay(timer, pause, signal);
      now = await look(entry, signal);
    }
    return now.ok && isThere(now.value) ? now : answer;
  }

  /** Books back what is there too often. That may be lost or repeated as well. */
  async function correct(
    attempt: Attempt,
    account: DriverAccountHistory,
    left: number,
    signal: AbortSignal,
  ): Promise<DriverAccountHistory> {
    const times = timesBooked(attempt, account);
    if (times === 1) return account;
    if (left === 0) {
      tell(attempt.entry, times);
      return account;
    }
    const sign = times > 1 ? -1 : 1;
    const hasHelped = (now: DriverAccountHistory): boolean => sign * (timesBooked(attempt, now) - times) > 0;
    const amount = scale(sign, attempt.entry.amount);
    const corrected = await send({ ...attempt.entry, amount }, hasHelped, signal);
    const isHopeful = corrected.ok ? hasHelped(corrected.value) : corrected.error.tag === "Failed";
    return correct(attempt, corrected.ok ? corrected.value : account, isHopeful ? left - 1 : 0, signal);
  }

  return async (entry: Entry, signal: AbortSignal): Promise<Booked> => {
    const before = await look(entry, signal);
    if (!before.ok) return before;
    const known = new Set(before.value.transactions.map((one) => one.transactionId));
    const attempt = open.find((one) => equal(contents, one.entry, entry)) ?? { entry, known };
    const others = open.filter((one) => one !== attempt);
    open = [...others, attempt];
    const isThere = (account: DriverAccountHistory): boolean => timesBooked(attempt, account) > 0;
    const booked = isThere(before.value) ? before : await send(entry, isThere, signal);
    if (!booked.ok) {
      if (booked.error.tag === "Refused") open = others;
      return booked;
    }
    open = []; // staff see now what has come of the others
    if (timesBooked(attempt, booked.value) < 2) return booked;
    return { ok: true, value: await correct(attempt, booked.value, corrections, signal) };
  };
}
