import Sortable from "sortablejs";
import { onCleanup } from "../core/environment.ts";
import type { Prop } from "../fennic/dom/builder.ts";
import { attr, combineProps, onDomEvent } from "../fennic/dom/props.ts";

/** From where to where a row went, among all children of the list and among those that can be dragged. */
interface SortableMove {
  readonly oldIndex: number;
  readonly newIndex: number;
  readonly oldDraggableIndex: number;
  readonly newDraggableIndex: number;
}
interface SortableListOptions {
  readonly onEnd: (move: SortableMove) => void;
  /** Selects the part of a row that starts a drag; without it the whole row does. */
  readonly handle?: string;
  /** Selects the children that can be dragged. */
  readonly draggable?: string;
}

/**
 * Lets rows be dragged to another place, or moved with Alt and an arrow key. The rows must be direct children of the
 * list, not in a slot of it: one dragged to the end would land behind the slot and stay there.
 */
export const sortableList = ({ onEnd, ...options }: SortableListOptions): Prop =>
  combineProps(
    (list) => {
      const sortable = Sortable.create(list, {
        animation: 150, // milliseconds that the other rows take to make room
        dragClass: "list__item--sortable-drag",
        ...options,
        onEnd: ({ oldIndex = -1, newIndex = -1, oldDraggableIndex = -1, newDraggableIndex = -1 }) =>
          onEnd({ oldIndex, newIndex, oldDraggableIndex, newDraggableIndex }),
      });
      onCleanup(() => sortable.destroy());
    },
    attr("aria-keyshortcuts", "Alt+ArrowUp Alt+ArrowDown"),
    onDomEvent("keydown", (event) => moveByKey(event, options.draggable ?? "*", onEnd)),
  );

const focusable = "a, button, input, [tabindex]";

function moveByKey(event: KeyboardEvent, draggable: string, onEnd: (move: SortableMove) => void): void {
  const step = event.key === "ArrowUp" ? -1 : event.key === "ArrowDown" ? 1 : 0;
  const list = event.currentTarget as HTMLElement;
  const focused = event.target as HTMLElement;
  if (step === 0 || !event.altKey || focused instanceof HTMLSelectElement) return;
  const rowsOf = (parent: Element | undefined): Element[] =>
    [...(parent?.children ?? [])].filter((child) => child.matches(draggable));
  const rows = rowsOf(list);
  const from = rows.findIndex((row) => row.contains(focused));
  const [row, neighbour] = [rows[from], rows[from + step]];
  if (!row || !neighbour) return;
  event.preventDefault();
  const place = (element: Element): number => [...element.parentElement!.children].indexOf(element);
  const [parent, listPlace] = [list.parentElement, place(list)];
  onEnd({
    oldIndex: place(row),
    newIndex: place(neighbour),
    oldDraggableIndex: from,
    newDraggableIndex: from + step,
  });
  // The focus stays with the row, which may have been built anew, alone or with its list.
  const moved = rowsOf(list.isConnected ? list : parent?.children[listPlace])[from + step];
  const next = focused.isConnected ? focused : moved?.matches(focusable) ? moved : moved?.querySelector(focusable);
  if (next instanceof HTMLElement) next.focus();
}

/** The array with one element taken out and put in elsewhere; the same array where there is no such place. */
export function moveArrayItem<T>(from: number, to: number, array: readonly T[]): readonly T[] {
  const isIndex = (index: number): boolean => Number.isInteger(index) && index >= 0 && index < array.length;
  if (!isIndex(from) || !isIndex(to)) return array;
  const others = array.filter((_, i) => i !== from);
  return [...others.slice(0, to), array[from]!, ...others.slice(to)];
}
