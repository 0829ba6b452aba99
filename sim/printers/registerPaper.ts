import { encodeCodePage852 } from "../../src/features/printing/render/characters.ts";
import { padSideBySide } from "../../src/features/printing/render/textLayout.ts";
import type { Row } from "./fiscalRows.ts";

// The virtual cash register has no printer: it tells the terminal what to print on its own.

/** Bytes for a receipt printer of that many characters, in two pieces whose numbers would swap them if taken as texts. */
export function piecesToPrint(width: number, rows: readonly Row[]): ReadonlyMap<number, string> {
  const lines = rows.map(([left, right]) => (right === undefined ? left : padSideBySide(width, left, right)));
  const bytes = Buffer.from(encodeCodePage852(`${lines.join("\n")}\n`));
  const half = bytes.length >> 1;
  return new Map([
    [10, bytes.subarray(half).toString("base64")],
    [9, bytes.subarray(0, half).toString("base64")],
  ]);
}
