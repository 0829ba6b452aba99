import { string } from "../../core/schema.ts";
import type { Schema } from "../../core/schema.ts";
import { SortedMap, textKey, textMap } from "../../core/sortedMap.ts";
import { currentLocale, Locale } from "../../i18n/locale.ts";

/** A name or description of the menu in the languages that the restaurant has filled in. */
export type LocalizedText = ReadonlyMap<Locale, string>;
export const LocalizedText: Schema<LocalizedText> = textMap(textKey(Locale), string);

export const emptyLocalizedText: LocalizedText = new SortedMap(Locale);

/** The text in this language, else in Polish, else none. */
export const localizedTextFor = (locale: Locale, texts: LocalizedText): string =>
  texts.get(locale) ?? texts.get("PL") ?? "";

/** The text in the language of the program. */
export const inLocale = (texts: LocalizedText): string => localizedTextFor(currentLocale(), texts);
