import { expect, test } from "vitest";
import { elzabChecksum as checksum } from "../../../sim/printers/elzab.ts";
import { UnreadableReply } from "../replyReader.ts";
import { elzabFrameParser, encodeElzabFrame } from "./elzabFrame.ts";

test("a command is framed byte for byte", () => {
  expect(checksum(Buffer.from("123456789"))).toBe("bb3d");
  const header = { commandId: 1, frameNo: 1, maxFrameNo: 1 };
  const bytes = Buffer.from(encodeElzabFrame({ header, data: "LDO" }), "latin1");
  expect(bytes.toString("hex")).toBe("02311d1d311d311d1c4c444f3861616403");
});

test("the checksum covers the printer's own letters and always has four digits", () => {
  const sums = Array.from({ length: 40 }, (_, i) => {
    const header = { commandId: i, frameNo: 1, maxFrameNo: 1, directionSender: { direction: "P", sender: "T" } };
    const frame = Buffer.from(encodeElzabFrame({ header, data: "Żółć €🍕" }), "latin1");
    const body = frame.subarray(1, -5);
    expect(body).toEqual(Buffer.from(`${i}\x1d\x1d1\x1d1\x1d\x1dP\x1dT\x1c\xaf\xf3\xb3\xe6 \x80__`, "latin1"));
    expect(frame.toString("latin1", frame.length - 5)).toBe(`${checksum(body)}\x03`);
    return checksum(body);
  });
  expect(sums.some((sum) => sum.startsWith("0"))).toBe(true);
});

const from = (header: string, data: string): string => `\x02${header}\x1c${data}abcd\x03`;
test.each<[string, string, ReturnType<typeof elzabFrameParser>["header"], string]>([
  ["no data", from("1\x1d\x1d1\x1d1\x1d", ""), { commandId: 1, frameNo: 1, maxFrameNo: 1 }, ""],
  ["an empty header", from("\x1d\x1d\x1d\x1d", "422"), {}, "422"],
  [
    "a sender, fields and what follows",
    `${from("12\x1dok\x1d1\x1d2\x1dx\x1dP\x1dT", "\x1dJ7")}more`,
    { commandId: 12, receiverStatus: "ok", frameNo: 1, maxFrameNo: 2, dataTransformation: "x\x1dP\x1dT" },
    "\x1dJ7",
  ],
])("a reply is read: %s", (_, reply, header, data) => {
  const read = elzabFrameParser(reply);
  expect(read.data).toBe(data);
  expect(read.header).toMatchObject(header);
});

test.each([
  ["something before the frame", ` ${from("1\x1d\x1d1\x1d1\x1d", "")}`],
  ["a letter for the number", from("a\x1d\x1d1\x1d1\x1d", "")],
  ["no data part", "\x021\x1d\x1d1\x1d1\x1dabcd\x03"],
  ["no room for a checksum", "\x021\x1d\x1d1\x1d1\x1d\x1cab\x03"],
  ["no end", "\x021\x1d\x1d1\x1d1\x1d\x1cabcd"],
])("a reply can't be read: %s", (_, reply) => {
  expect(() => elzabFrameParser(reply)).toThrow(UnreadableReply);
});
