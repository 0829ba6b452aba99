import type { Prop } from "../../../fennic/dom/builder.ts";
import { onDomEvent } from "../../../fennic/dom/props.ts";

const tile = ".tilesgrid__tile[role=button]";

/** The next tile above or below that stands nearest. */
function inNextRow(tiles: readonly HTMLElement[], from: HTMLElement, isDown: boolean): HTMLElement | undefined {
  const here = from.getBoundingClientRect();
  let [next, nearest]: [HTMLElement | undefined, number] = [undefined, Infinity];
  for (const other of tiles) {
    const { bottom, left, top } = other.getBoundingClientRect();
    const rows = isDown ? top - here.bottom : here.top - bottom;
    const distance = rows * 10_000 + Math.abs(left - here.left);
    if (rows >= 0 && distance < nearest) [next, nearest] = [other, distance];
  }
  return next;
}

/** For a pane with hundreds of tiles: the arrow keys lead from one to the next, and the Tab key leaves them all behind. */
export const tileKeys: Prop = onDomEvent("keydown", (event) => {
  const { currentTarget, key, shiftKey, target } = event;
  const from = target as HTMLElement;
  if (!from.matches(tile)) return;
  const tiles = [...(currentTarget as HTMLElement).querySelectorAll<HTMLElement>(tile)];
  if (key === "Tab") return tiles.at(shiftKey ? 0 : -1)!.focus({ preventScroll: true }); // from there the browser goes on
  const place = tiles.indexOf(from);
  const next: { readonly [key: string]: () => HTMLElement | undefined } = {
    ArrowLeft: () => tiles[place - 1],
    ArrowRight: () => tiles[place + 1],
    ArrowUp: () => inNextRow(tiles, from, false),
    ArrowDown: () => inNextRow(tiles, from, true),
  };
  if (!Object.hasOwn(next, key)) return;
  event.preventDefault(); // it would scroll
  next[key]!()?.focus();
});
