/*
 * Joins an editable ref to a converter and derives from them a converted value, a touched flag and
 * the messages to show. The constructors all end in fieldOver, so they differ only in where the
 * ref and the converter come from. An entry goes in through the ref and comes out of finalValue as
 * the converter's result. Leaving the field or sending the form sets the flag, which lets the
 * converter's messages through; remote errors don't wait for it.
 */
import type { Storage } from "../core/storage.ts";
import { combine, constDyn, holdDyn } from "../fennic/dynamic.ts";
import type { Dynamic } from "../fennic/dynamic.ts";
import { leftmost, neverEvent, newRootEvent } from "../fennic/event.ts";
import type { Event } from "../fennic/event.ts";
import { persistentRef } from "../fennic/persistent.ts";
import type { StoredSetting } from "../fennic/persistent.ts";
import { newRef } from "../fennic/ref.ts";
import type { Ref } from "../fennic/ref.ts";
import { validationErrors } from "./converters.ts";
import type { Converter, Validated } from "./converters.ts";
import { invalid, unknownError, valid } from "./value.ts";
import type { FieldPath, ValidatedDyn } from "./value.ts";

/** What the backend has said about a form, by field, and when the form was sent. */
export interface RemoteState<Errors = readonly string[]> {
  /**
   * One firing touches every field that was built over this state, so sending a form brings out
   * the messages of fields nobody has visited.
   */
  readonly submitOccured: Event<void>;
  readonly remoteErrors: Dynamic<Errors>;
}

/** One entry outside the form library: the text being edited and what a converter makes of it. */
export interface SimpleFormField<Final, Edit = string> {
  /**
   * Writing here recomputes finalValue but doesn't touch the field, so typing alone brings up none
   * of the converter's messages.
   */
  readonly editRef: Ref<Edit>;
  readonly focusOutCallback: () => void;
  readonly finalValue: Dynamic<Validated<Final>>;
  /**
   * Goes from false to true once and stays there, because both events behind it map to true.
   * Correcting the entry doesn't reset it.
   */
  readonly isTouched: Dynamic<boolean>;
  readonly remoteState: RemoteState;
}

/**
 * With neverEvent in place, focusOutCallback is the only thing that can touch a field built over
 * this.
 */
export const noRemoteState: RemoteState = { submitOccured: neverEvent, remoteErrors: constDyn([]) };
/**
 * The sending event is kept, so fields still become touched when the form is sent; only the
 * backend's messages are replaced by a constant empty list.
 */
export const withoutRemoteErrors = ({ submitOccured }: RemoteState<unknown>): RemoteState => ({
  submitOccured,
  remoteErrors: constDyn([]),
});
/** The part of a form's state that is filed under exactly this path. */
export const remoteStateForField = (
  field: FieldPath,
  { submitOccured, remoteErrors }: RemoteState<ReadonlyMap<FieldPath, readonly string[]>>,
): RemoteState => ({ submitOccured, remoteErrors: remoteErrors.map((errors) => errors.get(field) ?? []) });

/**
 * The initial entry is used once, to fill the ref. When the converter changes later, the current
 * entry is kept and converted again.
 */
export const newSimpleFormField = <Final, Edit>(
  converter: Dynamic<Converter<Final, Edit>>,
  remoteState: RemoteState,
  initial: Edit,
): SimpleFormField<Final, Edit> => fieldOver(newRef(initial), converter, remoteState);

function fieldOver<Final, Edit>(
  editRef: Ref<Edit>,
  converter: Dynamic<Converter<Final, Edit>>,
  remoteState: RemoteState,
): SimpleFormField<Final, Edit> {
  // Each field gets its own event, so leaving one doesn't touch others that share the same
  // remoteState.
  const focusOut = newRootEvent<void>();
  return {
    editRef,
    focusOutCallback: () => focusOut.fire(),
    finalValue: combine(converter, editRef.dynamic, ({ toFinal }, entry) => toFinal(entry)),
    isTouched: holdDyn(
      false,
      leftmost([focusOut.event, remoteState.submitOccured]).map(() => true),
    ),
    remoteState,
  };
}
export const newSimpleFormFieldConst = <Final, Edit>(
  converter: Converter<Final, Edit>,
  remoteState: RemoteState,
  initial: Edit,
): SimpleFormField<Final, Edit> => newSimpleFormField(constDyn(converter), remoteState, initial);
/**
 * The start value is turned into an entry first and finalValue converts that entry back, so what
 * is read is toFinal(fromInitial(initial)), not the given value itself.
 */
export const newSimpleFormFieldFrom = <Final, Edit>(
  converter: Converter<Final, Edit>,
  remoteState: RemoteState,
  initial: Final,
): SimpleFormField<Final, Edit> => newSimpleFormFieldConst(converter, remoteState, converter.fromInitial(initial));

/**
 * The converter's own messages are dropped here in favour of unknownError, which is internal and
 * so isn't shown under a field. Users get the real messages through simpleFieldErrors.
 */
export const simpleFieldValue = <Final, Edit>(field: SimpleFormField<Final, Edit>): ValidatedDyn<Final> =>
  field.finalValue.map((result) => (result.ok ? valid(result.value) : invalid(unknownError)));

/** The converter's messages once the field was left or the form sent; the backend's at once. */
export const simpleFieldErrors = <Final, Edit>(field: SimpleFormField<Final, Edit>): Dynamic<readonly string[]> =>
  combine(field.isTouched, field.finalValue, field.remoteState.remoteErrors, (touched, result, remote) => [
    ...(touched ? validationErrors(result) : []),
    ...remote,
  ]);

interface PersistentFieldOptions<Final, Edit> {
  /**
   * Typed over Edit: the ref itself is backed by the store, so it is the entry that is kept and
   * not the converted value.
   */
  readonly setting: StoredSetting<Edit>;
  readonly store: Storage;
  readonly converter: Converter<Final, Edit>;
  readonly remoteState: RemoteState;
}
/** A field whose entry is there again at the next start. */
export const persistentFormField = <Final, Edit>({
  setting,
  store,
  converter,
  remoteState,
}: PersistentFieldOptions<Final, Edit>): SimpleFormField<Final, Edit> =>
  fieldOver(persistentRef(setting, store), constDyn(converter), remoteState);
