import type { PrintCommand, PrintFontSize, Style } from "../model/printing/printCommand.ts";
import { alignInWidth, characterCount, elementsText, wrapText } from "./textLayout.ts";

/** A line of 38 characters, whatever their size, as POSNET and Novitus print them. */
type NarrowLine = { readonly text: string; readonly fontSize: PrintFontSize } | "Rule";

const narrowWidth = 38;

/** Cuts the text into pieces as long as a line; an empty text is one empty piece. */
function alignedChunks({ alignment, fontSize }: Omit<Style, "fontStyle">, text: string): readonly NarrowLine[] {
  const characters = Array.from(text);
  const count = Math.max(1, Math.ceil(characters.length / narrowWidth));
  return Array.from({ length: count }, (_, i) => {
    const piece = characters.slice(i * narrowWidth, (i + 1) * narrowWidth).join("");
    return { fontSize, text: alignInWidth(narrowWidth, alignment, piece) };
  });
}

/** What such a printer makes of a command. It prints no QR code. */
export function narrowLines(command: PrintCommand): readonly NarrowLine[] {
  switch (command.tag) {
    case "Simple": {
      const [style, elements] = command.contents.contents;
      const text = elementsText(elements);
      if (command.contents.tag === "WordWrap") {
        return wrapText(narrowWidth, text).flatMap((line) => alignedChunks(style, line));
      }
      return elements.length === 0 ? [{ text: " ", fontSize: "Normal" }] : alignedChunks(style, text);
    }
    case "Separator":
      return ["Rule"];
    case "SideBySide": {
      const { fontSize } = command.style;
      const [left, right] = [elementsText(command.left), elementsText(command.right)];
      const room = narrowWidth - characterCount(left);
      if (characterCount(right) < room) return [{ fontSize, text: left + alignInWidth(room, "AlignRight", right) }];
      return [
        ...alignedChunks({ fontSize, alignment: "AlignLeft" }, left),
        ...alignedChunks({ fontSize, alignment: "AlignRight" }, right),
      ];
    }
    case "QRCode":
      return [];
  }
}
