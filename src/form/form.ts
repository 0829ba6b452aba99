import { onCleanup, runCleanupScope } from "../core/environment.ts";
import type { Json } from "../core/schema.ts";
import type { Dynamic } from "../fennic/dynamic.ts";
import type { FormContext } from "./context.ts";
import { parsedResultDyn, validatedResultDyn } from "./result.ts";
import type { ResultDyn } from "./result.ts";
import { queryOrDefault } from "./value.ts";
import type { FieldPath, ValidatedDyn } from "./value.ts";

/** The parsed value is the last good one behind a bad entry; the validated one has passed every rule. */
export type QueryKind = "QueryParsed" | "QueryValidated";

/** Holds a form's operations, so that all labels stay free for its fields. */
export const form = Symbol("form");
export interface Form<T> {
  readonly [form]: {
    merge(value: T): void;
    addContext(context: FormContext): void;
    query(kind: QueryKind): ResultDyn<T>;
    dumpState(): Dynamic<Json>;
  };
}
export type ValueOf<F> = F extends Form<infer T> ? T : never;

/** How to make a form: first all its parts, then their options, which may follow other parts. */
export interface FormKind<F, Options> {
  make(name: FieldPath): F;
  init(made: F, options: Options | undefined): void;
}
// The bounds of methods are compared both ways, so that every kind fits.
export type AnyKind = FormKind<unknown, unknown>;
export type FormOf<K extends AnyKind> = ReturnType<K["make"]>;
export type OptionsOf<K extends AnyKind> = NonNullable<Parameters<K["init"]>[1]>;

export function makeForm<F, O>(name: FieldPath, kind: FormKind<F, O>, options: O): F {
  const made = kind.make(name);
  kind.init(made, options);
  return made;
}

/** A form without a name and start values; what it holds is never released. */
export const makeEmptyForm = <F, O>(kind: FormKind<F, O>): F =>
  runCleanupScope(() => {
    const made = kind.make([]);
    kind.init(made, undefined);
    return made;
  })[0];

/** Writes a whole value without touching the fields. */
export const merge = <T>(value: NoInfer<T>, target: Form<T>): void => target[form].merge(value);
export const addContext = (context: FormContext, target: Form<unknown>): void => target[form].addContext(context);
export const dumpState = (source: Form<unknown>): Dynamic<Json> => source[form].dumpState();
export const queryForm = <T>(kind: QueryKind, source: Form<T>): ResultDyn<T> => source[form].query(kind);

export const runQuery = <T>(kind: QueryKind, source: Form<T>): ValidatedDyn<T> =>
  kind === "QueryParsed" ? parsedResultDyn(queryForm(kind, source)) : validatedResultDyn(queryForm(kind, source));
export const queryParsed = <T>(source: Form<T>): ValidatedDyn<T> => runQuery("QueryParsed", source);
export const queryValidated = <T>(source: Form<T>): ValidatedDyn<T> => runQuery("QueryValidated", source);
export const queryParsedOrDefault = <T>(fallback: T, source: Form<T>): Dynamic<T> =>
  queryOrDefault(fallback, queryParsed(source));

/** Starts the action once the code that runs now has finished, unless its scope has ended by then. */
export function deferredScope(action: () => void): void {
  let stop: (() => void) | undefined = () => {};
  onCleanup(() => {
    const running = stop;
    stop = undefined;
    running?.();
  });
  queueMicrotask(() => {
    if (stop) stop = runCleanupScope(action)[1];
  });
}
