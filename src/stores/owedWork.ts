import { readStorageItemMaybe } from "../core/storage.ts";
import type { Storage, StoredItem } from "../core/storage.ts";
import type { Task } from "../core/task.ts";
import type { UTCTime } from "../core/utcTime.ts";
import { inWindowTurn } from "../device/windowLocks.ts";
import { storeOrLog } from "../fennic/persistent.ts";
import type { Owed } from "../model/orders/owedPrintouts.ts";

/**
 * What must follow from calls, such as a ticket from an accepted order. It is noted before the call and struck out once it is
 * done, so that neither a restart in between loses it nor a second answer, or a second window, does it again.
 */
export interface OwedWork<T> {
  /** Before the call. */
  readonly note: (id: string, work: T) => void;
  /** Does the noted work, unless it has been done; its failure strikes it out too, since staff are told. */
  readonly settle: (id: string, task: Task<void>, signal: AbortSignal) => Promise<void>;
  /** Nothing follows: the call had no effect. */
  readonly forget: (id: string) => void;
  readonly find: (id: string) => T | undefined;
  /** What is still noted, for the start of the program. */
  readonly all: () => readonly Owed<T>[];
}

const longest = 24 * 3_600_000;

/** Made once a session: what a full or blocked storage doesn't take is kept in memory. */
export function owedWork<T>(item: StoredItem<readonly Owed<T>[]>, store: Storage, now: () => UTCTime): OwedWork<T> {
  let unstored: readonly Owed<T>[] = [];
  /** Some hosts have no turns: in this window two callers must not meet either. */
  const settling = new Map<string, Promise<void>>();
  const stored = (): readonly Owed<T>[] => readStorageItemMaybe(item, store) ?? [];
  const all = (): readonly Owed<T>[] => [...stored(), ...unstored];
  const write = (owed: readonly Owed<T>[]): void => storeOrLog(item, store, owed);

  function forget(id: string): void {
    unstored = unstored.filter((one) => one.id !== id);
    const before = stored();
    const left = before.filter((one) => one.id !== id);
    if (left.length < before.length) write(left);
  }
  return {
    all,
    find: (id) => all().find((one) => one.id === id)?.work,
    forget,
    note(id, work) {
      const since = now();
      const isKept = (one: Owed<T>): boolean => one.id !== id && Math.abs(since - one.since) < longest;
      const own = { id, since, work };
      write([...stored().filter(isKept), own]);
      if (!stored().some((one) => one.id === id)) unstored = [...unstored.filter(isKept), own];
    },
    settle(id, task, signal) {
      const underWay = settling.get(id);
      if (underWay) return underWay;
      const settled = inWindowTurn(
        `${item.key}:${id}`,
        async (running) => {
          if (!all().some((one) => one.id === id)) return;
          try {
            await task(running);
          } finally {
            if (!running.aborted) forget(id);
          }
        },
        signal,
      ).finally(() => settling.delete(id));
      settling.set(id, settled);
      return settled;
    },
  };
}
