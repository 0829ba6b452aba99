/*
 * Tests the console log against a real IndexedDB database, through a second copy of the module
 * with its own state. The order of the set-up matters: the page's own log finishes, the console is
 * silenced, the database gets old rows, and only then does the copy load and capture the console.
 * A second connection, `old`, plants rows directly, while the tests read through the module's
 * export. The tests share the database and build on the lines that earlier ones left.
 */
import { openDB } from "idb";
import { afterAll, afterEach, expect, test, vi } from "vitest";

// The capture replaces the console of the page, which all test files share. Another file may have started the page's own log,
// which has to be through before the test's copy begins.
const before = { ...console };
await (await import("./consoleLog.ts")).exportLogs();
/**
 * Must replace the console before the copy is imported, because the module keeps the console it
 * finds on loading and passes each line on to it.
 */
const quiet = vi.fn<(...values: unknown[]) => void>();
Object.assign(console, { log: quiet, warn: quiet, error: quiet, debug: quiet, info: quiet });
// A database as an earlier program left it.
const old = await openDB("LogsDatabase", 10, {
  // Runs only if the database is below version 10. Deleting the table relies on its being there
  // already, created by the page's own log above.
  upgrade(database) {
    database.deleteObjectStore("logs");
    database.createObjectStore("logs", { keyPath: "id", autoIncrement: true }).createIndex("timestamp", "timestamp");
  },
});
// A database already at version 10 skips the upgrade and may still hold rows.
await old.clear("logs");
const daysAgo = (days: number): string => new Date(Date.now() - days * 86_400_000).toISOString();
// One row on each side of the three-day limit; the clean-up on loading should remove just the
// first.
for (const days of [4, 2]) {
  await old.add("logs", { timestamp: daysAgo(days), sessionId: "s", level: "LOG", message: `${days} days ago` });
}
/**
 * The query makes this a different module to the browser, so its code runs again. The path is kept
 * in a variable because TypeScript can't resolve it as a literal.
 */
const copy = "./consoleLog.ts?copy";
const { exportLogs, removeOldLogs } = (await import(/* @vite-ignore */ copy)) as typeof import("./consoleLog.ts");
const { sessionId } = await import("./sessionId.ts");
const lines = async (maxBytes?: number): Promise<readonly string[]> => (await exportLogs(maxBytes)).split("\n");
/**
 * Drops time and session, which vary; the header line thereby becomes "level message".
 */
const messages = async (maxBytes?: number): Promise<readonly (string | undefined)[]> =>
  (await lines(maxBytes)).map((line) => line.split("\t").slice(2).join(" "));

afterEach(() => vi.restoreAllMocks());
afterAll(() => {
  old.close();
  Object.assign(console, before);
});

test("Lines are stored with level, time and session; those older than three days go", async () => {
  // What an earlier file has left under way may log behind them.
  await expect
    .poll(async () => (await messages()).slice(0, 3))
    .toEqual(["level message", "LOG 2 days ago", "LOG Remove old logs"]);
  // The last value has no prototype, so `String` throws on it and the log falls back to
  // "[object]".
  console.warn("Printer", 5, { a: 1 }, Object.create(null));
  const written = (await lines()).find((line) => line.includes("Printer 5"))!.split("\t");
  expect(written.slice(1)).toEqual([sessionId, "WARN", "Printer 5 [object Object] [object]"]);
  expect(Math.abs(Date.parse(written[0]!) - Date.now())).toBeLessThan(5000);
  expect(quiet).toHaveBeenCalledWith("Printer", 5, { a: 1 }, expect.anything());
});

test("An export that is too long loses its first lines, and starts with a whole one", async () => {
  for (const text of ["one", "two", "drei €", "vier €"]) console.log(text);
  const all = await exportLogs();
  // The limit counts bytes and not characters: "€" is one character but three bytes in UTF-8.
  const size = (text: string): number => new TextEncoder().encode(text).length;
  const [header, ...rest] = all.split("\n");
  const lastTwo = rest.slice(-2).join("\n");
  // The five spare bytes take in the end of the line before: a tab, "two" and the line break. That
  // fragment must be cut off.
  expect(await exportLogs(size(`${header}\n${lastTwo}`) + 5)).toBe(`${header}\n${lastTwo}`);
});

test("A full disk is told on the console alone, and later lines are stored again", async () => {
  const add = vi.spyOn(IDBObjectStore.prototype, "add").mockImplementation(() => {
    throw new DOMException("full", "QuotaExceededError");
  });
  quiet.mockClear();
  console.log("lost");
  // An export waits for the queued write, so the failure has happened by the next line.
  await messages();
  // Just two calls: the error goes to the kept console, without being captured as a new line that
  // would fail again.
  expect(quiet.mock.calls.map(([first]) => first as unknown)).toEqual(["lost", "Error storing log"]);
  add.mockRestore();
  console.log("kept");
  expect((await messages()).slice(-2)).toEqual(["LOG vier €", "LOG kept"]);
});

test("Too many lines lose the oldest ones by their time", async () => {
  await old.clear("logs");
  // The order of adding differs from the order of time. Four rows against a limit of three leave a
  // surplus of one, so the row of 9 seconds ago goes, though it was added second.
  for (const seconds of [3, 9, 8, 1]) {
    const timestamp = new Date(Date.now() - 1000 * seconds).toISOString();
    await old.add("logs", { timestamp, sessionId: "", level: "LOG", message: `${seconds} s ago` });
  }
  await removeOldLogs(3);
  expect((await messages()).slice(1, 4)).toEqual(["LOG 3 s ago", "LOG 8 s ago", "LOG 1 s ago"]);
});
