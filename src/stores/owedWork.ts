import { decodeJsonTextMaybe, writeJsonText } from "../core/jsonText.ts";
import { array, optional, record, string } from "../core/schema.ts";
import type { Schema, TypeOf } from "../core/schema.ts";
import { startInBackground } from "../core/task.ts";
import { UTCTime } from "../core/utcTime.ts";
import type { SharedTexts } from "../device/sharedTexts.ts";
import { inWindowTurn } from "../device/windowLocks.ts";
import { subscribeEvent } from "../fennic/event.ts";
import type { Event } from "../fennic/event.ts";
import { daysWanted, owedKinds } from "../model/owedKinds.ts";

/** One piece of work, and when it was noted last. */
export interface Owed<T> {
  readonly id: string;
  readonly since: UTCTime;
  /** Of what is for a later day. */
  readonly due?: UTCTime | undefined;
  readonly work: T;
  /** The parts of it that are. */
  readonly over: readonly string[];
}

/** What a piece of work consists of, such as a ticket at each printer: a restart in the middle repeats none that is over. */
export interface Parts {
  readonly isOver: (part: string) => boolean;
  readonly note: (part: string, isOver: boolean) => Promise<void>;
  /** Has the work stay owed, to be tried again; only before it is due. */
  readonly leave?: (() => void) | undefined;
}

/** How far one piece of work has come, for the one whose turn it is: nobody acts on what was true before. */
export interface Note<T> {
  readonly read: () => T | undefined;
  /** To be waited for before each step that can't be taken back. Undefined: nothing is left to do. */
  readonly write: (work: T | undefined, due?: UTCTime) => Promise<void>;
  /** Milliseconds since the last write. */
  readonly age: () => number;
  readonly parts: Parts;
}

/**
 * What must happen once, such as an order's receipt or the ticket of an accepted order. It is noted before it begins and struck
 * out once it is done, so that neither a restart in between loses it nor a second answer, or a second window, does it again.
 */
interface OwedWork<T> {
  /** Runs the task in the turn of this work, among all windows. */
  readonly inTurn: <R>(
    id: string,
    task: (note: Note<T>, signal: AbortSignal) => R | Promise<R>,
    signal: AbortSignal,
  ) => Promise<R>;
  /** Does the noted work in its turn, unless it has been done; its failure strikes it out too, unless it is left. */
  readonly settle: (
    id: string,
    task: (work: T, signal: AbortSignal, parts: Parts) => unknown,
    signal: AbortSignal,
  ) => Promise<void>;
  /** What this window knows of. Whoever acts on it reads it again in its turn. */
  readonly find: (id: string) => T | undefined;
  readonly all: () => readonly Owed<T>[];
  /** Learns of what other windows have noted since, and gives it. */
  readonly renew: () => Promise<readonly Owed<T>[]>;
  /** Gives what nobody may look after any more: what is there at the start, and what another window leaves when it closes. */
  readonly forEachLeft: (resume: (owed: Owed<T>) => void) => void;
}

type Kinds = typeof owedKinds;

async function storedTexts(texts: SharedTexts): Promise<ReadonlyMap<string, string>> {
  try {
    return await texts.all();
  } catch (error) {
    console.error(error); // it keeps nobody from working
    return new Map();
  }
}

interface Kept {
  readonly texts: SharedTexts;
  /** What they hold at the start. */
  readonly stored: ReadonlyMap<string, string>;
  readonly now: () => UTCTime;
  readonly windowClosed?: Event<void> | undefined;
}
function owedWork<T>(kind: keyof Kinds, work: Schema<T>, kept: Kept): OwedWork<T> {
  const { now, stored, texts, windowClosed } = kept;
  const schema = record({ id: string, since: UTCTime, due: optional(UTCTime), work, over: array(string) });
  const start = `${kind}:`;
  const known = new Map<string, Owed<T>>();
  /** What the database doesn't take, because it is full or blocked, lives as long as the page. */
  const unstored = new Set<string>();
  function know(id: string, one: Owed<T> | undefined): void {
    if (one) known.set(id, one);
    else known.delete(id);
  }
  async function keep(id: string, one: Owed<T> | undefined): Promise<void> {
    know(id, one);
    try {
      await texts.write(start + id, one && writeJsonText(schema, one));
      unstored.delete(id);
    } catch (error) {
      console.error(error);
      unstored.add(id);
    }
  }
  async function lookAgain(id: string): Promise<void> {
    try {
      const text = await texts.read(start + id);
      if (!unstored.has(id)) know(id, text === undefined ? undefined : decodeJsonTextMaybe(schema, text));
    } catch (error) {
      console.error(error);
    }
  }

  const partsOf = (id: string): Parts => ({
    isOver: (part) => known.get(id)?.over.includes(part) ?? false,
    async note(part, isOver) {
      const one = known.get(id);
      const others = one?.over.filter((other) => other !== part) ?? [];
      if (one) await keep(id, { ...one, over: isOver ? [...others, part] : others });
    },
  });

  /** The texts may be older than what this window has noted meanwhile. */
  function learnNewer(all: typeof stored): readonly Owed<T>[] {
    const ours = [...all].flatMap(([key, text]) => (key.startsWith(start) ? [decodeJsonTextMaybe(schema, text)] : []));
    const newer = ours.filter(
      (one) => one !== undefined && !unstored.has(one.id) && one.since > (known.get(one.id)?.since ?? 0),
    ) as Owed<T>[];
    for (const one of newer) known.set(one.id, one);
    return newer;
  }
  const renew = async () => learnNewer(await storedTexts(texts));
  learnNewer(stored);
  const longest = daysWanted(kind) * 24 * 3_600_000;
  for (const { id, since, due = since } of known.values()) if (now() - due > longest) void keep(id, undefined);

  const inTurn: OwedWork<T>["inTurn"] = (id, task, signal) => {
    const note: Note<T> = {
      age: () => Math.abs(now() - (known.get(id)?.since ?? now())),
      parts: partsOf(id),
      read: () => known.get(id)?.work,
      write: (work, due) =>
        keep(id, work === undefined ? undefined : { id, since: now(), due, work, over: known.get(id)?.over ?? [] }),
    };
    return inWindowTurn(
      start + id,
      async (running) => {
        await lookAgain(id);
        running.throwIfAborted();
        return task(note, running);
      },
      signal,
    );
  };
  return {
    all: () => [...known.values()],
    renew,
    forEachLeft(resume) {
      for (const one of known.values()) resume(one);
      const resumeNew = (): void => startInBackground(async () => (await renew()).forEach(resume));
      if (windowClosed) subscribeEvent(resumeNew, windowClosed);
    },
    find: (id) => known.get(id)?.work,
    inTurn,
    settle: (id, task, signal) =>
      inTurn(
        id,
        async (note, running) => {
          const noted = note.read();
          if (noted === undefined) return;
          const end = { isLeft: false };
          const canWait = (known.get(id)?.due ?? 0) > now();
          const leave = canWait ? (): void => void (end.isLeft = true) : undefined;
          try {
            await task(noted, running, { ...note.parts, leave });
          } finally {
            if (!end.isLeft && !running.aborted) await note.write(undefined);
          }
        },
        signal,
      ),
  };
}

/** One of each kind. */
export type AllOwedWork = { readonly [Kind in keyof Kinds]: OwedWork<TypeOf<Kinds[Kind]>> };

export function newOwedWork(kept: Kept): AllOwedWork {
  const open = (kind: keyof Kinds) => [kind, owedWork<unknown>(kind, owedKinds[kind], kept)];
  return Object.fromEntries((Object.keys(owedKinds) as (keyof Kinds)[]).map(open)) as AllOwedWork;
}
/** All that this person has left to do on this device. */
export const openOwedWork = async (
  texts: SharedTexts,
  now: () => UTCTime,
  windowClosed?: Event<void>,
): Promise<AllOwedWork> => newOwedWork({ texts, stored: await storedTexts(texts), now, windowClosed });
