import { expect, onTestFinished, test, vi } from "vitest";
import { keyedTable } from "./database.ts";
import { openSharedTexts } from "./sharedTexts.ts";

test("each person finds their own texts, as they are now", async () => {
  const [anna, jan] = [openSharedTexts("5"), openSharedTexts("51")];
  await anna.write("tickets:7", "a");
  await anna.write("tickets:8", "b");
  await jan.write("tickets:7", "c");
  await anna.write("tickets:8", undefined);
  expect([await anna.read("tickets:7"), await anna.read("tickets:8")]).toEqual(["a", undefined]);
  expect(await openSharedTexts("5").all()).toEqual(new Map([["tickets:7", "a"]]));
  expect(await jan.all()).toEqual(new Map([["tickets:7", "c"]]));
  await Promise.all([anna, jan].map((one) => one.write("tickets:7", undefined)));
});

test("a browser whose database hangs makes everybody wait once", async () => {
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  const silent = Object.setPrototypeOf(new EventTarget(), IDBOpenDBRequest.prototype) as IDBOpenDBRequest;
  vi.spyOn(indexedDB, "open").mockReturnValue(silent);
  const table = keyedTable("Hanging", 5000);
  const read = async (ms: number) => {
    const failed = vi.fn<() => void>();
    table()
      .use("readonly", (store) => store.get("a"))
      .catch(failed);
    await vi.advanceTimersByTimeAsync(ms);
    return failed.mock.calls.length;
  };
  table().opened.catch(() => {});
  expect([await read(4900), await read(100), await read(500)]).toEqual([0, 0, 1]);
});
