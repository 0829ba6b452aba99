import type { Result } from "../core/result.ts";
import { combineAll, constDyn } from "../fennic/dynamic.ts";
import type { Dynamic } from "../fennic/dynamic.ts";
import { setNodeName } from "../fennic/graph.ts";
import { errorsToArray, invalid, isEmptyErrors, noErrors, unionErrors, valid } from "./value.ts";
import type { FormErrors, FormValue, ValidatedDyn, Validation } from "./value.ts";

/** What a form answers: it may hold a value and errors at once, the last good value behind a bad entry. */
export interface FormResult<T> {
  readonly loading: boolean;
  readonly errors: FormErrors;
  readonly value: FormValue<T>;
}
export type ResultDyn<T> = Dynamic<FormResult<T>>;

export const pureResult = <T>(value: T): FormResult<T> => ({ loading: false, errors: noErrors, value: { value } });
export const failedResult = (errors: FormErrors): FormResult<never> => ({ loading: false, errors, value: undefined });

export const mapResult = <T, U>(f: (value: T) => U, result: FormResult<T>): FormResult<U> => ({
  ...result,
  value: result.value && { value: f(result.value.value) },
});

const combineResults = <A, B, T>(a: FormResult<A>, b: FormResult<B>, f: (a: A, b: B) => T): FormResult<T> => ({
  loading: a.loading || b.loading,
  errors: unionErrors(a.errors, b.errors),
  value: a.value && b.value && { value: f(a.value.value, b.value.value) },
});

export const withDefaultValue = <T, D>(result: FormResult<T>, fallback: D): FormResult<T | D> =>
  result.value ? result : { ...result, value: { value: fallback } };
export const mapResultErrors = <T>(f: (errors: FormErrors) => FormErrors, result: FormResult<T>): FormResult<T> => ({
  ...result,
  errors: f(result.errors),
});

export const bindFormResult = <T, U>(result: FormResult<T>, f: (value: T) => FormResult<U>): FormResult<U> =>
  result.value ? combineResults(result, f(result.value.value), (_, value) => value) : { ...result, value: undefined };

export const resultOfValidation = <T>(validation: Validation<T>): FormResult<T> =>
  validation.ok ? pureResult(validation.value) : failedResult(validation.error);

/** The value, whatever the errors say. */
export const parsedOfResult = <T>({ value, errors }: FormResult<T>): Validation<T> =>
  value ? valid(value.value) : invalid(errors);
/** The value when nothing speaks against it. */
export const validatedOfResult = <T>(result: FormResult<T>): Validation<T> =>
  isEmptyErrors(result.errors) ? parsedOfResult(result) : invalid(result.errors);

interface Unsettled {
  readonly loading: boolean;
  readonly errors: FormErrors;
}
/** As validated, but an error tells whether a look-up still runs; while one does there is no value. */
export const settledOfResult = <T>({ loading, errors, value }: FormResult<T>): Result<T, Unsettled> =>
  value && !loading && isEmptyErrors(errors)
    ? { ok: true, value: value.value }
    : { ok: false, error: { loading, errors } };

export function totalOfResult<T>({ value, errors }: FormResult<T>): T {
  if (value) return value.value;
  const found = errorsToArray(errors).map(({ fieldName, message }) => [fieldName?.join(".") ?? "", message]);
  throw new Error(`Expected a Total result, got no value, errors=${JSON.stringify(found)}`);
}

export const resultFromDynamic = <T>(dynamic: Dynamic<T>): ResultDyn<T> => dynamic.map(pureResult);
export const mapResultDyn = <T, U>(f: (result: FormResult<T>) => FormResult<U>, result: ResultDyn<T>): ResultDyn<U> =>
  result.map(f);
/** The same result under a name that the profiler shows. */
export function namedResultDyn<T>(name: string, result: ResultDyn<T>): ResultDyn<T> {
  setNodeName(result.node, name);
  return result;
}
export const resultErrorsDyn = (result: ResultDyn<unknown>): Dynamic<FormErrors> => result.map(({ errors }) => errors);
export const parsedResultDyn = <T>(result: ResultDyn<T>): ValidatedDyn<T> => result.map(parsedOfResult);
export const validatedResultDyn = <T>(result: ResultDyn<T>): ValidatedDyn<T> => result.map(validatedOfResult);
/** Only for forms that always have a value. */
export const totalResultDyn = <T>(result: ResultDyn<T>): Dynamic<T> => result.map(totalOfResult);

export const bindResultDyn = <T, U>(result: ResultDyn<T>, f: (value: T) => ResultDyn<U>): ResultDyn<U> =>
  result.bind((current): ResultDyn<U> => {
    if (!current.value) return constDyn({ ...current, value: undefined });
    return f(current.value.value).map((inner) => bindFormResult(current, () => inner));
  });

/** One result of many; the errors of earlier ones win. */
export const allResults = <T>(results: readonly ResultDyn<T>[]): ResultDyn<readonly T[]> =>
  combineAll(results).map((current) => ({
    loading: current.some(({ loading }) => loading),
    errors: current.reduce((errors, result) => unionErrors(errors, result.errors), noErrors),
    value: current.every(({ value }) => value) ? { value: current.map(({ value }) => value!.value) } : undefined,
  }));
