import { DecodeError, make, compareValues, plain, string } from "../core/schema.ts";

/** Each locale's name and code, in the order in which locales compare. */
const codes = {
  PL: "pl",
  EN: "en",
  EN_GB: "en-GB",
  RO: "ro",
  RU: "ru",
  CS: "cs",
  SK: "sk",
  HR: "hr",
  DE: "de",
  NL: "nl",
  ES: "es",
  IT: "it",
  UK: "uk",
  SL: "sl",
  PT_BR: "pt-BR",
} as const;
const names = Object.keys(codes) as Locale[];
const byCode = new Map<string, Locale>(names.map((name) => [codes[name], name]));

/** In memory a locale is its name ("EN_GB"); JSON and map keys hold its code ("en-GB"). */
export type Locale = keyof typeof codes;
export type LocaleCode = (typeof codes)[Locale];

export const localeCode = (locale: Locale): LocaleCode => codes[locale];
export const parseLocaleCode = (code: string): Locale | undefined => byCode.get(code);

export const Locale = make<Locale>({
  encode: localeCode,
  read(json, form) {
    const code = string.read(json, form);
    const locale = parseLocaleCode(code);
    if (locale !== undefined) return locale;
    const message = `Unrecognized locale: ${JSON.stringify(code)}`;
    throw new DecodeError(message, plain(message));
  },
  compare: (a, b) => compareValues(names.indexOf(a), names.indexOf(b)),
  show: (locale) => locale,
});

export const defaultLocale: Locale = "EN";

/** May be a code that is no locale's: its texts are English. */
let currentCode: string = localeCode(defaultLocale);
export const currentLocaleCode = (): string => currentCode;

export function setGlobalLocale(locale: Locale): void {
  currentCode = localeCode(locale);
}

/** Takes the first of the browser's languages that there is a locale for; "pl-PL" will do for "pl". */
export function setLocaleFromLanguages(languages: readonly string[]): void {
  const known = languages
    .flatMap((language) => [language, language.split("-", 1)[0]!])
    .find((code) => byCode.has(code));
  currentCode = known ?? languages[0] ?? currentCode;
}

export function currentLocale(): Locale {
  const locale = parseLocaleCode(currentCode);
  if (locale !== undefined) return locale;
  console.log(`WARNING: Invalid global locale: ${JSON.stringify(currentCode)}. Defaulting to ${defaultLocale}`);
  return defaultLocale;
}
