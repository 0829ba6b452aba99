import { expect, test } from "vitest";
import type { Backend } from "../../../backend/backend.ts";
import { additiveSum, moneyFromNumber } from "../../../core/money.ts";
import type { CreateNewDriverTransactionRequest as Entry } from "../../../model/delivery/deliveryRequests.ts";
import type { AccountTransaction } from "../../../model/delivery/driverAccount.ts";
import { StaffId, TransactionId } from "../../../model/ids.ts";
import { noon } from "../deliveries.fixture.ts";
import { entryBooking } from "./entryBooking.ts";

const { signal } = new AbortController();
const fuel: Entry = {
  driverId: StaffId(1),
  amount: moneyFromNumber(50.05),
  note: "Paliwo",
  transactionType: { tag: "Expense" },
};

/** What becomes of a call: it is made so many times, then answered or not. */
type Fate = { readonly times: number; readonly isLost: boolean } | "refused";
const answered: Fate = { times: 1, isLost: false };

/** An account with one entry like the new one. `online` says which of the looks at it succeed. */
function open(fates: Fate[], online: boolean[] = []) {
  const entries: AccountTransaction[] = [];
  const enter = (entry: Entry): void =>
    void entries.push({ ...entry, createdAt: noon, transactionId: TransactionId(entries.length) });
  enter(fuel);
  const account = () => ({
    balance: additiveSum(entries.map(({ amount }) => amount)),
    lastEarningsCalculated: undefined,
    transactions: [...entries],
  });
  const lost = { ok: false, error: "offline" } as const;
  const backend: Pick<Backend, "createNewDriverTransaction" | "getDriverAccountHistory"> = {
    getDriverAccountHistory: async () => ((online.shift() ?? true) ? { ok: true, value: account() } : lost),
    async createNewDriverTransaction(entry) {
      const fate = fates.shift() ?? answered;
      if (fate === "refused") return { ok: true, value: { ok: false, error: [{ message: "Closed", path: [] }] } };
      for (let i = 0; i < fate.times; i++) enter(entry);
      return fate.isLost ? lost : { ok: true, value: { ok: true, value: account() } };
    },
  };
  const told: unknown[] = [];
  const book = entryBooking(backend, (failure) => told.push(failure));
  return { told, entries, book: (entry = fuel) => book(entry, signal) };
}
const balances = (entries: readonly AccountTransaction[]): readonly number[] => entries.map(({ amount }) => amount);

test.each<[string, Fate]>([
  ["answered", answered],
  ["whose answer is lost", { times: 1, isLost: true }],
  ["that the browser has repeated", { times: 2, isLost: false }],
  ["that the browser has repeated in vain", { times: 2, isLost: true }],
])("a call %s leaves the account with one more entry of that amount", async (_, fate) => {
  const { book, told } = open([fate]);
  const booked = await book();
  expect([booked.ok && booked.value.balance, told]).toEqual([10_010, []]);
});

test("after a failure that nobody can look into, the same entry isn't made again, another one is", async () => {
  const { book, entries } = open([{ times: 1, isLost: true }], [true, false]);
  expect(await book()).toEqual({ ok: false, error: { tag: "Failed", contents: "offline" } });
  expect(await book()).toMatchObject({ ok: true, value: { balance: 10_010 } });
  expect(await book()).toMatchObject({ ok: true, value: { balance: 15_015 } }); // wanted once more
  expect(balances(entries)).toEqual([5005, 5005, 5005]);
});

test("without a connection nothing is sent; a refusal is handed on", async () => {
  const { book, entries } = open(["refused"], [false]);
  expect(await book()).toMatchObject({ error: { tag: "Failed" } });
  expect(await book()).toMatchObject({ error: { tag: "Refused" } });
  expect(entries).toHaveLength(1);
});

test("staff hear of a second entry that can't be taken back", async () => {
  const { book, told } = open([{ times: 2, isLost: false }, "refused"]);
  expect(await book()).toMatchObject({ ok: true, value: { balance: 15_015 } });
  expect(told).toMatchObject([{ tag: "Refused" }]);
});
