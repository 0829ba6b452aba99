import { forEachDyn, holdDyn, newRootDynamic } from "../dynamic.ts";
import type { Dynamic, RootDynamic } from "../dynamic.ts";
import { newRootEvent } from "../event.ts";
import { inTurn } from "./inTurn.ts";
import { newSlot } from "./slot.ts";
import type { Slot } from "./slot.ts";

/** What stands at one position of the list. */
export interface ListSlotEntry<T, R> {
  readonly slot: Slot;
  readonly item: RootDynamic<T>;
  readonly result: R;
}

/** Gives each position its new item, then adds and removes positions at the end. Returns what the positions' widgets returned. */
export function updateListSlots<T, R>(
  entries: ListSlotEntry<T, R>[],
  parent: Slot,
  render: (index: number, item: Dynamic<T>) => R,
  items: readonly T[],
): readonly R[] {
  items.forEach((value, index) => {
    const entry = entries[index];
    if (!entry) entries.push(newEntry(parent, (item) => render(index, item), value));
    else if (entry.item.read() !== value) entry.item.set(value);
  });
  for (const { slot } of entries.splice(items.length)) slot.destroy();
  return entries.map(({ result }) => result);
}

function newEntry<T, R>(parent: Slot, render: (item: Dynamic<T>) => R, value: T): ListSlotEntry<T, R> {
  const slot = parent.append();
  const item = newRootDynamic(value);
  try {
    return { slot, item, result: slot.replace(() => render(item.dynamic)) };
  } catch (error) {
    slot.destroy();
    throw error;
  }
}

/** A widget for each position of the array. Each is built once and follows the item that stands at its position. */
export function dynListWithIndexResults<T, R>(
  items: Dynamic<readonly T[]>,
  render: (index: number, item: Dynamic<T>) => R,
): Dynamic<readonly R[]> {
  const parent = newSlot();
  const entries: ListSlotEntry<T, R>[] = [];
  const updated = newRootEvent<readonly R[]>();
  const results = holdDyn<readonly R[]>([], updated.event);
  forEachDyn(
    inTurn((now) => updated.fire(updateListSlots(entries, parent, render, now))),
    items,
  );
  return results;
}
export const dynListResults = <T, R>(
  items: Dynamic<readonly T[]>,
  render: (item: Dynamic<T>) => R,
): Dynamic<readonly R[]> => dynListWithIndexResults(items, (_, item) => render(item));

export function dynListWithIndex<T>(
  items: Dynamic<readonly T[]>,
  render: (index: number, item: Dynamic<T>) => void,
): void {
  const parent = newSlot();
  const entries: ListSlotEntry<T, void>[] = [];
  forEachDyn(
    inTurn((now) => void updateListSlots(entries, parent, render, now)),
    items,
  );
}
export const dynList = <T>(items: Dynamic<readonly T[]>, render: (item: Dynamic<T>) => void): void =>
  dynListWithIndex(items, (_, item) => render(item));
