import type { PrintCommand, Style } from "../../model/printing/printCommand.ts";
import { elementsText } from "../../printers/textLayout.ts";

const marks = ({ fontSize, fontStyle }: Omit<Style, "alignment">): string =>
  (fontSize === "Double" ? "#" : "") + (fontStyle === "Emphasis" ? "*" : "");

function printedLine(command: PrintCommand): string {
  switch (command.tag) {
    case "Simple": {
      const [style, elements] = command.contents.contents;
      return marks(style) + elementsText(elements);
    }
    case "Separator":
      return "---";
    case "SideBySide":
      return `${marks(command.style)}${elementsText(command.left)}|${elementsText(command.right)}`;
    case "QRCode":
      return `QR ${command.contents}`;
  }
}

/** For tests: a printout as plain text. "#" marks a big line, "*" an emphasised one, "|" parts two columns. */
export const printedLines = (document: readonly PrintCommand[]): readonly string[] => document.map(printedLine);
