/*
 * A seeded generator builds dynamics and events, then subscribes, reads and writes through the
 * Engine interface, logging what it makes and what gets called. One engine adapts the real graph,
 * the other is built from Plain nodes. There a write queues its root, nodes are recomputed from
 * the lowest height up, and handlers wait until the queue is empty. The random draws must not
 * depend on the engine, or the two programs would differ. The plain nodes share one queue, one
 * list of effects and one propagation number, so programs run one after another.
 */
import { expect, test } from "vitest";
import { runCleanupScope } from "../core/environment.ts";
import { combine, dynChanges, foldDyn, newRootDynamic, sampleDynWith, switchEvent, uniqDyn } from "./dynamic.ts";
import type { Dynamic } from "./dynamic.ts";
import { filterEvent, leftmost, newRootEvent, subscribeEventUnscoped } from "./event.ts";
import type { Event } from "./event.ts";
import { none } from "./graph.ts";

// Random programs run on the graph and on a slow one that follows the rules word by word: both must call the same
// functions and handlers in the same order.

type F = (...values: number[]) => number;
interface Root<N> {
  readonly node: N;
  readonly write: (value: number) => void;
}
interface Engine<D, E> {
  rootDynamic(initial: number): Root<D>;
  rootEvent(): Root<E>;
  map(f: F, source: D): D;
  combine(a: D, b: D, f: F): D;
  bind(source: D, f: (value: number) => D): D;
  uniq(source: D): D;
  fold(step: F, initial: number, event: E): [D, () => void];
  mapEvent(f: F, event: E): E;
  filter(predicate: (value: number) => boolean, event: E): E;
  leftmost(events: readonly E[]): E;
  switchEvent(source: D, choose: (value: number) => E): E;
  sample(f: F, source: D, event: E): E;
  changes(source: D): E;
  subscribe(handler: (value: number) => void, event: E): () => void;
  read(source: D): number;
}

const ours: Engine<Dynamic<number>, Event<number>> = {
  rootDynamic(initial) {
    const { dynamic, set } = newRootDynamic(initial);
    return { node: dynamic, write: set };
  },
  rootEvent() {
    const { event, fire } = newRootEvent<number>();
    return { node: event, write: fire };
  },
  map: (f, source) => source.map((value) => f(value)),
  combine,
  bind: (source, f) => source.bind(f),
  uniq: uniqDyn,
  // The scope's result and the function that ends it are the pair that Engine asks for.
  fold: (step, initial, event) => runCleanupScope(() => foldDyn(step, initial, event)),
  mapEvent: (f, event) => event.map((value) => f(value)),
  filter: filterEvent,
  leftmost,
  switchEvent: (source, choose) => switchEvent(source.map(choose)),
  sample: sampleDynWith,
  changes: dynChanges,
  subscribe: subscribeEventUnscoped,
  read: (source) => source.read(),
};

class Plain {
  readonly dependents: Plain[] = [];
  readonly observers: { readonly handler: (value: never) => void }[] = [];
  readonly compute: (own: unknown) => unknown;
  sources: readonly Plain[];
  /**
   * A switch depends on this node besides its sources, and the node changes with the choice.
   */
  followed: Plain | undefined;
  /**
   * `none` means no value so far, as in an event that has not fired.
   */
  value: unknown = none;
  height = 0;
  /**
   * The height the node must have. It may run ahead of `height` until recompute takes it over and
   * queues the node again.
   */
  adjusted = 0;
  /**
   * Neither a write's number nor the -1 between writes, so a new node counts as neither changed
   * nor computed.
   */
  changedAt = -2;
  computedAt = -2;
  constructor(sources: readonly Plain[], compute: (own: unknown) => unknown) {
    this.sources = sources;
    this.compute = compute;
  }
  get isConnected(): boolean {
    return this.dependents.length + this.observers.length > 0;
  }
}
let queue: Plain[] = []; // the newest first
const effects: (() => void)[] = [];
let last = 0;
let current = -1;
const changedNow = (node: Plain): boolean => node.changedAt === current;

/**
 * The first entry connects the node: its sources are connected before it, then it is computed, as
 * its value may be old from a time without dependents.
 */
function add<T>(node: Plain, list: T[], entry: T): void {
  const wasConnected = node.isConnected;
  list.push(entry);
  if (wasConnected) return;
  for (const source of node.sources) {
    add(source, source.dependents, node);
    // Sources at heights 0 and 1 give 2. The node's own `adjusted` counts too: connecting a
    // switcher may just have raised it above the chosen node.
    node.height = node.adjusted = Math.max(node.height, node.adjusted, source.adjusted + 1);
  }
  const value = node.compute(node.value);
  if (value !== none) node.value = value;
}
function remove<T>(node: Plain, list: T[], entry: T): void {
  // An end may be called twice; the second call finds nothing.
  if (!list.includes(entry)) return;
  list.splice(list.indexOf(entry), 1);
  if (node.isConnected) return;
  const { followed } = node;
  // Forgotten so that connecting again starts afresh. Were it kept and the same node chosen, the
  // switch would remove the entry it had just added.
  node.followed = undefined;
  for (const source of [...node.sources, ...(followed ? [followed] : [])]) remove(source, source.dependents, node);
}
/**
 * With new dependents a and b of one height, b lands in front of a and runs first. A node already
 * waiting keeps its place.
 */
const enqueue = (node: Plain): void => {
  if (!queue.includes(node)) queue.unshift(node);
};
/**
 * Only `adjusted` rises here: behind a node at 4, a dependent at 2 goes to 5 and one at 7 stays.
 */
function raiseBehind({ dependents, adjusted }: Plain): void {
  for (const dependent of dependents) {
    dependent.adjusted = Math.max(dependent.adjusted, adjusted + 1);
    raiseBehind(dependent);
  }
}
function recompute(node: Plain): void {
  // A derived node may have lost its last dependent while it waited. A root has no sources and
  // goes on.
  if (node.sources.length > 0 && !node.isConnected) return;
  if (node.adjusted > node.height) {
    raiseBehind(node);
    node.height = node.adjusted;
    return enqueue(node);
  }
  if (node.computedAt === current) throw new Error("It was computed too early");
  node.computedAt = current;
  const value = node.compute(node.value);
  // `none` stops the change at this node: its value stays, and neither dependents nor observers
  // hear of it.
  if (value === none) return;
  node.value = value;
  node.changedAt = current;
  node.dependents.forEach(enqueue);
  // Handler and value are fixed here, so an observer removed by an earlier handler still gets this
  // call.
  for (const { handler } of node.observers) effects.push(() => handler(value as never));
}
function write(node: Plain, value: unknown): void {
  // A root's compute returns its own value, so the new one must be in place first.
  node.value = value;
  enqueue(node);
  current = ++last;
  while (queue.length > 0) {
    const lowest = Math.min(...queue.map(({ height }) => height));
    const next = queue.find(({ height }) => height === lowest)!;
    queue = queue.filter((other) => other !== next);
    recompute(next);
  }
  // Handlers run outside the propagation, so a node they connect must not see an event as firing.
  current = -1;
  // A handler that writes empties this shared list before its write returns. With h1 and h2
  // waiting, if h1's write adds h3, then h2 and h3 run before h1 goes on.
  while (effects.length > 0) effects.shift()!();
}

const map = (f: (value: never) => unknown, source: Plain): Plain =>
  new Plain([source], () => (source.value === none ? none : f(source.value as never)));
function plainSwitch(source: Plain, choose: (value: number) => Plain, output: (followed: Plain) => unknown): Plain {
  // The callback returns undefined, not `none`, so the switcher counts as changed and `result` is
  // queued even when the choice is the same.
  const switcher = map((value: number) => {
    const { followed } = result;
    const next = choose(value);
    // Added before the old one is removed, so that what both need stays connected and isn't
    // computed anew.
    add(next, next.dependents, result);
    // A result at height 2 that now follows a node at 3 must go to 4; recompute sees the
    // difference and queues it again.
    result.adjusted = Math.max(result.adjusted, next.adjusted + 1);
    if (followed) remove(followed, followed.dependents, result);
    result.followed = next;
  }, source);
  const result: Plain = new Plain([switcher], () => output(result.followed!));
  return result;
}
function plainRoot(initial: unknown): Root<Plain> {
  const node = new Plain([], (own) => own);
  node.value = initial;
  return { node, write: (value) => write(node, value) };
}
const subscribe = (handler: (value: never) => void, node: Plain): (() => void) => {
  // A fresh object for each subscription, so that one handler can be subscribed twice and each end
  // removes its own entry.
  const observer = { handler };
  add(node, node.observers, observer);
  return () => remove(node, node.observers, observer);
};
const plain: Engine<Plain, Plain> = {
  rootDynamic: plainRoot,
  rootEvent: () => plainRoot(none),
  map,
  combine: (a, b, f) => new Plain([a, b], () => f(a.value as number, b.value as number)),
  bind: (source, f) => plainSwitch(source, f, (followed) => followed.value),
  uniq: (source) => new Plain([source], (own) => (own === source.value ? none : source.value)),
  fold(step, initial, event) {
    const node = new Plain([event], (own) => {
      const value = own === none ? initial : (own as number);
      // When the node is merely connected, the event may hold an old payload, which must not be
      // folded in again.
      return changedNow(event) ? step(event.value as number, value) : value;
    });
    // The empty subscription keeps the fold connected from the start, so it misses no event until
    // its end is called.
    return [node, subscribe(() => {}, node)];
  },
  mapEvent: map,
  filter: (predicate, event) => map((value: number) => (predicate(value) ? value : none), event),
  // Of several events firing in one propagation, the first in the list wins.
  leftmost: (events) => new Plain(events, () => events.find(changedNow)?.value ?? none),
  switchEvent: (source, choose) =>
    plainSwitch(
      map(choose, source),
      (event) => event as unknown as Plain,
      (event) => (changedNow(event) ? event.value : none),
    ),
  sample(f, source, event) {
    const payload = map((value) => value, event);
    // The source is a dependency too, but its change alone gives `none` without calling f.
    return new Plain([source, payload], () =>
      changedNow(payload) ? f(source.value as number, payload.value as number) : none,
    );
  },
  changes: (source) => source,
  subscribe,
  read(source) {
    // Connecting computes a node that nobody else keeps up to date, so a read can call logged
    // functions.
    const end = subscribe(() => {}, source);
    const { value } = source;
    end();
    return value as number;
  },
};

/** What the program with this number does, call by call. */
function run<D, E>(engine: Engine<D, E>, seed: number): string[] {
  let state = seed + 1;
  const below = (limit: number): number => {
    state = Math.imul(state ^ (state >>> 15), 0x2c1b3c6d) + 0x9e3779b9;
    // `>>> 0` makes the number non-negative, so the remainder lies from 0 to limit - 1.
    return ((state ^ (state >>> 13)) >>> 0) % limit;
  };
  const pick = <T>(list: readonly T[]): T => list[below(list.length)]!;
  const log: string[] = [];
  const logged = <T extends unknown[], R>(f: (...values: T) => R): ((...values: T) => R) => {
    // The log's new length serves as the id: made first, a function is 1, and its call with 3 and
    // 4 logs "1(3,4)".
    const id = log.push("made");
    return (...values) => {
      log.push(`${id}(${values.join()})`);
      return f(...values);
    };
  };
  const newF = (): F => {
    const [factor, offset] = [1 + below(5), below(9)];
    // With factor 2 and offset 3, the values 4 and 5 give 10, then 25 % 17 = 8. Swapped they give
    // 9, so the order of arguments can show.
    return logged((...values: number[]) => values.reduce((sum, value) => (sum * factor + value) % 17, offset));
  };
  const rootDynamics = [0, 1, 2].map((initial) => engine.rootDynamic(initial));
  const rootEvents = [0, 1, 2].map(() => engine.rootEvent());
  const dynamics = rootDynamics.map(({ node }) => node);
  const events = rootEvents.map(({ node }) => node);
  const ends: (() => void)[] = [];
  let depth = 0;

  function newHandler(): (value: number) => void {
    // Drawn when the handler is made, not when it runs, so the sequence of draws stays the same
    // whatever gets called.
    const [kind, end, dynamic] = [below(8), below(99), pick(dynamics)];
    const root = below(2) === 0 ? pick(rootDynamics) : pick(rootEvents);
    return logged((value: number) => {
      // A handler may write to the root it listens to; the limit of three nested writes ends such
      // a loop.
      if (kind === 0 && depth < 3) {
        depth++;
        root.write((value + 5) % 17);
        depth--;
        // Shows which handlers ran before the nested write returned.
        log.push("written");
      } else if (kind === 1) ends[end % ends.length]!();
      else if (kind === 2) log.push(`${engine.read(dynamic)}`);
    });
  }
  const steps: readonly (() => unknown)[] = [
    () => dynamics.push(engine.map(newF(), pick(dynamics))),
    () => dynamics.push(engine.combine(pick(dynamics), pick(dynamics), newF())),
    () => dynamics.push(engine.uniq(pick(dynamics))),
    () => {
      // Made outside the callback, which must not draw. For a remainder of 2 it maps `a` into a
      // new node, connected in the middle of a propagation.
      const [a, b, f] = [pick(dynamics), pick(dynamics), newF()];
      dynamics.push(
        engine.bind(
          pick(dynamics),
          logged((value) => (value % 3 === 0 ? a : value % 3 === 1 ? b : engine.map(f, a))),
        ),
      );
    },
    () => {
      const [dynamic, end] = engine.fold(newF(), below(9), pick(events));
      dynamics.push(dynamic);
      ends.push(end);
    },
    () => events.push(engine.mapEvent(newF(), pick(events))),
    () =>
      events.push(
        engine.filter(
          logged((value) => value % 3 > 0),
          pick(events),
        ),
      ),
    () => events.push(engine.leftmost([pick(events), pick(events)])),
    () => events.push(engine.sample(newF(), pick(dynamics), pick(events))),
    () => events.push(engine.changes(pick(dynamics))),
    () => {
      const [a, b] = [pick(events), pick(events)];
      events.push(engine.switchEvent(pick(dynamics), (value) => (value % 2 === 0 ? a : b)));
    },
    () => log.push(`${engine.read(pick(dynamics))}`),
    () => ends.length > 0 && pick(ends)(),
  ];
  for (let i = 0; i < 150; i++) {
    const kind = below(3);
    if (kind === 0) pick(steps)();
    else if (kind === 1)
      ends.push(engine.subscribe(newHandler(), below(2) === 0 ? pick(events) : engine.changes(pick(dynamics))));
    else (below(2) === 0 ? pick(rootDynamics) : pick(rootEvents)).write(below(17));
  }
  return log;
}

test("computes and runs effects in the order of the plain rules", () => {
  for (let seed = 0; seed < 300; seed++) expect(run(ours, seed), `program ${seed}`).toEqual(run(plain, seed));
});
