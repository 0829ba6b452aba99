// Receipt printers know a byte for each character, and not every character.

const foldings: { readonly [replacement: string]: string } = {
  A: "ÀÁÂÅÄÃĄĂ",
  a: "àáâåäãąă",
  C: "ĆÇČ",
  c: "ćçč",
  D: "ÐĎĐ",
  d: "ðďđ",
  E: "ÉÈÊËĘĚ",
  e: "éèêëęě",
  I: "ÍÌÎÏ",
  i: "íìîï",
  L: "ŁĹĽ",
  l: "łĺľ",
  N: "ŃÑŇ",
  n: "ńñň",
  O: "ÓÒÔŐÕØ",
  o: "óòôőõø",
  OE: "Ö",
  oe: "ö",
  R: "ŔŘ",
  r: "ŕř",
  S: "ŚŠȘŞ",
  s: "śšșş",
  SS: "ẞ",
  ss: "ß",
  T: "ŤȚŢ",
  t: "ťțţ",
  U: "ÚÙÛŰŮ",
  u: "úùûűů",
  UE: "Ü",
  ue: "ü",
  Y: "Ý",
  y: "ýÿ",
  Z: "ŹŻŽ",
  z: "źżž",
  "-": "–",
};
/** Ukrainian letters, nearly as passports write them, and the Russian ones that those lack. */
const cyrillic =
  "аa бb вv гh ґg дd еe єye жzh зz иy іi їyi йy кk лl мm нn оo пp рr сs тt уu фf хkh цts чch шsh щshch юyu яya ыy эe ёe";
export const accentFoldingTable: ReadonlyMap<string, string> = new Map([
  ...Object.entries(foldings).flatMap(([replacement, letters]) =>
    Array.from(letters, (letter): [string, string] => [letter, replacement]),
  ),
  ...`${cyrillic} ${cyrillic.toUpperCase()}`.split(" ").map((pair): [string, string] => [pair[0]!, pair.slice(1)]),
]);

/**
 * What phones make of quotes, dashes and fractions while a customer types: left out, half a portion would be a whole one. The
 * soft sign and the hard one have no letter of their own.
 */
const signs: ReadonlyMap<string, string> = new Map(
  Object.entries({
    "": "ьЬъЪ",
    " ": "\u{a0}\u{202f}",
    "'": "‘’",
    '"': "“”„",
    "-": "—−",
    "...": "…",
    x: "×",
    " 1/2": "½",
    " 1/4": "¼",
    " 3/4": "¾",
  }).flatMap(([replacement, known]) => Array.from(known, (sign): [string, string] => [sign, replacement])),
);
export const plainForm = (character: string): string | undefined =>
  accentFoldingTable.get(character) ?? signs.get(character);

/** Letters without their accents. Whatever has no such form is left out, and so is every control character. */
export const transliterateToAscii = (text: string): string =>
  Array.from(text, (character) => plainForm(character) ?? character)
    .join("")
    .replace(/[^\n -~]/gu, "");

/** The upper half of code page 852, from 0x80 on: no decoder of the platform knows it. */
const upperHalf =
  "ÇüéâäůćçłëŐőîŹÄĆÉĹĺôöĽľŚśÖÜŤťŁ×čáíóúĄąŽžĘę¬źČş«»░▒▓│┤ÁÂĚŞ╣║╗╝Żż┐└┴┬├─┼Ăă╚╔╩╦╠═╬¤" +
  "đĐĎËďŇÍÎě┘┌█▄ŢŮ▀ÓßÔŃńňŠšŔÚŕŰýÝţ´\u00AD˝˛ˇ˘§÷¸°¨˙űŘř■\u00A0";
const codePage852: ReadonlyMap<string, number> = new Map(
  Array.from(upperHalf, (character, index) => [character, 0x80 + index]),
);

const byteOf = (letter: string): number => letter.charCodeAt(0);
export const encodeAscii = (text: string): readonly number[] => Array.from(transliterateToAscii(text), byteOf);

/**
 * Each character's byte, or its form without accents, or "?". Control characters are left out: to the printer they would be
 * commands, and customers write some of the texts.
 */
export const encodeCodePage852 = (text: string): readonly number[] =>
  Array.from(text)
    .filter((character) => character === "\n" || (character >= " " && character !== "\x7f"))
    .flatMap((character) => {
      const byte = character <= "~" ? byteOf(character) : codePage852.get(character);
      return byte ?? Array.from(plainForm(character) ?? "?", byteOf);
    });
