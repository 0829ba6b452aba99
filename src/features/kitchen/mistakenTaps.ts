import type { Prop } from "../../fennic/dom/builder.ts";
import { dynChanges, uniqDyn } from "../../fennic/dynamic.ts";
import type { Dynamic } from "../../fennic/dynamic.ts";
import { subscribeEvent } from "../../fennic/event.ts";

/** Where and when a finger came down. */
type Touch = Pick<MouseEvent, "clientX" | "clientY" | "timeStamp">;

/** Milliseconds. Whoever is faster hasn't seen what is new: the finger was on its way to what was there before. */
const reaction = 300;

const isSameSpot = (a: Touch, b: Touch): boolean => Math.hypot(b.clientX - a.clientX, b.clientY - a.clientY) < 24;

/**
 * Whether a tap was meant for something else than what it meets, which has been there since `cameAt`: "Finish" may stand where
 * "Start" was, or the next order where another one was. A floury finger that taps twice means the first time.
 */
export const isMistaken = (touch: Touch, cameAt: number, before: Touch | undefined): boolean =>
  touch.timeStamp - cameAt < reaction ||
  (before !== undefined && touch.timeStamp - before.timeStamp < reaction && isSameSpot(before, touch));

/** When an element last came to its place, or got another meaning; for whoever taps it or, of some, also for the keyboard. */
const arrivals = new WeakMap<EventTarget, { readonly time: number; readonly isForKeys: boolean }>();

/** For what may come under a finger that means something else: it comes there with each change of the text, or also at once. */
export const comesToItsPlace =
  (text: Dynamic<string>, isNew = false): Prop =>
  (element) => {
    const come = (): void => void arrivals.set(element, { time: performance.now(), isForKeys: false });
    if (isNew) come();
    subscribeEvent(come, dynChanges(uniqDyn(text)));
  };
/** For what a colleague may tick just before: a press that means the same must not take that off. */
export const keepsLatestTick =
  (isTicked: Dynamic<boolean>): Prop =>
  (element) =>
    subscribeEvent(
      () => void arrivals.set(element, { time: performance.now(), isForKeys: true }),
      dynChanges(uniqDyn(isTicked)),
    );

/** Keeps mistaken taps from all that is in the element. */
export const ignoreMistakenTaps: Prop = (element) => {
  let touches: readonly Touch[] = [];
  const onPointerDown = (event: PointerEvent): void => void (touches = [event, ...touches.slice(0, 1)]);
  const onClick = (event: MouseEvent): void => {
    const isByKey = event.detail === 0;
    const [touch = event, before] = isByKey ? [] : touches;
    const cameAt = event.composedPath().map((target) => {
      const { isForKeys = false, time = -Infinity } = arrivals.get(target) ?? {};
      return isForKeys || !isByKey ? time : -Infinity;
    });
    if (!isMistaken(touch, Math.max(...cameAt), before)) return;
    event.stopPropagation();
    event.preventDefault();
  };
  element.addEventListener("pointerdown", onPointerDown, { capture: true });
  element.addEventListener("click", onClick, { capture: true });
};
