import { emptyLine } from "../../model/printing/printCommand.ts";
import type { FontSettings, PrintAlignment, PrintCommand, PrintElement } from "../../model/printing/printCommand.ts";
import { elementsText, padSideBySide, wrapToLines } from "../textLayout.ts";
import { encodeAscii, encodeCodePage852, transliterateToAscii } from "./characters.ts";

// Receipt and kitchen printers: a document becomes commands, the commands one job of bytes.

const styleFlags = { EscPosBold: 0x08, EscPosDoubleSize: 0x30, EscPosUnderline: 0x80 };
type EscPosStyleFlag = keyof typeof styleFlags;

const alignments = { EscPosAlignLeft: 0, EscPosAlignCenter: 1, EscPosAlignRight: 2 };
type EscPosAlignment = keyof typeof alignments;

export type EscPosCommand =
  | { readonly tag: "EscPosText"; readonly contents: string }
  /** No flags: plain text. */
  | { readonly tag: "EscPosStyle"; readonly contents: readonly EscPosStyleFlag[] }
  | { readonly tag: "EscPosAlign"; readonly contents: EscPosAlignment }
  | { readonly tag: "EscPosQrCode"; readonly contents: string };

/** Letters without accents, which every printer has, or those of code page 852. */
export type EscPosEncoding = "AsciiTransliteration" | "Cp852";
export const cp852Encoding: EscPosEncoding = "Cp852";

export interface EscPosInterpreterConfig {
  readonly charactersPerLine: number;
  /** Lines are filled with what is printed: without its accent a letter may become two. */
  readonly encoding?: EscPosEncoding;
}
export const bluetoothEscPosConfig: EscPosInterpreterConfig = { charactersPerLine: 32 };

/** Where a job goes. */
export interface BytePrinter {
  readonly send: (bytes: Uint8Array, signal: AbortSignal) => Promise<void>;
}

const text = (contents: string): EscPosCommand => ({ tag: "EscPosText", contents });
const align = (alignment: PrintAlignment): EscPosCommand => ({ tag: "EscPosAlign", contents: `EscPos${alignment}` });

/** Every line sets its style, also a plain one: the printer keeps the last. */
function escPosStyleCommands({ fontSize, fontStyle }: FontSettings): readonly EscPosCommand[] {
  const contents: EscPosStyleFlag[] = fontSize === "Double" ? ["EscPosDoubleSize"] : [];
  if (fontStyle === "Emphasis") contents.push("EscPosBold");
  if (fontStyle === "Underline") contents.push("EscPosUnderline");
  return [{ tag: "EscPosStyle", contents }];
}

export function escPosCommandsOfPrintCommand(
  { charactersPerLine, encoding }: EscPosInterpreterConfig,
  command: PrintCommand,
): readonly EscPosCommand[] {
  const printedText = (elements: readonly PrintElement[]): string =>
    encoding === "AsciiTransliteration" ? transliterateToAscii(elementsText(elements)) : elementsText(elements);
  const widthOf = ({ fontSize }: FontSettings): number =>
    fontSize === "Double" ? Math.floor(charactersPerLine / 2) : charactersPerLine;
  switch (command.tag) {
    case "Simple": {
      const [style, elements] = command.contents.contents;
      const content = printedText(elements);
      const lines = command.contents.tag === "Line" ? `${content}\n` : wrapToLines(widthOf(style), content);
      return [align(style.alignment), ...escPosStyleCommands(style), text(lines)];
    }
    case "Separator":
      return [{ tag: "EscPosStyle", contents: [] }, align("AlignLeft"), text(`${"-".repeat(charactersPerLine)}\n`)];
    case "SideBySide": {
      const { left, right, style } = command;
      const line = padSideBySide(widthOf(style), printedText(left), printedText(right));
      return [
        { tag: "EscPosStyle", contents: [] },
        align("AlignLeft"),
        ...escPosStyleCommands(style),
        text(`${line}\n`),
      ];
    }
    case "QRCode":
      return [{ tag: "EscPosQrCode", contents: command.contents }];
  }
}

export const escPosCommandsOfDocument = (
  config: EscPosInterpreterConfig,
  document: readonly PrintCommand[],
): readonly EscPosCommand[] =>
  [...document, ...emptyLine, ...emptyLine].flatMap((command) => escPosCommandsOfPrintCommand(config, command));

const [escape, group] = [0x1b, 0x1d];

/** Centred, with modules of 5 dots and error correction M. */
function qrCodeBytes(content: string): readonly number[] {
  const data = Array.from({ length: content.length }, (_, index) => content.charCodeAt(index) & 0xff);
  const symbolCommand = (...parameters: readonly number[]): readonly number[] => {
    const length = parameters.length + 1;
    return [group, 0x28, 0x6b, length & 0xff, length >> 8, 0x31, ...parameters];
  };
  const centre = [escape, 0x61, 1];
  return [
    ...centre,
    ...symbolCommand(0x43, 5),
    ...symbolCommand(0x45, 0x31),
    ...symbolCommand(0x50, 0x30, ...data),
    ...symbolCommand(0x51, 0x30),
  ];
}

function bytesOf(encoding: EscPosEncoding, command: EscPosCommand): readonly number[] {
  switch (command.tag) {
    case "EscPosText":
      return encoding === "Cp852" ? encodeCodePage852(command.contents) : encodeAscii(command.contents);
    case "EscPosStyle":
      return [escape, 0x21, command.contents.reduce((bits, flag) => bits | styleFlags[flag], 0)];
    case "EscPosAlign":
      return [escape, 0x61, alignments[command.contents]];
    case "EscPosQrCode":
      return qrCodeBytes(command.contents);
  }
}

const selectCodePage852 = [escape, 0x74, 18];
const feedFourLines = Array.from("    ").flatMap(() => [0x20, 0x0a]);
const cut = [escape, 0x6d];

/** Sends ready data as one job: code page, data, some blank paper, cut. */
export const sendEscPosJob = (
  encoding: EscPosEncoding,
  data: Uint8Array,
  printer: BytePrinter,
  signal: AbortSignal,
): Promise<void> => {
  const codePage = encoding === "Cp852" ? selectCodePage852 : [];
  return printer.send(Uint8Array.from([...codePage, ...data, ...feedFourLines, ...cut]), signal);
};

export const printEscPos = (
  encoding: EscPosEncoding,
  commands: readonly EscPosCommand[],
  printer: BytePrinter,
  signal: AbortSignal,
): Promise<void> => {
  const data = commands.flatMap((command) => bytesOf(encoding, command));
  return sendEscPosJob(encoding, Uint8Array.from(data), printer, signal);
};
