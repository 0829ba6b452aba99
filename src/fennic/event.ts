import { environment } from "../core/environment.ts";
import { GraphNode, changedNow, mapNode, newRoot, none, nothing, subscribe, writeRoot } from "./graph.ts";

/** Something that occurs with a value, at most once in each stabilisation. */
export class Event<out T> {
  declare protected readonly kind: "event";
  readonly node: GraphNode;
  constructor(node: GraphNode) {
    this.node = node;
  }
  map<U>(f: (value: T) => U): Event<U> {
    return new Event(mapNode("mapEvent", f, this.node));
  }
}

export interface RootEvent<T> {
  readonly event: Event<T>;
  /** Returns after everything that follows from the occurrence has been computed and its effects have run. */
  readonly fire: (value: T) => void;
}
export function newRootEvent<T>(): RootEvent<T> {
  const node = newRoot("root Event", none);
  return { event: new Event(node), fire: (value) => writeRoot("fire", node, value) };
}

export const neverEvent: Event<never> = newRootEvent<never>().event;

export function filterEvent<T, U extends T>(predicate: (value: T) => value is U, event: Event<T>): Event<U>;
export function filterEvent<T>(predicate: (value: T) => boolean, event: Event<T>): Event<T>;
export function filterEvent<T>(predicate: (value: T) => boolean, event: Event<T>): Event<T> {
  return new Event(mapNode("filterEvent", (value: T) => (predicate(value) ? value : none), event.node));
}

/** Occurs with f's results, except the absent ones. */
export const filterMapEvent = <T, U extends {}>(f: (value: T) => U | undefined, event: Event<T>): Event<U> =>
  new Event(mapNode("filterMapEvent", (value: T) => f(value) ?? none, event.node));

export const filterJustEvent = <T extends {}>(event: Event<T | undefined>): Event<T> =>
  filterMapEvent((value) => value, event);

/** Occurs with the value of the first event of the list that occurs. */
export const leftmost = <T>(events: readonly Event<T>[]): Event<T> =>
  new Event(
    new GraphNode(
      "leftmost",
      firstChanged,
      nothing,
      undefined,
      undefined,
      events.map((event) => event.node),
    ),
  );
function firstChanged(node: GraphNode): unknown {
  const source = node.others.find(changedNow);
  return source ? source.value : none;
}

/** Runs the handler after each occurrence, until the scope ends. */
export const subscribeEvent = <T>(handler: (value: T) => void, event: Event<T>): void =>
  void environment().cleanups.push(subscribeEventUnscoped(handler, event));

/** Runs the handler after each occurrence, until the returned function is called. */
export const subscribeEventUnscoped = <T>(handler: (value: T) => void, event: Event<T>): (() => void) =>
  subscribe(event.node, handler);
