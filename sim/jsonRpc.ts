import { jsonRpcResponse } from "../src/backend/jsonRpc.ts";
import { methods, unauthMethods } from "../src/backend/methods.ts";
import type { Method } from "../src/backend/methods.ts";
import { json } from "../src/core/containers.ts";
import { readJsonText } from "../src/core/jsonText.ts";
import { isObject } from "../src/core/schema.ts";
import { answerCall } from "./answerCall.ts";
import type { Wording } from "./answerCall.ts";
import type { Caller, Reply, Visitor } from "./subject.ts";
import { answers, unauthAnswers } from "./subjects.ts";

const response = jsonRpcResponse(json);
const wording: Wording = {
  refusal: (code, message) => ({ json: response.encode({ ok: false, error: { code, message } }) }),
  result: (value) => ({ json: response.encode({ ok: true, value }) }),
};

/** A call by JSON-RPC, after a login or before. */
export async function answerJsonRpc(caller: Caller | Visitor, body: string): Promise<Reply | undefined> {
  const isLoggedIn = "staff" in caller;
  const envelope = readJsonText(json, body);
  const { method: name = null, params = null } = envelope.ok && isObject(envelope.value) ? envelope.value : {};
  const table: { readonly [operation: string]: Method<unknown, unknown> } = isLoggedIn ? methods : unauthMethods;
  const handlers: { readonly [operation: string]: unknown } = isLoggedIn ? answers : unauthAnswers;
  for (const [operation, method] of Object.entries(table)) {
    if (method.name !== name) continue;
    return answerCall({ caller, operation, method, params, handler: handlers[operation] }, wording);
  }
  return wording.refusal(-32601, `There is no method ${JSON.stringify(name)}`);
}
