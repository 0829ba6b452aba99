/*
 * Adapts form fields, simple fields and plain refs to the small interfaces that text boxes,
 * checkboxes and selects work with. An adapter pairs dynamics to show with callbacks that write
 * back: input goes through a callback into the field or ref and returns to the screen through the
 * dynamic. Behind a ref there are no messages, and touching it does nothing. Selects come together
 * in selectInput, which takes any SelectLike, whether its options belong to the field or come from
 * elsewhere, and adds an entry when the current value has none.
 */
import { equal } from "../core/schema.ts";
import type { Schema } from "../core/schema.ts";
import type { ChoiceRef, MultiChoiceRef } from "../fennic/choiceRef.ts";
import { combine, constDyn, uniqDynBy } from "../fennic/dynamic.ts";
import type { Dynamic } from "../fennic/dynamic.ts";
import { eqSelectEntry, findSelectOption, mapSelectEntry, toOptionId } from "../fennic/dom/select.ts";
import type { SelectedKey, SelectEntry } from "../fennic/dom/select.ts";
import { newRef, Ref } from "../fennic/ref.ts";
import {
  displayedErrorsFormField,
  fieldOptions,
  fieldValue,
  getFieldIdFormField,
  setFieldValue,
  touchField,
  writeFieldState,
} from "./field.ts";
import type { FormField } from "./field.ts";
import { simpleFieldErrors } from "./simpleField.ts";
import type { SimpleFormField } from "./simpleField.ts";
import { fieldTextCodecString } from "./textCodec.ts";
import type { FieldTextCodec } from "./textCodec.ts";
import { fieldPathId, formErrorOf } from "./value.ts";
import type { FieldPath, ValueState } from "./value.ts";

/** What every widget needs of a field: its id in the page and the messages to show. */
export interface Field {
  readonly fieldId: string;
  readonly displayedErrors: Dynamic<readonly string[]>;
}
export interface TextInput extends Field {
  readonly onChange: (text: string) => void;
  readonly onTouch: () => void;
  readonly displayedValue: Dynamic<string>;
  readonly placeholder: Dynamic<string>;
  /** Whether it takes the text at every keystroke, not only when the user has finished. */
  readonly isLive?: boolean;
}
export interface CheckboxInput extends Field {
  readonly onChange: (checked: boolean) => void;
  readonly displayedValue: Dynamic<boolean>;
}
/** A field that takes whole states, with the text as it was typed. */
export interface RefLike<T> extends Field {
  /**
   * The wrapper tells a field without a value, which reads as undefined, from one whose value is
   * itself undefined.
   */
  readonly readRefLike: Dynamic<{ readonly value: T } | undefined>;
  readonly writeRefLike: (state: ValueState<T>) => void;
  readonly touchRefLike: () => void;
}
export interface SelectLike<K> extends Field {
  readonly keys: Schema<K>;
  readonly selectWriteValue: (key: K) => void;
  readonly selectReadValue: Dynamic<SelectedKey<K>>;
  readonly selectGetOptions: Dynamic<readonly SelectEntry<K>[]>;
  readonly selectTouch: () => void;
}
export interface MultiSelectLike<K> extends Field {
  readonly keys: Schema<K>;
  readonly mSelectWriteValue: (keys: readonly K[]) => void;
  readonly mSelectReadValue: Dynamic<readonly K[]>;
  readonly mSelectGetOptions: Dynamic<readonly SelectEntry<K>[]>;
  readonly mSelectTouch: () => void;
}

/**
 * Stands in for the parts of Field that a ref can't supply.
 */
const nameless: Field = { fieldId: "", displayedErrors: constDyn([]) };
const ofFormField = <T>(field: FormField<T>): Field => ({
  fieldId: getFieldIdFormField(field),
  displayedErrors: displayedErrorsFormField(field),
});

/** The same field under an id of its own. */
export const fieldWithId = <F extends Field>(fieldId: string, field: F): F => ({ ...field, fieldId });

function parsedTextInput<T>(field: FormField<T>, codec: FieldTextCodec<T>): TextInput {
  return {
    ...ofFormField(field),
    // Stores the typed text in both outcomes, so the box goes on showing exactly what was typed,
    // even when it doesn't parse or the codec would write the value differently.
    onChange(text) {
      const parsed = codec.parse(text);
      writeFieldState(
        field,
        parsed.ok
          ? { tag: "Valid", value: parsed.value, editValue: text }
          : { tag: "Invalid", error: formErrorOf(parsed.error), lastValid: undefined, editValue: text },
      );
    },
    onTouch: () => touchField(field),
    displayedValue: field.readValueState.map((state) => {
      // A valid state without typed text is shown as the codec writes it. An invalid one shows its
      // text if it has any, and an undefined one leaves the box empty.
      if (state.tag === "Valid") return state.editValue ?? codec.toString(state.value);
      return state.tag === "Invalid" ? (state.editValue ?? "") : "";
    }),
    placeholder: constDyn(""),
  };
}

/** What a text control shows and writes; fields of other types need to know how their value is written. */
export function textInput(field: FormField<string> | SimpleFormField<unknown> | Ref<string>): TextInput;
export function textInput<T>(field: FormField<T>, codec: FieldTextCodec<T>): TextInput;
export function textInput<T>(
  field: FormField<T> | FormField<string> | SimpleFormField<unknown> | Ref<string>,
  codec?: FieldTextCodec<T>,
): TextInput {
  // Refs have to be sorted out first; the check for editRef below then only has to tell simple
  // fields from form fields.
  if (field instanceof Ref) {
    return {
      ...nameless,
      onChange: (text) => field.write(text),
      onTouch: () => {},
      displayedValue: field.dynamic,
      placeholder: constDyn(""),
    };
  }
  // A simple field keeps its text in editRef, so the text is written as it is, without a codec.
  // Its focusOutCallback takes the place of touching.
  if ("editRef" in field) {
    return {
      fieldId: "",
      displayedErrors: simpleFieldErrors(field),
      onChange: (text) => field.editRef.write(text),
      onTouch: () => field.focusOutCallback(),
      displayedValue: field.editRef.dynamic,
      placeholder: constDyn(""),
    };
  }
  // The overloads let only string fields come without a codec, and the second cast relies on that.
  return codec
    ? parsedTextInput(field as FormField<T>, codec)
    : parsedTextInput(field as FormField<string>, fieldTextCodecString);
}

/**
 * The same field where a button depends on its text: it takes it at every keystroke. What speaks against a text still waits
 * until it is finished.
 */
export function liveInput(field: TextInput): TextInput {
  // Shared by both callbacks and the messages. If "x" is typed into an integer field, the invalid
  // state is stored at once, but displayedErrors stays empty until onTouch sets this back to
  // false.
  const isTyping = newRef(false);
  return {
    ...field,
    isLive: true,
    onChange(text) {
      // Goes before the write, so that messages are already held back when the new text reaches
      // the field.
      isTyping.write(true);
      field.onChange(text);
    },
    onTouch() {
      isTyping.write(false);
      field.onTouch();
    },
    displayedErrors: combine(isTyping.dynamic, field.displayedErrors, (typing, messages) => (typing ? [] : messages)),
  };
}

/** Turns a form field without a value into one that says no: that is what the box shows. */
export function checkboxInput(field: FormField<boolean> | Ref<boolean>): CheckboxInput {
  if (field instanceof Ref) {
    return { ...nameless, onChange: (checked) => field.write(checked), displayedValue: field.dynamic };
  }
  const value = fieldValue(field);
  // Runs once, when the input is made. If the field loses its value later, the box shows false
  // again through the fallback below, but nothing is written to the field.
  if (value.read() === undefined) field.value.write({ tag: "Valid", value: false, editValue: undefined });
  return {
    ...ofFormField(field),
    onChange: (checked) => setFieldValue(field, checked),
    displayedValue: value.map((current) => current?.value ?? false),
  };
}

export function refLike<T>(field: FormField<T> | Ref<T>): RefLike<T> {
  if (field instanceof Ref) {
    return {
      ...nameless,
      readRefLike: field.dynamic.map((value) => ({ value })),
      writeRefLike(state) {
        // A ref holds only plain values, so an invalid or undefined state is dropped and the ref
        // keeps what it had.
        if (state.tag === "Valid") field.write(state.value);
      },
      touchRefLike: () => {},
    };
  }
  return {
    ...ofFormField(field),
    readRefLike: fieldValue(field),
    writeRefLike: (state) => writeFieldState(field, state),
    touchRefLike: () => touchField(field),
  };
}

/**
 * Tests the wrapper and not the value in it: { value: undefined } becomes { key: undefined }, a
 * real choice, while undefined stays undefined and means that nothing is selected.
 */
const toKey = <K>(value: { readonly value: K } | undefined): SelectedKey<K> => value && { key: value.value };

/** A form field with the options that it was given. */
export const selectLike = <K>(field: FormField<K>, keys: Schema<K>): SelectLike<K> => ({
  ...ofFormField(field),
  keys,
  selectWriteValue: (key) => setFieldValue(field, key),
  selectReadValue: fieldValue(field).map(toKey),
  selectGetOptions: fieldOptions(field),
  selectTouch: () => touchField(field),
});

/** Any field with options from elsewhere. */
export function selectChoices<K>(
  field: FormField<K> | Ref<K>,
  keys: Schema<K>,
  choices: Dynamic<readonly SelectEntry<K>[]>,
): SelectLike<K> {
  // refLike evens out form fields and refs, so the rest needs no case for either. The members are
  // picked one by one to leave the RefLike ones out of the result.
  const { fieldId, displayedErrors, readRefLike, writeRefLike, touchRefLike } = refLike(field);
  return {
    fieldId,
    displayedErrors,
    keys,
    selectWriteValue: (key) => writeRefLike({ tag: "Valid", value: key, editValue: undefined }),
    selectReadValue: readRefLike.map(toKey),
    selectGetOptions: choices,
    selectTouch: touchRefLike,
  };
}

export const selectOption = <K>(label: string, key: K): SelectEntry<K> => ({
  tag: "Option",
  label,
  key,
  disabled: false,
});

/**
 * The current choice needn't be among the choices: selectInput puts an entry for it in front when
 * it is missing.
 */
export function selectChoiceRef<K>(
  { choices, currentChoice }: ChoiceRef<K>,
  toOption: (choice: K) => SelectEntry<K>,
  keys: Schema<K>,
): SelectLike<K> {
  return selectChoices(
    currentChoice,
    keys,
    choices.map((current) => current.map(toOption)),
  );
}
export const choiceFieldWithLabels = <K>(
  field: ChoiceRef<K>,
  labelOf: (choice: K) => string,
  keys: Schema<K>,
): SelectLike<K> => selectChoiceRef(field, (choice) => selectOption(labelOf(choice), choice), keys);

export interface NamedChoice<K> {
  readonly id: K;
  readonly name: string;
}
/**
 * The id becomes the key and the name only the label, so two items with the same name remain
 * separate choices.
 */
export const choicesFromList = <K>(
  field: FormField<K> | Ref<K>,
  items: Dynamic<readonly NamedChoice<K>[]>,
  keys: Schema<K>,
): SelectLike<K> =>
  selectChoices(
    field,
    keys,
    items.map((current) => current.map(({ id, name }) => selectOption(name, id))),
  );

export const multiSelectChoiceRef = <K>(
  { choices, currentChoices }: MultiChoiceRef<K>,
  toOption: (choice: K) => SelectEntry<K>,
  keys: Schema<K>,
): MultiSelectLike<K> => ({
  ...nameless,
  keys,
  // Takes the complete new list: keys that aren't in it are no longer chosen.
  mSelectWriteValue: (chosen) => currentChoices.write(chosen),
  mSelectReadValue: currentChoices.dynamic,
  mSelectGetOptions: choices.map((current) => current.map(toOption)),
  mSelectTouch: () => {},
});

/** The entries behind one that stands for no choice. */
export const optionalSelectOptions = <K>(
  label: string,
  entries: readonly SelectEntry<K>[],
): readonly SelectEntry<K | undefined>[] => [selectOption<K | undefined>(label, undefined), ...entries];

/** What a select needs: a current value that isn't offered stands in front, and so does a blank while there is none. */
interface SelectInput<K> {
  readonly onChange: (selected: SelectedKey<K>) => void;
  readonly displayedValue: Dynamic<SelectedKey<K>>;
  readonly displayedOptions: Dynamic<readonly SelectEntry<SelectedKey<K>>[]>;
  readonly onTouch: () => void;
}
/**
 * Widens the keys of a SelectLike to SelectedKey, so that an entry can also stand for "nothing
 * selected". With options for the keys 1 and 2, a selected 2 gives just these two entries, a
 * selected 3 gives an entry for 3 followed by both, and no selection gives a blank followed by
 * both.
 */
export function selectInput<K>(field: SelectLike<K>): SelectInput<K> {
  const { keys } = field;
  // Keys are wrapped in new objects whenever the options are computed, so comparing identity alone
  // would find each pair of wrapped keys different. Identity settles the case where both are
  // undefined; a missing selection never equals a present one, not even { key: undefined }.
  const same = (a: SelectedKey<K>, b: SelectedKey<K>) => a === b || (!!a && !!b && equal(keys, a.key, b.key));
  const extra = (selected: SelectedKey<K>, entries: readonly SelectEntry<K>[]) => {
    // Without the blank, the control would have no entry that matches the missing selection.
    if (selected === undefined) return [selectOption<SelectedKey<K>>("", undefined)];
    // Keys are compared through their schema, so an equal key counts as offered even when it is
    // another object.
    const isOffered = findSelectOption((option) => equal(keys, option.key, selected.key), entries) !== undefined;
    return isOffered ? [] : [selectOption<SelectedKey<K>>(toOptionId(keys, selected.key), selected)];
  };
  return {
    onChange(selected) {
      // The blank entry carries undefined, and picking it writes nothing. An entry for "no choice"
      // from optionalSelectOptions arrives as { key: undefined }, passes this test and is written.
      if (selected) field.selectWriteValue(selected.key);
    },
    displayedValue: field.selectReadValue,
    // Compared, so that choosing doesn't build all options anew.
    displayedOptions: uniqDynBy(
      (before, now) => before.length === now.length && before.every((entry, i) => eqSelectEntry(same, entry, now[i]!)),
      combine(field.selectGetOptions, field.selectReadValue, (entries, selected) => [
        ...extra(selected, entries),
        ...entries.map((entry) => mapSelectEntry((key): SelectedKey<K> => ({ key }), entry)),
      ]),
    ),
    onTouch: () => field.selectTouch(),
  };
}

/** How outside test drivers name a field, or whatever else has a name. */
export const getFieldId = (field: string | { readonly fieldId: string } | { readonly name: FieldPath }): string =>
  typeof field === "string" ? field : "fieldId" in field ? field.fieldId : fieldPathId(field.name);
