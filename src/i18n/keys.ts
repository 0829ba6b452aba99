import type { en } from "./tables/en.ts";

type Names<T extends string> = T extends `${string}%{${infer N}}${infer Rest}` ? N | Names<Rest> : never;
type Leaves<T, Path extends string = ""> = {
  [K in keyof T & string]: T[K] extends string ? [`${Path}${K}`, Names<T[K]>] : Leaves<T[K], `${Path}${K}.`>;
}[keyof T & string];
/** The names of each text's placeholders. */
type Texts = { [L in Leaves<typeof en> as L[0]]: L[1] };

/** A text's path through the English table: "order.rejectReason.tooManyOrders". */
export type TextKey = keyof Texts;
/** A text without placeholders. */
export type PlainKey = { [K in TextKey]: [Texts[K]] extends [never] ? K : never }[TextKey];
/** A text that is put into the page as markup. */
export type MarkupKey = Extract<TextKey, `${string}Html`>;
export type Values<K extends TextKey> = { readonly [N in Texts[K]]: string };
/** Any language: some of the English texts, nothing else. */
export type Table<T = typeof en> = { readonly [K in keyof T]?: T[K] extends string ? string : Table<T[K]> };
