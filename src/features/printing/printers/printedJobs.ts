import { readStorageItemMaybe } from "../../../core/storage.ts";
import type { Storage } from "../../../core/storage.ts";
import { storeOrLog } from "../../../fennic/persistent.ts";
import type { PrinterId } from "../../../model/ids.ts";
import { userItems } from "../../../model/storedItems.ts";

type Change = (printer: PrinterId, job: number) => void;
/** Remembers which jobs are on paper for as long as they may still be in their printer's queue, also after a restart. */
interface PrintedJobs {
  readonly has: (printer: PrinterId, job: number) => boolean;
  readonly add: Change;
  readonly remove: Change;
  /** Forgets those that have left the queue. */
  readonly keepOnly: (printer: PrinterId, queue: readonly number[]) => void;
}

const item = userItems["print:printedJobs"];

export function printedJobs(storage: Storage): PrintedJobs {
  const ownJobs = new Set<number>(); // for a storage that is full
  const read = () => readStorageItemMaybe(item, storage) ?? item.initial;
  const stored = (printer: PrinterId): readonly number[] => read().get(printer) ?? [];
  function write(printer: PrinterId, jobs: readonly number[]): void {
    if (jobs.length === stored(printer).length) return;
    const others = [...read()].filter(([id]) => id !== printer);
    storeOrLog(item, storage, new Map(jobs.length === 0 ? others : [...others, [printer, jobs]]));
  }
  const keep = (printer: PrinterId, isKept: (job: number) => boolean): void =>
    write(printer, stored(printer).filter(isKept));
  return {
    has: (printer, job) => ownJobs.has(job) || stored(printer).includes(job),
    add(printer, job) {
      ownJobs.add(job);
      write(printer, [...new Set([...stored(printer), job])]);
    },
    remove(printer, job) {
      ownJobs.delete(job);
      keep(printer, (other) => other !== job);
    },
    keepOnly: (printer, queue) => keep(printer, (job) => queue.includes(job)),
  };
}
