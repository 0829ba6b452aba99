import { inOwnTurn } from "../core/turns.ts";
import { openTable } from "./database.ts";
import { sessionId } from "./sessionId.ts";

/** Copies each console line of the page into a database, whose text support staff get with an error report. */
const levels = { log: "LOG", warn: "WARN", error: "ERROR", debug: "DEBUG", info: "INFO" } as const;
type Method = keyof typeof levels;
interface LogRecord {
  readonly timestamp: string;
  readonly sessionId: string;
  readonly level: (typeof levels)[Method];
  readonly message: string;
}

/** The console as it was. Whatever goes wrong with the log is told here alone, or a failure would cause the next. */
const kept = { ...console };

const hour = 3_600_000;
const keptDays = 3;
const maxRecords = 100_000;
const maxWaiting = 10_000;
const exportLimit = 16 * 1024 * 1024;

// "++id, timestamp". The version stays open: earlier programs have left it at 10.
const logs = openTable({
  name: "LogsDatabase",
  table: "logs",
  create: (database) =>
    database.createObjectStore("logs", { keyPath: "id", autoIncrement: true }).createIndex("timestamp", "timestamp"),
});
logs.opened.catch((error: unknown) => kept.error("Unable to open the log", error));

function plainText(value: unknown): string {
  try {
    return String(value);
  } catch {
    return "[object]"; // without a prototype, or with a text form that throws
  }
}

let waiting: LogRecord[] = [];
async function writeWaiting(): Promise<void> {
  const records = waiting;
  waiting = [];
  try {
    await logs.use("readwrite", (store) => Promise.all(records.map((record) => store.add(record))));
  } catch (error) {
    kept.error("Error storing log", error);
  }
}
function storeLine(level: LogRecord["level"], values: readonly unknown[]): void {
  if (waiting.length >= maxWaiting) return; // the database doesn't answer
  const message = values.map(plainText).join(" ");
  waiting.push({ timestamp: new Date().toISOString(), sessionId, level, message });
  if (waiting.length === 1) void inOwnTurn(logs, () => Promise.resolve().then(writeWaiting)); // with what is logged in the same moment
}

export async function removeOldLogs(maxCount = maxRecords): Promise<void> {
  console.log("Remove old logs");
  const limit = new Date();
  limit.setDate(limit.getDate() - keptDays);
  try {
    await logs.use("readwrite", async (store) => {
      const byTime = store.index("timestamp");
      const old = await byTime.getAllKeys(IDBKeyRange.upperBound(limit.toISOString(), true));
      const surplus = (await store.count()) - maxCount;
      const removed = old.length >= surplus ? old : await byTime.getAllKeys(null, surplus);
      await Promise.all(removed.map((id) => store.delete(id)));
    });
  } catch (error) {
    kept.error("Error deleting old logs:", error);
  }
}

const header = "timestamp\tsession_id\tlevel\tmessage\n";
/** The newest lines, and as many whole ones before them as the limit of bytes allows. */
async function newestLines(limit: number): Promise<string> {
  const encoder = new TextEncoder();
  const [oldest, newest] = await logs.use("readonly", async (store) => [
    Number((await store.openKeyCursor())?.key ?? 1),
    Number((await store.openKeyCursor(null, "prev"))?.key ?? 0),
  ]);
  const chunks: string[] = [];
  // In pieces from the end, because the whole table can be much longer than the limit.
  for (let last = newest!, size = 0; last >= oldest! && size <= limit; last -= 1000) {
    const range = IDBKeyRange.bound(last - 999, last);
    const records = (await logs.use("readonly", (store) => store.getAll(range))) as readonly LogRecord[];
    if (records.length === 0) continue;
    const lines = records.map((one) => [one.timestamp, one.sessionId, one.level, one.message].join("\t")).join("\n");
    size += encoder.encode(lines).length + 1;
    chunks.unshift(lines);
  }
  const bytes = encoder.encode(chunks.join("\n"));
  if (bytes.length <= limit) return chunks.join("\n");
  const rest = new TextDecoder().decode(bytes.subarray(bytes.length - limit));
  return rest.slice(rest.indexOf("\n") + 1);
}

/** The log as one text of tab-separated lines. */
export async function exportLogs(maxBytes = exportLimit): Promise<string> {
  try {
    await inOwnTurn(logs, () => {}); // what waits is written first
    return header + (await newestLines(maxBytes - header.length));
  } catch (error) {
    throw new Error(`Error retrieving logs: ${plainText(error)}`, { cause: error });
  }
}

function captureConsole(): void {
  for (const method of Object.keys(levels) as Method[]) {
    console[method] = (...values: unknown[]) => {
      storeLine(levels[method], values);
      kept[method](...values);
    };
  }
  const onError = window.onerror;
  if (onError) {
    window.onerror = function (...values) {
      storeLine("DEBUG", values);
      return onError.apply(this, values) as unknown;
    };
  }
  window.addEventListener("error", ({ error, message }: ErrorEvent) => {
    console.error(`Uncaught Error: ${error instanceof Error ? `${error.message}\n${error.stack}` : message}`);
  });
}

captureConsole();
void removeOldLogs();
setInterval(() => void removeOldLogs(), hour);
