import { readStorageItem } from "../core/storage.ts";
import type { Storage, StoredItem } from "../core/storage.ts";
import { forEachDyn } from "../fennic/dynamic.ts";
import { storeOrLog } from "../fennic/persistent.ts";
import { deferredScope, merge, queryParsed } from "./form.ts";
import type { Form, FormKind, ValueOf } from "./form.ts";

interface StoredFieldOptions<T, O> {
  readonly item: StoredItem<T>;
  readonly store: Storage;
  /** The options of the form itself; a stored value wins over their start value. */
  readonly options?: O;
}

/** Any form whose value is there again at the next start. What is kept is the parsed value. */
export const storedFormField = <F extends Form<unknown>, O>(
  kind: FormKind<F, O>,
): FormKind<F, StoredFieldOptions<ValueOf<F>, O>> => ({
  make: (name) => kind.make(name),
  init(made, given) {
    kind.init(made, given?.options);
    if (given === undefined) return;
    const { item, store } = given;
    const stored = readStorageItem(item, store);
    if (stored.ok) merge<unknown>(stored.value, made);
    deferredScope(() =>
      forEachDyn((current) => {
        if (current.ok) storeOrLog(item, store, current.value as ValueOf<F>);
      }, queryParsed(made)),
    );
  },
});
