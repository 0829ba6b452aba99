/** Counts every change of a world, so that others can ask what is new since one of them. */
export class Changes {
  count = 0;
  /** Told of every change, at once. */
  listener: (() => void) | undefined;
  next(): number {
    this.count++;
    this.listener?.();
    return this.count;
  }
}

interface Row<T> {
  readonly value: T;
  /** The number of the change that last wrote it. */
  readonly change: number;
}

/** Things of one kind by their key. What it holds is never changed in place, only written anew. */
export class Table<K extends number | string, T> {
  readonly #changes: Changes;
  readonly #rows = new Map<K, Row<T>>();
  constructor(changes: Changes) {
    this.#changes = changes;
  }
  get(key: K): T | undefined {
    return this.#rows.get(key)?.value;
  }
  all(): readonly T[] {
    return Array.from(this.#rows.values(), ({ value }) => value);
  }
  entries(): readonly (readonly [K, T])[] {
    return this.entriesSince(undefined);
  }
  set(key: K, value: T): void {
    this.#rows.set(key, { value, change: this.#changes.next() });
  }
  /** Writes the fields that differ and gives the thing as it is now; undefined when there is none. */
  update(key: K, change: (value: T) => Partial<T>): T | undefined {
    const row = this.#rows.get(key);
    if (row === undefined) return undefined;
    const value = { ...row.value, ...change(row.value) };
    this.set(key, value);
    return value;
  }
  delete(key: K): void {
    if (this.#rows.delete(key)) this.#changes.next();
  }
  /** What was written after that change; all of it without one. */
  since(change: number | undefined): readonly T[] {
    return this.entriesSince(change).map(([, value]) => value);
  }
  entriesSince(change: number | undefined): readonly (readonly [K, T])[] {
    return [...this.#rows].filter(([, row]) => row.change > (change ?? 0)).map(([key, { value }]) => [key, value]);
  }
}
