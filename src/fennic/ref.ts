import { combine, constDyn, newRootDynamic } from "./dynamic.ts";
import type { Dynamic } from "./dynamic.ts";
import { subscribeEvent } from "./event.ts";
import type { Event } from "./event.ts";

/** A value together with the one operation that changes it. */
export class Ref<T> {
  readonly dynamic: Dynamic<T>;
  /** Changes the value, even to an equal one, and returns after everything that follows from it has happened. */
  readonly modify: (f: (value: T) => T) => void;
  constructor(dynamic: Dynamic<T>, modify: (f: (value: T) => T) => void) {
    this.dynamic = dynamic;
    this.modify = modify;
  }
  read(): T {
    return this.dynamic.read();
  }
  write(value: T): void {
    this.modify(() => value);
  }
}

export function newRef<T>(initial: T): Ref<T> {
  const { dynamic, modify } = newRootDynamic(initial);
  return new Ref(dynamic, modify);
}

/** A ref that the event's functions modify too, until the scope ends. */
export function newRefWithUpdates<T>(initial: T, updates: Event<(value: T) => T>): Ref<T> {
  const ref = newRef(initial);
  subscribeEvent(ref.modify, updates);
  return ref;
}

export interface Lens<Whole, Part> {
  readonly get: (whole: Whole) => Part;
  readonly set: (whole: Whole, part: Part) => Whole;
}

/** A part of the ref's value as a ref of its own. */
export const focusRef = <Whole, Part>({ get, set }: Lens<Whole, Part>, ref: Ref<Whole>): Ref<Part> =>
  new Ref(ref.dynamic.map(get), (f) => ref.modify((whole) => set(whole, f(get(whole)))));

export const focusRefDyn = <Whole, Part>(lens: Dynamic<Lens<Whole, Part>>, ref: Ref<Whole>): Ref<Part> =>
  new Ref(
    combine(lens, ref.dynamic, ({ get }, whole) => get(whole)),
    (f) => focusRef(lens.read(), ref).modify(f),
  );

/** The same value in another form. */
export const invariantRef = <T, U>(to: (value: T) => U, from: (value: U) => T, ref: Ref<T>): Ref<U> =>
  new Ref(ref.dynamic.map(to), (f) => ref.modify((value) => from(f(to(value)))));

export const constRef = <T>(value: T): Ref<T> => new Ref(constDyn(value), () => {});

/** The ref that the dynamic holds at the time. */
export const switchRef = <T>(refs: Dynamic<Ref<T>>): Ref<T> =>
  new Ref(
    refs.bind((ref) => ref.dynamic),
    (f) => refs.read().modify(f),
  );

/** Builds a widget that shows the ref's value and writes what its event brings into the ref. */
export const bindRefWidget = <T>(widget: (value: Dynamic<T | undefined>) => Event<T>, ref: Ref<T>): void =>
  subscribeEvent((value) => ref.write(value), widget(ref.dynamic));
