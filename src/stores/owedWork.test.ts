import { expect, test, vi } from "vitest";
import { addMilliseconds, UTCTime } from "../core/utcTime.ts";
import { runCleanupScope } from "../core/environment.ts";
import { memoryTexts } from "../device/sharedTexts.ts";
import { newRootEvent } from "../fennic/event.ts";
import type { OwedReceipt } from "../model/fiscal/owedReceipt.ts";
import { RestaurantId } from "../model/ids.ts";
import type { OwedCancellation } from "../model/owedKinds.ts";
import { openOwedWork } from "./owedWork.ts";
import { testOrder } from "./scriptedLiveData.fixture.ts";

const noon = UTCTime("2025-03-10T12:00Z");
const { signal } = new AbortController();
const work = (reason: string): OwedCancellation => ({ old: testOrder(7), reason });
const pause = () => new Promise((resolve) => setTimeout(resolve, 10));

/** Several windows of one device. */
async function openWindows(count: number, texts = memoryTexts(), now = () => noon) {
  const all = await Promise.all(Array.from({ length: count }, () => openOwedWork(texts, now)));
  return all.map(({ cancellations }) => cancellations);
}

test("noted work is done once by all windows together, and by the next start when none has done it", async () => {
  const texts = memoryTexts();
  const [first, second] = await openWindows(2, texts);
  await first!.inTurn("7", (note) => note.write(work("closed")), signal);
  const print = vi.fn<(done: OwedCancellation) => Promise<unknown>>(pause);
  await Promise.all([first!, second!, first!, second!].map((one) => one.settle("7", print, signal)));
  expect(print.mock.calls.map(([{ reason }]) => reason)).toEqual(["closed"]);
  expect([first!.all(), second!.all()]).toEqual([[], []]);

  await second!.inTurn("8", (note) => note.write(work("no flour")), signal);
  const [next] = await openWindows(1, texts);
  expect(next!.find("8")?.reason).toBe("no flour");
  await expect(next!.settle("8", () => Promise.reject(new Error("no paper")), signal)).rejects.toThrow("no paper");
  expect(await texts.all()).toEqual(new Map()); // staff have been told
});

test("who waits for a turn finds what the one before has left", async () => {
  const windows = await openWindows(2);
  const steps = windows.map((one) =>
    one.inTurn(
      "7",
      async (note) => {
        const before = note.read()?.reason;
        await note.write(work(before ? `${before}, issued` : "closing"));
        await pause();
        return before;
      },
      signal,
    ),
  );
  expect(await Promise.all(steps)).toEqual([undefined, "closing"]);
  expect(windows[1]!.find("7")?.reason).toBe("closing, issued");
});

test("the parts that are over stay so after a restart, and when the work is noted again", async () => {
  const texts = memoryTexts();
  const [first, other] = await openWindows(2, texts);
  await first!.inTurn("7", (note) => note.write(work("closed")), signal);
  const pages = new AbortController();
  const inTheMiddle = first!.settle(
    "7",
    async (_, running, parts) => {
      for (const printer of ["kitchen", "bar", "cellar"]) await parts.note(printer, true);
      await parts.note("bar", false); // it has failed after all
      pages.abort();
      running.throwIfAborted();
    },
    pages.signal,
  );
  await expect(inTheMiddle).rejects.toThrow("abort");
  await other!.inTurn("7", (note) => note.write(work("no flour")), signal);
  const [next] = await openWindows(1, texts);
  const isOver = vi.fn<(...all: boolean[]) => void>();
  await next!.settle("7", (_, __, parts) => isOver(...["kitchen", "bar", "cellar"].map(parts.isOver)), signal);
  expect(isOver).toHaveBeenCalledWith(true, false, true);
});

test("a window learns of what another has noted when it asks", async () => {
  const [first, second] = await openWindows(2);
  await first!.inTurn("7", (note) => note.write(work("closed")), signal);
  expect(second!.all()).toEqual([]);
  await second!.renew();
  expect(second!.find("7")?.reason).toBe("closed");
});

test("what another window leaves as it closes is given to those that stay open", async () => {
  const texts = memoryTexts();
  const closed = newRootEvent<void>();
  const [first] = await openWindows(1, texts);
  const note = (id: string, reason: string) => first!.inTurn(id, ({ write }) => write(work(reason)), signal);
  await note("7", "closed");
  const { cancellations } = await openOwedWork(texts, () => noon, closed.event);
  const left: string[] = [];
  const [, end] = runCleanupScope(() => cancellations.forEachLeft(({ id }) => left.push(id)));
  await cancellations.inTurn("8", ({ write }) => write(work("no flour")), signal); // this window looks after it
  await note("9", "closed");
  closed.fire();
  await expect.poll(() => left).toEqual(["7", "9"]);
  end();
});

test("a full database costs nothing, and what nobody has done for a day is forgotten", async () => {
  const errors = vi.spyOn(console, "error").mockReturnValue();
  const texts = memoryTexts();
  const full = { ...texts, write: () => Promise.reject(new Error("full")) };
  const [kept] = await openWindows(1, full);
  await kept!.inTurn("9", (note) => note.write(work("closed")), signal);
  const print = vi.fn<() => void>();
  await kept!.settle("9", print, signal);
  await kept!.settle("9", print, signal);
  expect(print).toHaveBeenCalledOnce();

  const filling = memoryTexts();
  const write = vi
    .fn<typeof filling.write>(() => Promise.reject(new Error("full")))
    .mockImplementationOnce(filling.write);
  const full2 = await openOwedWork({ ...filling, write }, () => noon);
  await full2.cancellations.inTurn("9", (note) => note.write(work("closed")), signal);
  await full2.cancellations.settle("9", print, signal);
  expect(await full2.cancellations.renew()).toEqual([]); // it is done, though its note is still stored
  expect(errors).toHaveBeenCalled();
  errors.mockRestore();

  const [old] = await openWindows(1, texts);
  await old!.inTurn("7", (note) => note.write(work("closed")), signal);
  const [behind] = await openWindows(1, texts, () => addMilliseconds(noon, -72 * 3_600_000)); // by its own clock
  expect(behind!.find("7")).toBeDefined();
  const [next] = await openWindows(1, texts, () => addMilliseconds(noon, 25 * 3_600_000));
  expect(next!.all()).toEqual([]);
  expect(await texts.all()).toEqual(new Map());
});

test("a receipt that the backend hasn't heard of outlives the days on which the restaurant is closed", async () => {
  const texts = memoryTexts();
  const none = { number: undefined, receiptType: undefined, total: undefined, url: undefined };
  const receipt: OwedReceipt = {
    announced: [noon],
    receiptInfo: { ...none, preparedOnly: false, printedAt: noon, printerType: "ElZab" },
    restaurantId: RestaurantId(3),
    retry: false,
    state: { tag: "Issued", numberBefore: undefined },
  };
  const { receipts } = await openOwedWork(texts, () => noon);
  await receipts.inTurn("7", (note) => note.write(receipt), signal);
  const later = await openOwedWork(texts, () => addMilliseconds(noon, 60 * 3_600_000));
  expect(later.receipts.find("7")).toEqual(receipt);
});
