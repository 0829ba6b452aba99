import type { Schema } from "../core/schema.ts";
import { readStorageItem } from "../core/storage.ts";
import type { Storage } from "../core/storage.ts";
import { forEachDyn } from "../fennic/dynamic.ts";
import { storeOrLog } from "../fennic/persistent.ts";
import { deferredScope, merge, queryParsed } from "./form.ts";
import type { Form, FormKind, ValueOf } from "./form.ts";
import { fieldPathId } from "./value.ts";
import type { FieldPath } from "./value.ts";

export interface StoredFieldOptions<T, O> {
  readonly store: Storage;
  readonly schema: Schema<T>;
  /** Where the value is kept; by default under the field's id. */
  readonly key?: string;
  /** The options of the form itself; a stored value wins over their start value. */
  readonly options?: O;
}

/** Any form whose value is there again at the next start. What is kept is the parsed value. */
export function storedFormField<F extends Form<unknown>, O>(
  kind: FormKind<F, O>,
): FormKind<F, StoredFieldOptions<ValueOf<F>, O>> {
  const names = new WeakMap<F, FieldPath>();
  return {
    make(name) {
      const made = kind.make(name);
      names.set(made, name);
      return made;
    },
    init(made, given) {
      kind.init(made, given?.options);
      if (given === undefined) return;
      const { store, schema, key = fieldPathId(names.get(made) ?? []) } = given;
      const stored = readStorageItem(schema, store, key);
      if (stored.ok) merge<unknown>(stored.value, made);
      deferredScope(() =>
        forEachDyn((current) => {
          if (current.ok) storeOrLog(schema, store, key, current.value as ValueOf<F>);
        }, queryParsed(made)),
      );
    },
  };
}
