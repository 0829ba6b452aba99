import { escapeHtml } from "../core/escapeHtml.ts";
import type { MarkupKey, PlainKey, Table, TextKey, Values } from "./keys.ts";
import { currentLocaleCode, localeCode } from "./locale.ts";
import type { Locale, LocaleCode } from "./locale.ts";
import { en } from "./tables/en.ts";

type FurtherCode = Exclude<LocaleCode, "en" | "ru">; // Russian has no texts
/** The languages beside English. Together they are more script than a start should wait for. */
export const furtherTables: { readonly [C in FurtherCode]: () => Promise<Table> } = {
  pl: async () => (await import("./tables/pl.ts")).pl,
  "en-GB": async () => (await import("./tables/en-GB.ts")).enGB,
  ro: async () => (await import("./tables/ro.ts")).ro,
  cs: async () => (await import("./tables/cs.ts")).cs,
  sk: async () => (await import("./tables/sk.ts")).sk,
  hr: async () => (await import("./tables/hr.ts")).hr,
  de: async () => (await import("./tables/de.ts")).de,
  nl: async () => (await import("./tables/nl.ts")).nl,
  es: async () => (await import("./tables/es.ts")).es,
  it: async () => (await import("./tables/it.ts")).it,
  uk: async () => (await import("./tables/uk.ts")).uk,
  sl: async () => (await import("./tables/sl.ts")).sl,
  "pt-BR": async () => (await import("./tables/pt-BR.ts")).ptBR,
};

type Tree = { readonly [name: string]: string | Tree };
const leaves = (tree: Tree, path = ""): (readonly [string, string])[] =>
  Object.entries(tree).flatMap(([name, held]) =>
    typeof held === "string" ? [[path + name, held] as const] : leaves(held, `${path}${name}.`),
  );
/** A table's texts by key. */
export const textsOf = (table: Table): ReadonlyMap<string, string> => new Map(leaves(table as Tree));

const english = textsOf(en);
const loaders = new Map<string, () => Promise<Table>>(Object.entries(furtherTables));
/** By locale code; whatever a table lacks is there in English. */
const loaded = new Map<string, ReadonlyMap<string, string>>();
const textIn = (code: string, key: string): string => (loaded.get(code) ?? english).get(key) ?? key;

/** Fetches a language's texts, if they aren't here. Without them its texts are English. */
export async function fetchTexts(code: string): Promise<void> {
  const load = loaders.get(code);
  if (load && !loaded.has(code)) loaded.set(code, new Map([...english, ...textsOf(await load())]));
}
/** The same, but a failure is only logged: the next call tries again. */
export async function loadTexts(code: string): Promise<void> {
  try {
    await fetchTexts(code);
  } catch (error) {
    console.error(`No texts for ${code}`, error);
  }
}

export async function loadAllTexts(): Promise<void> {
  for (const code of loaders.keys()) await loadTexts(code);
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
