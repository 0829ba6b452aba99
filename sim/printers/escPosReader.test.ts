/*
 * Feeds raw bytes to an `EscPosReader` and checks the tickets that it hands to its callback. Each
 * test builds its own reader, so no state passes between tests, while style, alignment and code
 * page do last within one. Lines are compared as strings in which `|` marks where one run ends and
 * the next begins, so a fault or a change of look shows.
 */
import { describe, expect, test } from "vitest";
import { EscPosReader } from "./escPosReader.ts";
import type { Ticket } from "./escPosReader.ts";

function reader(width = 32) {
  const tickets: Ticket[] = [];
  const one = new EscPosReader(width, (ticket) => tickets.push(ticket));
  const receive = (...parts: readonly (string | readonly number[])[]): void => {
    // Latin1 gives one byte a character: `\xa5` arrives as the byte A5, not as two bytes of UTF-8.
    const bytes = parts.flatMap((part) => (typeof part === "string" ? Array.from(Buffer.from(part, "latin1")) : part));
    one.receive(Uint8Array.from(bytes));
  };
  return { one, tickets, receive };
}
const cut = [0x1b, 0x6d];
const style = (bits: number) => [0x1b, 0x21, bits];
const lines = (ticket: Ticket | undefined) =>
  ticket?.pieces.map((piece) => (piece.tag === "Line" ? piece.runs.map(({ text }) => text).join("|") : piece.text));
const faults = (ticket: Ticket | undefined) =>
  ticket?.pieces.flatMap((piece) =>
    piece.tag === "Line" ? piece.runs.filter(({ isFault }) => isFault).map(({ text }) => text) : [],
  );

test("a job becomes a ticket, however its bytes are split", () => {
  const { one, tickets, receive } = reader();
  // 0x38 is double size (0x30) with bold (0x08). The two lines of one space become pieces too, but
  // `text` is trimmed at its end and stays "Done".
  const job = [0x1b, 0x61, 1, ...style(0x38), ...Buffer.from("Done\n"), ...style(0), ...Buffer.from(" \n \n"), ...cut];
  // One byte a call, so each command has to wait in the reader until it is whole.
  for (const byte of job) receive([byte]);
  expect(tickets).toHaveLength(1);
  expect(tickets[0]).toMatchObject({ text: "Done", qrCodes: [], isCut: true, bytes: Uint8Array.from(job) });
  const look = { isBold: true, isDouble: true, isUnderlined: false, isFault: false };
  expect(tickets[0]?.pieces[0]).toEqual({ tag: "Line", alignment: "center", runs: [{ text: "Done", ...look }] });
  // The cut has already emptied the reader, so ending the connection adds no second ticket.
  one.end();
  expect(tickets).toHaveLength(1);
});

test("style, alignment and code page last beyond the cut", () => {
  const { tickets, receive } = reader();
  // The first A5 comes before the code page is chosen and is a fault; the second, after `1b 74
  // 18`, is "ą". The third ticket sends no commands, so its right alignment and underline can only
  // come from the second.
  receive("\xa5", cut, [0x1b, 0x74, 18, 0x1b, 0x61, 2], style(0x80), "\xa5\xa2\x9d\xbe\n", cut, "\x98\n", cut);
  expect(faults(tickets[0])).toEqual(["[A5]"]);
  expect(tickets[1]?.text).toBe("ąóŁż");
  expect(tickets[2]).toMatchObject({ text: "ś", pieces: [{ alignment: "right", runs: [{ isUnderlined: true }] }] });
});

test("a line that is too long breaks at the edge, and double size needs twice the room", () => {
  const { tickets, receive } = reader(8);
  // A double character takes two columns: four of them fill the width of 8, and the "5" starts a
  // new line.
  receive("123456789\n", style(0x30), "12345\n", cut);
  expect(lines(tickets[0])).toEqual(["12345678", "9", "1234", "5"]);
});

test("a QR code of more than 252 bytes", () => {
  const { tickets, receive } = reader();
  const text = "https://example.com/".padEnd(300, "x");
  const command = (...bytes: readonly number[]) => [0x1d, 0x28, 0x6b, ...bytes];
  receive([0x1b, 0x61, 1], command(3, 0, 0x31, 0x43, 5), command(3, 0, 0x31, 0x45, 0x31));
  // The length counts the three bytes before the text: 0x2f + 256 * 1 = 303 = 3 + 300. Beyond 252
  // characters the high byte is needed.
  receive(command(0x2f, 1, 0x31, 0x50, 0x30), text, command(3, 0, 0x31, 0x51, 0x30), cut);
  expect(tickets[0]).toMatchObject({ qrCodes: [text], pieces: [{ tag: "QrCode", alignment: "center" }] });
  expect(faults(tickets[0])).toEqual([]);
});

describe("what a printer of this kind doesn't know shows", () => {
  // The bytes stand between "a" and "b" to show that a fault gets a run of its own and that
  // reading goes on right after it. Style 0x10 is only half of double size (0x30), hence unknown.
  test.each([
    ["another command", [0x1b, 0x40], "[1B 40]"],
    ["another style", [0x1b, 0x21, 0x10], "[1B 21 10]"],
    ["another code page", [0x1b, 0x74, 2], "[1B 74 02]"],
    ["a control character", [0x09], "[09]"],
    ["a QR code that was never stored", [0x1d, 0x28, 0x6b, 3, 0, 0x31, 0x51, 0x30], "[1D 28 6B 03 00 31 51 30]"],
  ])("%s", (_, bytes, shown) => {
    const { tickets, receive } = reader();
    receive("a", bytes, "b\n", cut);
    expect(lines(tickets[0])).toEqual([`a|${shown}|b`]);
  });
  test("half a ticket stays, with the half command at its end", () => {
    const { one, tickets, receive } = reader();
    // The lone escape byte stays unread until `end` shows it as a fault, on the same line as
    // "Bre".
    receive("Soup\nBre", [0x1b]);
    one.end();
    expect(tickets).toMatchObject([{ isCut: false }]);
    expect(lines(tickets[0])).toEqual(["Soup", "Bre|[1B]"]);
  });
});
