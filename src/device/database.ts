import { openDB } from "idb";
import type { IDBPDatabase, IDBPObjectStore } from "idb";
import { hostTimer, withTimeout } from "../core/timer.ts";

type Mode = "readonly" | "readwrite";
export type Store<M extends Mode = Mode> = IDBPObjectStore<unknown, [string], string, M>;

/** One table of an indexed database. Every operation ends, also where the browser never answers. */
interface DatabaseTable {
  /** Fails when the database can't be opened. The next operation tries again. */
  readonly opened: Promise<unknown>;
  /** Runs the body in a transaction; fulfilled once the changes are stored. */
  readonly use: <M extends Mode, T>(mode: M, body: (store: Store<M>) => Promise<T>) => Promise<T>;
}
interface TableOptions {
  readonly name: string;
  /** Without one the database is opened as it is. */
  readonly version?: number;
  readonly table: string;
  /** Called when the table is missing. */
  readonly create: (database: IDBPDatabase) => void;
  /** Milliseconds after which an operation counts as failed. */
  readonly timeLimit?: number | undefined;
}

async function open({ name, table, create }: TableOptions, version: number | undefined): Promise<IDBPDatabase> {
  const database: IDBPDatabase = await openDB(name, version, {
    upgrade(db) {
      if (!db.objectStoreNames.contains(table)) create(db);
    },
    blocking: () => database.close(), // lets another tab upgrade it; the next operation opens it again
  });
  if (database.objectStoreNames.contains(table)) return database;
  database.close();
  return open({ name, table, create }, database.version + 1);
}

/** Milliseconds that an operation may take once one has waited in vain, until the browser answers again. */
const shortWait = 500;

export function openTable(options: TableOptions): DatabaseTable {
  const { name, version, table, timeLimit = 30_000 } = options;
  const { signal } = new AbortController(); // only time ends an operation
  let isSilent = false;
  async function limited<T>(limit: number, work: () => Promise<T>): Promise<T> {
    const answer = await withTimeout(hostTimer, limit, async () => ({ value: await work() }), signal);
    if (answer) return answer.value;
    isSilent = true;
    throw new Error(`The database ${name} doesn't answer`);
  }

  const connect = (): Promise<IDBPDatabase> => limited(timeLimit, () => open(options, version));
  let connection = connect();
  async function begin<M extends Mode>(mode: M) {
    const mine = connection;
    try {
      return (await mine).transaction(table, mode);
    } catch {
      if (connection === mine) {
        connection = connect();
        mine.then((database) => database.close()).catch(() => {});
      }
      return (await connection).transaction(table, mode);
    }
  }
  return {
    opened: connection,
    use: (mode, body) =>
      limited(isSilent ? shortWait : timeLimit, async () => {
        const transaction = await begin(mode);
        const [result] = await Promise.all([body(transaction.store), transaction.done]);
        isSilent = false;
        return result;
      }),
  };
}

/** A table of values by key, opened when it is first used, and for as long as the page lives. */
export function keyedTable(name: string, timeLimit?: number): () => DatabaseTable {
  let opened: DatabaseTable | undefined;
  const create = (database: IDBPDatabase): void => void database.createObjectStore("texts");
  return () => (opened ??= openTable({ name, version: 1, table: "texts", create, timeLimit }));
}
