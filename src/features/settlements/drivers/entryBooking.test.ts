import { expect, test } from "vitest";
import type { Backend } from "../../../backend/backend.ts";
import { handClock } from "../../../core/handClock.fixture.ts";
import { additiveSum, moneyFromNumber } from "../../../core/money.ts";
import type { Money } from "../../../core/money.ts";
import type { CreateNewDriverTransactionRequest as Entry } from "../../../model/delivery/deliveryRequests.ts";
import type { AccountTransaction } from "../../../model/delivery/driverAccount.ts";
import { StaffId, TransactionId } from "../../../model/ids.ts";
import { noon } from "../../delivery/deliveries.fixture.ts";
import { entryBooking } from "./entryBooking.ts";

const { signal } = new AbortController();
const fuel: Entry = {
  driverId: StaffId(1),
  amount: moneyFromNumber(50.05),
  note: "Paliwo",
  transactionType: { tag: "Expense" },
};

/** What becomes of a call: it is made so many times, then answered or not. Or it is refused, or only when repeated. */
type Fate = { readonly times: number; readonly isLost: boolean } | "refused" | "repeatRefused";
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
      if (fate === "repeatRefused") enter(entry);
      if (typeof fate === "string") return { ok: true, value: { ok: false, error: [{ message: "Closed", path: [] }] } };
      for (let i = 0; i < fate.times; i++) enter(entry);
      return fate.isLost ? lost : { ok: true, value: { ok: true, value: account() } };
    },
  };
  const { timer, pass } = handClock();
  const book = entryBooking({ backend, driverId: fuel.driverId, timer });
  async function bookPatiently(entry = fuel, owed?: Money) {
    const booked = book(entry, owed, signal);
    await pass(30_000);
    return booked;
  }
  return { entries, book: bookPatiently };
}

test.each<[string, Fate[], boolean[]?]>([
  ["answered", [answered]],
  ["whose answer is lost", [{ times: 1, isLost: true }]],
  ["whose answer is lost with the connection", [{ times: 1, isLost: true }], [true, false, false]],
  ["that the browser has repeated, which was refused", ["repeatRefused"]],
])("a call %s leaves the account with one more entry", async (_, fates, online) => {
  const { book } = open(fates, online);
  expect(await book()).toMatchObject({ ok: true, value: { account: { balance: 10_010 }, timesToCheck: undefined } });
});

test.each([false, true])(
  "an entry that comes twice is told, and stays: it may be a colleague's (answer lost: %s)",
  async (isLost) => {
    const { book, entries } = open([{ times: 2, isLost }]);
    expect(await book()).toMatchObject({ ok: true, value: { account: { balance: 15_015 }, timesToCheck: 2 } });
    expect(entries).toHaveLength(3);
  },
);

test("after a failure that nobody can look into, the same entry isn't made again, another one is", async () => {
  const unknown: Fate = { times: 1, isLost: true };
  const cutOff = [true, false, false, false];
  const { book, entries } = open([unknown, unknown], [...cutOff, ...cutOff]);
  const washing = { ...fuel, note: "Myjnia" };
  expect(await book()).toEqual({ ok: false, error: { tag: "Failed", contents: "offline" } });
  expect(await book(washing)).toMatchObject({ ok: false });
  expect(await book()).toMatchObject({ ok: true, value: { account: { balance: 15_015 }, timesToCheck: 1 } });
  expect(await book()).toMatchObject({ ok: true, value: { account: { balance: 20_020 } } }); // wanted once more
  expect(entries.map(({ note }) => note)).toEqual(["Paliwo", "Paliwo", "Myjnia", "Paliwo"]);
});

test("of two people who settle the same balance, the second enters nothing and gets the new one", async () => {
  const { book, entries } = open([]);
  const owed = moneyFromNumber(50.05);
  const paidOut: Entry = { ...fuel, amount: moneyFromNumber(-50.05), transactionType: { tag: "SettlementCash" } };
  expect(await book(paidOut, owed)).toMatchObject({ ok: true, value: { account: { balance: 0 } } });
  const colleague = { ...paidOut, note: "Ewa" };
  expect(await book(colleague, owed)).toMatchObject({ error: { tag: "BalanceChanged", account: { balance: 0 } } });
  expect(entries).toHaveLength(2);
});

test("without a connection nothing is sent; a refusal is handed on", async () => {
  const { book, entries } = open(["refused"], [false]);
  expect(await book()).toMatchObject({ error: { tag: "Failed" } });
  expect(await book()).toMatchObject({ error: { tag: "Refused" } });
  expect(entries).toHaveLength(1);
});
