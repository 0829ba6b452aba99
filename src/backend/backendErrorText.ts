/*
 * Picks the translated text for a failed call by its tag, dropping the error's details unless a
 * `GenericError` carries a string.
 */
import type { PlainKey } from "../i18n/keys.ts";
import { translateText } from "../i18n/texts.ts";

const keys = new Map<string, PlainKey>([
  ["UnknownError", "_common.generic.errors.unknownError"],
  ["UnexpectedStatus", "_common.generic.errors.unexpectedResponse"],
  ["Unauthorized", "_common.generic.errors.unauthorized"],
  ["NetworkError", "_common.generic.errors.networkError"],
  ["DecodingError", "_common.generic.errors.unexpectedResponse"],
]);

/** The text to show for a failed call; only a `GenericError` brings its own. */
export function backendErrorText(error: { readonly tag: string; readonly contents?: unknown }): string {
  if (error.tag === "GenericError" && typeof error.contents === "string") return error.contents;
  // Tags outside the map, such as `RPCError`, and a `GenericError` without a string end up with
  // the generic server text.
  return translateText(keys.get(error.tag) ?? "_common.generic.errors.genericServerError");
}
