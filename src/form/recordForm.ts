import { compareValues } from "../core/schema.ts";
import type { Json } from "../core/schema.ts";
import { combine, constDyn } from "../fennic/dynamic.ts";
import type { Dynamic } from "../fennic/dynamic.ts";
import { withProfileFrame } from "../fennic/profile.ts";
import { addContext, dumpState, form, merge, queryForm } from "./form.ts";
import type { AnyKind, Form, FormKind } from "./form.ts";
import type { FormOf, OptionsOf, QueryKind, ValueOf } from "./form.ts";
import { allResults, mapResult } from "./result.ts";
import type { ResultDyn } from "./result.ts";

export type Kinds = { readonly [label: string]: AnyKind };
export type FormsOf<K extends Kinds> = { readonly [L in keyof K]: FormOf<K[L]> };
export type ValuesOf<K extends Kinds> = { readonly [L in keyof K]: ValueOf<FormOf<K[L]>> };
export type RecordOptions<K extends Kinds> = { readonly [L in keyof K]?: OptionsOf<K[L]> };

export type Row = { readonly [label: string]: unknown };
type Forms = { readonly [label: string]: Form<unknown> };
type Entries = readonly (readonly [label: string, field: Form<unknown>])[];

export const ascendingEntries = <T>(row: { readonly [label: string]: T }): readonly (readonly [string, T])[] =>
  Object.entries(row).sort(([a], [b]) => compareValues(a, b));

/** The row of all fields' values; the errors of earlier labels win. */
const queryEntries = (kind: QueryKind, entries: Entries): ResultDyn<Row> =>
  allResults(entries.map(([, field]) => queryForm(kind, field))).map((result) =>
    mapResult((values) => Object.fromEntries(entries.map(([label], i) => [label, values[i]])), result),
  );

/** An object of what each field dumps, the last label first. */
export const dumpEntries = (entries: Entries): Dynamic<Json> =>
  entries.reduce<Dynamic<{ readonly [label: string]: Json }>>(
    (later, [label, field]) => combine(later, dumpState(field), (row, json) => ({ [label]: json, ...row })),
    constDyn({}),
  );

/** A record of forms is a form too; its fields are its own properties. */
export function recordForm<K extends Kinds>(kinds: K): FormKind<FormsOf<K> & Form<ValuesOf<K>>, RecordOptions<K>> {
  const ascending = ascendingEntries<AnyKind>(kinds);
  const kind: FormKind<Forms & Form<Row>, Row> = {
    make(name) {
      const fields = ascending.map(([label, field]) => [label, field.make([...name, label]) as Form<unknown>] as const);
      const operations: Form<Row>[typeof form] = {
        merge: (value) =>
          fields.forEach(([label, field]) => withProfileFrame(`merge ${label}`, () => merge(value[label], field))),
        addContext: (context) => fields.forEach(([, field]) => addContext(context, field)),
        query: (query) => queryEntries(query, fields),
        dumpState: () => dumpEntries(fields),
      };
      return Object.assign(Object.fromEntries(fields), { [form]: operations });
    },
    init: (made, options) => ascending.forEach(([label, field]) => field.init(made[label], options?.[label])),
  };
  return kind as unknown as FormKind<FormsOf<K> & Form<ValuesOf<K>>, RecordOptions<K>>;
}
