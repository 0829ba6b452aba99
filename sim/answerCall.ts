import type { ServerResponse } from "node:http";
import type { Method } from "../src/backend/methods.ts";
import { decodeJsonValue } from "../src/core/jsonText.ts";
import type { Json } from "../src/core/schema.ts";
import { pause, takeRules } from "./rules.ts";
import { RpcRefusal, ServiceRefusal } from "./subject.ts";
import type { Caller, Reply, Visitor } from "./subject.ts";
import { recordCall } from "./world.ts";
import type { Call, World } from "./world.ts";

/** How a protocol words an error and a result. */
export interface Wording {
  readonly refusal: (code: number, message: string) => Reply;
  readonly result: (json: Json) => Reply;
}

/** After the first bytes of an answer, for browsers repeat a call of which they have heard nothing at all. */
function breakOff(response: ServerResponse): void {
  response.writeHead(200, { "Content-Length": 1 }).flushHeaders();
  response.socket?.destroySoon();
}

/** Answers a call as the rules want it; undefined breaks the connection. Notes in the call what became of it. */
export async function underRules(
  world: World,
  call: Call,
  otherNames: readonly string[],
  { refusal, result }: Wording,
  answer: () => Promise<Reply>,
): Promise<Reply | undefined> {
  const names = [call.name, ...otherNames];
  const { fail, answer: given, answerDelay } = await takeRules(world, names, call.staff);
  if (fail === "unreachable") {
    call.outcome = "unreachable";
    return undefined;
  }
  if (typeof fail === "number") {
    call.outcome = `status ${fail}`;
    return { status: fail, json: { message: "A rule of the simulator" } };
  }
  if (typeof fail === "object") {
    call.outcome = `error ${fail.code}: ${fail.message}`;
    return refusal(fail.code, fail.message);
  }
  if (given) {
    call.outcome = "answered by a rule";
    return result(given.json);
  }
  let reply = await answer();
  if (fail === "repeated") reply = await answer();
  if (answerDelay > 0) await pause(answerDelay);
  if (fail !== "answerLost") return reply;
  call.outcome = `${call.outcome}, but the answer was lost`;
  return { stream: breakOff };
}

interface BackendCall {
  readonly caller: Caller | Visitor;
  /** The method's name on the wire. */
  readonly name: Json;
  readonly params: Json;
  readonly methods: { readonly [operation: string]: Method<unknown, unknown> };
  /** The subjects' answers by operation, as far as there are any yet. */
  readonly answers: { readonly [operation: string]: unknown };
}

/** Reads the request and writes the answer with the method's own schemas. */
export async function answerCall(
  { caller, name, params, methods, answers }: BackendCall,
  wording: Wording,
): Promise<Reply | undefined> {
  const found = Object.entries(methods).find(([, method]) => method.name === name);
  if (!found) return wording.refusal(-32601, `There is no method ${JSON.stringify(name)}`);
  const [operation, method] = found;
  const handler = answers[operation];
  const { world } = caller;
  const call = recordCall(world, { staff: "staff" in caller ? caller.staff.name : undefined, name: operation, params });
  const refuse = (code: number, message: string): Reply => {
    call.outcome = `error ${code}: ${message}`;
    return wording.refusal(code, message);
  };
  return underRules(world, call, [method.name], wording, async () => {
    if (typeof handler !== "function") {
      const message = `The simulator has no answer to ${method.name} yet: add it in sim/subjects/`;
      console.warn(message);
      return refuse(-32601, message);
    }
    const request = decodeJsonValue(method.request, params);
    if (!request.ok) return refuse(-32602, `${method.name} ${request.error}`);
    try {
      const answer: unknown = await (handler as (request: unknown, caller: unknown) => unknown)(request.value, caller);
      call.outcome = "ok";
      return wording.result(method.answer.encode(answer));
    } catch (error) {
      if (error instanceof RpcRefusal) return refuse(error.code, error.message);
      call.outcome = `failed: ${String(error)}`;
      if (!(error instanceof ServiceRefusal)) throw error;
      const { label, message, details, status } = error;
      return { status, json: { error: label, message, details } };
    }
  });
}
