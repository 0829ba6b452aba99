/*
 * Decodes the app's configuration from JSON and derives its TypeScript type from the same table of
 * fields. `decodeAppConfig` runs the schema of each field, collects the failures and gives either
 * one error text or the finished object. `readAppConfig` applies it to the global `config` and
 * turns a failure into an exception. The word lists built by `oneOf` serve both as schemas in the
 * table and as types for other modules.
 */
import { showErrors } from "../core/jsonText.ts";
import type { Result } from "../core/result.ts";
import {
  array,
  at,
  bool,
  decode,
  DecodeError,
  isObject,
  make,
  mismatch,
  optional,
  compareValues,
  plain,
  string,
} from "../core/schema.ts";
import type { Any, Json, JsonObject, Schema, TypeOf } from "../core/schema.ts";
import { Locale } from "../i18n/locale.ts";
import { translateText } from "../i18n/texts.ts";

/** One of a few words; the error names what stood there instead. */
function oneOf<const N extends string>(kind: string, names: readonly N[]): Schema<N> {
  return make<N>({
    encode: (value) => value,
    read(json, form) {
      // A value that isn't a string already fails here with a type mismatch; the message below is
      // for strings outside the list.
      const name = string.read(json, form);
      if (names.includes(name as N)) return name as N;
      const message = `Unrecognized ${kind}: ${JSON.stringify(name)}`;
      throw new DecodeError(message, plain(message));
    },
    // The order is that of the list, not of the alphabet: "development" (0) comes before "beta"
    // (1).
    compare: (a, b) => compareValues(names.indexOf(a), names.indexOf(b)),
    show: (value) => value,
  });
}
export const Environment = oneOf("environment", ["development", "beta", "test", "staging", "production"]);
export type Environment = TypeOf<typeof Environment>;
export const Platform = oneOf("platform", ["Android", "IOS", "Macos", "Web", "Windows", "Linux"]);
export type Platform = TypeOf<typeof Platform>;
/** The rules of the store that the build is for. */
export const SecurityPolicy = oneOf("security policy", ["unrestricted", "play", "appstore"]);
export type SecurityPolicy = TypeOf<typeof SecurityPolicy>;

const fields = {
  alertUrl: string,
  alternativeBackendUrls: array(string),
  appVersion: string,
  cmsUrl: string,
  currentBackendUrl: string,
  defaultBackendUrl: string,
  deviceTest: bool,
  embedMapApiKey: string,
  environment: Environment,
  liveOrdersConfirmForReal: bool,
  mapboxAccessToken: string,
  mapStyleUrl: string,
  overrideAuthToken: optional(string),
  overrideLiveOrdersApiUrl: optional(string),
  overrideLiveOrdersWebsocketUrl: optional(string),
  overrideLocale: optional(Locale),
  platform: Platform,
  securityPolicy: SecurityPolicy,
  sentryRelease: string,
};
/**
 * Follows the table, so a field added there is decoded and typed at once.
 */
export type AppConfig = { readonly [K in keyof typeof fields]: TypeOf<(typeof fields)[K]> };

/** Reads every field, so that the error names all that are wrong. */
export function decodeAppConfig(json: Json | undefined): Result<AppConfig, string> {
  // An absent configuration ends here too, with an error that belongs to no key.
  if (!isObject(json)) return { ok: false, error: showErrors([mismatch("object", json)]) };
  // Goes through the table and not through the input, so unknown keys are left out of the result
  // without an error.
  const results = Object.entries<Any>(fields).map(([key, schema]) => ({
    key,
    result: decode(schema, json[key] as Json),
  }));
  // One field can fail with several errors, and each of them gets the field's key.
  const errors = results.flatMap(({ key, result }) => (result.ok ? [] : result.error.map((inner) => at(key, inner))));
  if (errors.length > 0) return { ok: false, error: showErrors(errors) };
  // No result is a failure after the return above; the `undefined` only satisfies the type
  // checker.
  const values = results.map(({ key, result }) => [key, result.ok ? result.value : undefined] as const);
  return { ok: true, value: Object.fromEntries(values) as unknown as AppConfig };
}

/** The page's configuration as it stands now; throws when it can't be read. */
export function readAppConfig(): AppConfig {
  const result = decodeAppConfig((globalThis as { readonly config?: JsonObject }).config);
  if (!result.ok) throw new Error(`Unable to read config: ${result.error}`);
  return result.value;
}

/**
 * The text key is put together from the policy's name, so a new policy needs a text of its own.
 */
export const securityPolicyText = (policy: SecurityPolicy): string => translateText(`config.securityPolicy.${policy}`);
