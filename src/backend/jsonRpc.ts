/*
 * Makes one JSON-RPC call over HTTP and sorts whatever can go wrong into four kinds of error.
 * `callJsonRpc` encodes the request, sends it through `exchange` and checks in order for an
 * answer, its status, its form and an error inside it. `jsonRpcResponse` builds the schema for the
 * reply, and the show functions turn the errors into text.
 */
import { either } from "../core/containers.ts";
import { readJsonText, showForeignError } from "../core/jsonText.ts";
import type { Result } from "../core/result.ts";
import { DecodeError, int, isObject, make, mismatch, record, string } from "../core/schema.ts";
import type { Schema, TypeOf } from "../core/schema.ts";
import { exchange, inTime, noAnswer } from "./http.ts";
import type { Fetch, Headers } from "./http.ts";
import type { Method } from "./methods.ts";

const rpcError = record({ code: int, message: string });
/** What the backend answers in place of a result. */
interface RPCError extends TypeOf<typeof rpcError> {}
const RPCError: Schema<RPCError> = rpcError;

export type JsonRpcCallError =
  /** The HTTP status, when it isn't 200. */
  | { readonly tag: "UnexpectedStatus"; readonly contents: number }
  | { readonly tag: "NetworkError"; readonly contents: string }
  | { readonly tag: "DecodingError"; readonly contents: string }
  | { readonly tag: "RPCError"; readonly contents: RPCError };

const rpcErrorKinds = new Map([
  [-32601, "RPC Error: method not found. "],
  [-32602, "RPC Error: invalid params sent to the server. "],
]);
/**
 * A known code is replaced by its phrase, and another is shown as a number: code 2 with message
 * "Denied" gives "RPC Error 2: Denied".
 */
const showRpcError = ({ code, message }: RPCError): string =>
  (rpcErrorKinds.get(code) ?? `RPC Error ${code}: `) + message;

/** The untranslated text that callers show and log. */
export function showJsonRpcCallError(error: JsonRpcCallError): string {
  // `isConnectionFailure` matches the beginnings of these texts, so a change to the wording for
  // network or status errors must be made there too.
  switch (error.tag) {
    case "UnexpectedStatus":
      return `UnexpectedStatus: (StatusCode ${error.contents})`;
    case "RPCError":
      return `RPCError: ${showRpcError(error.contents)}`;
    case "NetworkError":
    case "DecodingError":
      return `${error.tag}: ${error.contents}`;
  }
}

/**
 * Whether a failure's text tells that the backend couldn't be reached, or wasn't there behind its address. Whoever shows such
 * texts also gets refusals, and what screens have to say themselves.
 */
export const isConnectionFailure = (text: string): boolean =>
  /^(NetworkError: |UnexpectedStatus: \(StatusCode 5)/.test(text);

/** The debug text. */
export function debugJsonRpcCallError(error: JsonRpcCallError): string {
  switch (error.tag) {
    case "UnexpectedStatus":
      return `(UnexpectedStatus (StatusCode ${error.contents}))`;
    case "RPCError":
      return `(RPCError ${showRpcError(error.contents)})`;
    case "NetworkError":
    case "DecodingError":
      // Unlike the text for users, this one passes the contents through `string.show`.
      return `(${error.tag} ${string.show(error.contents)})`;
  }
}

/** The reply to a call; one that holds an error and a result is an error. */
export function jsonRpcResponse<A>(answer: Schema<A>): Schema<Result<A, RPCError>> {
  // `either` supplies the schema's other members; `encode` and `read` are replaced, since a reply
  // is an object with an `id` and not a bare error or answer.
  return make<Result<A, RPCError>>({
    ...either(RPCError, answer),
    encode: (reply) => ({
      id: "1",
      ...(reply.ok ? { result: answer.encode(reply.value) } : { error: RPCError.encode(reply.error) }),
    }),
    read(json, form) {
      if (!isObject(json)) throw new DecodeError("Expected Object", mismatch("object", json));
      // The `id` must be a string, but its value isn't compared: each HTTP exchange carries a
      // single call, so there is nothing to match up.
      string.read(json["id"], form);
      // A null `error` counts as none, so `{"id":"1","error":null,"result":5}` is read as a
      // success with 5.
      const error = json["error"] ?? undefined;
      if (error !== undefined) return { ok: false, error: RPCError.read(error, form) };
      // A missing `result` reaches the answer's schema as undefined, and that schema decides
      // whether it will do.
      return { ok: true, value: answer.read(json["result"], form) };
    },
  });
}

export interface JsonRpcEndpoint {
  readonly fetch: Fetch;
  readonly address: string;
  readonly headers: Headers;
}

/**
 * Failures of network, status, decoding and backend come back as values; an abort by the caller
 * rejects, as in `exchange`.
 */
export async function callJsonRpc<Q, A>(
  { fetch, address, headers }: JsonRpcEndpoint,
  method: Method<Q, A>,
  request: Q,
  signal: AbortSignal,
): Promise<Result<A, JsonRpcCallError>> {
  const { name, request: requestSchema, answer, bringsSecret } = method;
  const failure = (error: JsonRpcCallError): Result<A, JsonRpcCallError> => ({ ok: false, error });
  const sent = {
    address: `${address}?${name}`,
    headers: [...headers, ["Content-Type", "application/json"]],
    body: JSON.stringify({ params: requestSchema.encode(request), method: name, id: "1" }),
  } as const;
  // `method` is passed for its `isQuick`, which sets a time limit. The request gets the signal
  // `running`, not the caller's, so that it follows the one `inTime` hands out.
  const reply = await inTime(method, (running) => exchange(fetch, sent, running), signal);
  // `exchange` itself never gives undefined, so this is a quick call that ran out of time.
  if (!reply) return failure({ tag: "NetworkError", contents: noAnswer });
  if (!reply.ok) return failure({ tag: "NetworkError", contents: reply.error });
  const { status, body } = reply.value;
  // Checked before decoding, because the body of such an answer need not be JSON; an RPC error is
  // recognised only in an answer with status 200.
  if (status !== 200) return failure({ tag: "UnexpectedStatus", contents: status });
  const read = readJsonText(jsonRpcResponse(answer), body, bringsSecret);
  // There can be several decoding errors; each gets a line of its own in the text.
  if (!read.ok) return failure({ tag: "DecodingError", contents: read.error.map(showForeignError).join("\n") });
  // A success is handed on as it is, while the backend's own error is wrapped with a tag to fit
  // the common error type.
  return read.value.ok ? read.value : failure({ tag: "RPCError", contents: read.value.error });
}
