import type { Prop } from "../../fennic/dom/builder.ts";
import { dynChanges, uniqDyn } from "../../fennic/dynamic.ts";
import type { Dynamic } from "../../fennic/dynamic.ts";
import { subscribeEvent } from "../../fennic/event.ts";

/** Milliseconds. */
const pause = 500;

/** When an element last came to its place, or got another meaning. */
const cameAt = new WeakMap<EventTarget, number>();

/** For what may come under a finger that means something else: it comes there with each change of the text, or also at once. */
export const comesToItsPlace =
  (text: Dynamic<string>, isNew = false): Prop =>
  (element) => {
    const come = (): void => void cameAt.set(element, performance.now());
    if (isNew) come();
    subscribeEvent(come, dynChanges(uniqDyn(text)));
  };

const isSameSpot = (a: PointerEvent, b: PointerEvent): boolean =>
  Math.hypot(b.clientX - a.clientX, b.clientY - a.clientY) < 24;

/**
 * Keeps mistaken taps from all that is in the element. A floury finger taps twice, and an impatient one until something answers:
 * by then "Finish" may stand where "Start" was, or the next order where this one was. So a place takes no tap for half a second
 * after the last one, or after something has come there.
 */
export const ignoreMistakenTaps: Prop = (element) => {
  let last: PointerEvent | undefined;
  let isRepeated = false;
  const onPointerDown = (event: PointerEvent): void => {
    isRepeated = last !== undefined && event.timeStamp - last.timeStamp < pause && isSameSpot(last, event);
    last = event;
  };
  const onClick = (event: MouseEvent): void => {
    if (event.detail === 0) return; // from the keyboard
    const isNew = (target: EventTarget): boolean => event.timeStamp - (cameAt.get(target) ?? -Infinity) < pause;
    if (!isRepeated && !event.composedPath().some(isNew)) return;
    event.stopPropagation();
    event.preventDefault();
  };
  element.addEventListener("pointerdown", onPointerDown, { capture: true });
  element.addEventListener("click", onClick, { capture: true });
};
