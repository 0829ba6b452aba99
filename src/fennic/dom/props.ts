/*
 * Makes props: functions that take an element and put attributes, classes, control state or
 * listeners on it. The plain ones act once, when they are applied, while those on a dynamic follow
 * it from then on. Class texts pass through one split that is cached for the whole module, so
 * static and dynamic class props work on the same lists of names.
 */
import type { Dynamic } from "../dynamic.ts";
import { forEachDyn } from "../dynamic.ts";
import type { Attributes, DomEvent, Prop } from "./builder.ts";
import { domHandler, followAttributes, setAttributes } from "./builder.ts";

/**
 * Lets a conditional prop keep its place in a list without the caller having to filter it out.
 */
const noProp: Prop = () => undefined;

/** Several props as one, applied in their order. */
export const combineProps =
  (...props: readonly Prop[]): Prop =>
  (element) => {
    for (const prop of props) prop(element);
  };

export const attr =
  (name: string, value: string): Prop =>
  (element) =>
    element.setAttribute(name, value);
export const attrs =
  (attributes: Attributes): Prop =>
  (element) =>
    setAttributes(element, attributes);
export const attrWhen = (condition: boolean, name: string, value: string): Prop =>
  condition ? attr(name, value) : noProp;

interface ClassText {
  readonly names: readonly string[];
  readonly joined: string;
}
/**
 * Keyed by the exact text, so "a b" and "b a" are two entries. Nothing is ever taken out, so texts
 * made from unbounded data would pile up here.
 */
const classTexts = new Map<string, ClassText>();

/** The names in a class text. Each text is split once: screens use few different ones, over and over. */
function split(classText: string): ClassText {
  const known = classTexts.get(classText);
  if (known) return known;
  // Text " a  b a " gives the names a and b. Empty pieces have to go, as classList.add throws on
  // an empty name.
  const names = [...new Set(classText.split(/\s+/).filter((name) => name !== ""))];
  const made = { names, joined: names.join(" ") };
  classTexts.set(classText, made);
  return made;
}

function addClasses(element: HTMLElement, { names, joined }: ClassText): void {
  if (names.length === 0) return;
  // An assignment replaces the whole attribute, so it serves only while there is nothing to lose;
  // otherwise the classes of earlier props would vanish.
  if (element.className === "") element.className = joined;
  else element.classList.add(...names);
}

export function withClass(classText: string): Prop {
  // Split when the prop is made, not once for each element it is applied to.
  const classes = split(classText);
  return (element) => addClasses(element, classes);
}
export const withClasses = (texts: readonly string[]): Prop => withClass(texts.join(" "));
export const withClassWhen = (condition: boolean, classText: string): Prop =>
  condition ? withClass(classText) : noProp;
export const withClassUnless = (condition: boolean, classText: string): Prop => withClassWhen(!condition, classText);

/** Keeps the attributes that the dynamic names as it has them, and leaves all others alone. */
export const dynAttrs =
  (attributes: Dynamic<Attributes>): Prop =>
  (element) =>
    followAttributes(element, attributes);
export const dynAttr = (name: string, value: Dynamic<string>): Prop => dynAttrs(value.map((now) => ({ [name]: now })));
export function dynAttrWhen(condition: Dynamic<boolean>, name: string, value: string): Prop {
  // While the condition is false no attribute is named at all, rather than one with an empty text:
  // for attributes such as disabled, being there is what counts.
  const shown = { [name]: value };
  return dynAttrs(condition.map((holds): Attributes => (holds ? shown : {})));
}
export const dynAttrUnless = (condition: Dynamic<boolean>, name: string, value: string): Prop =>
  dynAttrWhen(
    condition.map((holds) => !holds),
    name,
    value,
  );

/** Keeps the classes that the dynamic names on the element, and takes off those it named before. */
export const dynClasses =
  (texts: Dynamic<readonly string[]>): Prop =>
  (element) => {
    // Belongs to one element, so a prop that is applied to two of them tracks each on its own.
    let applied: readonly string[] = [];
    forEachDyn((now) => {
      const before = applied;
      // From "a b" to "b c" this adds c, removes a and doesn't touch b. A name that another prop
      // has set as well is also removed, so each name should belong to one prop.
      applied = split(now.join(" ")).names;
      for (const name of applied) if (!before.includes(name)) element.classList.add(name);
      for (const name of before) if (!applied.includes(name)) element.classList.remove(name);
    }, texts);
  };
const dynClassWhile = (wanted: boolean, condition: Dynamic<boolean>, classText: string): Prop => {
  const classes = split(classText);
  return (element) => {
    let applied = false;
    forEachDyn((holds) => {
      // Nothing to do if the class is already as it should be. With wanted false, a condition that
      // starts true gives false === false and returns; when it turns false, the class is added.
      if ((holds === wanted) === applied) return;
      applied = !applied;
      if (applied) addClasses(element, classes);
      else element.classList.remove(...classes.names);
    }, condition);
  };
};
export const dynClassWhen = (condition: Dynamic<boolean>, classText: string): Prop =>
  dynClassWhile(true, condition, classText);
export const dynClassUnless = (condition: Dynamic<boolean>, classText: string): Prop =>
  dynClassWhile(false, condition, classText);

/** The state of form controls that lives in properties, not in attributes. */
interface ControlState {
  readonly checked: boolean;
  readonly indeterminate: boolean;
  readonly value: string;
}
/**
 * Sets the property because an attribute gives only the starting state: once the user has typed, a
 * new value attribute no longer changes what the field shows.
 */
export const dynProp =
  <K extends keyof ControlState>(name: K, value: Dynamic<ControlState[K]>): Prop =>
  (element) =>
    forEachDyn((now) => Object.assign(element, { [name]: now }), value);

/** A listener that stays as long as the element. */
export const onDomEvent =
  <K extends string>(type: K, handler: (event: DomEvent<K>) => void): Prop =>
  (element) =>
    element.addEventListener(type, domHandler(type, handler));
export const onDomClick = (handler: (event: MouseEvent) => void): Prop => onDomEvent("click", handler);
export const onDomClickRun = (run: () => void): Prop => onDomClick(() => run());
export const onDomClickPrevent = (run: () => void): Prop =>
  onDomClick((event) => {
    // Comes first, so the browser's own action is held back even if run throws.
    event.preventDefault();
    run();
  });
