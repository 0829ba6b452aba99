import { translateText } from "../i18n/texts.ts";
import { deployment } from "../model/deployment.ts";
import {
  checkboxElements,
  defaultStyle,
  printLine,
  qrCodeCommand,
  separatorLine,
  sideBySideText,
  textContent,
  textLines,
  wrappedTextLines,
} from "../model/printing/printCommand.ts";
import type {
  PrintAlignment,
  PrintCommand,
  PrintFontSize,
  PrintFontStyle,
  TitledDocument,
} from "../model/printing/printCommand.ts";
import { transliterateToAscii } from "./escPos/characters.ts";

const alignments: readonly PrintAlignment[] = ["AlignLeft", "AlignCenter", "AlignRight"];
const fontSizes: readonly PrintFontSize[] = ["Normal", "Double"];
const fontStyles: readonly PrintFontStyle[] = ["Emphasis", "Italic", "Underline", "Default"];

const plainLine = (content: string): readonly PrintCommand[] => printLine(defaultStyle, textContent(content));
const alphabetCheck = (title: string, alphabet: string): readonly PrintCommand[] => [
  ...separatorLine,
  ...plainLine(title),
  ...wrappedTextLines(defaultStyle, alphabet),
  ...plainLine("Done"),
];
const everyStyle = (): readonly PrintCommand[] =>
  alignments.flatMap((alignment) =>
    fontSizes.flatMap((fontSize) =>
      fontStyles.flatMap((fontStyle) => [
        ...textLines({ alignment, fontSize, fontStyle }, alignment),
        ...sideBySideText({ fontSize, fontStyle }, fontSize, fontStyle),
      ]),
    ),
  );

/** Shows what a printer makes of each style, element and letter. */
export function testPrintout(): TitledDocument {
  const alphabet = translateText("print.alphabetUpperLowerCase");
  return {
    title: translateText("views.settings.testPrintout"),
    document: [
      ...alphabetCheck("Checking ASCII transliteration:", transliterateToAscii(alphabet)),
      ...alphabetCheck("Checking code page CP852:", alphabet),
      ...separatorLine,
      ...everyStyle(),
      ...separatorLine,
      ...plainLine("Text"),
      ...printLine({ ...defaultStyle, alignment: "AlignCenter" }, [{ tag: "Percent" }]),
      ...printLine({ ...defaultStyle, alignment: "AlignRight" }, checkboxElements),
      ...separatorLine,
      ...qrCodeCommand(deployment.testPrintoutQrAddress),
    ],
  };
}
