/*
 * Joins two forms into one whose value comes from the first alone. Merging and querying reach only
 * that part, while contexts and the state dump cover both.
 */
import { addContext, form, merge, queryForm } from "./form.ts";
import type { Form, FormKind, ValueOf } from "./form.ts";
import { dumpEntries } from "./recordForm.ts";
import type { ResultDyn } from "./result.ts";

/** `subform` gives the value; `extra` holds further fields, under the same name, that only steer the screen. */
interface FormWithExtra<F extends Form<unknown>, E extends Form<unknown>> extends Form<ValueOf<F>> {
  readonly subform: F;
  readonly extra: E;
}

export const formWithExtra = <F extends Form<unknown>, O, E extends Form<unknown>, P>(
  kind: FormKind<F, O>,
  extraKind: FormKind<E, P>,
): FormKind<FormWithExtra<F, E>, { readonly subform?: O; readonly extra?: P }> => ({
  make(name) {
    const subform = kind.make(name);
    // Both parts get the same path, so their field labels have to differ for the fields' paths to
    // stay distinct.
    const extra = extraKind.make(name);
    return {
      subform,
      extra,
      [form]: {
        merge: (value) => merge<unknown>(value, subform),
        addContext: (context) => [subform, extra].forEach((part) => addContext(context, part)),
        // Errors in the extra part don't show up here, so they can't make the whole invalid.
        query: (query) => queryForm(query, subform) as ResultDyn<ValueOf<F>>,
        dumpState: () =>
          dumpEntries([
            ["subform", subform],
            ["extra", extra],
          ]),
      },
    };
  },
  // Either half of the options may be left out; that part is still initialised, with undefined.
  init({ subform, extra }, options) {
    kind.init(subform, options?.subform);
    extraKind.init(extra, options?.extra);
  },
});
