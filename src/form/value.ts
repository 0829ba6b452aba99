import { array, bool, optional, record, string } from "../core/schema.ts";
import type { TypeOf } from "../core/schema.ts";
import type { Result } from "../core/result.ts";
import { pairMap, SortedMap } from "../core/sortedMap.ts";
import { combine, constDyn } from "../fennic/dynamic.ts";
import type { Dynamic } from "../fennic/dynamic.ts";
import { dynWidgetWith } from "../fennic/dom/dynWidget.ts";

/** Where a field stands: the labels from the top form down. */
export type FieldPath = readonly string[];
export const fieldPathId = (path: FieldPath): string => path.join(".");

/** A value that may be missing; the wrapper tells a missing one from an absent one. */
export type FormValue<T> = { readonly value: T } | undefined;

const path = optional(array(string));
const formError = record({ fieldLabel: optional(string), fieldName: path, internal: bool, message: string });
/** Internal errors are for developers: they make a value invalid but never show under a field. */
export interface FormError extends TypeOf<typeof formError> {}

/** Errors by the field they belong to; an entry counts as an error even when its list is empty. */
export const FormErrors = pairMap(path, array<FormError>(formError));
export type FormErrors = ReadonlyMap<FieldPath | undefined, readonly FormError[]>;

/** What was entered, whether it is a value, and the last one that was. The text stays as it was typed. */
export type ValueState<T> =
  | { readonly tag: "Undefined"; readonly lastValid: FormValue<T> }
  | {
      readonly tag: "Invalid";
      readonly error: FormErrors;
      readonly lastValid: FormValue<T>;
      readonly editValue: string | undefined;
    }
  | { readonly tag: "Valid"; readonly value: T; readonly editValue: string | undefined };

export const errorsAt = (field: FieldPath | undefined, errors: readonly FormError[]): FormErrors =>
  new SortedMap(path, [[field, errors]]);
export const noErrors: FormErrors = new SortedMap(path);

const error = (message: string, internal: boolean, fieldName?: FieldPath): FormError => ({
  fieldName,
  fieldLabel: undefined,
  message,
  internal,
});
export const formErrorsOf = (messages: readonly string[]): FormErrors =>
  errorsAt(
    undefined,
    messages.map((message) => error(message, false)),
  );
export const formErrorOf = (message: string): FormErrors => formErrorsOf([message]);
export const internalFieldError = (field: FieldPath, message: string): FormErrors =>
  errorsAt(field, [error(message, true, field)]);
export const internalFormError = (message: string): FormErrors => errorsAt(undefined, [error(message, true)]);
export const unknownError = internalFormError("Unknown error");

export const isEmptyErrors = (errors: FormErrors): boolean => errors.size === 0;
export const errorsToArray = (errors: FormErrors): readonly FormError[] => [...errors.values()].flat();

/** Both sides' entries; for a shared field the left side's list stays and the right one's is dropped. */
export function unionErrors(left: FormErrors, right: FormErrors): FormErrors {
  if (right.size === 0 || left === right) return left;
  return left.size === 0 ? right : new SortedMap(path, [...right, ...left]);
}

/** Gives errors that belong to no field yet to this one. */
export function assignErrorsToField(field: FieldPath, label: string | undefined, errors: FormErrors): FormErrors {
  const loose = errors.get(undefined);
  if (loose === undefined) return errors;
  const own = loose.map((one) => ({ ...one, fieldName: field, fieldLabel: label }));
  const others = [...errors].filter(([key]) => key !== undefined);
  return new SortedMap(path, [...others, [field, [...(errors.get(field) ?? []), ...own]]]);
}

export type Validation<T> = Result<T, FormErrors>;
/** A reactive value that may be invalid. */
export type ValidatedDyn<T> = Dynamic<Validation<T>>;

export const valid = <T>(value: T): Validation<T> => ({ ok: true, value });
export const invalid = (errors: FormErrors): Validation<never> => ({ ok: false, error: errors });

function combineValidations<A, B, T>(a: Validation<A>, b: Validation<B>, f: (a: A, b: B) => T): Validation<T> {
  if (a.ok && b.ok) return valid(f(a.value, b.value));
  if (a.ok) return b as Validation<never>;
  return b.ok ? a : invalid(unionErrors(a.error, b.error));
}

export const validDyn = <T>(value: T): ValidatedDyn<T> => constDyn(valid(value));
export const alwaysValidDyn = <T>(dynamic: Dynamic<T>): ValidatedDyn<T> => dynamic.map(valid);
export const unknownErrorDyn: ValidatedDyn<never> = constDyn(invalid(unknownError));
export const mapValidatedDyn = <T, U>(f: (value: T) => U, value: ValidatedDyn<T>): ValidatedDyn<U> =>
  value.map((current) => (current.ok ? valid(f(current.value)) : current));
export const combineValidatedDyn = <A, B, T>(
  a: ValidatedDyn<A>,
  b: ValidatedDyn<B>,
  f: (a: A, b: B) => T,
): ValidatedDyn<T> => combine(a, b, (x, y) => combineValidations(x, y, f));

export const requireJustDyn = <T extends {}>(dynamic: Dynamic<T | undefined>): ValidatedDyn<T> =>
  dynamic.map((value) => (value === undefined ? invalid(unknownError) : valid(value)));
export const validatedDynMaybe = <T extends {}>(value: ValidatedDyn<T>): Dynamic<T | undefined> =>
  value.map((current) => (current.ok ? current.value : undefined));
export const queryOrDefault = <T>(fallback: T, value: ValidatedDyn<T>): Dynamic<T> =>
  value.map((current) => (current.ok ? current.value : fallback));

/** While the value is valid, what the function makes of it. */
export const bindValidatedDyn = <T, U>(value: ValidatedDyn<T>, f: (value: T) => ValidatedDyn<U>): ValidatedDyn<U> =>
  value.bind((current): ValidatedDyn<U> => (current.ok ? f(current.value) : constDyn(current)));

export const mapMaybeFinalWith = <T, U extends {}>(
  message: string,
  f: (value: T) => U | undefined,
  value: ValidatedDyn<T>,
): ValidatedDyn<U> =>
  value.map((current) => {
    if (!current.ok) return current;
    const mapped = f(current.value);
    return mapped === undefined ? invalid(internalFormError(message)) : valid(mapped);
  });
export const mapMaybeFinal = <T, U extends {}>(f: (value: T) => U | undefined, value: ValidatedDyn<T>) =>
  mapMaybeFinalWith("Unknown error (mapMaybeFinal)", f, value);

/** Shows the widget while the value is valid, built anew at each change. */
export const whenValidWidget = <T>(value: ValidatedDyn<T>, widget: (value: T) => void): void =>
  dynWidgetWith(value, (current) => {
    if (current.ok) widget(current.value);
  });
