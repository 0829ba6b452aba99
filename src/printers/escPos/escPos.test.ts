import { expect, test } from "vitest";
import { EscPosReader } from "../../../sim/printers/escPosReader.ts";
import type { Piece, Ticket } from "../../../sim/printers/escPosReader.ts";
import { orderPrintoutDocument } from "../../features/printing/order/orderPrintout.ts";
import { sampleConfig } from "../../features/printing/order/printout.fixture.ts";
import { sampleOrder } from "../../features/printing/order/sampleOrder.ts";
import {
  defaultFontSettings,
  defaultStyle,
  printLine,
  qrCodeCommand,
  sideBySideText,
  textContent,
  wrappedTextLines,
} from "../../model/printing/printCommand.ts";
import type { PrintCommand } from "../../model/printing/printCommand.ts";
import { testPrintout } from "../testPrintout.ts";
import { accentFoldingTable, transliterateToAscii } from "./characters.ts";
import { escPosCommandsOfDocument, escPosCommandsOfPrintCommand, printEscPos } from "./escPos.ts";
import type { EscPosCommand, EscPosEncoding } from "./escPos.ts";

async function jobOf(commands: readonly EscPosCommand[], encoding: EscPosEncoding): Promise<Uint8Array> {
  const jobs: Uint8Array[] = [];
  const printer = { send: (bytes: Uint8Array) => Promise.resolve(void jobs.push(bytes)) };
  await printEscPos(encoding, commands, printer, new AbortController().signal);
  expect(jobs).toHaveLength(1);
  return jobs[0]!;
}
const hex = (bytes: Uint8Array): string => Buffer.from(bytes).toString("hex").toUpperCase().replace(/..\B/g, "$& ");
const plainLine = (text: string): readonly PrintCommand[] => printLine(defaultStyle, textContent(text));
const ending = "20 0A 20 0A 20 0A 20 0A 1B 6D";
const emptyLines = "1B 61 00 1B 21 00 0A 1B 61 00 1B 21 00 0A";

test.each<readonly [PrintCommand | undefined, string]>([
  [undefined, ""],
  [plainLine("Done")[0], "1B 61 00 1B 21 00 44 6F 6E 65 0A "],
  [
    qrCodeCommand("AĄ")[0], // Ą is U+0104: its low byte
    "1B 61 01 1D 28 6B 03 00 31 43 05 1D 28 6B 03 00 31 45 31 1D 28 6B 05 00 31 50 30 41 04 1D 28 6B 03 00 31 51 30 ",
  ],
])("the job of %j", async (command, bytes) => {
  const document = command === undefined ? [] : [command];
  const commands = escPosCommandsOfDocument({ charactersPerLine: 32 }, document);
  expect(hex(await jobOf(commands, "AsciiTransliteration"))).toBe(`${bytes}${emptyLines} ${ending}`);
  expect(hex(await jobOf(commands, "Cp852"))).toBe(`1B 74 12 ${bytes}${emptyLines} ${ending}`);
});

test.each([
  [252, "FF 00"],
  [253, "00 01"],
  [300, "2F 01"],
])("a QR code of %i bytes", async (length, size) => {
  const job = await jobOf([{ tag: "EscPosQrCode", contents: "x".repeat(length) }], "AsciiTransliteration");
  expect(hex(job)).toContain(`1D 28 6B ${size} 31 50 30 78`);
});

test.each<readonly [PrintCommand["tag"], PrintCommand, string]>([
  [
    "Simple",
    printLine({ alignment: "AlignRight", fontSize: "Double", fontStyle: "Emphasis" }, [])[0]!,
    "1B 61 02 1B 21 38 0A",
  ],
  ["Simple", printLine({ ...defaultStyle, fontSize: "Double", fontStyle: "Italic" }, [])[0]!, "1B 61 00 1B 21 30 0A"],
  ["Simple", printLine({ ...defaultStyle, fontStyle: "Underline" }, [])[0]!, "1B 61 00 1B 21 80 0A"],
  ["Separator", { tag: "Separator" }, "1B 21 00 1B 61 00 2D 2D 2D 2D 2D 2D 2D 2D 0A"],
  [
    "SideBySide", // in half of the width
    {
      tag: "SideBySide",
      left: textContent("a"),
      right: textContent("b"),
      style: { fontSize: "Double", fontStyle: "Default" },
    },
    "1B 21 00 1B 61 00 1B 21 30 61 20 20 62 0A",
  ],
])("the bytes of %s %#", async (_, command, bytes) => {
  const commands = escPosCommandsOfPrintCommand({ charactersPerLine: 8 }, command);
  expect(hex(await jobOf(commands, "AsciiTransliteration"))).toBe(`${bytes} ${ending}`);
});

test("a letter that becomes two without its accent takes the room of two", () => {
  const [total] = sideBySideText(defaultFontSettings, "Größe", "9 zł");
  const [name] = wrappedTextLines(defaultStyle, "Grünöl Öl");
  const config = { charactersPerLine: 12, encoding: "AsciiTransliteration" } as const;
  const texts = escPosCommandsOfDocument(config, [total!, name!]).flatMap((command) =>
    command.tag === "EscPosText" ? command.contents : [],
  );
  expect(texts.slice(0, 2)).toEqual(["Groesse 9 zl\n", "Gruenoel OEl\n"]);
});

test("letters", async () => {
  const text = "ąóśŁż – ßÖ ÃŞţ съёсть €😀 \t\x1bp\r.\n";
  const bytes = async (encoding: EscPosEncoding): Promise<string> =>
    Buffer.from(await jobOf([{ tag: "EscPosText", contents: text }], encoding)).toString("latin1");
  expect(await bytes("AsciiTransliteration")).toMatch(/^aosLz - ssOE ASt sest {2}p\.\n/);
  // No control character of a customer's text reaches the printer: ESC p opens the cash drawer.
  const inCodePage = "\x1bt\x12\xa5\xa2\x98\x9d\xbe - \xe1\x99 A\xb8\xee sest ?? p.\n";
  expect((await bytes("Cp852")).slice(0, inCodePage.length)).toBe(inCodePage);
  expect(accentFoldingTable.size).toBe(186);
  expect(transliterateToAscii("“1½” portions… 2\u{a0}× don’t")).toBe(`"1 1/2" portions... 2 x don't`);
});

const textOf = (piece: Piece): string =>
  piece.tag === "Line" ? piece.runs.map(({ text }) => text).join("") : `QR ${piece.text}`;

test.each<EscPosEncoding>(["Cp852", "AsciiTransliteration"])(
  "a printer reads the whole sample order in %s",
  async (encoding) => {
    const tickets: Ticket[] = [];
    const reader = new EscPosReader(32, (ticket) => tickets.push(ticket));
    const document = orderPrintoutDocument(sampleConfig, { order: sampleOrder, mPreviousOrder: undefined });
    reader.receive(await jobOf(escPosCommandsOfDocument({ charactersPerLine: 32 }, document), encoding));
    reader.end();

    expect(tickets).toHaveLength(1);
    const { pieces, isCut } = tickets[0]!;
    expect(isCut).toBe(true);
    const runs = pieces.flatMap((piece) => (piece.tag === "Line" ? piece.runs : []));
    expect(runs.filter(({ isFault }) => isFault)).toEqual([]);
    const find = (start: string) => pieces.find((piece) => textOf(piece).startsWith(start));
    expect(find("DELIVERY")).toMatchObject({ alignment: "center", runs: [{ isDouble: true, isBold: false }] });
    expect(find("zone East End")).toMatchObject({ alignment: "center", runs: [{ isDouble: false, isBold: true }] });
    expect(find("QR")).toMatchObject({ alignment: "center" });

    const currency = encoding === "Cp852" ? "zł" : "zl";
    const dashes = "-".repeat(32);
    expect(pieces.map(textOf).join("\n").replaceAll(currency, "zł").trimEnd()).toBe(`01.08.2018                 14:30
Order number R-1337 @
ID 839210
Venezia
DELIVERY
User: John Doe
As soon as possible
14:45
${dashes}
PHONE
22 555 01 23
${dashes}
John Smith
01-345 London
Main Street 112A building H
apt. 397, floor 15
zone East End
${dashes}

[ ] 1x Cola for a pound
    ! straight from the refridge
rator
Pepsi
1,00 zł

[ ] 1x Portal Pizza [large 45cm]
Pizza, + thin crust, + blue
cheese
Customer comment: Please add a
lot of sauce
34,00 zł

[ ] 1x Pizzas - MenuV2 produkt,
Large, Thin, Very Hot, Thin
    + Tomato
    - Salami
    + Mushrooms
20,00 zł

 %  Percentage-based discount on
 pizza
                        -6,00 zł

[ ] 1x Pizzas - MenuV2 produkt -
split, Large, Thin
    + Tomato
    1. Margherita, Very Hot, Thi
n
    - Salami
    + Mushrooms
    2. Capriciosa, Mild, Thin
    - Salami
    + Mushrooms
20,00 zł

 %  Percentage-based discount on
 pizza
                        -6,00 zł

 %  Fixed amount discount on an\x20
order
                       -10,00 zł

Delivery:                8,00 zł
Total:  68,91 zł
Use following coupon code in the
 next order:

HAL5000

Promotion: Promotion Pizza Odyss
ey 2001
${dashes}
CASH
VAT-ID: 1234567890
${dashes}
Customer comments:
Door code: two zero zero one,
then key 9000
Pizza should be burnt and cold.
${dashes}
Last review:
This pizzeria keeps up with the
times. As their client you can
order using laptop, tablet or
mobile.
${dashes}
Thank you for your order! We
encourage you to visit
https://restaurant.example.com
to conveniently place your next
order at lower price. See you
there!
QR https://restaurant.example.com&utm_medium=ticket`);
  },
);

test("the test printout shows every style", () => {
  const { document } = testPrintout();
  const count = (wanted: PrintCommand["tag"]): number => document.filter(({ tag }) => tag === wanted).length;
  expect([count("Separator"), count("SideBySide"), document.at(-1)?.tag]).toEqual([5, 24, "QRCode"]);
});
