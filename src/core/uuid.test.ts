import { expect, test } from "vitest";
import { decodeJsonValue } from "./jsonText.ts";
import { generateUUID, UUID } from "./uuid.ts";

test("new UUIDs are random ones of version 4, in the form that is read", () => {
  const made = Array.from({ length: 50 }, generateUUID);
  expect(new Set(made).size).toBe(50);
  for (const uuid of made) {
    expect(uuid).toMatch(/^.{14}4.{4}[89ab]/);
    expect(decodeJsonValue(UUID, uuid)).toEqual({ ok: true, value: uuid });
  }
});

test("upper case is refused", () => {
  const text = "0B9EE4E5-31B2-4F4E-9A55-3F1E6F5F1C0A";
  expect(decodeJsonValue(UUID, text)).toEqual({ ok: false, error: `Invalid UUID: "${text}"` });
});
