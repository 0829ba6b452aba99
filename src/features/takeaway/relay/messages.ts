import type { Result } from "../../../core/result.ts";
import { isObject } from "../../../core/schema.ts";
import type { Json, JsonObject } from "../../../core/schema.ts";
import type { SecurityPolicy } from "../../../device/appConfig.ts";
import type { Locale } from "../../../i18n/locale.ts";

/**
 * The parties that the relay connects. Takeaway is the portal's gateway, T-Connect its app for restaurants, which runs beside
 * this program, and Moraine the platform's service that follows and joins what the two say.
 */
export type Target = "Takeaway" | "TConnect" | "Moraine";
const targets: readonly Json[] = ["Takeaway", "TConnect", "Moraine"] satisfies readonly Target[];

/** What this program and Moraine send each other. */
interface RelayEnvelope {
  readonly source: Target;
  readonly targets: readonly Target[];
  readonly payload: Json;
}
/** Who asks for the restaurant's messages. Never to be logged: it holds the session's token. */
export interface RelayAuthData {
  readonly appVersion: string;
  readonly securityPolicy: SecurityPolicy;
  readonly locale: Locale;
  readonly authToken: string;
}

export const heartbeat = "2:::";
export const keepAlive = "ping";

/** The first message on each connection to Moraine. */
export const writeAuthMessage = (
  tconnectIds: readonly string[],
  { authToken, securityPolicy, locale, appVersion }: RelayAuthData,
): string => JSON.stringify({ tconnectIds, authToken, securityPolicy, locale, appVersion });

export const writeEnvelope = ({ targets: parties, source, payload }: RelayEnvelope): string =>
  JSON.stringify({ targets: parties, source, payload });
export const logPayload = (message: string): Json => ({ name: "Ventarro log", args: [{ message }] });

/** An event as the portal's own programs take it. */
export const eventFrame = (payload: Json): string => `5:::${JSON.stringify(payload)}`;

// The errors are texts that Moraine knows, in a wording of their own.
const mismatch = (expected: string): string => `(TypeMismatch ${JSON.stringify(expected)})`;

function parse(text: string): Result<Json, string> {
  try {
    return { ok: true, value: JSON.parse(text) as Json };
  } catch {
    return { ok: false, error: mismatch("JSON") };
  }
}

/** The JSON behind the four characters with which the portal's programs start each frame. */
export const readFrameJson = (frame: string): Result<Json, string> => parse(frame.replace(/^.{0,4}/su, ""));

function targetProblem(json: Json): string | undefined {
  if (typeof json !== "string") return mismatch("String");
  return targets.includes(json) ? undefined : mismatch("Target");
}
function targetsProblem(json: Json): string | undefined {
  if (!Array.isArray(json)) return mismatch("Array");
  const problems = (json as readonly Json[]).map(targetProblem);
  const index = problems.findIndex((problem) => problem !== undefined);
  return index < 0 ? undefined : `(Named "Array" (AtIndex ${index} ${problems[index]}))`;
}

const members = { payload: () => undefined, source: targetProblem, targets: targetsProblem };
function envelopeProblem(json: JsonObject): string | undefined {
  for (const [name, problemOf] of Object.entries(members)) {
    const problem = Object.hasOwn(json, name) ? problemOf(json[name]!) : "MissingValue";
    if (problem !== undefined) return `(AtKey ${JSON.stringify(name)} ${problem})`;
  }
  return undefined;
}

export function readEnvelope(text: string): Result<RelayEnvelope, string> {
  const json = parse(text);
  if (!json.ok) return json;
  const problem = isObject(json.value) ? envelopeProblem(json.value) : mismatch("Object");
  return problem === undefined
    ? { ok: true, value: json.value as unknown as RelayEnvelope }
    : { ok: false, error: problem };
}
