import { constDyn, holdUniqDyn } from "../fennic/dynamic.ts";
import type { Dynamic } from "../fennic/dynamic.ts";
import { dynWidgetWith } from "../fennic/dom/dynWidget.ts";
import { formField } from "./field.ts";
import type { FieldOptions, FormField } from "./field.ts";
import { addContext, form, merge, queryForm, queryParsed } from "./form.ts";
import type { AnyKind, Form, FormKind, FormOf, OptionsOf, QueryKind, ValueOf } from "./form.ts";
import { ascendingEntries, dumpEntries } from "./recordForm.ts";
import { bindResultDyn, mapResult, pureResult } from "./result.ts";
import type { ResultDyn } from "./result.ts";
import { queryOrDefault } from "./value.ts";
import type { FieldPath } from "./value.ts";

/** A case holds nothing [], one value [kind], or the fields of a record form, as the constructors of `sum` do. */
type Case = readonly [] | readonly [AnyKind] | AnyKind;
export type Cases = { readonly [tag: string]: Case };
type KindOf<S> = S extends readonly [] ? undefined : S extends readonly [infer K] ? K : S;
type SubformOf<S> = KindOf<S> extends infer K ? (K extends AnyKind ? FormOf<K> : undefined) : never;
type Flat<T> = { readonly [L in keyof T]: T[L] };
type CaseValue<Tag, S> = S extends readonly []
  ? { readonly tag: Tag }
  : S extends readonly [infer K extends AnyKind]
    ? { readonly tag: Tag; readonly contents: ValueOf<FormOf<K>> }
    : S extends AnyKind
      ? Flat<{ readonly tag: Tag } & ValueOf<FormOf<S>>>
      : never;
type VariantValue<C extends Cases> = { [Tag in keyof C]: CaseValue<Tag, C[Tag]> }[keyof C];
type TagOf<C> = keyof C & string;

/** The chosen case's subform gives the value; the others keep what was typed into them. */
export interface VariantForm<C extends Cases> extends Form<VariantValue<C>> {
  readonly name: FieldPath;
  readonly tag: FormField<TagOf<C>>;
  readonly subforms: { readonly [Tag in keyof C]: SubformOf<C[Tag]> };
}
type VariantOptions<C extends Cases> = {
  readonly initial?: VariantValue<C>;
  readonly tag?: FieldOptions<TagOf<C>>;
} & { readonly [Tag in keyof C]?: KindOf<C[Tag]> extends infer K extends AnyKind ? OptionsOf<K> : never };

type AnyValue = { readonly tag: string; readonly contents?: unknown };

export function variantForm<const C extends Cases>(cases: C): FormKind<VariantForm<C>, VariantOptions<C>> {
  const kinds = ascendingEntries<Case>(cases).flatMap(([tag, held]) => {
    const kind: AnyKind | undefined = isWrapped(held) ? held[0] : held;
    return kind ? [[tag, kind] as const] : [];
  });
  const tagKind = formField<string>();

  return {
    make(name) {
      const tag = tagKind.make([...name, "tag"]);
      const entries = kinds.map(([label, kind]) => [label, kind.make([...name, label]) as Form<unknown>] as const);
      const subforms = new Map(entries);

      function queryCase(query: QueryKind, chosen: string): ResultDyn<AnyValue> {
        const held = Object.hasOwn(cases, chosen) ? cases[chosen] : undefined;
        if (held === undefined) throw new Error("impossible tag");
        const subform = subforms.get(chosen);
        if (subform === undefined) return constDyn(pureResult({ tag: chosen }));
        const toValue = (value: unknown): AnyValue =>
          isWrapped(held) ? { tag: chosen, contents: value } : { ...(value as object), tag: chosen };
        return queryForm(query, subform).map((result) => mapResult(toValue, result));
      }

      const variant: VariantForm<Cases> = {
        name,
        tag,
        subforms: Object.fromEntries(entries) as VariantForm<Cases>["subforms"],
        [form]: {
          merge(value: AnyValue) {
            const subform = subforms.get(value.tag);
            const held = cases[value.tag];
            if (subform) merge<unknown>(held && isWrapped(held) ? value.contents : value, subform);
            merge(value.tag, tag);
          },
          addContext: (context) => [tag, ...subforms.values()].forEach((part) => addContext(context, part)),
          query: (query) => bindResultDyn(queryForm(query, tag), (chosen) => queryCase(query, chosen)),
          dumpState: () => dumpEntries([...entries, ["tag", tag]]),
        },
      };
      return variant as unknown as VariantForm<C>;
    },
    init(variant, options) {
      const given = (options ?? {}) as { readonly [label: string]: unknown };
      tagKind.init(variant.tag as unknown as FormField<string>, options?.tag as FieldOptions<string> | undefined);
      for (const [tag, kind] of kinds) kind.init(variant.subforms[tag], given[tag]);
      if (options?.initial) merge(options.initial, variant);
    },
  };
}

const isWrapped = (held: Case): held is readonly [] | readonly [AnyKind] => Array.isArray(held);

/** The chosen case; absent while there is none. */
export const variantTag = <C extends Cases>(variant: VariantForm<C>): Dynamic<TagOf<C> | undefined> =>
  queryOrDefault<TagOf<C> | undefined>(undefined, queryParsed(variant.tag));

/** The widget of the chosen case, built anew when another is chosen. */
export const variantFormWidget = <C extends Cases>(
  variant: VariantForm<C>,
  widgets: { readonly [Tag in keyof C]: (subform: SubformOf<C[Tag]>) => void },
): void =>
  dynWidgetWith(holdUniqDyn(variantTag(variant)), (tag) => {
    if (tag !== undefined) widgets[tag](variant.subforms[tag]);
  });
