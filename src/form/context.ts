import { constDyn } from "../fennic/dynamic.ts";
import type { Dynamic } from "../fennic/dynamic.ts";

declare const held: unique symbol;
/** Names a setting that a form hands down to all its fields; typed by the setting's value. */
export type ContextKey<T> = number & { readonly [held]: T };
export type FormContext = ReadonlyMap<number, Dynamic<unknown>>;

let lastKey = 0;
export const newContextKey = <T>(): ContextKey<T> => ++lastKey as ContextKey<T>;

/** While true, fields show their errors even when nobody has touched them. */
export const showErrorsKey = newContextKey<boolean>();

export const emptyContext: FormContext = new Map();
export const contextSingleton = <T>(key: ContextKey<T>, setting: Dynamic<T>): FormContext => new Map([[key, setting]]);
export const showErrorsContext = (show: Dynamic<boolean>): FormContext => contextSingleton(showErrorsKey, show);
/** Both contexts' settings; the first one's win. */
export const joinContexts = (first: FormContext, second: FormContext): FormContext => new Map([...second, ...first]);

const contextEntry = <T>(key: ContextKey<T>, context: FormContext): Dynamic<T> | undefined =>
  context.get(key) as Dynamic<T> | undefined;

/** The setting as the current context has it; absent while it has none. */
export const lookupContext = <T>(key: ContextKey<T>, context: Dynamic<FormContext>): Dynamic<T | undefined> =>
  context.bind((current): Dynamic<T | undefined> => contextEntry(key, current) ?? constDyn(undefined));
