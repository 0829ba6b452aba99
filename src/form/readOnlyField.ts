import { constDyn } from "../fennic/dynamic.ts";
import { newRef } from "../fennic/ref.ts";
import type { Ref } from "../fennic/ref.ts";
import { form } from "./form.ts";
import type { Form, FormKind } from "./form.ts";
import { mapResultErrors, resultOfValidation } from "./result.ts";
import { assignErrorsToField, internalFormError, invalid } from "./value.ts";
import type { FieldPath, ValidatedDyn } from "./value.ts";

/** A value that is computed elsewhere and only reported by the form. */
interface ReadOnlyField<T> extends Form<T> {
  readonly name: FieldPath;
  readonly value: Ref<ValidatedDyn<T>>;
}

/** Its options are the value; of a plain dynamic take `alwaysValidDyn`. */
export const readOnlyField = <T>(): FormKind<ReadOnlyField<T>, ValidatedDyn<T>> => ({
  make(name) {
    const value = newRef<ValidatedDyn<T>>(constDyn(invalid(internalFormError("ReadOnly not defined"))));
    return {
      name,
      value,
      [form]: {
        merge: () => {},
        addContext: () => {},
        query: () =>
          value.dynamic
            .bind((current) => current)
            .map((current) =>
              mapResultErrors((errors) => assignErrorsToField(name, undefined, errors), resultOfValidation(current)),
            ),
        dumpState: () => constDyn({}),
      },
    };
  },
  init(field, value) {
    if (value) field.value.write(value);
  },
});
