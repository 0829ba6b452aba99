/*
 * Plays the driver's account page against a small backend kept in memory, and checks sums, dialogs
 * and what gets sent. open holds the list of transactions: requests from the page add to it, and
 * enterElsewhere adds to it behind the page's back, which is how tests make the page's knowledge
 * stale. Backend calls and reported errors land in heard in one sequence, so a test can tell what
 * came last and that nothing was sent. The helpers for signs, days and earnings are tested
 * directly, without a page.
 */
import { expect, test } from "vitest";
import { userEvent } from "vitest/browser";
import type { TZLabel } from "../../../core/localDateTime.ts";
import { additiveSum, moneyFromNumber } from "../../../core/money.ts";
import { UTCTime } from "../../../core/utcTime.ts";
import { sendInTurn, whenTurnsEnd } from "../../../device/windowLocks.ts";
import type { CreateNewDriverTransactionRequest } from "../../../model/delivery/deliveryRequests.ts";
import type { AccountTransaction, AccountTransactionType } from "../../../model/delivery/driverAccount.ts";
import { StaffId, TransactionId, TripId } from "../../../model/ids.ts";
import {
  buildPage,
  byId,
  dialogOpened,
  drawn,
  find,
  lines,
  noDialog,
  pressId,
  soon,
  texts,
} from "../../../ui/testPage.fixture.ts";
import { minutesFromNoon, noon } from "../../delivery/deliveries.fixture.ts";
import { deliverySession, lost, refused } from "../../delivery/deliveryPages.fixture.ts";
import { driverSettlementsPage, transactionsByDay } from "./driverSettlementsPage.ts";
import { signedTransactionAmount } from "./newTransaction.ts";
import { settlementsSummaryPage } from "./settlementsSummaryPage.ts";
import { earningsRows } from "./transactionDetails.ts";
import { transactionTypeText } from "./transactionTexts.ts";

/**
 * Sums are written in złoty here and kept in hundredths, so zloty(20) is 2000.
 */
const zloty = moneyFromNumber;
const jan = StaffId(2);
/**
 * By default an expense of Jan's at noon. A negative amount is what the driver owes the
 * restaurant. Passing undefined as the type keeps the default while fields are given.
 */
const entry = (
  id: number,
  amount: number,
  transactionType: AccountTransactionType = { tag: "Expense" },
  fields: Partial<AccountTransaction> = {},
): AccountTransaction => ({
  amount: zloty(amount),
  createdAt: noon,
  driverId: jan,
  note: undefined,
  transactionId: TransactionId(id),
  transactionType,
  ...fields,
});
/**
 * The parts 20 and 10 make up the 30 of the entry that uses this. The second has no timestamp, so
 * the details show its amount without a time.
 */
const cashOnTrip = {
  tag: "TripTransaction",
  amountsList: [
    { subamount: zloty(20), timestamp: noon },
    { subamount: zloty(10), timestamp: undefined },
  ],
  displayedId: 4,
  tripId: TripId(14),
  tripTransactionType: "CashPayments",
} as const;

/**
 * The answer decides how the backend behaves: undefined lets it keep the account in memory,
 * refused turns down new transactions while the history can still be read, and anything else, such
 * as lost, is given to every request.
 */
function open(isDeliveryBillingAgent: boolean, entries: readonly AccountTransaction[], answer?: unknown) {
  const session = deliverySession({});
  let transactions = entries;
  // How many entries one request makes; repeatCalls sets it to 2, as if the request had arrived
  // twice.
  let times = 1;
  // Computed anew on each call, so the balance fits the entries of that moment: -30 and 12.50 make
  // -17.50, which the page words as the driver owing 17,50 zł.
  const account = () => {
    const balance = additiveSum(transactions.map(({ amount }) => amount));
    return { balance, lastEarningsCalculated: minutesFromNoon(-24 * 60), transactions };
  };
  const { heard } = session;
  session.test.answer = () => {
    // The request being answered is already the last thing heard.
    const [name, request] = heard.at(-1)!;
    if (answer !== undefined && (answer !== refused || name === "createNewDriverTransaction")) return answer;
    if (name === "getDriverAccountHistory") return { ok: true, value: account() };
    const made = { ...(request as CreateNewDriverTransactionRequest), createdAt: noon };
    // New ids go on from the length of the list, so entries given by a test must be numbered from
    // 0 without gaps to stay unique.
    for (let i = 0; i < times; i++) {
      transactions = [...transactions, { ...made, transactionId: TransactionId(transactions.length) }];
    }
    // The answer brings the whole account along, already with the new entry in it.
    return { ok: true, value: { ok: true, value: account() } };
  };
  const openMessageBox = session.hears("message");
  buildPage(() => driverSettlementsPage({ ...session, isDeliveryBillingAgent, openMessageBox }, jan));
  // The request for the latest transaction, or undefined when none was sent.
  const sent = (): unknown => heard.filter(([name]) => name === "createNewDriverTransaction").at(-1)?.[1];
  const enterElsewhere = (made: AccountTransaction): void => void (transactions = [...transactions, made]);
  const repeatCalls = (): void => void (times = 2);
  return {
    deliveryStore: session.deliveryStore,
    heard,
    sent,
    enterElsewhere,
    repeatCalls,
    replace: (given: unknown) => void (answer = given),
  };
}
const rows = (selector: string): readonly string[] => lines(selector, " | ");
const dialog = "[role=dialog].mdc-dialog--open";

test("the account shows who owes what, its entries and what each is made of", async () => {
  const note = "Zebra";
  open(true, [
    entry(0, -30, cashOnTrip, { createdAt: minutesFromNoon(-24 * 60) }),
    entry(1, 12.5, undefined, { note }),
  ]);
  await expect.poll(() => rows(".card")).toEqual(["Driver owes the restaurant | 17,50 zł | Last salary at 04.03.2025"]);
  expect(texts(".mdc-toolbar__title")).toEqual(["Jan Maria Kowalski"]);
  // The newest day comes first, though the entries were given oldest first.
  expect(texts(".section-header")).toEqual(["05.03.2025", "04.03.2025"]);
  expect(rows(".list__item")).toEqual(["Expense | Zebra | 12,50 zł", "Cash on delivery payments | Trip 4 | -30,00 zł"]);
  // The second row is the trip entry from the day before.
  document.querySelectorAll<HTMLElement>(".list__item")[1]!.click();
  await dialogOpened();
  expect(rows(`${dialog} tr`)).toEqual([
    "Dotyczy | Trip 4",
    "Płatności | 05.03.2025 13:00: 20,00 zł | 10,00 zł",
    "Amount | -30,00 zł",
    "Entered | 04.03.2025 13:00",
  ]);
  pressId("TransactionDetails.close");
  await noDialog();
});

test("a billing agent settles what the driver owes, once", async () => {
  const { heard, replace, sent } = open(true, [entry(0, -30.05)]);
  await soon(() => pressId("DriverSettlements.add"));
  await dialogOpened();
  // Nothing is chosen beforehand, so there is nothing to submit yet.
  expect(byId("SelectDialog.submit")).toBeDisabled();
  // The last choice is the cash settlement, as the type in the sent request confirms.
  find(`${dialog} li:last-child input`).click();
  pressId("SelectDialog.submit");
  await expect.poll(() => texts(`${dialog} p`)).toEqual(["Kierowca ma wpłacić 30,05 zł"]);
  // Submitting without an amount is answered at the field, and the dialog stays open.
  pressId("NewTransactionDialog.submit");
  expect(texts(`${dialog} .mdc-text-field-helper-text`)).toEqual(["Provide correct amount"]);
  await userEvent.fill(find(`${dialog} [data-field-id='NewTransactionDialog.amount'] input`), "30,05");

  const unchanged = heard.length;
  replace(lost);
  pressId("NewTransactionDialog.submit");
  await expect.poll(() => heard.at(-1)).toEqual(["networkError", "offline"]);
  // One is the request that got lost, the other the report of it; a transaction tried after that
  // would add a third.
  expect(heard).toHaveLength(unchanged + 2); // nothing has been sent
  replace(undefined);
  pressId("NewTransactionDialog.submit");
  // A second press straight after the first must not count: another entry would leave 30,05 zł in
  // the driver's favour instead of 0,00.
  pressId("NewTransactionDialog.submit");
  await noDialog();
  expect(rows(".card")).toEqual([expect.stringMatching(/^Restaurant owes the driver \| 0,00 zł/)]);
  // Both entries were made at noon, yet the settlement is on top: at equal times the later entry
  // comes first.
  expect(rows(".list__item")[0]).toBe("Settlement – cash deposit to the restaurant | 30,05 zł");
  // The amount is in hundredths and positive, because it has to cancel a balance of -3005.
  expect(sent()).toEqual({
    driverId: jan,
    amount: 3005,
    note: undefined,
    transactionType: { tag: "SettlementCash" },
  });
});

test("a settlement is about what is owed now, though the page has been open since before the last trip", async () => {
  const { enterElsewhere, heard, sent } = open(true, [entry(0, 20)]);
  await expect.poll(() => rows(".card")[0]).toMatch(/^Restaurant owes the driver \| 20,00 zł/);
  // 20 - 50.05 leaves -30.05. The page still shows 20,00 zł until the add button makes it read the
  // account again.
  enterElsewhere(entry(1, -50.05, cashOnTrip));
  pressId("DriverSettlements.add");
  await expect.poll(() => rows(".card")[0]).toMatch(/^Driver owes the restaurant \| 30,05 zł/);
  await dialogOpened();
  find(`${dialog} li:last-child input`).click();
  pressId("SelectDialog.submit");
  await expect.poll(() => texts(`${dialog} p`)).toEqual(["Kierowca ma wpłacić 30,05 zł"]);
  const amount = () => find("[data-field-id='NewTransactionDialog.amount'] input") as HTMLInputElement;
  await userEvent.fill(amount(), "30,05");

  // -30.05 + 40 is 9.95, so the direction turns and now the driver is to be paid.
  enterElsewhere(entry(2, 40));
  pressId("DriverSettlements.add");
  await expect.poll(() => texts("[role=dialog] p")).toEqual(["Do wypłaty kierowcy 9,95 zł"]);
  expect(amount().value).toBe(""); // it was meant for the other sum

  await userEvent.fill(amount(), "9,95");
  enterElsewhere(entry(3, -9.95)); // a colleague has settled it
  // The page still believes that 9,95 zł is due. Submitting looks at the account first and finds
  // 0.00, so it enters nothing, empties the field and shows the new sum.
  pressId("NewTransactionDialog.submit");
  await expect.poll(() => texts("[role=dialog] p")).toEqual(["Kierowca ma wpłacić 0,00 zł"]);
  expect([sent(), amount().value]).toEqual([undefined, ""]);
  expect(heard.at(-1)).toEqual(["networkError", expect.stringMatching("nothing has been entered")]);
});

/** Settles what the driver owes while his trip is still being finished. */
async function settleDuringTrip() {
  const page = open(true, [entry(0, -20)]);
  await expect.poll(() => rows(".card")[0]).toMatch(/^Driver owes the restaurant \| 20,00 zł/);
  pressId("DriverSettlements.add");
  await dialogOpened();
  find(`${dialog} li:last-child input`).click();
  pressId("SelectDialog.submit");
  await userEvent.fill(await soon(() => find("[data-field-id='NewTransactionDialog.amount'] input")), "20");
  // Replaced when the turn below begins. The return copies what finish holds by then, so the turn
  // must have started, or callers would get this empty function.
  let finish = (): void => {};
  // Takes the delivery store's turn and keeps it until finish is called, as an unfinished trip
  // would. Awaiting it here would wait forever.
  void sendInTurn(page.deliveryStore, () => new Promise<void>((resolve) => (finish = resolve)));
  // The settlement is submitted now but has to wait behind the turn that is held.
  pressId("NewTransactionDialog.submit");
  await drawn();
  return { ...page, finish };
}

test("a driver isn't settled without the trip that is still being finished", async () => {
  const { enterElsewhere, finish, heard, sent } = await settleDuringTrip();
  // The balance falls from -20 to -70.05 while the settlement waits. When its turn comes, the sum
  // of 20 no longer fits and nothing is sent.
  enterElsewhere(entry(1, -50.05, cashOnTrip));
  finish();
  await expect.poll(() => heard.at(-1)).toEqual(["networkError", expect.stringMatching("nothing has been entered")]);
  expect(sent()).toBeUndefined();
});

test("a settlement that waits for a trip is entered before somebody logs out", async () => {
  const { finish, sent } = await settleDuringTrip();
  // Asked for before finish, while the settlement is still queued, so it has to cover waiting
  // turns and not just the running one. The signal is never aborted.
  const closing = whenTurnsEnd(new AbortController().signal);
  finish();
  await closing;
  expect(sent()).toBeDefined();
});

test("everybody else enters expenses, for one of the reasons or another", async () => {
  const { heard, repeatCalls, replace, sent } = open(false, []);
  // Without isDeliveryBillingAgent there is no choice of type first; the dialog opens with the
  // amount and the reason.
  await soon(() => pressId("DriverSettlements.add"));
  await dialogOpened();
  const fill = (id: string, value: string) =>
    userEvent.fill(find(`${dialog} [data-field-id='NewTransactionDialog.${id}'] input`), value);
  await fill("amount", "20");
  const reason = find(`${dialog} select`);
  expect(texts(`${dialog} option`)).toEqual(["Paliwo", "Zakupy", "Myjnia", "Inne"]);
  // With this reason the note is typed in, and it is sent as typed.
  await userEvent.selectOptions(reason, "Inne");
  await fill("note", "Parking");
  // Just the new transaction is turned down. The dialog has to stay open, so that the same entry
  // can be tried again.
  replace(refused);
  pressId("NewTransactionDialog.submit");
  await expect.poll(() => heard.at(-1)![0]).toBe("networkError");
  expect(document.querySelector(dialog)).not.toBeNull();
  replace(undefined);
  // One press now yields two entries, and the message must say so: it counts what is new on the
  // account, not what was sent.
  repeatCalls();
  pressId("NewTransactionDialog.submit");
  await noDialog();
  const message = expect.stringMatching(/^New on the account: 2 × Expense 20,00 zł/);
  expect(heard.at(-1)).toEqual(["message", expect.objectContaining({ message })]);
  expect(sent()).toMatchObject({ amount: 2000, note: "Parking", transactionType: { tag: "Expense" } });
});

test("an account that can't be had says so", async () => {
  // lost answers the very first request too, so the page never gets an account to show.
  const { heard } = open(true, [], lost);
  await expect.poll(() => rows("main h2")).toEqual(["Error"]);
  expect(heard.at(-1)).toEqual(["networkError", "offline"]);
});

test("one chooses among the drivers by name", () => {
  const session = deliverySession({});
  buildPage(() => settlementsSummaryPage({ ...session, selected: session.hears("selected") }));
  expect(rows(".list__item")).toEqual(["Ewa", "Jan Maria Kowalski", "Ola Nowak"]);
  document.querySelectorAll<HTMLElement>(".list__item")[1]!.click();
  // The whole record is compared: choosing a driver passes on the id and asks the backend for
  // nothing.
  expect(session.heard).toEqual([["selected", jan]]);
});

test("signs of entries, days and titles", () => {
  const signed = (type: Parameters<typeof signedTransactionAmount>[0], balance = 0): number =>
    signedTransactionAmount(type, zloty(20), zloty(balance));
  // Expense and Deposit raise the balance by 20 zł; SettlementKind and Loan lower it by as much.
  expect([signed("Expense"), signed("Deposit"), signed("SettlementKind"), signed("Loan")]).toEqual([
    2000, 2000, -2000, -2000,
  ]);
  // SettlementCash moves the balance towards zero: 120 is paid out, hence minus, and -30 is paid
  // in, hence plus. A balance of 0 goes with the latter.
  expect([120, 0, -30].map((balance) => signed("SettlementCash", balance))).toEqual([-2000, 2000, 2000]);
  // An amount of 0 reads as a withdrawal, whereas the positive 30,05 zł of the settlement test
  // reads as a deposit.
  expect(transactionTypeText(entry(0, 0, { tag: "SettlementCash" }))).toBe(
    "Settlement – cash withdrawal by the driver",
  );

  // Twenty minutes around midnight in UTC, with the last two entries at the same moment.
  const around = ["2025-03-05T23:50Z", "2025-03-06T00:10Z", "2025-03-06T00:10Z"].map((time, i) =>
    entry(i, 1, undefined, { createdAt: UTCTime(time) }),
  );
  const days = (tz: string) =>
    transactionsByDay(tz as TZLabel, around).map(({ day, transactions }) => [
      day,
      ...transactions.map((one) => one.transactionId),
    ]);
  // Warsaw is an hour ahead in early March, so 23:50 UTC is already 00:50 on the 6th and one day
  // holds all three. In UTC the first entry falls on the 5th. Of the two at the same moment, the
  // later in the list comes first.
  expect(days("Europe/Warsaw")).toEqual([["2025-03-06", 2, 1, 0]]);
  expect(days("UTC")).toEqual([
    ["2025-03-06", 2, 1],
    ["2025-03-05", 0],
  ]);
});

test("what a salary is made of", () => {
  // Fees and adjustment of zero give no rows, and neither do the two trips, because tripRate is
  // undefined.
  const input = {
    deliveryFees: zloty(0),
    manualAdjustment: zloty(0),
    totalDeliveryJobs: 3,
    totalDistance: 12.5,
    totalTimeHoliday: 7200,
    totalTimeWorkday: 26_400,
    totalTrips: 2,
  };
  const rates = {
    deliveryFeesPercentage: 10,
    deliveryJobRate: zloty(5.05),
    distanceRate: zloty(1.3),
    holidayHourRate: zloty(30),
    tripRate: undefined,
    workdayHourRate: zloty(25),
  };
  // Times are given in seconds and paid by the hour: 26 400 s are 7.33 h, which at 25 zł make
  // 183.33 zł, or 18_333 in hundredths. The others are 12.5 × 1.30 = 16.25, 2 × 30 = 60 and 3 ×
  // 5.05 = 15.15.
  expect(earningsRows(input, rates).map((row) => Object.values(row))).toEqual([
    ["Dystans", "12.5 km × 1,30 zł =", 1625],
    ["Czas pracy", "7.333333333333333 h × 25,00 zł =", 18_333],
    ["Czas pracy (weekendy)", "2.0 h × 30,00 zł =", 6000],
    ["Dostawy", "3 × 5,05 zł =", 1515],
  ]);
});
