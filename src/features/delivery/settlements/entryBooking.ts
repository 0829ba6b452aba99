import type { Backend } from "../../../backend/backend.ts";
import { additiveNegate, Money } from "../../../core/money.ts";
import type { Result } from "../../../core/result.ts";
import { equal, optional, record, string } from "../../../core/schema.ts";
import type {
  CreateNewDriverTransactionRequest as Entry,
  DriverAccountHistory,
} from "../../../model/delivery/deliveryRequests.ts";
import { AccountTransactionType } from "../../../model/delivery/driverAccount.ts";
import type { AccountTransaction } from "../../../model/delivery/driverAccount.ts";
import type { TransactionId } from "../../../model/ids.ts";
import { commandResult } from "../deliveryCommands.ts";
import type { CommandFailure } from "../deliveryCommands.ts";

type Booked = Result<DriverAccountHistory, CommandFailure>;
const contents = record({ amount: Money, note: optional(string), transactionType: AccountTransactionType });

type Accounts = Pick<Backend, "createNewDriverTransaction" | "getDriverAccountHistory">;
/**
 * Puts entries on one driver's account, each once, and gives the account as it is then. An answer may get lost, and a browser
 * repeats a call whose connection breaks before it: what has come of an entry only the account knows. `tell` hears of an
 * entry that is there twice and stays so.
 */
export function entryBooking(backend: Accounts, tell: (failure: CommandFailure) => void) {
  /** The last entry whose fate isn't known, and what stood on the account before it. */
  let open: { readonly entry: Entry; readonly known: ReadonlySet<TransactionId> } | undefined;

  const send = async (entry: Entry, signal: AbortSignal): Promise<Booked> =>
    commandResult(await backend.createNewDriverTransaction(entry, signal));
  async function look({ driverId }: Entry, signal: AbortSignal): Promise<Booked> {
    const answer = await backend.getDriverAccountHistory({ driverId }, signal);
    return answer.ok ? answer : { ok: false, error: { tag: "Failed", contents: answer.error } };
  }

  return async (entry: Entry, signal: AbortSignal): Promise<Booked> => {
    const before = await look(entry, signal);
    if (!before.ok) return before;
    const known =
      open && equal(contents, open.entry, entry)
        ? open.known
        : new Set(before.value.transactions.map((one) => one.transactionId));
    const copies = ({ transactions }: DriverAccountHistory): readonly AccountTransaction[] =>
      transactions.filter((one) => !known.has(one.transactionId) && equal(contents, one, entry));

    open = { entry, known };
    let account = copies(before.value).length > 0 ? before : await send(entry, signal);
    if (!account.ok && account.error.tag === "Failed") {
      const now = await look(entry, signal);
      if (now.ok && copies(now.value).length > 0) account = now;
    }
    if (account.ok || account.error.tag === "Refused") open = undefined;
    if (!account.ok) return account;
    if (copies(account.value).length < 2) return account;
    const corrected = await send({ ...entry, amount: additiveNegate(entry.amount) }, signal);
    if (corrected.ok) return corrected;
    tell(corrected.error);
    return account;
  };
}
