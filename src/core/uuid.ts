import { integerId } from "./schema.ts";
import type { Branded, TypeOf } from "./schema.ts";
import { textValue } from "./textValue.ts";

const form = /^[0-9a-f]{8}-[0-9a-f]{4}-[0-9a-f]{4}-[0-9a-f]{4}-[0-9a-f]{12}$/;
const identifier = <Name extends string>() =>
  textValue<Branded<string, Name>>({
    parse: (text) => (form.test(text) ? (text as Branded<string, Name>) : undefined),
    print: (id) => id,
    failure: (text) => `Invalid UUID: ${JSON.stringify(text)}`,
    wrongConstant: (text) => `Invalid UUID: ${text}`,
  });

/** Lower-case hexadecimal text in groups of 8, 4, 4, 4 and 12. */
export const UUID = identifier<"UUID">();
export type UUID = TypeOf<typeof UUID>;

export const MenuEntityId = identifier<"MenuEntityId">();
export type MenuEntityId = TypeOf<typeof MenuEntityId>;

export const AccountId = integerId("AccountId");
export type AccountId = TypeOf<typeof AccountId>;

/** A new random UUID. `crypto.randomUUID` is missing where the page comes over plain HTTP. */
export function generateUUID(): UUID {
  const bytes = crypto.getRandomValues(new Uint8Array(16));
  bytes[6] = (bytes[6]! & 0x0f) | 0x40;
  bytes[8] = (bytes[8]! & 0x3f) | 0x80;
  const digits = Array.from(bytes, (byte) => byte.toString(16).padStart(2, "0")).join("");
  return digits.replace(/^(.{8})(.{4})(.{4})(.{4})/, "$1-$2-$3-$4-") as UUID;
}
