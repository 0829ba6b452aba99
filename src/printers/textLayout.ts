import type { PrintAlignment, PrintElement } from "../model/printing/printCommand.ts";
import { inWindows1250 } from "./bytes.ts";

// For printers that take characters: each has a fixed number of them in a line.

function elementText(element: PrintElement): string {
  switch (element.tag) {
    case "Text":
      return inWindows1250(element.contents); // before lines are filled
    case "Checkbox":
      return "[ ]";
    case "Percent":
      return "%";
  }
}
export const elementsText = (elements: readonly PrintElement[]): string => elements.map(elementText).join("");

/**
 * Fills lines with words, beginning behind what already stands in the first one. A word that is longer than a line, or as
 * long, is cut to fill the current line; a shorter one moves to the next.
 */
function fillLines(width: number, current: string, words: readonly string[]): readonly string[] {
  const limit = Math.max(1, width);
  const lines: string[] = [];
  let line = current;
  const endLine = (content: string): void => {
    lines.push(content);
    line = "";
  };
  for (const word of words) {
    let rest = word;
    while (rest !== "") {
      const start = line === "" ? "" : `${line} `;
      const room = limit - start.length;
      if (rest.length <= room) {
        line = start + rest;
        rest = "";
      } else if (rest.length < limit || room <= 0) endLine(line);
      else {
        endLine(start + rest.slice(0, room));
        rest = rest.slice(room);
      }
    }
  }
  return [...lines, line];
}

/** Breaks a text at its line feeds and between words; runs of blanks count as one. */
export const wrapText = (width: number, text: string): readonly string[] =>
  text.split("\n").flatMap((line) =>
    fillLines(
      width,
      "",
      line.split(" ").filter((word) => word !== ""),
    ),
  );

export const wrapToLines = (width: number, text: string): string =>
  wrapText(width, text)
    .map((line) => `${line}\n`)
    .join("");

export const characterCount = (text: string): number => Array.from(text).length;

/** One text at each edge, on two lines when they don't fit into one. */
export function padSideBySide(width: number, left: string, right: string): string {
  if (left.length + right.length > width) return `${left}\n${" ".repeat(Math.max(0, width - right.length))}${right}`;
  return left.padEnd(width - characterCount(right)) + right;
}

/** Puts blanks in front of the text, none behind it. */
export function alignInWidth(width: number, alignment: PrintAlignment, text: string): string {
  const room = Math.max(0, width - characterCount(text));
  const blanks = { AlignLeft: 0, AlignCenter: Math.floor(room / 2), AlignRight: room };
  return " ".repeat(blanks[alignment]) + text;
}
