import { expect, test, vi } from "vitest";
import { string } from "../core/schema.ts";
import { memoryStorage } from "../core/storage.ts";
import { storedItem } from "../core/storedItem.fixture.ts";
import { addMilliseconds, UTCTime } from "../core/utcTime.ts";
import { owedList } from "../model/orders/owedPrintouts.ts";
import { owedWork } from "./owedWork.ts";

const noon = UTCTime("2025-03-10T12:00Z");
const item = storedItem("owed", owedList(string));
const { signal } = new AbortController();

test("noted work is done once by all windows together, and by the next start when none has done it", async () => {
  const store = memoryStorage();
  const windows = [1, 2].map(() => owedWork(item, store, () => noon));
  const [first, second] = windows as [(typeof windows)[0] & {}, (typeof windows)[0] & {}];
  const print = vi.fn<() => Promise<void>>(() => new Promise((resolve) => setTimeout(resolve, 10)));
  for (const one of windows) one.note("7", "ticket");
  await Promise.all([...windows, ...windows].map((one) => one.settle("7", print, signal)));
  expect(print).toHaveBeenCalledOnce();
  expect(second.all()).toEqual([]);

  first.note("8", "ticket");
  expect(owedWork(item, store, () => noon).find("8")).toBe("ticket");
  await expect(second.settle("8", () => Promise.reject(new Error("no paper")), signal)).rejects.toThrow("no paper");
  expect(first.all()).toEqual([]); // staff have been told
});

test("a full storage costs nothing, and what nobody has done for a day is forgotten", async () => {
  const store = memoryStorage();
  let now = noon;
  const owed = owedWork(item, store, () => now);
  owed.note("7", "old");
  now = addMilliseconds(noon, 25 * 3_600_000);
  const errors = vi.spyOn(console, "error").mockReturnValue();
  const full = {
    ...store,
    setRawItem: () => {
      throw new Error("full");
    },
  };
  const kept = owedWork(storedItem("other", owedList(string)), full, () => now);
  kept.note("9", "ticket");
  const print = vi.fn<() => Promise<void>>(async () => {});
  await kept.settle("9", print, signal);
  await kept.settle("9", print, signal);
  expect(print).toHaveBeenCalledOnce();
  expect(errors).toHaveBeenCalled();
  errors.mockRestore();
  owed.note("8", "new");
  expect(owed.all().map(({ id }) => id)).toEqual(["8"]);
});
