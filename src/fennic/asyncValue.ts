import type { Result } from "../core/result.ts";
import { launch } from "../core/task.ts";
import type { Task } from "../core/task.ts";
import { constDyn } from "./dynamic.ts";
import type { Dynamic } from "./dynamic.ts";
import { newRef } from "./ref.ts";

export type AsyncValue<T> =
  | { readonly tag: "AsyncPending" }
  | { readonly tag: "AsyncFailed"; readonly contents: unknown }
  | { readonly tag: "AsyncLoaded"; readonly contents: T };

export type AsyncDyn<T> = Dynamic<AsyncValue<T>>;
/** The value of a task that tells of its expected failures in its result; `AsyncFailed` stands for all others. */
export type AsyncEither<E, T> = AsyncDyn<Result<T, E>>;

/** Starts the task at once and never kills it. */
export function runAsyncValue<T>(task: Task<T>): AsyncDyn<T> {
  const state = newRef<AsyncValue<T>>({ tag: "AsyncPending" });
  launch(task, (outcome) => {
    state.write(outcome.ok ? loaded(outcome.value) : { tag: "AsyncFailed", contents: outcome.error });
  });
  return state.dynamic;
}
const loaded = <T>(contents: T): AsyncValue<T> => ({ tag: "AsyncLoaded", contents });

export const loadedAsyncDyn = <T>(value: T): AsyncDyn<T> => constDyn(loaded(value));

const mapAsyncDyn = <T, U>(f: (value: T) => U, source: AsyncDyn<T>): AsyncDyn<U> =>
  source.map((state) => (state.tag === "AsyncLoaded" ? loaded(f(state.contents)) : state));

export const bindAsyncDyn = <T, U>(source: AsyncDyn<T>, f: (value: T) => AsyncDyn<U>): AsyncDyn<U> =>
  source.bind((state): AsyncDyn<U> => (state.tag === "AsyncLoaded" ? f(state.contents) : constDyn(state)));

/** While the function isn't loaded, its state is the result's, whatever the value is. */
export const applyAsyncDyn = <T, U>(functions: AsyncDyn<(value: T) => U>, source: AsyncDyn<T>): AsyncDyn<U> =>
  bindAsyncDyn(functions, (f) => mapAsyncDyn(f, source));

export const runAsyncEither = <E, T>(task: Task<Result<T, E>>): AsyncEither<E, T> => runAsyncValue(task);

export const loadedAsyncEither = <T>(value: T): AsyncEither<never, T> => loadedAsyncDyn({ ok: true, value });
export const failAsyncEither = <E>(error: E): AsyncEither<E, never> => loadedAsyncDyn({ ok: false, error });

/** Goes on with the value of a success by a function that may fail in its turn. */
export const chainEitherAsync = <E, T, U>(
  f: (value: T) => Result<U, E>,
  source: AsyncEither<E, T>,
): AsyncEither<E, U> => mapAsyncDyn((result) => (result.ok ? f(result.value) : result), source);

export const mapAsyncEither = <E, T, U>(f: (value: T) => U, source: AsyncEither<E, T>): AsyncEither<E, U> =>
  chainEitherAsync((value) => ({ ok: true, value: f(value) }), source);

export const bimapAsyncEither = <E, F, T, U>(
  onError: (error: E) => F,
  onSuccess: (value: T) => U,
  source: AsyncEither<E, T>,
): AsyncEither<F, U> =>
  mapAsyncDyn(
    (result): Result<U, F> =>
      result.ok ? { ok: true, value: onSuccess(result.value) } : { ok: false, error: onError(result.error) },
    source,
  );

/** The state or error of the function comes before the value's. */
export const applyAsyncEither = <E, T, U>(
  functions: AsyncEither<E, (value: T) => U>,
  source: AsyncEither<E, T>,
): AsyncEither<E, U> =>
  bindAsyncDyn(functions, (f) =>
    mapAsyncDyn((result) => {
      if (!f.ok) return f;
      return result.ok ? { ok: true, value: f.value(result.value) } : result;
    }, source),
  );

export const bindAsyncEither = <E, T, U>(
  source: AsyncEither<E, T>,
  f: (value: T) => AsyncEither<E, U>,
): AsyncEither<E, U> =>
  bindAsyncDyn(source, (result): AsyncEither<E, U> => (result.ok ? f(result.value) : constDyn(loaded(result))));
