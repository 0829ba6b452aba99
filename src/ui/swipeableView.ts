import { el } from "../fennic/dom/builder.ts";
import type { Prop } from "../fennic/dom/builder.ts";
import { whenDyn } from "../fennic/dom/dynWidget.ts";
import { scheduleTimeout } from "../fennic/dom/later.ts";
import { attr, dynAttr, dynClassWhen, onDomEvent, withClass } from "../fennic/dom/props.ts";
import { combine, dynChanges, forEachDyn } from "../fennic/dynamic.ts";
import { subscribeEvent } from "../fennic/event.ts";
import { newRef } from "../fennic/ref.ts";
import type { Ref } from "../fennic/ref.ts";

export interface SwipeableColumn {
  /** Its share of the width, against those of the tab's other columns. */
  readonly ratio: number;
  /** Pixels. */
  readonly minWidth?: number | undefined;
  readonly maxWidth?: number | undefined;
  readonly widget: () => void;
  readonly scrollable: boolean;
}
export interface SwipeableTab<K> {
  readonly key: K;
  readonly columns: readonly SwipeableColumn[];
}

interface Position {
  readonly x: number;
  readonly y: number;
}
type SwipeTouchState =
  | { readonly tag: "NoTouch" | "Scrolling" }
  | { readonly tag: "TouchStarted" | "Swiping"; readonly start: Position };
const noTouch: SwipeTouchState = { tag: "NoTouch" };

interface SwipeableViewOptions<K> {
  readonly same: (a: K, b: K) => boolean;
  readonly columnProps?: readonly Prop[];
  /** The key of the tab that is shown; a tab bar may write it too. */
  readonly current: Ref<K>;
  readonly tabs: readonly SwipeableTab<K>[];
}

/** Tabs side by side in a strip that a finger can move; nothing while no tab has the current key. */
export function swipeableView<K>({ same, columnProps = [], current, tabs }: SwipeableViewOptions<K>): void {
  const offset = newRef(0); // percent of the width
  const initialized = newRef(false);
  const index = current.dynamic.map((key) => tabs.findIndex((tab) => same(tab.key, key)));
  let touch = noTouch;
  const reset = (): void => {
    touch = noTouch;
    offset.write(0);
  };
  subscribeEvent(reset, dynChanges(current.dynamic));

  const onMove = (position: Position, width: number): void => {
    if (touch.tag !== "TouchStarted" && touch.tag !== "Swiping") return;
    const { start } = touch;
    const dx = Math.floor(((position.x - start.x) / width) * 100);
    const dy = Math.floor(((position.y - start.y) / width) * 100);
    if (touch.tag === "Swiping") offset.write(dx);
    else if (Math.abs(dx) > 3) touch = Math.abs(dx) > Math.abs(dy) ? { tag: "Swiping", start } : { tag: "Scrolling" };
  };
  const onEnd = (): void => {
    const swiped = touch.tag === "Swiping" ? tabs[tabAfterSwipe(index.read(), offset.read(), tabs.length)] : undefined;
    if (swiped) current.write(swiped.key);
    reset();
  };

  const translation = combine(offset.dynamic, index, (moved, i) => `transform: translateX(${moved - 100 * i}%)`);
  const container = [
    attr(
      "style",
      "height: 100%; width: 100%; display: block flex; flex-flow: row nowrap; overflow: hidden; overflow: clip",
    ),
    onDomEvent("touchstart", (event) => void (touch = { tag: "TouchStarted", start: positionOf(event) })),
    onDomEvent("touchmove", (event) => onMove(positionOf(event), (event.currentTarget as Element).clientWidth)),
    onDomEvent("touchend", onEnd),
    onDomEvent("touchcancel", onEnd),
  ];
  const isMoved = offset.dynamic.map((moved) => moved !== 0);
  const isKnown = index.map((i) => i >= 0);
  whenDyn(isKnown, () => {
    el("div", container, () =>
      tabs.forEach(({ columns }, i) => {
        const view = [
          withClass("swipeable__view"),
          dynClassWhen(initialized.dynamic, "swipeable__view--initialized"),
          dynClassWhen(isMoved, "swipeable__view--swiping"),
          dynAttr("style", translation),
          // Else the keyboard would reach what stands outside the view, and the browser scroll there.
          (element: HTMLElement) => forEachDyn((shown) => void (element.inert = shown !== i), index),
        ];
        const sum = columns.reduce((total, { ratio }) => total + ratio, 0);
        el("div", view, () =>
          columns.forEach((column) => el("div", [...columnProps, columnStyle(column, sum)], column.widget)),
        );
      }),
    );
    scheduleTimeout(5, () => initialized.write(true)); // the first position needs no transition
  });
}

function positionOf(event: TouchEvent): Position {
  const { pageX: x, pageY: y } = event.touches[0]!;
  return { x, y };
}

/** More than a fifth of the width counts as a whole one; the ends of the strip hold. */
function tabAfterSwipe(index: number, offset: number, count: number): number {
  const rest = offset % 100;
  const tabs = Math.trunc(offset / 100) + (Math.abs(rest) > 20 ? Math.sign(rest) : 0);
  return Math.min(Math.max(index - tabs, 0), count - 1);
}

function columnStyle({ ratio, minWidth, maxWidth, scrollable }: SwipeableColumn, sum: number): Prop {
  const limits = [
    ...(minWidth === undefined ? [] : [`min-width: ${minWidth}px`]),
    ...(maxWidth === undefined ? [] : [`max-width: ${maxWidth}px`]),
  ];
  const overflow = `overflow-y: ${scrollable ? "scroll" : "hidden"}`;
  return attr("style", [`flex: 1 1 ${(ratio / sum) * 100}%`, ...limits, overflow].join("; "));
}
