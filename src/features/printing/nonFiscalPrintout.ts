import type {
  FontSettings,
  PrintAlignment,
  PrintCommand,
  PrintFontSize,
  Style,
} from "../../model/printing/printCommand.ts";
import type { NovitusNonFiscalLine } from "../fiscal/novitus/novitusPrinter.ts";
import { alignInWidth, characterCount, elementsText, wrapText } from "./render/textLayout.ts";

// Fiscal printers also print plain documents, each family in its own words. None of them prints a QR code. Each driver below
// is that of a task under way: it ends the printout with the first thing that the device refuses.

// POSNET and Novitus: 38 characters a line, whatever their size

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

function narrowLines(command: PrintCommand): readonly NarrowLine[] {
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

/** POSNET's commands for a form, which takes text of one size. */
interface PosnetForms {
  readonly start: () => Promise<void>;
  readonly line: (text: string) => Promise<void>;
  readonly separator: () => Promise<void>;
  readonly end: () => Promise<void>;
}
/** Prints the document as a form. */
export async function posnetFormCommands(document: readonly PrintCommand[], forms: PosnetForms): Promise<void> {
  await forms.start();
  for (const line of document.flatMap(narrowLines)) {
    await (line === "Rule" ? forms.separator() : forms.line(line.text));
  }
  await forms.end();
}

export const novitusLinesOfPrintCommand = (command: PrintCommand): readonly NovitusNonFiscalLine[] =>
  narrowLines(command).map((line) =>
    line === "Rule"
      ? { tag: "NovitusUnderlineLine" }
      : {
          tag: "NovitusTextLine",
          textBoldness: "NovitusNotBold",
          textFont: line.fontSize === "Double" ? "NovitusTallFont" : "NovitusNormalFont",
          textAlignment: "NovitusNotCentered", // the text brings its own blanks
          textContent: line.text,
        },
  );

/** Novitus takes a whole printout at once. */
export const printNonFiscalOnNovitus = (
  document: readonly PrintCommand[],
  print: (lines: readonly NovitusNonFiscalLine[]) => Promise<void>,
): Promise<void> => print(document.flatMap(novitusLinesOfPrintCommand));

// Elzab: 42 characters a line, half as many in double size

type ElzabFontScale = "ElzabSingle" | "ElzabDouble";
type ElzabLineContent =
  | { readonly tag: "ElzabLeft" | "ElzabCenter" | "ElzabRight"; readonly text: string }
  | { readonly tag: "ElzabTwoColumns"; readonly left: string; readonly right: string };
interface ElzabNonFiscalLine {
  readonly line: ElzabLineContent;
  readonly size: { readonly widthSize: ElzabFontScale; readonly heightSize: ElzabFontScale };
}

const elzabSize = ({ fontSize }: Pick<FontSettings, "fontSize">): ElzabNonFiscalLine["size"] => {
  const scale = fontSize === "Double" ? "ElzabDouble" : "ElzabSingle";
  return { widthSize: scale, heightSize: scale };
};
const elzabLineWidth = (width: ElzabFontScale): number => (width === "ElzabDouble" ? 21 : 42);
const elzabTags = { AlignLeft: "ElzabLeft", AlignCenter: "ElzabCenter", AlignRight: "ElzabRight" } as const;
const elzabLine = (alignment: PrintAlignment, fontSize: PrintFontSize, text: string): ElzabNonFiscalLine => ({
  line: { tag: elzabTags[alignment], text },
  size: elzabSize({ fontSize }),
});

function elzabLinesOfPrintCommand(command: PrintCommand): readonly ElzabNonFiscalLine[] {
  switch (command.tag) {
    case "Simple": {
      const { tag, contents } = command.contents;
      const [{ alignment, fontSize }, elements] = contents;
      if (tag === "Line" && elements.length === 0) return [elzabLine("AlignLeft", "Normal", " ")];
      const width = elzabLineWidth(elzabSize({ fontSize }).widthSize);
      // Each element of a line begins a new one on paper.
      const texts = tag === "Line" ? elements.map((element) => elementsText([element])) : [elementsText(elements)];
      return texts.flatMap((text) => wrapText(width, text)).map((text) => elzabLine(alignment, fontSize, text));
    }
    case "Separator":
      return [elzabLine("AlignCenter", "Double", "-".repeat(15))];
    case "SideBySide": {
      const { left, right, style } = command;
      const columns = { left: elementsText(left), right: elementsText(right) };
      return [{ line: { tag: "ElzabTwoColumns", ...columns }, size: elzabSize(style) }];
    }
    case "QRCode":
      return [];
  }
}

const [group, record] = ["\x1d", "\x1e"];
const sizeLetters = {
  ElzabSingle: { ElzabSingle: "A", ElzabDouble: "C" },
  ElzabDouble: { ElzabSingle: "B", ElzabDouble: "D" },
};
const placeCodes = { ElzabLeft: "C1", ElzabCenter: "C2", ElzabRight: "C3" };

/** The text of the command that prints the line. */
export function elzabNonFiscalLine({ line, size: { widthSize, heightSize } }: ElzabNonFiscalLine): string {
  const field = (text: string): string => {
    const cut = Array.from(text).slice(0, elzabLineWidth(widthSize));
    // A control character would end the field.
    return sizeLetters[widthSize][heightSize] + cut.map((character) => (character < " " ? "_" : character)).join("");
  };
  const body =
    line.tag === "ElzabTwoColumns"
      ? `A${field(line.left)}${record}B${field(line.right)}`
      : `A${field(line.text)}${record}${placeCodes[line.tag]}`;
  return `RNP${group}N${body}`;
}

export async function printNonFiscalOnElzab(
  document: readonly PrintCommand[],
  command: (text: string) => Promise<void>,
): Promise<void> {
  await command(`RNP${group}K`);
  for (const line of document.flatMap(elzabLinesOfPrintCommand)) await command(elzabNonFiscalLine(line));
  await command(`RNP${group}M`);
}
