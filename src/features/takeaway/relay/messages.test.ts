import { expect, test } from "vitest";
import { eventFrame, readEnvelope, readFrameJson, writeAuthMessage, writeEnvelope } from "./messages.ts";

test.each([
  ['{"source":"TConnect","targets":["Moraine"]}', '(AtKey "payload" MissingValue)'],
  ['{"payload":1,"source":"tconnect","targets":[]}', '(AtKey "source" (TypeMismatch "Target"))'],
  ['{"payload":1,"source":null,"targets":5}', '(AtKey "source" (TypeMismatch "String"))'],
  ['{"payload":1,"source":"Moraine","targets":"Takeaway"}', '(AtKey "targets" (TypeMismatch "Array"))'],
  [
    '{"payload":1,"source":"Moraine","targets":["Takeaway",5]}',
    '(AtKey "targets" (Named "Array" (AtIndex 1 (TypeMismatch "String"))))',
  ],
  ["[1,2]", '(TypeMismatch "Object")'],
  ["pong", '(TypeMismatch "JSON")'],
])("%s is no envelope: %s", (text, error) => {
  expect(readEnvelope(text)).toEqual({ ok: false, error });
});

test("messages have the members in the order that the relay service knows", () => {
  const read = readEnvelope('{ "source": "TConnect", "payload": {"a": "ż"}, "targets": ["Moraine"], "more": 1 }');
  if (!read.ok) throw new Error(read.error);
  expect(writeEnvelope(read.value)).toBe('{"targets":["Moraine"],"source":"TConnect","payload":{"a":"ż"}}');
  expect(eventFrame("abc")).toBe('5:::"abc"');
  const authData = { appVersion: "1", locale: "PL", securityPolicy: "play", authToken: "t" } as const;
  expect(writeAuthMessage(["a"], authData)).toBe(
    '{"tconnectIds":["a"],"authToken":"t","securityPolicy":"play","locale":"PL","appVersion":"1"}',
  );
});

test.each([
  ['5:::{"name":"x"}', { ok: true, value: { name: "x" } }],
  ['🍕🍕\n🍕"x"', { ok: true, value: "x" }],
  ["2::", { ok: false, error: '(TypeMismatch "JSON")' }],
])("behind the first four characters of %j stands %j", (frame, json) => {
  expect(readFrameJson(frame)).toEqual(json);
});
