import { expect, test } from "vitest";
import {
  checkboxElements,
  defaultFontSettings,
  defaultStyle,
  emptyLine,
  printLine,
  qrCodeCommand,
  separatorLine,
  sideBySideText,
  textContent,
  textLines,
  wrappedTextLines,
} from "../model/printing/printCommand.ts";
import type { PrintCommand, Style } from "../model/printing/printCommand.ts";
import { elzabNonFiscalLine, printNonFiscalOnElzab } from "./elzab/elzabPrintout.ts";
import { novitusLinesOfPrintCommand, printNonFiscalOnNovitus } from "./novitus/novitusPrinter.ts";
import type { NovitusNonFiscalLine } from "./novitus/novitusPrinter.ts";
import { posnetFormCommands } from "./posnet/posnetPrinter.ts";

/** What each family is told; the control characters of Elzab's commands can be read. */
async function elzab(document: readonly PrintCommand[]): Promise<readonly string[]> {
  const sent: string[] = [];
  await printNonFiscalOnElzab(document, async (text) => {
    sent.push(text.replaceAll("\x1d", "[GS]").replaceAll("\x1e", "[RS]"));
  });
  return sent;
}
async function posnet(document: readonly PrintCommand[]): Promise<readonly string[]> {
  const sent: string[] = [];
  const note = (text: string) => async () => void sent.push(text);
  const line = (text: string) => note(text)();
  await posnetFormCommands(document, { start: note("<"), line, separator: note("---"), end: note(">") });
  return sent;
}

const right: Style = { ...defaultStyle, alignment: "AlignRight" };
const tickAndText = printLine(defaultStyle, [...checkboxElements, ...textContent(" Zupa")]);
const long = "x".repeat(80);
const [blanks34, blanks38] = [" ".repeat(34), " ".repeat(38)];

test.each<readonly [string, readonly PrintCommand[], readonly string[]]>([
  ["a tick box", tickAndText, ["[ ] Zupa"]],
  ["pieces of a long line", textLines(right, long), ["x".repeat(38), "x".repeat(38), `${blanks34}xxxx`]],
  ["words", wrappedTextLines(defaultStyle, `${"y".repeat(30)} 123456789`), ["y".repeat(30), "123456789"]],
  [
    "a guest's own letters",
    wrappedTextLines(defaultStyle, "Алергія на горіхи, fără ș"),
    ["Alerhiya na horikhy, fără s"],
  ],
  ["no text", [...emptyLine, ...printLine(right, textContent(""))], [" ", blanks38]],
  ["columns", sideBySideText(defaultFontSettings, "Razem", "12,00 zł"), [`Razem${" ".repeat(25)}12,00 zł`]],
  [
    "columns that would touch",
    sideBySideText(defaultFontSettings, "a".repeat(30), "12,00 zł"),
    ["a".repeat(30), `${" ".repeat(30)}12,00 zł`],
  ],
  ["a rule, and no QR code", [...separatorLine, ...qrCodeCommand("https://a.example")], ["---"]],
])("38 characters a line on POSNET and Novitus: %s", async (_, document, lines) => {
  expect(await posnet(document)).toEqual(["<", ...lines, ">"]);
  const printed: (readonly NovitusNonFiscalLine[])[] = [];
  await printNonFiscalOnNovitus(document, async (all) => void printed.push(all));
  expect(printed.map((all) => all.map((line) => ("textContent" in line ? line.textContent : "---")))).toEqual([lines]);
});

test("double size is the tall font on Novitus", () => {
  const [command] = textLines({ ...defaultStyle, fontSize: "Double" }, "Stolik 4");
  expect(novitusLinesOfPrintCommand(command!)).toMatchObject([{ textFont: "NovitusTallFont" }]);
});

test("Elzab gets a command for each line, and each element one of its own", async () => {
  const document = [
    ...textLines({ ...defaultStyle, alignment: "AlignCenter" }, "Done"),
    ...tickAndText,
    ...emptyLine,
    ...textLines({ ...right, fontSize: "Double" }, `Pizza ${"z".repeat(20)}`),
    ...separatorLine,
    ...sideBySideText(defaultFontSettings, "Razem", "12,00\tzł"),
    ...qrCodeCommand("https://a.example"),
  ];
  expect(await elzab(document)).toEqual([
    "RNP[GS]K",
    "RNP[GS]NAADone[RS]C2",
    "RNP[GS]NAA[ ][RS]C1",
    "RNP[GS]NAAZupa[RS]C1",
    "RNP[GS]NAA [RS]C1",
    "RNP[GS]NADPizza[RS]C3",
    `RNP[GS]NAD${"z".repeat(20)}[RS]C3`,
    `RNP[GS]NAD${"-".repeat(15)}[RS]C2`,
    "RNP[GS]NAARazem[RS]BA12,00_zł",
    "RNP[GS]M",
  ]);
});

test("Elzab's columns are cut to the line; width and height have letters of their own", () => {
  const line = { tag: "ElzabTwoColumns", left: "l".repeat(50), right: "" } as const;
  const command = elzabNonFiscalLine({ line, size: { widthSize: "ElzabDouble", heightSize: "ElzabSingle" } });
  expect(command).toBe(`RNP\x1dNAB${"l".repeat(21)}\x1eBB`);
});
