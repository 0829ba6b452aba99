/*
 * Makes a form kind for records in which some fields have no editor of their own. A merge goes two
 * ways: into a ref that remembers the merged row, and into the record form of the editable fields.
 * A query joins them again, taking the plain fields from the ref and the rest from the subforms.
 * Until a merge has brought every plain field, the query fails with an internal error.
 */
import type { Any, RecordOf } from "../core/schema.ts";
import { combine } from "../fennic/dynamic.ts";
import { newRef } from "../fennic/ref.ts";
import type { Ref } from "../fennic/ref.ts";
import { addContext, dumpState, form, merge, queryForm } from "./form.ts";
import type { Form, FormKind } from "./form.ts";
import { ascendingEntries, recordForm } from "./recordForm.ts";
import type { FormsOf, Kinds, RecordOptions, Row } from "./recordForm.ts";
import type { ValuesOf } from "./recordForm.ts";
import { bindFormResult, failedResult, pureResult } from "./result.ts";
import type { FormResult } from "./result.ts";
import { internalFieldError } from "./value.ts";
import type { FieldPath } from "./value.ts";

type Plain = { readonly [label: string]: Any };

/** A record of which only some fields can be edited; the others keep what was merged last. */
export interface SubformRecord<P extends Plain, K extends Kinds> extends Form<RecordOf<P> & ValuesOf<K>> {
  readonly name: FieldPath;
  /**
   * Holds whole merged rows, editable labels included. Those copies go stale as the user types,
   * which does no harm because only plain labels are read from here.
   */
  readonly values: Ref<Row>;
  readonly subforms: FormsOf<K> & Form<ValuesOf<K>>;
}

export function subformRecord<P extends Plain, K extends Kinds>(
  plain: P,
  kinds: K,
): FormKind<SubformRecord<P, K>, RecordOptions<K>> {
  const subformKind = recordForm(kinds);
  const plainFields = ascendingEntries<Any>(plain);

  function fill(name: FieldPath, edited: Row, values: Row): FormResult<RecordOf<P> & ValuesOf<K>> {
    // Tests for the key and not for undefined, so a field merged as undefined counts as present.
    const missing = plainFields.find(([label]) => !Object.hasOwn(values, label));
    if (missing) return failedResult(internalFieldError(name, `record field not defined: ${missing[0]}`));
    const kept = plainFields.map(([label]) => [label, values[label]] as const);
    // The edited fields are spread last and win if a label is in both groups.
    return pureResult({ ...Object.fromEntries(kept), ...edited } as RecordOf<P> & ValuesOf<K>);
  }

  return {
    make(name) {
      // Made per form, so two forms of the same kind don't share merged values.
      const values = newRef<Row>({});
      const subforms = subformKind.make(name);
      return {
        name,
        values,
        subforms,
        [form]: {
          merge(value) {
            // Labels that the new value leaves out keep their old content: { id: 1, a: 2 } merged
            // with { a: 3 } gives { id: 1, a: 3 }.
            values.modify((old) => ({ ...old, ...value }));
            merge<unknown>(value, subforms);
          },
          addContext: (context) => addContext(context, subforms),
          // Depends on both sources, so an edit in a subform and a merge of plain fields each give
          // a new result.
          query: (query) =>
            combine(queryForm(query, subforms), values.dynamic, (result, current) =>
              bindFormResult(result, (edited) => fill(name, edited, current)),
            ),
          // Leaves out plain fields that aren't there yet, so a dump also works before the first
          // merge, when the query still fails.
          dumpState: () =>
            combine(values.dynamic, dumpState(subforms), (current, dumped) => ({
              subforms: dumped,
              values: Object.fromEntries(
                plainFields.flatMap(([label, schema]) =>
                  Object.hasOwn(current, label) ? [[label, schema.encode(current[label])]] : [],
                ),
              ),
            })),
        },
      };
    },
    // The options reach the subforms only. Plain fields have no start value here and must come by
    // a merge.
    init: ({ subforms }, options) => subformKind.init(subforms, options),
  };
}
