// How fiscal printers take texts: a byte for each character, and only so many of them.

const upperHalf = new TextDecoder("windows-1250").decode(Uint8Array.from({ length: 128 }, (_, i) => 0x80 + i));

function encodeUnit(unit: string): string {
  const place = upperHalf.indexOf(unit);
  return place < 0 ? "_" : String.fromCharCode(0x80 + place);
}
/** The text's bytes, each as a character of that code; "_" stands for what the encoding lacks. */
export const encodeWindows1250 = (text: string): string => text.replace(/[\u0080-\uffff]/g, encodeUnit);

/** Control characters end fields and commands: none may come from a text. */
export const withoutControls = (text: string): string =>
  Array.from(text, (character) => (character < " " ? "_" : character)).join("");

/** As much of the text as so many bytes hold. An emoji takes two, and is never halved. */
export const firstCharacters = (count: number, text: string): string =>
  text.slice(0, count).replace(/[\ud800-\udbff]$/, "");
