import { json } from "../core/containers.ts";
import { decodeJsonText, decodeJsonTextMaybe, writeJsonText } from "../core/jsonText.ts";
import { decodeWithTag } from "../core/oneOf.ts";
import type { OneOf } from "../core/oneOf.ts";
import type { Result } from "../core/result.ts";
import { optional, record, string } from "../core/schema.ts";
import { exchange, inTime, noAnswer } from "./http.ts";
import type { Fetch, Headers } from "./http.ts";
import type { ErrorDetails, Service } from "./methods.ts";

/** Where the calls with addresses of their own go: the session's `Backend`. */
interface ServiceEndpoint {
  readonly fetch: Fetch;
  readonly url: string;
  readonly requestHeaders: Headers;
}

type Kind<Tag extends string> = { readonly tag: Tag; readonly contents: string };
/** What can go wrong with every such call, and with this one. */
type RpcServiceError<E extends ErrorDetails = {}> =
  | Kind<"NetworkError" | "DecodingError" | "Unauthorized" | "GenericError" | "UnknownError">
  | OneOf<E>;

export async function callRpcService<Q, A, E extends ErrorDetails>(
  service: Service<Q, A, E>,
  { fetch, url, requestHeaders }: ServiceEndpoint,
  request: Q,
  signal: AbortSignal,
): Promise<Result<A, RpcServiceError<E>>> {
  const failure = (error: RpcServiceError<E>): Result<A, RpcServiceError<E>> => ({ ok: false, error });
  const sent = {
    address: `${url}/api/v1/vek/rpc/${service.name}`,
    headers: [...requestHeaders, ["Content-Type", "application/json"]],
    body: writeJsonText(service.request, request),
  } as const;
  const reply = await inTime(service, (running) => exchange(fetch, sent, running), signal);
  if (!reply) return failure({ tag: "NetworkError", contents: noAnswer });
  if (!reply.ok) return failure({ tag: "NetworkError", contents: reply.error });
  const { status, body } = reply.value;
  if (status === 401) return failure({ tag: "Unauthorized", contents: "unauthorized" });
  if (status !== 200) return failure(decodeRpcErrorBody(service.errors, body));
  const read = decodeJsonText(service.answer, body);
  return read.ok ? read : failure({ tag: "DecodingError", contents: read.error });
}

const errorResponse = record({ details: json, error: string, message: optional(string) });
const messageAlone = record({ message: string });

/** The error that a refused call's body names: one of its own, else its message, else the whole body. */
function decodeRpcErrorBody<E extends ErrorDetails>(errors: E, body: string): RpcServiceError<E> {
  const named = decodeJsonTextMaybe(errorResponse, body);
  const own = named && decodeWithTag(errors, named.error, named.details);
  if (own?.ok) return own.value;
  const message = decodeJsonTextMaybe(messageAlone, body)?.message;
  return message === undefined ? { tag: "UnknownError", contents: body } : { tag: "GenericError", contents: message };
}
