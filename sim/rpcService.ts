/*
 * Answers calls whose method is named by the address: the body is parsed as JSON and handed to
 * answerCall with the table of services. The wording turns outcomes into plain HTTP replies,
 * without an envelope around the result.
 */
import { services } from "../src/backend/methods.ts";
import { json } from "../src/core/containers.ts";
import { readJsonText } from "../src/core/jsonText.ts";
import { answerCall } from "./answerCall.ts";
import type { Wording } from "./answerCall.ts";
import type { Caller, Reply } from "./subject.ts";
import { serviceAnswers } from "./subjects.ts";

const statuses = new Map([
  [-32601, 501],
  [-32602, 400],
]);
const wording: Wording = {
  // Codes outside the table become 422, so only an unknown method and bad parameters have statuses
  // of their own.
  refusal: (code, message) => ({ status: statuses.get(code) ?? 422, json: { message } }),
  result: (value) => ({ json: value }),
};

/** A call of a method with an address of its own, whose body is the bare request. */
export async function answerService(caller: Caller, name: string, body: string): Promise<Reply | undefined> {
  const params = readJsonText(json, body);
  if (!params.ok) return wording.refusal(-32602, `The body of ${name} is not JSON`);
  return answerCall({ caller, name, params: params.value, methods: services, answers: serviceAnswers }, wording);
}
