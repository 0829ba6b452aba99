import { onCleanup } from "../../core/environment.ts";
import { debugLog } from "../../core/log.ts";
import { forEachDyn, newRootDynamic } from "../dynamic.ts";
import type { Dynamic } from "../dynamic.ts";
import { elWithNode, runBuilder } from "./builder.ts";
import type { Prop } from "./builder.ts";
import { inTurn } from "./inTurn.ts";
import { matchKeys } from "./matchKeys.ts";
import type { Key } from "./matchKeys.ts";

/** The element that an item is shown as. */
export interface KeyedItem {
  readonly tag: string;
  readonly props: readonly Prop[];
  readonly body?: () => void;
}
interface KeyedListOptions<T> {
  /** The element around the items; it holds nothing else. */
  readonly tag: string;
  readonly props: readonly Prop[];
  readonly items: Dynamic<readonly T[]>;
  readonly keyOf: (item: T) => Key;
  readonly render: (index: Dynamic<number>, item: T) => KeyedItem;
}

interface Entry {
  readonly key: Key | undefined;
  readonly node: ChildNode;
  readonly end: () => void;
  readonly setIndex: (index: number) => void;
  index: number;
}
const nothing = (): void => {};
/** A child that the list hasn't made: it goes at the next change. */
const foreign = (node: ChildNode): Entry => ({ key: undefined, node, end: nothing, setIndex: nothing, index: -1 });

/** Moved like this, an element keeps the focus and the press of a key that is under way. Older browsers only know the other way. */
function move(parent: Node & Partial<Pick<ParentNode, "moveBefore">>, node: Node, before: Node | null): void {
  if (parent.moveBefore) parent.moveBefore(node, before);
  else parent.insertBefore(node, before);
}

/**
 * An element with one child for each item. The child is built once for its key, from the item of that time, and moves with
 * the key; it follows only its index.
 */
export function keyedList<T>({ tag, props, items, keyOf, render }: KeyedListOptions<T>): void {
  const [container] = elWithNode(tag, props);
  /** All that live, in the order in which the last update has left them. */
  let entries: readonly Entry[] = [];
  let repeats = false;
  let isUpdating = false;
  let isOver = false;

  function build(parent: Node, item: T, key: Key, index: number): Entry {
    const place = newRootDynamic(index);
    const [node, end] = runBuilder(parent, () => {
      const shown = render(place.dynamic, item);
      return elWithNode(shown.tag, shown.props, shown.body)[0];
    });
    return { key, node, end, setIndex: place.set, index };
  }

  /** The children as they stand: others may have moved them, taken some out or put in their own. */
  function inPageOrder(): readonly Entry[] {
    let child = container.firstChild;
    for (const { node } of entries) {
      if (node !== child) return lookUpChildren();
      child = child.nextSibling;
    }
    return child ? lookUpChildren() : entries;
  }
  function lookUpChildren(): readonly Entry[] {
    const known = new Map(entries.map((entry) => [entry.node, entry]));
    const children = [...container.childNodes].map((node) => known.get(node) ?? foreign(node));
    const present = new Set(children);
    for (const entry of entries) if (!present.has(entry)) entry.end();
    return children;
  }

  function remove(removed: readonly Entry[]): void {
    for (const { node, end } of removed) {
      end();
      if (node.parentNode === container) node.remove();
      else console.warn("KeyedList: removing node which is no longer in the container", node);
    }
  }
  /** Removes all children, at once if their cleanups have left them in place. */
  function removeAll(removed: readonly Entry[]): void {
    for (const { end } of removed) end();
    if (container.childNodes.length === removed.length) container.textContent = "";
    else remove(removed.map((entry) => ({ ...entry, end: nothing })));
  }

  function update(now: readonly T[]): void {
    const old = inPageOrder();
    const keys = now.map(keyOf);
    const { sources, stays, removed, ...found } = matchKeys(old, keys, repeats);
    const isNew = removed.length === old.length;
    const parent = isNew ? document.createDocumentFragment() : container;
    const next: Entry[] = [];
    /** The next place whose element stays where it is: what moves or is new goes in front of that element. */
    let anchor = 0;
    try {
      keys.forEach((key, index) => {
        const source = sources[index];
        const entry = source ?? build(parent, now[index]!, key, index);
        next.push(entry);
        if (!isNew && !stays[index]) {
          while (anchor < keys.length && (anchor <= index || !stays[anchor])) anchor++;
          const before = sources[anchor]?.node ?? null;
          if (source) move(container, entry.node, before);
          else if (before) container.insertBefore(entry.node, before);
        }
        if (entry.index === index) return;
        entry.setIndex(index);
        entry.index = index;
      });
    } catch (error) {
      entries = [...new Set([...old, ...next])]; // the next update finds out which of them are in the page
      repeats = true;
      throw error;
    }
    entries = next;
    repeats = found.repeats;
    if (!isNew) remove(removed);
    else {
      if (old.length > 0) removeAll(removed);
      container.appendChild(parent);
    }
  }

  function endAll(): void {
    const ended = inPageOrder();
    entries = [];
    for (const { end } of ended) end();
  }
  /** An update may set off the end of the list that it works on: it finishes first. */
  function endUpdate(): void {
    isUpdating = false;
    if (isOver) endAll();
  }
  onCleanup(() => {
    isOver = true;
    if (!isUpdating) endAll();
  });
  const refresh = inTurn((now: readonly T[]) => {
    if (isOver) return;
    debugLog("keyedList dyn refresh");
    isUpdating = true;
    try {
      update(now);
    } finally {
      endUpdate();
    }
  });
  forEachDyn(refresh, items);
}
