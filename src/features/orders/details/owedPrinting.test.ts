import { expect, test } from "vitest";
import { runCleanupScope } from "../../../core/environment.ts";
import { addMilliseconds, UTCTime } from "../../../core/utcTime.ts";
import { memoryTexts } from "../../../device/sharedTexts.ts";
import { whenTurnsEnd } from "../../../device/windowLocks.ts";
import type { Dynamic } from "../../../fennic/dynamic.ts";
import { constDyn } from "../../../fennic/dynamic.ts";
import { newRef } from "../../../fennic/ref.ts";
import { StaffId, TerminalId } from "../../../model/ids.ts";
import { emptyMenu } from "../../../model/menu/menuDocument.ts";
import type { Confirmation } from "../../../model/orders/confirmation.ts";
import type { OrderInfo } from "../../../model/orders/orderInfo.ts";
import { testStaff } from "../../../model/staff/testStaff.fixture.ts";
import { openOwedWork } from "../../../stores/owedWork.ts";
import { decided, testOrder } from "../../../stores/scriptedLiveData.fixture.ts";
import { testSession } from "../../testSession.fixture.ts";
import type { SessionChanges } from "../../testSession.fixture.ts";
import { acceptedConfirmation, isOwnDecision } from "./confirmationRules.ts";
import { printOwed, printOwedCancellation, printOwedTicket, ticketOnceMore } from "./owedPrinting.ts";

const noon = UTCTime("2025-03-10T12:00Z");
const inMinutes = (minutes: number): UTCTime => addMilliseconds(noon, minutes * 60_000);
const staffInfo = testStaff({ terminalId: TerminalId(31) });
const promised = addMilliseconds(inMinutes(30), 40_500);
const sent = acceptedConfirmation({ confirmedAt: noon, staffInfo }, promised);

const waiting = testOrder(7, {});
const windowSession = (live: Dynamic<OrderInfo | undefined>, printed: string[], changes: SessionChanges = {}) =>
  testSession({
    menuStore: { menusFull: constDyn(new Map([[waiting.restaurantId, emptyMenu]])) },
    now: () => noon,
    orderStore: { order: () => live },
    print: {
      autoPrint: constDyn(true),
      printOrder: async (_, { id }) => void printed.push(`ticket ${id}`),
      printOrderChange: async ({ old }) => void printed.push(`change ${old.id}`),
    },
    staffInfo: { terminalId: TerminalId(31) },
    ...changes,
  });

/** The program starts again; the calls before had no answer. */
async function restart(live: Dynamic<OrderInfo | undefined>) {
  const printed: string[] = [];
  const session = windowSession(live, printed);
  const { cancellations, tickets } = session.owedWork;
  const { signal } = new AbortController();
  await tickets.inTurn("7", (note) => note.write([sent]), signal);
  await cancellations.inTurn("7", (note) => note.write({ old: waiting, reason: "Closed" }), signal);
  runCleanupScope(() => printOwed(session));
  return { printed, cancellations, tickets };
}

test("a ticket and a cancellation that a closed program owes are printed once the live data show them", async () => {
  const live = newRef<OrderInfo | undefined>(undefined);
  const { printed, cancellations, tickets } = await restart(live.dynamic);
  live.write(testOrder(7, {}));
  expect(printed).toEqual([]);
  const accepted = testOrder(7, { confirmation: sent });
  live.write(accepted);
  live.write({ ...accepted, userBadge: "Bang" });
  await expect.poll(() => printed).toEqual(["ticket 7"]);
  const originator = { tag: "RestaurantStaff", contents: StaffId(5) } as const;
  live.write({
    ...accepted,
    invalidation: { invalidatedAt: noon, message: "Closed", originator, refunded: undefined },
  });
  await expect.poll(() => printed).toEqual(["ticket 7", "change 7"]);
  await expect.poll(() => [tickets.all(), cancellations.all()]).toEqual([[], []]);
});

test("what staff try again in one window is printed once, though another window knows only of the first try", async () => {
  const texts = memoryTexts();
  const [first, second] = [await openOwedWork(texts, () => noon), await openOwedWork(texts, () => noon)];
  const { signal } = new AbortController();
  const earlier = acceptedConfirmation({ confirmedAt: inMinutes(-1), staffInfo }, inMinutes(29));
  await first.tickets.inTurn("7", (note) => note.write([earlier]), signal);
  await first.cancellations.inTurn("7", (note) => note.write({ old: waiting, reason: "No flour" }), signal);
  await Promise.all([second.tickets.renew(), second.cancellations.renew()]);
  const live = newRef<OrderInfo | undefined>(waiting);
  const printed: string[] = [];
  runCleanupScope(() => printOwed(windowSession(live.dynamic, printed, { owedWork: second })));

  const session = windowSession(live.dynamic, printed, { owedWork: first });
  await first.tickets.inTurn("7", (note) => note.write([earlier, sent]), signal);
  const accepted = testOrder(7, { confirmation: sent });
  live.write(accepted);
  printOwedTicket(session, accepted);
  await whenTurnsEnd(signal);
  expect(printed).toEqual(["ticket 7"]);

  await first.cancellations.inTurn("7", (note) => note.write({ old: accepted, reason: "Closed" }), signal);
  const originator = { tag: "RestaurantStaff", contents: StaffId(5) } as const;
  const invalidation = { invalidatedAt: noon, message: "Closed", originator, refunded: undefined };
  const cancelled = { ...accepted, invalidation };
  live.write(cancelled);
  printOwedCancellation(session, cancelled);
  await whenTurnsEnd(signal);
  expect(printed).toEqual(["ticket 7", "change 7"]);
});

test("a cancellation that a colleague has made at the same moment, for the same reason, is theirs to print", async () => {
  const originator = { tag: "RestaurantStaff", contents: StaffId(6) } as const;
  const invalidation = { invalidatedAt: noon, message: "Closed", originator, refunded: undefined };
  const { printed, cancellations } = await restart(constDyn(testOrder(7, { invalidation })));
  await expect.poll(() => cancellations.all()).toEqual([]);
  expect(printed).toEqual([]);
});

test.each<[string, Partial<OrderInfo>]>([
  ["finished", { lifecycle: "Archived" }],
  ["cancelled", { invalidation: decided.invalidation }],
])("an order that has been %s meanwhile gets no ticket any more", async (_, changes) => {
  const { printed, tickets } = await restart(constDyn(testOrder(7, { confirmation: sent, ...changes })));
  await expect.poll(() => tickets.all()).toEqual([]);
  expect(printed).toEqual([]);
});

test.each<[string, Partial<OrderInfo>, readonly string[]]>([
  ["comes out once that has begun and its printer is on", {}, ["printer off", "ticket 7"]],
  ["doesn't if that has been finished by then", { lifecycle: "Archived" }, []],
  ["doesn't if that has been cancelled by then", { invalidation: decided.invalidation }, []],
])("the ticket of an order for a later day %s, also after a restart", async (_, meanwhile, paper) => {
  const due = inMinutes(3 * 24 * 60);
  const confirmation = acceptedConfirmation({ confirmedAt: noon, staffInfo }, due);
  const accepted = testOrder(7, { confirmation, requestedFulfillmentTime: due });
  const texts = memoryTexts();
  const { signal } = new AbortController();
  const before = await openOwedWork(texts, () => noon);
  await before.tickets.inTurn("7", (note) => note.write([confirmation], due), signal);
  const printed: string[] = [];
  printOwedTicket(windowSession(constDyn(accepted), printed, { owedWork: before }), accepted);
  await whenTurnsEnd(signal);

  const currentTime = newRef(addMilliseconds(due, -14 * 3_600_000)); // the evening before
  const now = (): UTCTime => currentTime.read();
  const print: SessionChanges["print"] = {
    autoPrint: constDyn(true),
    async printOrder({ parts }, { id }) {
      if (printed.length === 0) parts!.leave!();
      printed.push(printed.length === 0 ? "printer off" : `ticket ${id}`);
    },
  };
  const owedWork = await openOwedWork(texts, now);
  const live = constDyn({ ...accepted, ...meanwhile });
  const changes = { currentTime: currentTime.dynamic, now, owedWork, print };
  runCleanupScope(() => printOwed(windowSession(live, printed, changes)));
  await whenTurnsEnd(signal);
  expect(printed).toEqual([]);
  for (const minute of [0, 1, 2]) {
    currentTime.write(addMilliseconds(due, (minute - 180) * 60_000));
    await expect.poll(() => printed).toEqual(paper.slice(0, minute + 1));
    await whenTurnsEnd(signal);
  }
  expect(owedWork.tickets.all()).toEqual([]);
});

test.each([
  ["doesn't come out again on its day", "kitchen", []],
  ["comes out on its day if it didn't", undefined, ["kitchen"]],
])("a ticket that staff have printed the day before %s", async (_, printer, paper) => {
  const due = inMinutes(24 * 60);
  const confirmation = acceptedConfirmation({ confirmedAt: noon, staffInfo }, due);
  const accepted = testOrder(7, { confirmation, requestedFulfillmentTime: due });
  const printed: string[] = [];
  let works = printer !== undefined;
  const currentTime = newRef(noon);
  const print: SessionChanges["print"] = {
    autoPrint: constDyn(true),
    async printOrder({ parts }) {
      if (!works || parts!.isOver("kitchen")) return;
      printed.push("kitchen");
      await parts!.note("kitchen", true);
    },
  };
  const changes = { currentTime: currentTime.dynamic, now: () => currentTime.read(), print };
  const session = windowSession(constDyn(accepted), printed, changes);
  const { signal } = new AbortController();
  const { tickets } = session.owedWork;
  await tickets.inTurn("7", (note) => note.write([confirmation], due), signal);
  runCleanupScope(() => printOwed(session));
  await ticketOnceMore(session, accepted)(signal);
  expect(printed.splice(0)).toEqual(printer ? [printer] : []);

  works = true;
  currentTime.write(addMilliseconds(due, -180 * 60_000));
  await expect.poll(() => tickets.all()).toEqual([]);
  expect(printed).toEqual(paper);
});

test("nothing is printed for what somebody else has decided", async () => {
  const confirmation: Confirmation = { ...sent, source: { tag: "PR", staffId: StaffId(6), staffName: "Jan" } };
  const { printed, tickets } = await restart(constDyn(testOrder(7, { confirmation })));
  await expect.poll(() => tickets.all()).toEqual([]);
  expect(printed).toEqual([]);
});

const own = (changes: Partial<Extract<Confirmation["source"], { tag: "VEK" }>>): Confirmation["source"] => ({
  tag: "VEK",
  vekConfirmationType: "Other",
  staffId: StaffId(5),
  staffName: "anna",
  terminalId: undefined,
  ...changes,
});
const keptAs = (deliveryTime: UTCTime): Partial<Confirmation> => ({
  source: own({ terminalId: TerminalId(31) }),
  status: { tag: "Accepted", deliveryTime },
});
test.each<[string, boolean, UTCTime | undefined, Partial<Confirmation>]>([
  ["the backend's clock is behind, the time was chosen here", true, undefined, { confirmedAt: inMinutes(-60) }],
  ["the same person was faster elsewhere, for the customer's time", false, promised, { confirmedAt: inMinutes(-1) }],
  ["the call was repeated, for the customer's time", true, promised, { confirmedAt: noon }],
  ["another terminal of the same person", false, undefined, { source: own({ terminalId: TerminalId(32) }) }],
  [
    "this terminal, whatever the clocks say",
    true,
    promised,
    { confirmedAt: inMinutes(-60), source: own({ terminalId: TerminalId(31) }) },
  ],
  ["somebody else", false, undefined, { source: own({ staffId: StaffId(6) }) }],
  ["the backend keeps no seconds", true, undefined, keptAs(inMinutes(30))],
  ["the backend keeps no parts of a second", true, undefined, keptAs(addMilliseconds(promised, -500))],
  ["another window of this terminal was a moment faster", false, undefined, keptAs(addMilliseconds(promised, -300))],
])("whose decision it is: %s", (_, isOwn, requestedFulfillmentTime, decided) => {
  expect(isOwnDecision(staffInfo, { requestedFulfillmentTime }, sent, { ...sent, ...decided })).toBe(isOwn);
});
