/*
 * Answers one JSON-RPC call given as text: it reads the envelope, picks the tables by who calls
 * and hands both to answerCall, with a wording that puts results and refusals into JSON-RPC form.
 */
import { jsonRpcResponse } from "../src/backend/jsonRpc.ts";
import { methods, unauthMethods } from "../src/backend/methods.ts";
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
export function answerJsonRpc(caller: Caller | Visitor, body: string): Promise<Reply | undefined> {
  const envelope = readJsonText(json, body);
  // A body that can't be read or isn't an object leaves name and params null, and answerCall still
  // words the reply.
  const { method: name = null, params = null } = envelope.ok && isObject(envelope.value) ? envelope.value : {};
  // The two tables must change together, since methods and answers belong in pairs.
  const table = "staff" in caller ? { methods, answers } : { methods: unauthMethods, answers: unauthAnswers };
  return answerCall({ caller, name, params, ...table }, wording);
}
