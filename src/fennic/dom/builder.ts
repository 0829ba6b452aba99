import { environment, onCleanup, runCleanupScope, within } from "../../core/environment.ts";
import type { Dynamic } from "../dynamic.ts";
import { forEachDyn } from "../dynamic.ts";
import type { Event as FennicEvent } from "../event.ts";
import { newRootEvent } from "../event.ts";
import { withProfileFrame } from "../profile.ts";

/** Sets something on the element being built. It runs after the element's body, in the environment around the element. */
export type Prop = (element: HTMLElement) => void;

/** Attribute names and texts, in the order in which they are set. */
export type Attributes = { readonly [name: string]: string };

/** The event that a listener of this type gets. */
export type DomEvent<K extends string> = K extends keyof HTMLElementEventMap
  ? HTMLElementEventMap[K]
  : K extends keyof WindowEventMap
    ? WindowEventMap[K]
    : Event;

/** Runs content whose nodes go to the end of the parent; returns its result and what ends it. */
export const runBuilder = <T>(parent: Node, content: () => T): [result: T, end: () => void] =>
  runCleanupScope(content, parent);

/** The node that is being filled. */
export function getParentNode(): Node {
  const { parent } = environment();
  if (parent === undefined) throw new Error("There is no place for nodes here: this scope builds none");
  return parent;
}

function buildInside<T>(parent: Node, body: () => T): T {
  return within({ cleanups: environment().cleanups, parent }, body);
}

export function elWithNode<K extends keyof HTMLElementTagNameMap, T = undefined>(
  tag: K,
  props: readonly Prop[],
  body?: () => T,
): [element: HTMLElementTagNameMap[K], result: T];
export function elWithNode<T = undefined>(
  tag: string,
  props: readonly Prop[],
  body?: () => T,
): [element: HTMLElement, result: T];
export function elWithNode<T>(tag: string, props: readonly Prop[], body?: () => T): [HTMLElement, T] {
  const parent = getParentNode();
  const element = document.createElement(tag);
  const result = withProfileFrame("el", () => {
    const built = (body ? buildInside(element, body) : undefined) as T;
    for (const prop of props) prop(element);
    parent.appendChild(element);
    return built;
  });
  return [element, result];
}

/** An element: its body is built first, then its props act in their order, then it enters its parent. */
export const el = <T = undefined>(tag: string, props: readonly Prop[], body?: () => T): T =>
  elWithNode(tag, props, body)[1];

export const elPlain = <T = undefined>(tag: string, body?: () => T): T => el(tag, [], body);

export function elAttr<T = undefined>(tag: string, attributes: Attributes, body?: () => T): T {
  return el(tag, [(element) => setAttributes(element, attributes)], body);
}

export function setAttributes(element: Element, attributes: Attributes): void {
  for (const name in attributes) element.setAttribute(name, attributes[name]!);
}

/** Keeps the attributes that the dynamic names as it has them, and leaves all others alone. */
export function followAttributes(element: Element, attributes: Dynamic<Attributes | undefined>): void {
  let applied: Attributes = {};
  forEachDyn((wanted) => {
    if (wanted === undefined) return;
    const before = applied;
    applied = wanted;
    for (const name in before) if (!Object.hasOwn(wanted, name)) element.removeAttribute(name);
    for (const name in wanted) if (wanted[name] !== before[name]) element.setAttribute(name, wanted[name]!);
  }, attributes);
}

/** An element whose attributes follow a dynamic; they are set before the body is built. */
export function elDynAttrNS<T = undefined>(
  namespace: string | undefined,
  tag: string,
  attributes: Dynamic<Attributes | undefined>,
  body?: () => T,
): [element: Element, result: T] {
  const parent = getParentNode();
  const element = namespace === undefined ? document.createElement(tag) : document.createElementNS(namespace, tag);
  followAttributes(element, attributes);
  const result = (body ? buildInside(element, body) : undefined) as T;
  parent.appendChild(element);
  return [element, result];
}

export function text(value: string): void {
  getParentNode().appendChild(document.createTextNode(value));
}

/** A text that follows the dynamic; while that has no value the page keeps what it shows. */
export function dynText(value: Dynamic<string | undefined>): void {
  const node = document.createTextNode("");
  getParentNode().appendChild(node);
  forEachDyn((shown) => {
    if (shown !== undefined) node.data = shown;
  }, value);
}

/** Inserts markup as it stands: our own constants, or text that has been escaped or sanitised. */
export function rawHtml(markup: string): void {
  const parent = getParentNode();
  const holder = document.createElement("div");
  holder.innerHTML = markup;
  while (holder.firstChild) parent.appendChild(holder.firstChild);
}

/** Wraps a listener: it is no part of a build, even when a build sets off its event. */
export function domHandler<E extends Event>(type: string, handler: (event: E) => void): (event: Event) => void {
  const frame = `event: ${type}`;
  return (event) => within(undefined, () => withProfileFrame(frame, () => handler(event as E)));
}

/** A listener that ends with the scope; those of `onDomEvent` stay as long as their element. */
export function addDomListener<K extends string>(
  type: K,
  target: EventTarget,
  handler: (event: DomEvent<K>) => void,
): void {
  const listener = domHandler(type, handler);
  target.addEventListener(type, listener);
  onCleanup(() => target.removeEventListener(type, listener));
}

export function domEvent<K extends string, T>(
  extract: (event: DomEvent<K>) => T,
  type: K,
  target: EventTarget,
): FennicEvent<T> {
  const { event, fire } = newRootEvent<T>();
  addDomListener(type, target, (occurrence) => fire(extract(occurrence)));
  return event;
}
