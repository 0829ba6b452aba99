import type { Prop } from "../../fennic/dom/builder.ts";
import { dynChanges, uniqDyn } from "../../fennic/dynamic.ts";
import type { Dynamic } from "../../fennic/dynamic.ts";
import { subscribeEvent } from "../../fennic/event.ts";

/** Milliseconds. */
const pause = 500;

/** When an element last came to its place, or got another meaning; for whoever taps it or, of some, also for the keyboard. */
const cameAt = new WeakMap<EventTarget, { readonly time: number; readonly isForKeys: boolean }>();

/** For what may come under a finger that means something else: it comes there with each change of the text, or also at once. */
export const comesToItsPlace =
  (text: Dynamic<string>, isNew = false): Prop =>
  (element) => {
    const come = (): void => void cameAt.set(element, { time: performance.now(), isForKeys: false });
    if (isNew) come();
    subscribeEvent(come, dynChanges(uniqDyn(text)));
  };
/** For what a colleague may tick just before: a press that means the same must not take that off. */
export const keepsLatestTick =
  (isTicked: Dynamic<boolean>): Prop =>
  (element) =>
    subscribeEvent(
      () => void cameAt.set(element, { time: performance.now(), isForKeys: true }),
      dynChanges(uniqDyn(isTicked)),
    );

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
    const isByKey = event.detail === 0;
    function isNew(target: EventTarget): boolean {
      const { isForKeys = false, time = -Infinity } = cameAt.get(target) ?? {};
      return event.timeStamp - time < pause && (isForKeys || !isByKey);
    }
    if ((isByKey || !isRepeated) && !event.composedPath().some(isNew)) return;
    event.stopPropagation();
    event.preventDefault();
  };
  element.addEventListener("pointerdown", onPointerDown, { capture: true });
  element.addEventListener("click", onClick, { capture: true });
};
