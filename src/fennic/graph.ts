import { computing, isComputing, within } from "../core/environment.ts";
import { reportUncaught } from "../core/uncaught.ts";
import { profiling, withProfileFrame } from "./profile.ts";
import { SlotList } from "./slotList.ts";

/** Marks the absence of a value; undefined is a value like any other. */
export const none = Symbol("none");

/** Gives a node's new value, or `none` when nothing changes. */
export type Compute = (node: GraphNode) => unknown;

/** One subscription, in the chain of those of its node. */
interface Observer {
  handler: ((value: unknown) => void) | undefined; // none after its end
  previous: Observer | undefined;
  next: Observer | undefined;
}

/**
 * A value of the graph. Nodes of all kinds are objects of one shape with a shared `compute`, and what differs within a kind
 * is its function `apply`: the engine's loop is several times slower otherwise.
 */
export class GraphNode {
  readonly compute: Compute;
  readonly apply: (...values: never[]) => unknown;
  readonly first: GraphNode | undefined;
  readonly second: GraphNode | undefined;
  readonly others: readonly GraphNode[];
  /** A dependency that changes: the node that a switch follows at the moment, attached by `follow`. */
  followed: GraphNode | undefined;
  value: unknown;
  /** Number of the last stabilisation in which the node changed. */
  changedAt: number;
  /** Where the node is queued. */
  height: number;
  /** The height to which it must move before it is computed: greater than those of all dependencies, once connected. */
  adjustedHeight: number;
  isQueued: boolean;
  nextQueued: GraphNode | undefined;
  /** Observers and dependents. Only a node that has some is connected, which means kept up to date. */
  references: number;
  dependents: SlotList<GraphNode> | undefined;
  firstObserver: Observer | undefined;
  lastObserver: Observer | undefined;
  name: string;

  constructor(
    name: string,
    compute: Compute,
    apply: (...values: never[]) => unknown,
    first?: GraphNode,
    second?: GraphNode,
    others: readonly GraphNode[] = noNodes,
  ) {
    this.compute = compute;
    this.apply = apply;
    this.first = first;
    this.second = second;
    this.others = others;
    this.followed = undefined;
    this.value = none;
    this.changedAt = -2;
    this.height = 0;
    this.adjustedHeight = 0;
    this.isQueued = false;
    this.nextQueued = undefined;
    this.references = 0;
    this.dependents = undefined;
    this.firstObserver = undefined;
    this.lastObserver = undefined;
    this.name = profiling ? fullName(name, this) : "";
  }
}
const noNodes: readonly GraphNode[] = [];

/** "map" takes in the names of its sources; the result of several reads like functions applied one by one. */
function fullName(name: string, { first, second, others }: GraphNode): string {
  if (name !== "map") return name;
  return [first, second, ...others]
    .filter((source) => source !== undefined)
    .reduce((inner, source) => (inner ? `apply (${inner}) (${source.name})` : `map ${source.name}`), "");
}

/** Names the node for the profiler. */
export function setNodeName(node: GraphNode, name: string): void {
  if (profiling) node.name = name;
}
export function nameNode(name: string, node: GraphNode): GraphNode {
  setNodeName(node, name);
  return node;
}

/** A node that changes only when it is written. */
export function newRoot(name: string, value: unknown): GraphNode {
  const root = new GraphNode(name, ownValue, nothing);
  root.value = value;
  return root;
}
const ownValue: Compute = (node) => node.value;
export const nothing = (): void => {};

/** A node that applies the function to its source's value, as most kinds do. The function may give `none`. */
export const mapNode = (name: string, f: (value: never) => unknown, source: GraphNode): GraphNode =>
  new GraphNode(name, applyToFirst, f, source);
function applyToFirst(node: GraphNode): unknown {
  const value = node.first!.value;
  return value === none ? none : node.apply(value as never);
}

export function valueOf(node: GraphNode): unknown {
  if (node.value === none) throw new Error("Optional.fromSome: none");
  return node.value;
}

/** The node's present value; one that nothing keeps up to date is connected for just as long. */
export function readNode(node: GraphNode): unknown {
  if (isComputing()) throw new Error("read() isn't followed here: make it a source");
  return profiling ? withProfileFrame("readDynamic", () => readNow(node)) : readNow(node);
}
function readNow(node: GraphNode): unknown {
  if (node.references > 0) return valueOf(node);
  hold(node);
  try {
    return valueOf(node);
  } finally {
    release(node);
  }
}

/** The work on a node, as a frame of the profile if there is one. */
function framed(work: string, action: (node: GraphNode) => void): (node: GraphNode) => void {
  return profiling ? (node) => withProfileFrame(`${work} ${node.name}`, () => action(node)) : action;
}

// Connections

/** Keeps the node connected until its `release`. */
export function hold(node: GraphNode): void {
  if (node.references++ === 0) computing(connect, node);
}
export function release(node: GraphNode): void {
  if (--node.references === 0) disconnect(node);
}

/** Has the handler run after each change of the node, until the returned function is called. */
export function subscribe(node: GraphNode, handler: (value: never) => void): () => void {
  const previous = node.lastObserver;
  const observer: Observer = { handler: handler as Observer["handler"], previous, next: undefined };
  if (previous) previous.next = observer;
  else node.firstObserver = observer;
  node.lastObserver = observer;
  hold(node);
  return () => unsubscribe(node, observer);
}
function unsubscribe(node: GraphNode, observer: Observer): void {
  if (!observer.handler) return;
  observer.handler = undefined;
  const { previous, next } = observer;
  if (previous) previous.next = next;
  else node.firstObserver = next;
  if (next) next.previous = previous;
  else node.lastObserver = previous;
  release(node);
}

function addDependent(node: GraphNode, dependent: GraphNode): void {
  if (node.dependents) node.dependents.add(dependent);
  else node.dependents = new SlotList(dependent);
  if (node.references++ === 0) connect(node);
}
function removeDependent(node: GraphNode, dependent: GraphNode): void {
  if (node.dependents?.remove(dependent)) release(node);
}

const connect = framed("connect", (node) => {
  if (node.first) depend(node, node.first);
  if (node.second) depend(node, node.second);
  for (const other of node.others) depend(node, other);
  try {
    const value = node.compute(node);
    if (value !== none) node.value = value;
  } catch (error) {
    node.value = none; // what it held may be long out of date
    if (currentNumber < 0) reportUncaught(error);
    else enqueue(node); // a source may still hold its old value: it is computed again in its turn
  }
});
function depend(node: GraphNode, source: GraphNode): void {
  addDependent(source, node);
  const height = Math.max(source.adjustedHeight + 1, node.adjustedHeight);
  if (height > node.height) node.height = node.adjustedHeight = height;
}

const disconnect = framed("disconnect", (node) => {
  const { first, second, followed } = node;
  node.followed = undefined;
  if (first) removeDependent(first, node);
  if (second) removeDependent(second, node);
  for (const other of node.others) removeDependent(other, node);
  if (followed) removeDependent(followed, node);
});

/** Makes the node depend on another one in place of the one that it followed before. */
export function follow(node: GraphNode, next: GraphNode): void {
  const before = node.followed;
  node.followed = next;
  if (before === next) next.dependents?.moveToEnd(node); // queued like one that has just come
  else addDependent(next, node); // before the other is detached, so that what both need stays connected
  node.adjustedHeight = Math.max(node.adjustedHeight, next.adjustedHeight + 1);
  if (before && before !== next) removeDependent(before, node);
}

// Stabilisation

let lastNumber = 0;
let currentNumber = -1; // while no graph phase runs
const queue: (GraphNode | undefined)[] = []; // by height, the first of a chain
let queued = 0;
let lowest = 0; // no node waits below this height

/** Whether the node has changed in the graph phase that is running. */
export const changedNow = (node: GraphNode): boolean => node.changedAt === currentNumber;

/** Changes a root and everything that follows from it, and runs the effects, before it returns. */
export function writeRoot(verb: "fire" | "set" | "modify", root: GraphNode, value: unknown): void {
  if (isComputing()) throw new Error(`${verb}() has no place in a computation: subscribe to its result`);
  if (profiling) withProfileFrame(`${verb} ${root.name}`, () => profiledStabilize(root, value));
  else stabilize(root, value);
}
function stabilize(root: GraphNode, value: unknown): void {
  startPhase(root, value);
  if (queued > 0) within("computing", recomputeQueued);
  currentNumber = -1;
  if (firstEffect < endOfEffects) within(undefined, runEffects);
}
function profiledStabilize(root: GraphNode, value: unknown): void {
  withProfileFrame("Fennic.stabilize", () => {
    withProfileFrame("stabilize", () => {
      withProfileFrame(`compute ${root.name}`, () => startPhase(root, value));
      within("computing", recomputeQueued);
      currentNumber = -1;
    });
    within(undefined, runEffects);
  });
}
/** Nothing else is queued at this time, and a root would come first anyway: its change is passed on at once. */
function startPhase(root: GraphNode, value: unknown): void {
  currentNumber = ++lastNumber;
  change(root, value);
}

function change(node: GraphNode, value: unknown): void {
  node.value = value;
  node.changedAt = currentNumber;
  if (node.dependents) {
    const { entries } = node.dependents;
    for (let i = 0; i < entries.length; i++) if (entries[i]) enqueue(entries[i]!);
  }
  for (let observer = node.firstObserver; observer; observer = observer.next) {
    effects[endOfEffects++] = observer.handler;
    effects[endOfEffects++] = value;
  }
}

function enqueue(node: GraphNode): void {
  if (node.isQueued) return;
  const { height } = node;
  while (height >= queue.length) {
    if (queue.push(undefined) === 250) console.warn("Fennic: Node height reached 250");
  }
  node.isQueued = true;
  node.nextQueued = queue[height];
  queue[height] = node;
  queued++;
  if (height < lowest) lowest = height;
}

function recomputeQueued(): void {
  while (queued > 0) {
    const node = queue[lowest];
    if (!node) {
      lowest++;
      continue;
    }
    queue[lowest] = node.nextQueued;
    node.nextQueued = undefined;
    node.isQueued = false;
    queued--;
    if (node.references === 0) continue; // it lost its last reference while it waited
    if (node.adjustedHeight > node.height) bump(node);
    else recompute(node);
  }
}
const bump = framed("bump height", (node) => {
  raiseBehind(node);
  node.height = node.adjustedHeight;
  enqueue(node);
});
/** However far behind the node something stands, it may have other sources, which would have it computed too early. */
function raiseBehind(node: GraphNode): void {
  const above = node.adjustedHeight + 1;
  for (const dependent of node.dependents?.entries ?? []) {
    if (!dependent || dependent.adjustedHeight >= above) continue;
    dependent.adjustedHeight = above;
    raiseBehind(dependent);
  }
}
const recompute = framed("compute", (node) => {
  let value: unknown;
  try {
    value = node.compute(node);
  } catch (error) {
    reportUncaught(error);
    return;
  }
  if (value !== none) change(node, value);
});

// Effects

/** Handlers with their values, two entries for each effect. */
const effects: unknown[] = [];
let firstEffect = 0;
let endOfEffects = 0;

/** A write made by an effect comes here too, and runs all that waits before it returns. */
function runEffects(): void {
  while (firstEffect < endOfEffects) {
    const handler = effects[firstEffect] as (value: unknown) => void;
    const value = effects[firstEffect + 1];
    effects[firstEffect] = effects[firstEffect + 1] = undefined;
    firstEffect += 2;
    try {
      handler(value);
    } catch (error) {
      reportUncaught(error);
    }
  }
  firstEffect = endOfEffects = 0;
}
