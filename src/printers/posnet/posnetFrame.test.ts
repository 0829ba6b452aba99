/*
 * Checks the Posnet frames in both directions: commands as they are encoded, and replies, refusals
 * and damaged input as they are parsed. The expected frames get their checksum from a slow long
 * division written here, so an error in the code under test can't hide by appearing on both sides.
 */
import { expect, test } from "vitest";
import { posnetErrorText } from "./posnetErrors.ts";
import { encodePosnetFrame, posnetReplyParser } from "./posnetFrame.ts";
import type { PosnetError } from "./posnetFrame.ts";

/** The remainder of a long division by x¹⁶ + x¹² + x⁵ + 1, as the checksum is defined. */
function checksum(body: string): string {
  const bytes = Buffer.from(body, "latin1");
  // The four zero digits shift the body left by 16 bits, which makes room for the remainder.
  let rest = BigInt(`0x${bytes.toString("hex")}0000`);
  for (let bit = BigInt(8 * bytes.length + 15); bit >= 16n; bit -= 1n) {
    // The divisor is moved so that its top bit meets the current one and clears it. After bit 16
    // only the 16 bits of the remainder are left.
    if ((rest >> bit) & 1n) rest ^= 0x11021n << (bit - 16n);
  }
  return rest.toString(16).toUpperCase().padStart(4, "0");
}
const frame = (body: string): string => `\x02${body}#${checksum(body)}\x03`;

test("a frame, byte for byte", () => {
  const bytes = Buffer.from(encodePosnetFrame({ name: "scnt", fields: {} }), "latin1");
  expect(bytes.toString("hex")).toBe("0273636e7409234534383403");
  expect(encodePosnetFrame({ name: "trinit", fields: { bm: 0 } })).toBe("\x02trinit\tbm0\t#4825\x03");
});

test("texts become Windows-1250 without control characters, and the checksum covers what is sent", () => {
  // The tab would end the field and becomes "_", and the emoji becomes two of them, one for each
  // half of its surrogate pair. An empty text is still sent as a bare name, an undefined one
  // isn't.
  const fields = { na: "Kawa\tmała", op: "#1 🍕", rn: "", ni: undefined };
  expect(encodePosnetFrame({ name: "trline", fields })).toBe(frame("trline\tnaKawa_ma\xb3a\top#1 __\trn\t"));
});

test("a checksum always has four digits", () => {
  // Compared as text, a checksum is below "1" just when it begins with a zero. The next line makes
  // sure that there are such bodies, or the loop would prove nothing.
  const short = Array.from({ length: 100 }, (_, i) => `trftrln\tna${i}\t`).filter((body) => checksum(body) < "1");
  expect(short.length).toBeGreaterThan(0);
  for (const body of short) {
    const [, value] = /na(\d+)/.exec(body)!;
    expect(encodePosnetFrame({ name: "trftrln", fields: { na: value } })).toBe(frame(body));
  }
});

test.each<readonly [body: string, command: string, fields: { readonly [name: string]: string }]>([
  ["scnt\tbt123\t", "scnt", { bt: "123" }],
  ["scnt\t", "scnt", {}],
  ["sid\tnm\tvr1 ?\tvr2\t", "sid", { nm: "", vr: "2" }],
])("reads the reply %j", (body, command, fields) => {
  const reply = { command, fields: new Map(Object.entries(fields)) };
  // What follows the end of the frame is ignored. In the last row `vr` comes twice and the later
  // value stays.
  expect(posnetReplyParser(`${frame(body)}and more`)).toEqual({ ok: true, value: reply });
});

const none = { token: undefined, command: undefined, field: undefined };
test.each<readonly [body: string, error: PosnetError, text: string]>([
  [
    "trline\t?1992\t",
    { tag: "DeviceErrorReply", command: "trline", errorCode: 1992 },
    "ERR_TR_EMPTY: Brak pozycji na paragonie.",
  ],
  [
    "trline\t?9999\t",
    { tag: "DeviceErrorReply", command: "trline", errorCode: 9999 },
    "ERR_UNKNOWN_CODE: Nieznany kod błędu: 9999",
  ],
  ["ERR\t?5\t", { tag: "ProtocolErrorReply", ...none, errorCode: 5 }, "Zła suma kontrolna"],
  [
    "ERR\t@a7\t?7\tcmtrline\tfdna\t",
    { tag: "ProtocolErrorReply", token: "a7", errorCode: 7, command: "trline", field: "na" },
    "Nieznany kod błędu protokołu: 7",
  ],
])("reads the refusal %j", (body, error, text) => {
  expect(posnetReplyParser(frame(body))).toEqual({ ok: false, error });
  expect(posnetErrorText(error)).toBe(text);
});

// The rows break one thing each, such as the start, the checksum or the end. In "nm# 1" the first
// "#" ends the checked part, so a blank stands where the checksum should begin.
test.each([
  [frame("scnt\t").slice(1), 'Expected "\\u0002"'],
  ["\x02trinit\tbm0\t#4826\x03", "Invalid CRC: expected 4825, got: 4826"],
  ["\x02scnt\t#\x03", "Expected a hexadecimal digit"],
  [frame("sid\tnm# 1\t"), "Expected a hexadecimal digit"],
  [frame("scnt\t?1f\t"), "Not a number in expected radix: 1f"],
  [frame("scnt\tb1\t"), 'Expected "?"'],
  [frame("scnt\t").slice(0, -1), 'Expected "\\u0003"'],
])("can't read %j", (received, message) => {
  expect(posnetReplyParser(received)).toEqual({ ok: false, error: { tag: "MalformedReply", message } });
});
