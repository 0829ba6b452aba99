/*
 * Turns tables of RPC methods into objects with one async function per method, in one form for
 * callers without a login and one for a session. Every such call goes through `callJsonRpc` with
 * an endpoint built once, so address and headers stay fixed for the object's life. Failures come
 * back as values, as plain text or, for the names in `keepingError`, as the structured error. That
 * list steers both the type `Operations` and the runtime function `operations`, and the casts in
 * the two makers join these halves without a check by the compiler.
 */
import { debugLog } from "../core/log.ts";
import type { Result } from "../core/result.ts";
import type { TrackEvent } from "../core/timeTrace.ts";
import type { UTCTime } from "../core/utcTime.ts";
import type { Locale } from "../i18n/locale.ts";
import type { Fetch, Headers } from "./http.ts";
import { callJsonRpc, showJsonRpcCallError } from "./jsonRpc.ts";
import type { JsonRpcCallError, JsonRpcEndpoint } from "./jsonRpc.ts";
import { newLiveQueryClient } from "./liveQueryClient.ts";
import type { LiveQueryClient } from "./liveQueryClient.ts";
import type { LiveQueryHost } from "./liveQueryConnection.ts";
import { liveQueryBase } from "./liveQueryProtocol.ts";
import { methods, unauthMethods } from "./methods.ts";
import type { Answer, Method, Methods, Request, UnauthMethods } from "./methods.ts";

/** The operations whose callers need to know what kind of failure it was; all others give its text. */
const keepingError = ["getStaffInfo", "invalidateOrder", "placePhoneOrder", "archiveOrder"] as const;
type KeepsError = (typeof keepingError)[number];

type Operation<M, E> = (request: Request<M>, signal: AbortSignal) => Promise<Result<Answer<M>, E>>;
/**
 * The type's half of the rule: a name in `keepingError` fails with a `JsonRpcCallError`, any other
 * with a string. Both halves read the same list, so adding a name there changes them together.
 */
type Operations = {
  readonly [M in keyof Methods]: Operation<Methods[M], M extends KeepsError ? JsonRpcCallError : string>;
};
export type UnauthBackend = { readonly [M in keyof UnauthMethods]: Operation<UnauthMethods[M], string> };

/** The server calls of a login session. */
export interface Backend extends Operations {
  readonly requestHeaders: Headers;
  readonly url: string;
  readonly authRpcUrl: string;
  readonly authToken: string;
  /** Carries the calls that have addresses of their own. */
  readonly fetch: Fetch;
  /** Opens the session's connection for live data. */
  readonly initLiveQuery: (track: TrackEvent) => LiveQueryClient;
}

/** What the clients take from the host. */
export interface BackendHost extends LiveQueryHost {
  readonly fetch: Fetch;
  readonly now: () => UTCTime;
}

interface UnauthBackendOptions {
  readonly locale: Locale;
  readonly appVersion: string;
  readonly url: string;
  readonly host: Pick<BackendHost, "fetch">;
}
/**
 * `host` is narrowed to the full `BackendHost`, because the live client gets the host whole while
 * the RPC calls need only its `fetch`.
 */
interface BackendOptions extends UnauthBackendOptions {
  /** As it is sent: "unrestricted", "play" or "appstore". */
  readonly securityPolicy: string;
  readonly authToken: string;
  readonly sessionId: string;
  readonly host: BackendHost;
}

/**
 * Request and answer types are erased here so that one loop can wrap rows of different types; the
 * callers' casts bring them back.
 */
type AnyMethod = Method<unknown, unknown>;
type Call = (method: AnyMethod, request: unknown, signal: AbortSignal) => Promise<Result<unknown, JsonRpcCallError>>;

/** One operation for each row of the table. */
function operations(table: { readonly [name: string]: AnyMethod }, call: Call): unknown {
  // Widened to plain strings, since `includes` on the literal tuple would accept nothing but its
  // own names.
  const keeps: readonly string[] = keepingError;
  return Object.fromEntries(
    Object.entries(table).map(([name, method]) => [
      name,
      async (request: unknown, signal: AbortSignal) => {
        // With status 502, `archiveOrder` gives back the error object with its tag and the number
        // 502, while an operation outside the list gives "UnexpectedStatus: (StatusCode 502)".
        const result = await call(method, request, signal);
        return result.ok || keeps.includes(name) ? result : { ok: false, error: showJsonRpcCallError(result.error) };
      },
    ]),
  );
}

export function makeUnauthBackend({ locale, appVersion, url, host }: UnauthBackendOptions): UnauthBackend {
  const endpoint: JsonRpcEndpoint = {
    fetch: host.fetch,
    address: `${url}/api/v1/vek_unauth/rpc`,
    headers: [
      ["X-App-Version", appVersion],
      ["X-App-Locale", locale],
    ],
  };
  // The cast holds as long as no method in this table has a name from `keepingError`, whose
  // failures would be objects where the type promises text. These calls skip `callLogged`, so this
  // module logs nothing about them.
  return operations(unauthMethods, (method, request, signal) =>
    callJsonRpc(endpoint, method, request, signal),
  ) as UnauthBackend;
}

const secretMembers = new Set(["staffPIN", "waiterPin", "fcmToken"]);
/**
 * `JSON.stringify` calls this for members at any depth, so `{"staffPIN":"1234"}` is logged as
 * `{"staffPIN":"***"}`. A null stays visible and shows that no value was given.
 */
const maskSecrets = (key: string, value: unknown): unknown =>
  secretMembers.has(key) && value !== null ? "***" : value;

async function callLogged(
  endpoint: JsonRpcEndpoint,
  method: AnyMethod,
  request: unknown,
  signal: AbortSignal,
): Promise<Result<unknown, JsonRpcCallError>> {
  // The encoded form is logged because the mask goes by the member names that are sent. Masking
  // touches this text alone; `callJsonRpc` encodes the request again for sending.
  debugLog(`Sending request: ${method.name} ${JSON.stringify(method.request.encode(request), maskSecrets)}`);
  const result = await callJsonRpc(endpoint, method, request, signal);
  // A success is logged without its value, so answers don't get into the log from here.
  const outcome = result.ok ? " succeeded" : ` failed: ${showJsonRpcCallError(result.error)}`;
  debugLog(`Request ${method.name}${outcome}`);
  return result;
}

export function makeBackend(options: BackendOptions): Backend {
  const { locale, appVersion, securityPolicy, url, authToken, sessionId, host } = options;
  const { fetch } = host;
  const authRpcUrl = `${url}/api/v1/vek/rpc`;
  const requestHeaders: Headers = [
    ["Authorization", `Token token="${authToken}"`],
    ["X-App-Version", appVersion],
    ["X-App-Security-Policy", securityPolicy],
    ["X-App-Locale", locale],
    ["X-App-Session-Id", sessionId],
  ];
  // The RPC endpoint, the returned object and the live connection share this one header list, so
  // all of them present the same token and session.
  const endpoint: JsonRpcEndpoint = { fetch, address: authRpcUrl, headers: requestHeaders };
  return {
    requestHeaders,
    url,
    authRpcUrl,
    authToken,
    fetch,
    ...(operations(methods, (method, request, signal) => callLogged(endpoint, method, request, signal)) as Operations),
    initLiveQuery: (track) => newLiveQueryClient({ host, track, base: liveQueryBase(url), headers: requestHeaders }),
  };
}

/** The backend refused the PIN that came with the request. */
export const isAuthorizationFailure = (result: Result<unknown, JsonRpcCallError>): boolean =>
  !result.ok && result.error.tag === "RPCError" && result.error.contents.code === 2;
