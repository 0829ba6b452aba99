import type { FontSettings, PrintAlignment, PrintCommand, PrintFontSize } from "../../model/printing/printCommand.ts";
import { withoutControls } from "../bytes.ts";
import { elementsText, wrapText } from "../textLayout.ts";

// Documents that aren't fiscal: 42 characters a line, half as many in double size, and no QR code.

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
    const cut = Array.from(text).slice(0, elzabLineWidth(widthSize)).join("");
    return sizeLetters[widthSize][heightSize] + withoutControls(cut);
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
