/**
 * Entries in the order they were added. A removed one leaves an empty slot, so that nothing shifts. An entry that was
 * added twice is there twice; which of the two a removal takes is open.
 */
export class SlotList<T extends object> {
  private slots: (T | undefined)[];
  private empty: number;
  private first: number; // every slot before it is empty

  constructor(entry: T) {
    this.slots = [entry]; // most lists never get a second one, for which a push makes room
    this.empty = 0;
    this.first = 0;
  }

  /** The slots to visit, at most half of them empty. */
  get entries(): readonly (T | undefined)[] {
    if (this.empty * 2 > this.slots.length) this.compact();
    return this.slots;
  }

  add(entry: T): void {
    // Also here, as the list of a value that never changes is never visited.
    if (this.empty * 2 > this.slots.length) this.compact();
    this.slots.push(entry);
  }

  remove(entry: T): boolean {
    const { slots } = this;
    const last = slots.length - 1;
    // Scopes release in the order in which they subscribed, and a read takes back what it has just added.
    const at =
      slots[this.first] === entry ? this.first : slots[last] === entry ? last : slots.indexOf(entry, this.first);
    if (at < 0) return false;
    if (at === last) slots.pop();
    else {
      slots[at] = undefined;
      this.empty++;
      while (slots[this.first] === undefined && this.first < last) this.first++;
    }
    return true;
  }

  moveToEnd(entry: T): void {
    if (this.remove(entry)) this.add(entry);
  }

  private compact(): void {
    this.slots = this.slots.filter((entry) => entry !== undefined);
    this.empty = this.first = 0;
  }
}
