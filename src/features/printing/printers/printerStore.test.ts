/*
 * Checks how the store asks the backend for printers, keeps the newest answer, lets callers wait
 * and puts changes in a row. The store gets a clock moved by hand and a backend whose promises
 * stay open, so the tests decide when and in which order requests are answered. Requests are
 * counted from 0 in the order they were made, and request 0 is the one made on creation. The last
 * test needs no store: it is about the filter by restaurant.
 */
import { expect, test, vi } from "vitest";
import type { Backend } from "../../../backend/backend.ts";
import { runCleanupScope } from "../../../core/environment.ts";
import { handClock } from "../../../core/handClock.fixture.ts";
import { AccountId } from "../../../core/uuid.ts";
import { whenTurnsEnd } from "../../../device/windowLocks.ts";
import { neverEvent } from "../../../fennic/event.ts";
import { PrinterId, RestaurantId } from "../../../model/ids.ts";
import type { Printer } from "../../../model/printing/printer.ts";
import { testPrinter } from "../../../model/printing/testPrinter.fixture.ts";
import { filterPrintersForRestaurant, newPrinterStore } from "./printerStore.ts";

const id = PrinterId(1);
const printerOf = (name: string, copies: number, restaurants?: readonly RestaurantId[]): Printer =>
  testPrinter(id, { name, copies, restaurants });
type Answer = Awaited<ReturnType<Backend["getPrintersForAccount"]>>;
const listOf = (printer: Printer): Answer => ({
  ok: true,
  value: { printersForAccount: [{ printer, operatedByThisTerminal: true }] },
});

/** A store whose requests are answered by hand. */
function newStore() {
  const requests: ((answer: Answer) => void)[] = [];
  const clock = handClock();
  const [store, end] = runCleanupScope(() =>
    newPrinterStore(
      {
        printersEnabled: true,
        backend: { getPrintersForAccount: () => new Promise((resolve) => void requests.push(resolve)) },
        accountId: AccountId(3),
        timer: clock.timer,
        syncEvent: neverEvent,
      },
      15_000,
    ),
  );
  const answer = async (request: number, list: Answer): Promise<void> => {
    requests[request]!(list);
    // Passing no time still lets the code that awaited the answer run on; the expectations right
    // after rely on it.
    await clock.pass(0);
  };
  const names = () => store.printers.read().map(({ printer }) => printer.name);
  return { store, requests, clock, end, answer, names };
}

test("asks at once and after each interval, and an old answer never replaces a newer one", async () => {
  const { store, requests, clock, end, answer, names } = newStore();
  await clock.pass(15_000);
  expect(requests.length).toBe(2);
  // This answer marks its own request and those before it as outdated, so the later answer to
  // request 0 is dropped.
  await answer(1, listOf(printerOf("new", 1)));
  await answer(0, listOf(printerOf("old", 1)));
  expect(names()).toEqual(["new"]);
  const before = store.printers.read();
  await clock.pass(15_000);
  await answer(2, listOf(printerOf("new", 1)));
  // An equal list isn't set again: the very same array stays.
  expect(store.printers.read()).toBe(before);
  end();
  await clock.pass(60_000);
  expect(requests.length).toBe(3);
});

test("whoever needs the list gets it, though the own request for it fails", async () => {
  const { store, clock, end, answer } = newStore();
  const loaded = store.whenLoaded(new AbortController().signal);
  await clock.pass(15_000);
  // Request 0 came from the start, 1 from `whenLoaded` and 2 from the interval. Once 2 has brought
  // the list, the failure of 1 counts as done.
  await answer(2, listOf(printerOf("Kitchen", 1)));
  await answer(1, { ok: false, error: "No answer" });
  expect(await loaded).toBeUndefined();
  end();
});

test("after a start with a bad network a ticket waits for the list, but not for ever", async () => {
  vi.spyOn(console, "error").mockReturnValue();
  const { store, requests, clock, end, answer } = newStore();
  const { signal } = new AbortController();
  // Kept across both calls of `stayOffline`, so that no request is answered twice.
  let answered = 0;
  async function stayOffline(halfSeconds: number): Promise<void> {
    for (let i = 0; i < halfSeconds; i++) {
      while (answered < requests.length) await answer(answered++, { ok: false, error: "Offline" });
      await clock.pass(500);
    }
  }
  // Caught at once, since the rejection comes while the clock is still being moved.
  const failure = store.whenLoaded(signal).catch((error: Error) => error.message);
  // 130 half seconds are 65 seconds, past the 60 that a ticket waits; the attempt after those
  // gives the error its text.
  await stayOffline(130);
  expect(await failure).toContain("Offline");
  const loaded = store.whenLoaded(signal);
  await stayOffline(4);
  while (answered === requests.length) await clock.pass(500);
  await answer(answered, listOf(printerOf("Kitchen", 1)));
  await loaded;
  end();
});

test("each change of a printer starts from what the one before has left, and who logs out waits for the last one", async () => {
  const { store, clock, answer } = newStore();
  const logOut = vi.fn<() => void>();
  await answer(0, listOf(printerOf("Kitchen", 1)));
  let stored = printerOf("Kitchen", 1);
  const edit = (changes: Partial<Printer>) =>
    store.changePrinter(id, async (printer) => {
      // The whole record is sent back, as screens do: a `printer` out of date would undo the
      // change before.
      stored = { ...printer!, ...changes };
      return { ok: true, value: undefined };
    });
  void edit({ name: "Bar" });
  const second = edit({ copies: 2 });
  void whenTurnsEnd(new AbortController().signal).then(logOut);
  await clock.pass(0);
  // The first change is over though its reload fails. The second must then load the list itself,
  // with request 2, before it may edit; until that answer `stored` has only the new name.
  await answer(1, { ok: false, error: "Offline" });
  expect(stored).toEqual(printerOf("Bar", 1));
  await answer(2, listOf(stored));
  // The second edit is made by now, but its turn lasts until request 3 has been answered.
  expect(logOut).not.toHaveBeenCalled();
  await answer(3, listOf(stored));
  expect(await second).toEqual({ ok: true, value: undefined });
  await expect.poll(() => logOut).toHaveBeenCalled();
  expect(stored).toEqual(printerOf("Bar", 2));
});

test("a printer without restaurants serves all of them, one with an empty list none", () => {
  const [mine, other] = [RestaurantId(1), RestaurantId(2)];
  const printers = [printerOf("all", 1), printerOf("none", 1, []), printerOf("one", 1, [mine])].map((printer) => {
    return { printer, operatedByThisTerminal: true };
  });
  const names = (restaurant: RestaurantId) =>
    filterPrintersForRestaurant(restaurant, printers).map(({ printer }) => printer.name);
  expect([names(mine), names(other)]).toEqual([["all", "one"], ["all"]]);
});
