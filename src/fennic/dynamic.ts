import { environment, within } from "../core/environment.ts";
import { Event, subscribeEvent, subscribeEventUnscoped } from "./event.ts";
import {
  GraphNode,
  changedNow,
  hold,
  mapNode,
  newRoot,
  none,
  nothing,
  readNode,
  release,
  subscribe,
  valueOf,
  writeRoot,
} from "./graph.ts";
import type { Compute } from "./graph.ts";
import { bindNode, switchEventNode } from "./switchNode.ts";

/** A value that changes with time. A change to an equal value is one too. */
export class Dynamic<out T> {
  declare protected readonly kind: "dynamic";
  readonly node: GraphNode;
  constructor(node: GraphNode) {
    this.node = node;
  }
  /** The present value. Computations can't read: what they need must be among their sources. */
  read(): T {
    return readNode(this.node) as T;
  }
  map<U>(f: (value: T) => U): Dynamic<U> {
    return new Dynamic(mapNode("map", f, this.node));
  }
  /** Follows the dynamic that f gives for the present value. */
  bind<U>(f: (value: T) => Dynamic<U>): Dynamic<U> {
    return new Dynamic(bindNode(this.node, (value: T) => f(value).node));
  }
}

export interface RootDynamic<T> {
  readonly dynamic: Dynamic<T>;
  readonly read: () => T;
  /** Returns, like `modify`, after everything that follows has been computed and the effects have run. */
  readonly set: (value: T) => void;
  readonly modify: (f: (value: T) => T) => void;
}
export function newRootDynamic<T>(initial: T): RootDynamic<T> {
  const node = newRoot("root Dynamic", initial);
  const dynamic = new Dynamic<T>(node);
  return {
    dynamic,
    read: () => dynamic.read(),
    set: (value) => writeRoot("set", node, value),
    modify: (f) => writeRoot("modify", node, f(node.value as T)),
  };
}

export const constDyn = <T>(value: T): Dynamic<T> => new Dynamic(newRoot("pure", value));

/** The function's result for the present values, computed again when any of them changes. */
export function combine<A, B, R>(a: Dynamic<A>, b: Dynamic<B>, f: (a: A, b: B) => R): Dynamic<R>;
export function combine<A, B, C, R>(
  a: Dynamic<A>,
  b: Dynamic<B>,
  c: Dynamic<C>,
  f: (a: A, b: B, c: C) => R,
): Dynamic<R>;
export function combine<A, B, C, D, R>(
  a: Dynamic<A>,
  b: Dynamic<B>,
  c: Dynamic<C>,
  d: Dynamic<D>,
  f: (a: A, b: B, c: C, d: D) => R,
): Dynamic<R>;
export function combine<A, B, C, D, E, R>(
  a: Dynamic<A>,
  b: Dynamic<B>,
  c: Dynamic<C>,
  d: Dynamic<D>,
  e: Dynamic<E>,
  f: (a: A, b: B, c: C, d: D, e: E) => R,
): Dynamic<R>;
export function combine(...given: [...Dynamic<unknown>[], (...values: never[]) => unknown]): Dynamic<unknown> {
  const f = given.pop() as (...values: never[]) => unknown;
  const [first, second, ...others] = (given as Dynamic<unknown>[]).map((dynamic) => dynamic.node);
  if (others.length === 0) return new Dynamic(new GraphNode("map", applyToBoth, f, first, second));
  return applyToAll(f, [first!, second!, ...others]);
}

/** The present values of all dynamics of the list. */
export const combineAll = <T>(dynamics: readonly Dynamic<T>[]): Dynamic<readonly T[]> =>
  applyToAll(
    (...values: T[]) => values,
    dynamics.map((dynamic) => dynamic.node),
  );

const applyToAll = <R>(f: (...values: never[]) => R, sources: readonly GraphNode[]): Dynamic<R> =>
  new Dynamic(new GraphNode("map", applyToOthers, f, undefined, undefined, sources));

function applyToBoth(node: GraphNode): unknown {
  const a = node.first!.value;
  const b = node.second!.value;
  return a === none || b === none ? none : node.apply(a as never, b as never);
}
function applyToOthers(node: GraphNode): unknown {
  const values = node.others.map((source) => source.value);
  return values.includes(none) ? none : node.apply(...(values as never[]));
}

// Events and dynamics together

/** Occurs with the new value at each change. */
export const dynChanges = <T>(dynamic: Dynamic<T>): Event<T> => new Event(dynamic.node);
export const onDynChange = (dynamic: Dynamic<unknown>): Event<void> => dynChanges(dynamic.map(nothing));

/** Occurs when the event does that the dynamic holds at the time. */
export const switchEvent = <T>(dynamic: Dynamic<Event<T>>): Event<T> =>
  new Event(switchEventNode(dynamic.node, (event: Event<T>) => event.node));

/** Occurs with the results of the event's functions for the value that the dynamic has then. */
export const sampleAt = <T, U>(event: Event<(value: T) => U>, dynamic: Dynamic<T>): Event<U> =>
  new Event(new GraphNode("sampleAt", applySecond, nothing, dynamic.node, event.node));
function applySecond({ first, second }: GraphNode): unknown {
  if (!changedNow(second!) || first!.value === none) return none;
  return (second!.value as (value: unknown) => unknown)(first!.value);
}
export const sampleDynOnEvent = <T>(dynamic: Dynamic<T>, event: Event<unknown>): Event<T> =>
  sampleDynWith((value) => value, dynamic, event);
export const sampleDynWith = <T, U, R>(
  f: (value: T, payload: U) => R,
  dynamic: Dynamic<T>,
  event: Event<U>,
): Event<R> =>
  sampleAt(
    event.map((payload) => (value: T) => f(value, payload)),
    dynamic,
  );

// Fewer changes

/** What `===` compares rightly. Others go through the `…By` forms, with the equality of their schema. */
type Plain = string | number | boolean | undefined;
const identical = <T>(a: T, b: T): boolean => a === b;

/** Changes only when `same`, given the value before and the new one, is false. */
export const uniqDynBy = <T>(same: (before: T, value: T) => boolean, dynamic: Dynamic<T>): Dynamic<T> =>
  new Dynamic(new GraphNode("uniqDyn", unlessSame, same, dynamic.node));
function unlessSame(node: GraphNode): unknown {
  const value = node.first!.value;
  return node.value !== none && value !== none && node.apply(node.value as never, value as never) ? none : value;
}
export const uniqDyn = <T extends Plain>(dynamic: Dynamic<T>): Dynamic<T> => uniqDynBy(identical, dynamic);
/** What `f` makes of the value; changes only when that is another one, not an equal one made anew. */
export const mapUniqDyn = <T, U>(f: (value: T) => U, dynamic: Dynamic<T>): Dynamic<U> =>
  uniqDynBy(identical, dynamic.map(f));

// Values that accumulate until the scope ends, observed or not

/** The step gets the event's value first and its own last result second. */
export const foldDyn = <T, U>(step: (payload: T, value: U) => U, initial: U, event: Event<T>): Dynamic<U> =>
  fold("foldDyn", step, initial, event);

/** A fold that stays unchanged, without a change, where the step gives nothing. */
export const foldDynMaybe = <T, U extends {}>(
  step: (payload: T, value: U) => U | undefined,
  initial: U,
  event: Event<T>,
): Dynamic<U> => fold("foldDynMaybe", (payload: T, value: U) => step(payload, value) ?? none, initial, event);

function fold<T, U>(
  name: string,
  step: (payload: T, value: U) => U | typeof none,
  initial: U,
  event: Event<T>,
): Dynamic<U> {
  const { cleanups } = environment();
  const node = new GraphNode(name, applyWhenChanged, step, event.node);
  node.value = initial;
  cleanups.push(subscribe(node, nothing));
  return new Dynamic(node);
}
const applyWhenChanged: Compute = (node) =>
  changedNow(node.first!) ? node.apply(node.first!.value as never, node.value as never) : node.value;

export const holdDyn = <T>(initial: T, event: Event<T>): Dynamic<T> => foldDyn((payload) => payload, initial, event);

/** Takes the event's values except where `same`, given the new one and the present one, is true. */
export const holdUniqBy = <T>(same: (payload: T, value: T) => boolean, initial: T, event: Event<T>): Dynamic<T> =>
  fold("foldDynMaybe", (payload, value: T) => (same(payload, value) ? none : payload), initial, event);

export function holdUniqDynBy<T>(same: (payload: T, value: T) => boolean, dynamic: Dynamic<T>): Dynamic<T> {
  const { node } = dynamic;
  hold(node); // keeps it connected in between
  try {
    return holdUniqBy(same, valueOf(node) as T, dynChanges(dynamic));
  } finally {
    release(node);
  }
}
export const holdUniqDyn = <T extends Plain>(dynamic: Dynamic<T>): Dynamic<T> => holdUniqDynBy(identical, dynamic);

/** Keeps the last value that was there, once there was one. */
export const holdLastJustDyn = <T extends {}>(dynamic: Dynamic<T | undefined>): Dynamic<T | undefined> =>
  fold("foldDynMaybe", (payload) => payload ?? none, dynamic.read(), dynChanges(dynamic));

interface WithPrevious<T> {
  readonly previous: T | undefined;
  readonly current: T;
}
export const withPrevious = <T>(dynamic: Dynamic<T>): Dynamic<WithPrevious<T>> =>
  foldDyn<T, WithPrevious<T>>(
    (current, { current: previous }) => ({ previous, current }),
    { previous: undefined, current: dynamic.read() },
    dynChanges(dynamic),
  );

// Subscriptions

/** Runs the handler with the present value at once, and after each change until the scope ends. */
export function forEachDyn<T>(handler: (value: T) => void, dynamic: Dynamic<T>): void {
  subscribeEvent(handler, dynChanges(dynamic));
  within(undefined, () => handler(valueOf(dynamic.node) as T)); // as restricted as all later calls
}

/** Like `forEachDyn`, with the handler's results as a dynamic. A call that causes a newer one gives way to its result. */
export function subscribeDyn<T, U>(f: (value: T) => U, dynamic: Dynamic<T>): Dynamic<U> {
  const results = newRoot("subscribeDyn", none);
  let newest = 0;
  subscribeEvent((value) => {
    const mine = ++newest;
    const result = f(value);
    if (mine === newest) writeRoot("set", results, result);
  }, dynChanges(dynamic));
  const first = within(undefined, () => f(valueOf(dynamic.node) as T));
  if (results.value === none) results.value = first;
  return new Dynamic(results);
}

/** Runs the handler once, with the first value that is there, be it now or later. Returns what ends the waiting. */
export function onceJustDyn<T extends {}>(handler: (value: T) => void, dynamic: Dynamic<T | undefined>): () => void {
  let isOver = false;
  let stop = (): void => {};
  const end = (): void => {
    isOver = true;
    stop();
  };
  const look = (value: T | undefined): void => {
    if (isOver || value === undefined) return;
    end();
    handler(value);
  };
  stop = subscribeEventUnscoped(look, dynChanges(dynamic));
  look(dynamic.read());
  return end;
}
