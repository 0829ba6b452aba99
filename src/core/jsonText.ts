import type { Result } from "./result.ts";
import { decode, DecodeError, plain, string, unsafeDecode } from "./schema.ts";
import type { ForeignError, Json, Schema } from "./schema.ts";

export const writeJsonText = <T>(schema: Schema<T>, value: T): string => JSON.stringify(schema.encode(value));

const parse = (source: string): Result<Json, string> => {
  try {
    return { ok: true, value: JSON.parse(source) as Json };
  } catch (error) {
    return { ok: false, error: (error as SyntaxError).message };
  }
};

/** Reads a text; a failure comes as a list of errors. The parser's message can quote the text: not that of a secret one. */
export function readJsonText<T>(
  schema: Schema<T>,
  source: string,
  isSecret = false,
): Result<T, readonly ForeignError[]> {
  const parsed = parse(source);
  if (parsed.ok) return decode(schema, parsed.value);
  return { ok: false, error: [plain(isSecret ? "Invalid JSON" : parsed.error)] };
}

/** Reads parsed JSON; a failure comes as one message that starts with its place. */
export function decodeJsonValue<T>(schema: Schema<T>, json: Json): Result<T, string> {
  try {
    return { ok: true, value: unsafeDecode(schema, json) };
  } catch (error) {
    if (error instanceof DecodeError) return { ok: false, error: error.message };
    throw error;
  }
}

/** The same from a text. */
export function decodeJsonText<T>(schema: Schema<T>, source: string): Result<T, string> {
  const parsed = parse(source);
  return parsed.ok ? decodeJsonValue(schema, parsed.value) : { ok: false, error: `Invalid JSON: ${parsed.error}` };
}

export function decodeJsonTextMaybe<T>(schema: Schema<T>, source: string): T | undefined {
  const result = decodeJsonText(schema, source);
  return result.ok ? result.value : undefined;
}

export function renderForeignError(error: ForeignError): string {
  switch (error.tag) {
    case "ForeignError":
      return error.message;
    case "ErrorAtIndex":
      return `Error at array index ${error.index}: ${renderForeignError(error.inner)}`;
    case "ErrorAtProperty":
      return `Error at property ${string.show(error.key)}: ${renderForeignError(error.inner)}`;
    case "TypeMismatch":
      return `Type mismatch: expected ${error.expected}, found ${error.found}`;
  }
}

function show(error: ForeignError): string {
  switch (error.tag) {
    case "ForeignError":
      return `(ForeignError ${string.show(error.message)})`;
    case "ErrorAtIndex":
      return `(ErrorAtIndex ${error.index} ${show(error.inner)})`;
    case "ErrorAtProperty":
      return `(ErrorAtProperty ${string.show(error.key)} ${show(error.inner)})`;
    case "TypeMismatch":
      return `(TypeMismatch ${string.show(error.expected)} ${string.show(error.found)})`;
  }
}

export { show as showForeignError };

/** The debug text of an error list, for logs and messages that embed the whole list. */
export function showErrors(errors: readonly ForeignError[]): string {
  const [first, ...others] = errors.map(show);
  const rest = others.length === 0 ? "Nil" : `(${[...others, "Nil"].join(" : ")})`;
  return `(NonEmptyList (NonEmpty ${first} ${rest}))`;
}
