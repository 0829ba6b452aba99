import { plainForm } from "./escPos/characters.ts";

// How fiscal printers take texts: a byte for each character, and only so many of them.

const upperHalf = new TextDecoder("windows-1250").decode(Uint8Array.from({ length: 128 }, (_, i) => 0x80 + i));

function encodeUnit(unit: string): string {
  const place = upperHalf.indexOf(unit);
  return place < 0 ? "_" : String.fromCharCode(0x80 + place);
}
/** The text's bytes, each as a character of that code; "_" stands for what the encoding lacks. */
export const encodeWindows1250 = (text: string): string => text.replace(/[\u0080-\uffff]/g, encodeUnit);

/** What the encoding lacks becomes what receipt printers get, if they have a form of it: one letter may become several. */
export const inWindows1250 = (text: string): string =>
  text.replace(/[\u0080-\uffff]/g, (unit) => (upperHalf.includes(unit) ? unit : (plainForm(unit) ?? unit)));

/** Control characters end fields and commands: none may come from a text. */
export const withoutControls = (text: string): string =>
  Array.from(text, (character) => (character < " " ? "_" : character)).join("");

/** As much of the text as so many bytes hold. An emoji takes two, and is never halved. */
export const firstCharacters = (count: number, text: string): string =>
  text.slice(0, count).replace(/[\ud800-\udbff]$/, "");

// Both checksums divide by a polynomial of 16 bits and start at 0. XMODEM takes the highest bit first, ARC the lowest.

const tableOf = (start: (byte: number) => number, shift: (crc: number) => number): Uint16Array =>
  Uint16Array.from({ length: 256 }, (_, byte) => {
    let crc = start(byte);
    for (let bit = 0; bit < 8; bit += 1) crc = shift(crc);
    return crc;
  });
const tables = {
  XMODEM: tableOf(
    (byte) => byte << 8,
    (crc) => (crc << 1) ^ (crc & 0x8000 ? 0x1021 : 0),
  ),
  ARC: tableOf(
    (byte) => byte,
    (crc) => (crc >> 1) ^ (crc & 1 ? 0xa001 : 0),
  ),
};

/** The checksum of a text whose characters stand for a byte each. */
export function crc16(kind: keyof typeof tables, bytes: string): number {
  const table = tables[kind];
  let crc = 0;
  for (let i = 0; i < bytes.length; i += 1) {
    const byte = bytes.charCodeAt(i) & 0xff;
    crc =
      kind === "XMODEM" ? table[(crc >> 8) ^ byte]! ^ ((crc << 8) & 0xffff) : table[(crc & 0xff) ^ byte]! ^ (crc >> 8);
  }
  return crc;
}
