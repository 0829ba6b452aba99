import { within } from "../../core/environment.ts";
import {
  dynChanges,
  forEachDyn,
  holdDyn,
  holdUniqDyn,
  holdUniqDynBy,
  newRootDynamic,
  sampleDynWith,
  subscribeDyn,
  switchEvent,
} from "../dynamic.ts";
import type { Dynamic } from "../dynamic.ts";
import { filterJustEvent, newRootEvent, subscribeEvent } from "../event.ts";
import type { Event } from "../event.ts";
import { newSlot } from "./slot.ts";

/** The content for the current value, built anew at every change, also to an equal value. */
export function dynWidgetWith<T>(value: Dynamic<T>, render: (value: T) => void): void {
  const slot = newSlot();
  forEachDyn((now) => slot.replace(() => render(now)), value);
}

export const dynWidget = (widget: Dynamic<() => void>): void => dynWidgetWith(widget, (build) => build());

export const dynWidgetWithUniq = <T>(
  same: (a: T, b: T) => boolean,
  value: Dynamic<T>,
  render: (value: T) => void,
): void => dynWidgetWith(holdUniqDynBy(same, value), render);

/** What the widget built last has returned. */
export function dynWidgetResult<T>(widget: Dynamic<() => T>): Dynamic<T> {
  const slot = newSlot();
  return subscribeDyn((build) => slot.replace(build), widget);
}

/** The occurrences of the event that the widget built last has returned. */
export const dynWidgetSwitch = <T>(widget: Dynamic<() => Event<T>>): Event<T> => switchEvent(dynWidgetResult(widget));

/** The widget while the condition holds. */
export const whenDyn = (condition: Dynamic<boolean>, widget: () => void): void =>
  dynWidgetWith(holdUniqDyn(condition), (holds) => {
    if (holds) widget();
  });
export const renderWhenDyn = whenDyn;
export const unlessDyn = (condition: Dynamic<boolean>, widget: () => void): void =>
  whenDyn(
    condition.map((holds) => !holds),
    widget,
  );

/** The widget while there is a value, which it follows: it is built anew only after the value has been absent. */
export function whenJustDyn<T extends {}>(value: Dynamic<T | undefined>, render: (value: Dynamic<T>) => void): void {
  const isPresent = value.map((now) => now !== undefined);
  whenDyn(isPresent, () => {
    const first = value.read();
    if (first === undefined) return;
    const { dynamic, set } = newRootDynamic<T>(first);
    subscribeEvent(set, filterJustEvent(dynChanges(value)));
    render(dynamic);
  });
}
export const renderUnlessDyn = (value: Dynamic<unknown>, widget: () => void): void =>
  unlessDyn(
    value.map((now) => now !== undefined),
    widget,
  );

type ElementOf<C> = C extends undefined | string ? Exclude<C, undefined> : C extends Iterable<infer T> ? T : C;
const isCollection = (value: unknown): value is Iterable<unknown> =>
  typeof value === "object" && value !== null && Symbol.iterator in value;

/** One widget for each element of a collection, or for an optional value while it is present; all built anew together. */
export const dynWidgetFor = <C>(container: Dynamic<C>, render: (element: ElementOf<C>) => void): void =>
  dynWidgetWith(container, (now) => {
    const elements = now === undefined ? [] : isCollection(now) ? now : [now];
    for (const element of elements) render(element as ElementOf<C>);
  });

/** The occurrences that happen while the condition holds. */
export const gateEvent = <T>(condition: Dynamic<boolean>, event: Event<T>): Event<T> =>
  filterJustEvent(sampleDynWith((isOpen, value) => (isOpen ? { value } : undefined), condition, event)).map(
    ({ value }) => value,
  );

/** What the function returns now, and again at each occurrence. */
export function refreshDynOn<T>(look: () => T, event: Event<unknown>): Dynamic<T> {
  const first = within(undefined, look);
  const looked = newRootEvent<T>();
  subscribeEvent(() => looked.fire(look()), event);
  return holdDyn(first, looked.event);
}
