import { constDyn } from "../fennic/dynamic.ts";
import { formField } from "./field.ts";
import type { FieldOptions, FormField } from "./field.ts";
import { addContext, form, merge, queryForm } from "./form.ts";
import type { Form, FormKind, ValueOf } from "./form.ts";
import { dumpEntries } from "./recordForm.ts";
import { bindResultDyn, pureResult } from "./result.ts";
import type { ResultDyn } from "./result.ts";

/** A subform that counts only while `exists` is true; what was typed into it stays meanwhile. */
interface OptionalForm<F extends Form<unknown>> extends Form<ValueOf<F> | undefined> {
  readonly exists: FormField<boolean>;
  readonly subform: F;
}
interface OptionalFormOptions<O> {
  readonly exists?: FieldOptions<boolean>;
  readonly item?: O;
}

export function optionalForm<F extends Form<unknown>, O>(
  kind: FormKind<F, O>,
): FormKind<OptionalForm<F>, OptionalFormOptions<O>> {
  const existsKind = formField<boolean>();
  return {
    make(name) {
      const exists = existsKind.make([...name, "__exists__"]);
      const subform = kind.make([...name, "__value__"]);
      const absent = constDyn(pureResult(undefined));
      return {
        exists,
        subform,
        [form]: {
          merge(value) {
            if (value !== undefined) merge<unknown>(value, subform);
            merge(value !== undefined, exists);
          },
          addContext: (context) => [exists, subform].forEach((part) => addContext(context, part)),
          query: (query) =>
            bindResultDyn(queryForm(query, exists), (isThere): ResultDyn<ValueOf<F> | undefined> =>
              isThere ? (queryForm(query, subform) as ResultDyn<ValueOf<F>>) : absent,
            ),
          dumpState: () =>
            dumpEntries([
              ["__exists__", exists],
              ["__value__", subform],
            ]),
        },
      };
    },
    init({ exists, subform }, options) {
      existsKind.init(exists, { initial: false, ...options?.exists });
      kind.init(subform, options?.item);
    },
  };
}
