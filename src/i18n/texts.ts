import { escapeHtml } from "../core/escapeHtml.ts";
import type { MarkupKey, PlainKey, Table, TextKey, Values } from "./keys.ts";
import { currentLocaleCode, localeCode } from "./locale.ts";
import type { Locale, LocaleCode } from "./locale.ts";
import { en } from "./tables/en.ts";
import { pl } from "./tables/pl.ts";

/** The languages that have texts of their own; whatever a table lacks is shown in English. */
export const tables: { readonly [C in LocaleCode]?: Table } = { en, pl };

type Tree = { readonly [name: string]: string | Tree };
const leaves = (tree: Tree, path = ""): (readonly [string, string])[] =>
  Object.entries(tree).flatMap(([name, held]) =>
    typeof held === "string" ? [[path + name, held] as const] : leaves(held, `${path}${name}.`),
  );
/** A table's texts by key. */
export const textsOf = (table: Table): ReadonlyMap<string, string> => new Map(leaves(table as Tree));

const english = textsOf(en);
const owned = new Map<string, Table>(Object.entries(tables));
const byCode = new Map<string, ReadonlyMap<string, string>>();
function textIn(code: string, key: string): string {
  let texts = byCode.get(code);
  if (texts === undefined) {
    const table = owned.get(code);
    texts = table === undefined ? english : new Map([...english, ...textsOf(table)]);
    byCode.set(code, texts);
  }
  return texts.get(key) ?? key;
}

let serviceContacts: { readonly [name: string]: string } = {};
/** The deployment's customer service, as the help texts name it. */
export function setServiceContacts(contacts: { readonly phone: string; readonly email: string }): void {
  serviceContacts = { servicePhone: escapeHtml(contacts.phone), serviceEmail: escapeHtml(contacts.email) };
}

/** Fills all markers in one pass: a value that itself looks like a marker stays as it is. */
const fill = (text: string, values: { readonly [name: string]: string }): string =>
  text.replace(
    /%\{(\w+)\}|\{\{(\w+)\}\}/g,
    (marker, name: string | undefined, contact: string) =>
      (name === undefined ? serviceContacts[contact] : values[name]) ?? marker,
  );

export const translateText = (key: PlainKey): string => fill(textIn(currentLocaleCode(), key), {});
export const translateTextIn = (locale: Locale, key: PlainKey): string => fill(textIn(localeCode(locale), key), {});

/** Markup texts are kept out: their values must be escaped. */
type FilledKey = Exclude<TextKey, MarkupKey>;
export const translateWith = <K extends FilledKey>(key: K, values: Values<K>): string =>
  fill(textIn(currentLocaleCode(), key), values);
export const translateWithIn = <K extends FilledKey>(locale: Locale, key: K, values: Values<K>): string =>
  fill(textIn(localeCode(locale), key), values);

/** A text to be put into the page as markup; the values show as they are. */
export function translateMarkup<K extends MarkupKey>(key: K, values: Values<K>): string {
  const escaped = Object.entries<string>(values).map(([name, value]) => [name, escapeHtml(value)] as const);
  return fill(textIn(currentLocaleCode(), key), Object.fromEntries(escaped));
}

/** Marks a text that is the same in every language. */
export const untranslatedText = (text: string): string => text;
