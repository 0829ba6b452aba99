/*
 * Makes a form field out of refs and derives from them what it reports. An entry goes through
 * `writeFieldState` to the field's `onWriteValue`, lands in `value` and is read back through
 * `readValueState`, where the default and the normalisation come in. Two results follow from that:
 * the parsed one with the entry's own errors, and the cached one that adds what the rules say. The
 * refs can be filled after the field was built, as the derived values follow them.
 */
import type { Json, Schema } from "../core/schema.ts";
import { combine, constDyn } from "../fennic/dynamic.ts";
import type { Dynamic } from "../fennic/dynamic.ts";
import { newRootEvent } from "../fennic/event.ts";
import type { Event, RootEvent } from "../fennic/event.ts";
import { setNodeName } from "../fennic/graph.ts";
import type { SelectEntry } from "../fennic/dom/select.ts";
import { newRef } from "../fennic/ref.ts";
import type { Ref } from "../fennic/ref.ts";
import { translateText } from "../i18n/texts.ts";
import { emptyContext, joinContexts, lookupContext, showErrorsKey } from "./context.ts";
import type { FormContext } from "./context.ts";
import { form } from "./form.ts";
import type { Form, FormKind } from "./form.ts";
import { encodeValueState, plainJson } from "./fieldDump.ts";
import type { FormResult, ResultDyn } from "./result.ts";
import {
  assignErrorsToField,
  errorsAt,
  fieldPathId,
  formErrorOf,
  invalid,
  noErrors,
  queryOrDefault,
  unionErrors,
  unknownErrorDyn,
  valid,
  validatedDynMaybe,
  validDyn,
} from "./value.ts";
import type { FieldPath, FormErrors, FormValue, ValidatedDyn, Validation, ValueState } from "./value.ts";

/** Judges a field's value: messages speak against it, an invalid outcome means that the rule couldn't judge. */
export type Rule<T> = (value: ValidatedDyn<T>) => ValidatedDyn<readonly string[]>;
type WriteValue<T> = (field: FormField<T>, state: ValueState<T>) => void;

export interface FormField<T> extends Form<T> {
  readonly name: FieldPath;
  /**
   * A ref that holds a dynamic can change in two ways: the source may be replaced by a write, or
   * the source itself may change. The same goes for the default, the options and the
   * normalisation.
   */
  readonly label: Ref<ValidatedDyn<string>>;
  /**
   * The entry as it was written, before the default and the normalisation. Read the field through
   * `readValueState` instead.
   */
  readonly value: Ref<ValueState<T>>;
  readonly defaultValue: Ref<ValidatedDyn<T>>;
  readonly touched: Ref<boolean>;
  readonly options: Ref<ValidatedDyn<readonly SelectEntry<T>[]>>;
  /**
   * Rules that were already applied to this field's value, in the order in which they are heard.
   */
  readonly validations: Ref<readonly ValidatedDyn<readonly string[]>[]>;
  readonly context: Ref<FormContext>;
  readonly normalize: Ref<Dynamic<(value: T) => T>>;
  readonly userEdit: RootEvent<void>;
  /** The state with the default in place of no entry, and normalised. */
  readonly readValueState: Dynamic<ValueState<T>>;
  /**
   * Takes over the whole write. A replacement has to store the state, touch the field and fire
   * `userEdit` itself, or call `writeFieldStateDefault` for that.
   */
  onWriteValue: WriteValue<T>;
  readonly cachedQuery: ResultDyn<T>;
}

export interface FieldOptions<T> {
  /**
   * The key counts, not its value: `initial: undefined` makes undefined a valid value, while
   * leaving the key out leaves the field without an entry.
   */
  readonly initial?: T;
  /** What the field reports while nothing was entered. */
  readonly defaultValue?: ValidatedDyn<T>;
  /**
   * Applied when the value is read, so the stored entry stays as it was.
   */
  readonly normalize?: Dynamic<(value: T) => T>;
  readonly options?: ValidatedDyn<readonly SelectEntry<T>[]>;
  readonly validations?: readonly Rule<T>[];
  /** The name under which the field's errors are reported. */
  readonly label?: ValidatedDyn<string>;
  readonly onWriteValue?: WriteValue<T>;
}

export const requiredError = (): FormErrors => formErrorOf(translateText("_common.form.errors.required"));

/**
 * The wrapper keeps a valid undefined apart from having no value at all.
 */
export const lastValidOf = <T>(state: ValueState<T>): FormValue<T> =>
  state.tag === "Valid" ? { value: state.value } : state.lastValid;
function keepLastValid<T>(next: ValueState<T>, old: ValueState<T>): ValueState<T> {
  // Valid 12 followed by a bad "12a" becomes an invalid state with 12 as its last valid value. A
  // last value that the new state brings along goes first.
  return next.tag === "Valid" ? next : { ...next, lastValid: next.lastValid ?? lastValidOf(old) };
}

function reportedState<T>(state: ValueState<T>, fallback: Validation<T>, normalize: (value: T) => T): ValueState<T> {
  // The default doesn't hide a bad entry; it stands in only where there is none.
  if (state.tag === "Invalid") return state;
  // `editValue` is left alone, so that the control can go on showing what was typed: "-4" while
  // the value is 4.
  if (state.tag === "Valid") return { ...state, value: normalize(state.value) };
  // The default skips `normalize`, so a default of -3 is reported as -3.
  if (fallback.ok) return { tag: "Valid", value: fallback.value, editValue: undefined };
  // Without a usable default the field counts as missing, and whatever is wrong with the default
  // is reported along with that.
  const error = unionErrors(requiredError(), fallback.error);
  return { tag: "Invalid", error, lastValid: state.lastValid, editValue: undefined };
}

function valueStateResult<T>(
  name: FieldPath,
  label: string | undefined,
  state: ValueState<T>,
  extra: FormErrors,
): FormResult<T> {
  // Both callers pass states from `readValueState`, where `reportedState` has already turned
  // Undefined into one of the other tags. The last case is there for the type.
  const own = state.tag === "Valid" ? noErrors : state.tag === "Invalid" ? state.error : requiredError();
  const errors = assignErrorsToField(name, label, unionErrors(own, extra));
  // A value can come together with errors: after "12" and then "12a" this holds 12 and the error.
  // Whoever needs a valid value must look at the errors too.
  return { loading: false, errors, value: lastValidOf(state) };
}

/**
 * Passes on the errors of a rule that couldn't judge, with their `internal` flag as it is.
 * Messages from a rule that could are meant for the user and become errors under the field's name.
 */
function ruleErrors(name: FieldPath, label: string | undefined, outcome: Validation<readonly string[]>): FormErrors {
  if (!outcome.ok) return outcome.error;
  if (outcome.value.length === 0) return noErrors;
  const toError = (message: string) => ({ fieldName: name, fieldLabel: label, message, internal: false });
  return errorsAt(name, outcome.value.map(toError));
}

/**
 * Unlike `valueStateResult`, this drops the last valid value, so that a rule isn't asked about 12
 * while the entry reads "12a".
 */
const validatedState = <T>(state: ValueState<T>): Validation<T> =>
  state.tag === "Valid" ? valid(state.value) : invalid(state.tag === "Invalid" ? state.error : requiredError());

/** A field without options; the schema only says how its value shows in state dumps. */
export function newFormField<T>(name: FieldPath, schema?: Schema<T>): FormField<T> {
  // Until a label is set, errors carry undefined as their label.
  const label = newRef<ValidatedDyn<string>>(unknownErrorDyn);
  const value = newRef<ValueState<T>>({ tag: "Undefined", lastValid: undefined });
  // With no default given, an untouched field reports that it is required.
  const defaultValue = newRef<ValidatedDyn<T>>(constDyn(invalid(requiredError())));
  const validations = newRef<readonly ValidatedDyn<readonly string[]>[]>([]);
  const context = newRef(emptyContext);
  const normalize = newRef<Dynamic<(value: T) => T>>(constDyn((current) => current));

  // Holds a function from state to state. The default and the normalisation change seldom, the
  // entry often, so a new entry only needs the function applied again.
  const reading = combine(
    defaultValue.dynamic.bind((current) => current),
    normalize.dynamic.bind((current) => current),
    (fallback, change) => (state: ValueState<T>) => reportedState(state, fallback, change),
  );
  const readValueState = combine(reading, value.dynamic, (read, state) => read(state));
  const labelText = label.dynamic.bind(validatedDynMaybe);
  // Label and state travel together because both results need the pair.
  const described = combine(labelText, readValueState, (text, state) => ({ text, state }));
  // The first rule with messages is the one heard.
  const broken = validations.dynamic.bind((rules) =>
    rules.reduce<Dynamic<FormErrors>>(
      (errors, rule) =>
        combine(
          errors,
          combine(labelText, rule, (text, outcome) => ruleErrors(name, text, outcome)),
          unionErrors,
        ),
      constDyn(noErrors),
    ),
  );
  // Adds the rules' errors to the entry's own.
  const cachedQuery = combine(described, broken, ({ text, state }, extra) =>
    valueStateResult(name, text, state, extra),
  );
  // Leaves the rules out: a 21 where 20 is the maximum is parsed, though not validated.
  const parsed = described.map(({ text, state }) => valueStateResult(name, text, state, noErrors));

  const touched = newRef(false);
  setNodeName(value.dynamic.node, "FormField.value");
  setNodeName(touched.dynamic.node, "FormField.touched");
  setNodeName(readValueState.node, `FormField.readValueState ${JSON.stringify(name)}`);

  // The functions below mention `field` itself. That works because they run only when called,
  // after this assignment.
  const field: FormField<T> = {
    name,
    label,
    value,
    defaultValue,
    touched,
    options: newRef<ValidatedDyn<readonly SelectEntry<T>[]>>(validDyn([])),
    validations,
    context,
    normalize,
    userEdit: newRootEvent<void>(),
    readValueState,
    onWriteValue: writeFieldStateDefault,
    cachedQuery,
    [form]: {
      merge: (merged) => mergeFormField(merged, field),
      // `added` goes first and so wins over a setting that the field already has under the same
      // key.
      addContext: (added) => context.modify((old) => joinContexts(added, old)),
      // Both results exist already, so a query builds nothing new.
      query: (kind) => (kind === "QueryParsed" ? parsed : cachedQuery),
      // Builds the dump's dynamics on demand, so a field that is never dumped doesn't pay for
      // them.
      dumpState: () => dumpStateFormField(schema ? (held) => schema.encode(held) : plainJson, field),
    },
  };
  return field;
}

export const setDefaultValue = <T>(field: FormField<T>, value: ValidatedDyn<T>): void =>
  field.defaultValue.write(value);
export const setNormalize = <T>(field: FormField<T>, normalize: Dynamic<(value: T) => T>): void =>
  field.normalize.write(normalize);
export const setOptions = <T>(field: FormField<T>, options: ValidatedDyn<readonly SelectEntry<T>[]>): void =>
  field.options.write(options);
/**
 * Each rule is called once, here, and gets a dynamic of the value; what it returns must follow
 * that dynamic by itself. The list replaces all earlier rules.
 */
export const setValidations = <T>(field: FormField<T>, rules: readonly Rule<T>[]): void =>
  field.validations.write(rules.map((rule) => rule(fieldValidatedValue(field))));

export const formField = <T>(schema?: Schema<T>): FormKind<FormField<T>, FieldOptions<T>> => ({
  make: (name) => newFormField(name, schema),
  init(field, options = {}) {
    // `in` lets an explicit undefined through. Merging keeps the new field untouched, so it shows
    // no errors just because it has a start value.
    if ("initial" in options) mergeFormField(options.initial, field);
    if (options.defaultValue) setDefaultValue(field, options.defaultValue);
    if (options.normalize) setNormalize(field, options.normalize);
    if (options.options) setOptions(field, options.options);
    if (options.validations) setValidations(field, options.validations);
    if (options.label) field.label.write(options.label);
    if (options.onWriteValue) field.onWriteValue = options.onWriteValue;
  },
});

export const fieldValidatedValue = <T>(field: FormField<T>): ValidatedDyn<T> =>
  field.readValueState.map(validatedState);
/** The current value with its wrapper; absent while there is none. */
export const fieldValue = <T>(field: FormField<T>): Dynamic<FormValue<T>> =>
  field.readValueState.map((state) => (state.tag === "Valid" ? { value: state.value } : undefined));
export const fieldTouched = <T>(field: FormField<T>): Dynamic<boolean> => field.touched.dynamic;
export const fieldUserEdits = <T>(field: FormField<T>): Event<void> => field.userEdit.event;
export const fieldOptions = <T>(field: FormField<T>): Dynamic<readonly SelectEntry<T>[]> =>
  field.options.dynamic.bind((options) => queryOrDefault<readonly SelectEntry<T>[]>([], options));
export const getFieldIdFormField = (field: { readonly name: FieldPath }): string => fieldPathId(field.name);

/**
 * Internal errors are left out of the messages but stay in the query's result, so a field can be
 * invalid while this list is empty.
 */
export const fieldValidationMessages = <T>(field: FormField<T>): Dynamic<readonly string[]> =>
  field.cachedQuery.map(({ errors }) =>
    (errors.get(field.name) ?? []).filter(({ internal }) => !internal).map(({ message }) => message),
  );
export function displayedErrorsFormField<T>(field: FormField<T>): Dynamic<readonly string[]> {
  const showAll = lookupContext(showErrorsKey, field.context.dynamic);
  // A context without this setting gives undefined, which must not count as a wish to show errors.
  const isShown = combine(field.touched.dynamic, showAll, (touched, all) => touched || all === true);
  return combine(isShown, fieldValidationMessages(field), (shown, messages) => (shown ? messages : []));
}

/**
 * Entries and `setFieldValue` come through here and so reach a replaced `onWriteValue`;
 * `mergeFormField` goes past it.
 */
export const writeFieldState = <T>(field: FormField<T>, state: ValueState<T>): void => field.onWriteValue(field, state);
export function writeFieldStateDefault<T>(field: FormField<T>, state: ValueState<T>): void {
  // The value comes first and the event last, so whoever hears `userEdit` finds both the new value
  // and the touched mark in place.
  field.value.modify((old) => keepLastValid(state, old));
  touchField(field);
  field.userEdit.fire();
}
/**
 * Touches the field and tells of an edit by default, even when the program calls it; use
 * `mergeFormField` to avoid that. Clearing `editValue` lets the control show the value in place of
 * an older text.
 */
export const setFieldValue = <T>(field: FormField<T>, value: T): void =>
  writeFieldState(field, { tag: "Valid", value, editValue: undefined });
export const touchField = <T>(field: FormField<T>): void => field.touched.write(true);
/** Writes silently: the field counts neither as touched nor as edited. */
export const mergeFormField = <T>(value: T, field: FormField<T>): void =>
  field.value.write({ tag: "Valid", value, editValue: undefined });

/**
 * Does nothing while there is no valid value, which includes a bad entry. Otherwise `f` starts
 * from the reported value, so from the default if nothing was entered.
 */
export function updateFieldValueByUser<T>(field: FormField<T>, f: (value: T) => T): void {
  const current = fieldValue(field).read();
  if (current) modifyFieldValueByUser(field, () => f(current.value));
}
export function modifyFieldValueByUser<T>(field: FormField<T>, f: (value: FormValue<T>) => T): void {
  // `f` is called even when there is no value and then gets undefined, so it has to supply a start
  // of its own, as in `(n?.value ?? 0) * 2`.
  setFieldValue(field, f(fieldValue(field).read()));
  touchField(field);
  field.userEdit.fire();
}

/** All of a field's state as one JSON object, for developers. */
function dumpStateFormField<T>(encode: (value: T) => Json, field: FormField<T>): Dynamic<Json> {
  const fallback = field.defaultValue.dynamic.bind((current) => current);
  // Puts all messages beside the displayed ones, so that one can see which are held back because
  // nobody has touched the field.
  const messages = combine(fieldValidationMessages(field), displayedErrorsFormField(field), (all, displayed) => ({
    readValidationErrors: all,
    displayedErrors: displayed,
  }));
  // The stored state, with the bad text and the last valid value still in it.
  const state = combine(field.value.dynamic, field.touched.dynamic, (value, touched) => ({
    value: encodeValueState(encode, value),
    touched,
  }));
  // What the field reports after default and normalisation, next to the default by itself.
  const read = combine(fieldValidatedValue(field), fallback, (value, standing) => ({ value, standing }));
  // `value` in the result is the stored state and `readValue` the reported one. With "x" entered
  // over a default of 1, there is no read value, while `defaultValue` still says 1.
  return combine(
    combine(state, read, (own, values) => ({ own, ...values })),
    messages,
    (parts, texts) => ({
      ...parts.own,
      readValue: parts.value.ok ? encode(parts.value.value) : "(NO READ VALUE)",
      ...texts,
      defaultValue: parts.standing.ok ? encode(parts.standing.value) : null,
    }),
  );
}
