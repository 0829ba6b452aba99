import { afterEach, beforeEach, expect, test, vi } from "vitest";
import type { Backend } from "../../../backend/backend.ts";
import { runCleanupScope } from "../../../core/environment.ts";
import { handClock } from "../../../core/handClock.fixture.ts";
import { standIn } from "../../../core/standIn.fixture.ts";
import { memoryStorage } from "../../../core/storage.ts";
import { AccountId } from "../../../core/uuid.ts";
import { newRootDynamic } from "../../../fennic/dynamic.ts";
import { newRootEvent } from "../../../fennic/event.ts";
import { defaultStyle, textLines } from "../../../model/printing/printCommand.ts";
import type { ScheduledPrintJob } from "../../../model/printing/printerRequests.ts";
import { testPrinter } from "../../../model/printing/testPrinter.fixture.ts";
import { testStaff } from "../../../model/staff/testStaff.fixture.ts";
import { UnansweredPrint } from "../dispatch/printErrors.ts";
import { printedLines } from "../printedLines.fixture.ts";
import { startRemotePrintJobListeners } from "./printJobListener.ts";

beforeEach(() => void vi.spyOn(console, "log").mockReturnValue());
afterEach(() => vi.restoreAllMocks());

const [kitchen, bar] = [testPrinter(1, { name: "Kitchen" }), testPrinter(2, { name: "Bar" })];
const jobOf = (id: number, text: string): ScheduledPrintJob => ({
  createdAt: handClock().now(),
  id,
  job: { tag: "PrintDocument", copies: 1, document: textLines(defaultStyle, text), title: undefined },
  state: "Pending",
});

/**
 * Listeners over a queue for each printer; everything they do is written down. A "stuck" job can't be deleted, and a "silent" one
 * gets no answer to that. A "mute" one is given up, and comes out after a minute.
 */
function listeners(queues: { readonly [printer: number]: string[] }, userStorage = memoryStorage()) {
  const log: string[] = [];
  const clock = handClock();
  const printers = newRootDynamic([kitchen]);
  const sync = newRootEvent<void>();
  const all = Object.values(queues).flat();
  const getPrintJobs: Backend["getPrintJobs"] = async ({ printerId }) => {
    log.push(`poll ${printerId}`);
    return { ok: true, value: (queues[printerId] ?? []).map((title) => jobOf(all.indexOf(title), title)) };
  };
  const deletePrintJobs: Backend["deletePrintJobs"] = async ({ jobs: [job] }) => {
    if (all[job!] === "stuck") return { ok: false, error: "Offline" };
    if (all[job!] === "silent") return new Promise(() => {});
    for (const queue of Object.values(queues))
      if (queue.includes(all[job!]!)) queue.splice(queue.indexOf(all[job!]!), 1);
    return { ok: true, value: undefined };
  };
  const [, end] = runCleanupScope(() =>
    startRemotePrintJobListeners(
      {
        backend: standIn<Backend>("backend", { getPrintJobs, deletePrintJobs }),
        device: {
          wakeUp: () => void log.push("wake up"),
          scheduleNotification: ({ id, title }) => void log.push(`${id}: ${title}`),
          clearNotification: (id) => void log.push(`clear ${id}`),
        },
        accountId: AccountId(3),
        syncEvent: sync.event,
        async print(_, { document, onSent }) {
          const title = printedLines(document).join();
          log.push(`print ${title}`);
          if (title !== "mute") onSent?.();
          const wait = (ms: number) => new Promise<void>((resolve) => clock.timer.setTimeout(ms, () => resolve()));
          if (title === "mute") throw new UnansweredPrint(wait(60_000));
          if (title === "jammed") throw new Error("Paper jam");
          if (title === "last") printers.set([]);
          if (title === "long") await wait(1000);
        },
        printers: printers.dynamic,
        timer: clock.timer,
        now: clock.now,
        staffInfo: testStaff(),
        userStorage,
      },
      15_000,
    ),
  );
  /** What has been done since the last look. */
  const after = async (ms: number): Promise<string> => {
    await clock.pass(ms);
    return log.splice(0).join(", ");
  };
  return { after, printers, sync, end };
}

test("a failed job keeps its place in the queue and holds up no other", async () => {
  const { after, end } = listeners({ 1: ["first", "jammed", "third"] });
  expect(await after(0)).toBe(
    "poll 1, wake up, 2: Printing: Kitchen, print first, print jammed, 3: Printer error: Kitchen, print third, clear 2",
  );
  expect(await after(15_000)).toBe(
    "poll 1, wake up, 2: Printing: Kitchen, print jammed, 3: Printer error: Kitchen, clear 2",
  );
  end();
  expect(await after(60_000)).toBe("");
});

test("a ticket that has waited since the day before says from when it is", async () => {
  const { after, printers } = listeners({ 2: ["old"] });
  printers.set([]);
  await after(24 * 3_600_000);
  printers.set([bar]);
  expect(await after(0)).toContain("print #05.03.2025 13:00,old,");
});

test("each printer of this terminal has one listener, and none once another terminal has taken it over", async () => {
  const { after, printers, sync, end } = listeners({ 2: ["last", "of the other terminal"] });
  expect(await after(0)).toBe("poll 1");
  printers.set([{ ...kitchen, copies: 2 }]);
  expect(await after(0)).toBe("");
  sync.fire();
  expect(await after(0)).toBe("poll 1");
  printers.set([kitchen, bar]);
  expect(await after(0)).toBe("poll 2, wake up, 2: Printing: Bar, print last, clear 2");
  sync.fire();
  expect(await after(60_000)).toBe("");
  end();
});

test("a restart doesn't print again what couldn't be deleted, and the storage is tidy once it is gone", async () => {
  const userStorage = memoryStorage();
  const queue = ["stuck"];
  const before = listeners({ 1: queue }, userStorage);
  expect(await before.after(0)).toContain("print stuck");
  before.end();
  const { after, end } = listeners({ 1: queue }, userStorage);
  expect(await after(15_000)).toBe("poll 1, poll 1");
  expect([...userStorage.items.values()]).toEqual(['{"1":[0]}']);
  queue.pop();
  expect(await after(15_000)).toBe("poll 1");
  expect([...userStorage.items.values()]).toEqual(["{}"]);
  end();
});

test("no ticket waits until the one before is deleted, nor does the next look into the queue", async () => {
  const { after, end } = listeners({ 1: ["silent", "next"] });
  expect(await after(0)).toContain("print silent, print next, clear 2");
  expect(await after(15_000)).toBe("poll 1");
  end();
});

test("staff hear of a ticket that gets no answer; it holds up no other and isn't printed again when it comes after all", async () => {
  const queue = ["mute", "next"];
  const { after, end } = listeners({ 1: queue });
  expect(await after(0)).toContain("print mute, 3: Printer error: Kitchen, print next, clear 2");
  expect(await after(45_000)).toBe("poll 1, poll 1, poll 1");
  expect(queue).toEqual(["mute"]);
  expect(await after(30_000)).toBe("poll 1, poll 1");
  expect(queue).toEqual([]);
  end();
});

test("a new session leaves alone what the one before is still printing", async () => {
  const queue = ["long"];
  const before = listeners({ 1: queue });
  expect(await before.after(0)).toContain("print long");
  before.end();
  const { after, end } = listeners({ 1: queue });
  expect(await after(0)).toBe("poll 1");
  end();
  await before.after(1000);
  expect(queue).toEqual([]);
});
