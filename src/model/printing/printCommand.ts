/*
 * Defines the commands of a print document and the helpers that build them. Elements are combined
 * with a style into a line, a line is wrapped in a "Simple" command, and separators, two-sided
 * rows and QR codes are commands of their own. The command helpers return arrays even for a single
 * command, so callers join documents by spreading them. Text is split into lines only by
 * `textLines` and `wrappedTextLines`; the other helpers pass it on as it is.
 */
import { tuple } from "../../core/containers.ts";
import { array, enumeration, record, sum, string } from "../../core/schema.ts";
import type { Schema, SumOf, TypeOf } from "../../core/schema.ts";

// A print document is an array of commands that says what to print and nothing about the printer.

export const PrintAlignment = enumeration(["AlignLeft", "AlignCenter", "AlignRight"]);
export type PrintAlignment = TypeOf<typeof PrintAlignment>;

export const PrintFontSize = enumeration(["Normal", "Double"]);
export type PrintFontSize = TypeOf<typeof PrintFontSize>;

export const PrintFontStyle = enumeration(["Emphasis", "Italic", "Underline", "Default"]);
export type PrintFontStyle = TypeOf<typeof PrintFontStyle>;

/**
 * `Style` without the alignment, for "SideBySide", which has none.
 */
const fontSettings = record({ fontSize: PrintFontSize, fontStyle: PrintFontStyle });
export interface FontSettings extends TypeOf<typeof fontSettings> {}
export const FontSettings: Schema<FontSettings> = fontSettings;

const style = record({ alignment: PrintAlignment, fontSize: PrintFontSize, fontStyle: PrintFontStyle });
export interface Style extends TypeOf<typeof style> {}
export const Style: Schema<Style> = style;

const printElement = sum({ Text: [string], Checkbox: [], Percent: [] });
/** A text, an empty box for the kitchen to tick, or a percent sign. */
export type PrintElement = SumOf<typeof printElement>;
export const PrintElement: Schema<PrintElement> = printElement;

/**
 * A tuple is written as an array, so the order here, style before elements, is part of the JSON.
 */
const styledElements = tuple(Style, array(PrintElement));
const printedLine = sum({ Line: [styledElements], WordWrap: [styledElements] });
/** One line of text, or a text broken at blanks to the paper's width. */
export type PrintLine = SumOf<typeof printedLine>;
export const PrintLine: Schema<PrintLine> = printedLine;

/**
 * "Simple" holds a `PrintLine`, which is itself a sum, so a line of text carries two tags:
 * "Simple" outside and "Line" or "WordWrap" inside.
 */
const printCommand = sum({
  Simple: [PrintLine],
  Separator: [],
  SideBySide: { left: array(PrintElement), right: array(PrintElement), style: FontSettings },
  QRCode: [string],
});
export type PrintCommand = SumOf<typeof printCommand>;
export const PrintCommand: Schema<PrintCommand> = printCommand;

/** A document with the title under which it is printed or queued. */
export interface TitledDocument {
  readonly title: string;
  readonly document: readonly PrintCommand[];
}

export const defaultStyle: Style = { alignment: "AlignLeft", fontSize: "Normal", fontStyle: "Default" };
/**
 * `change` receives the shared constant itself, so it must return a new object, as in `{ ...style,
 * alignment: "AlignCenter" }`. Assigning to its argument would alter the default for everyone.
 */
export const withDefaultStyle = (change: (style: Style) => Style): Style => change(defaultStyle);

export const defaultFontSettings: FontSettings = { fontSize: "Normal", fontStyle: "Default" };
export const withDefaultFontSettings = (change: (settings: FontSettings) => FontSettings): FontSettings =>
  change(defaultFontSettings);

/**
 * An empty string still gives a "Text" element. The functions that split text avoid that by giving
 * empty lines no elements.
 */
export const textContent = (content: string): PrintElement[] => [{ tag: "Text", contents: content }];
export const checkboxElements: readonly PrintElement[] = [{ tag: "Checkbox" }];

export const printLine = (lineStyle: Style, elements: readonly PrintElement[]): PrintCommand[] => [
  { tag: "Simple", contents: { tag: "Line", contents: [lineStyle, elements] } },
];

/**
 * "\r\n" has to come before the single characters. Otherwise "a\r\nb" would be split at both of
 * them and gain an empty line between "a" and "b".
 */
const lineTerminator = /\r\n|[\n\v\f\r\u0085\u2028\u2029]/;

/** One command for each line of the text. */
export const textLines = (lineStyle: Style, content: string): PrintCommand[] =>
  content.split(lineTerminator).flatMap((line) => printLine(lineStyle, line === "" ? [] : textContent(line)));

/** The same, but long lines are broken to the paper's width. */
export const wrappedTextLines = (lineStyle: Style, content: string): PrintCommand[] =>
  content
    .split(lineTerminator)
    .flatMap((line): PrintCommand[] =>
      line === ""
        ? printLine(lineStyle, [])
        : [{ tag: "Simple", contents: { tag: "WordWrap", contents: [lineStyle, textContent(line)] } }],
    );

/**
 * A line without elements, which is also what the splitting functions make of an empty line.
 */
export const emptyLine: readonly PrintCommand[] = printLine(defaultStyle, []);
export const separatorLine: readonly PrintCommand[] = [{ tag: "Separator" }];
export const qrCodeCommand = (content: string): PrintCommand[] => [{ tag: "QRCode", contents: content }];

export const sideBySide = (
  settings: FontSettings,
  left: readonly PrintElement[],
  right: readonly PrintElement[],
): PrintCommand[] => [{ tag: "SideBySide", style: settings, left, right }];

/**
 * An empty side stays a "Text" with empty contents, so neither array is ever empty.
 */
export const sideBySideText = (settings: FontSettings, left: string, right: string): PrintCommand[] =>
  sideBySide(settings, textContent(left), textContent(right));
