import { expect, test } from "vitest";
import { crc16, encodeWindows1250 } from "./bytes.ts";

const codes = (text: string): string =>
  Array.from(text, (character) => character.charCodeAt(0).toString(16).padStart(2, "0")).join(" ");

test.each([
  ["Zażółć gęślą jaźń €", "5a 61 bf f3 b3 e6 20 67 ea 9c 6c b9 20 6a 61 9f f1 20 80"],
  ["\u0081\u0098\u00a0ő\t", "81 98 a0 f5 09"],
  ["ŵ🍕", "5f 5f 5f"],
])("%j in Windows-1250", (text, bytes) => {
  expect(codes(encodeWindows1250(text))).toBe(bytes);
});

test("both checksums have their known check value", () => {
  expect([crc16("XMODEM", "123456789"), crc16("ARC", "123456789")]).toEqual([0x31c3, 0xbb3d]);
});
