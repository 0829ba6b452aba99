/*
 * Encodes Posnet commands as frames and parses the replies. A frame is a start character, the
 * tab-separated body, "#", a checksum in hexadecimal and an end character. Parsing compares the
 * checksum first and then tries three forms in turn: protocol error, success, device error.
 * Unreadable input becomes a `MalformedReply` value, so callers get a result rather than an
 * exception.
 */
import type { Result } from "../../core/result.ts";
import { crc16, encodeWindows1250, withoutControls } from "../bytes.ts";
import { ReplyReader, UnreadableReply } from "../replyReader.ts";

/**
 * These give the frame its structure, which is why control characters are taken out of values
 * before sending.
 */
const [start, end, separator] = ["\x02", "\x03", "\t"];
export const endOfPosnetFrame = end;

export interface PosnetCommand<T = void> {
  readonly name: string;
  /** By their two letters, in the order in which they are sent; absent ones aren't. */
  readonly fields: { readonly [name: string]: string | number | undefined };
  /** The result in a reply's fields; undefined when the reply can't be used. */
  readonly readReply: (fields: ReadonlyMap<string, string>) => { readonly value: T } | undefined;
}
interface PosnetReply {
  readonly command: string;
  readonly fields: ReadonlyMap<string, string>;
}
/** What the printer answers instead of obeying. */
export type PosnetError =
  | { readonly tag: "DeviceErrorReply"; readonly command: string; readonly errorCode: number }
  | {
      readonly tag: "ProtocolErrorReply";
      readonly token: string | undefined;
      readonly errorCode: number;
      readonly command: string | undefined;
      readonly field: string | undefined;
    }
  | { readonly tag: "MalformedReply"; readonly message: string };

/** The frame, a character for each byte. */
export function encodePosnetFrame({ name, fields }: Pick<PosnetCommand, "name" | "fields">): string {
  // Encoding comes before the checksum, which therefore covers the bytes that are really sent.
  const values = Object.entries(fields).flatMap(([field, value]) =>
    value === undefined ? [] : [field + withoutControls(encodeWindows1250(String(value)))],
  );
  // The empty last entry puts a separator after the last field too: "trinit" with `bm` 0 gives
  // "trinit", tab, "bm0", tab.
  const body = [name, ...values, ""].join(separator);
  // A checksum below 0x1000 has fewer than four digits and is filled up with zeros.
  const checksum = crc16("XMODEM", body).toString(16).toUpperCase().padStart(4, "0");
  return `${start}${body}#${checksum}${end}`;
}

const hexDigit = /[\da-f]/i;
const letter = /\p{L}/u;
/**
 * Leaves out the tab, so a value stops at its separator.
 */
const printable = /[ -\xff]/;

/** What a field holds, up to its end. */
function text(reader: ReplyReader): string {
  const value = reader.takeWhile(printable, "a character");
  reader.expect(separator);
  return value;
}
function errorCode(reader: ReplyReader): number {
  reader.expect("?");
  const digits = reader.takeWhile(hexDigit, "a digit");
  // Hexadecimal digits are taken first and then refused unless decimal, so "1f" is reported whole
  // and not as a missing separator after the 1.
  if (!/^\d+$/.test(digits)) throw new UnreadableReply(`Not a number in expected radix: ${digits}`);
  reader.expect(separator);
  return Number(digits);
}
function commandName(reader: ReplyReader): string {
  const name = reader.takeWhile(letter, "a letter");
  reader.expect(separator);
  return name;
}

type Reply = Result<PosnetReply, PosnetError>;

function protocolError(reader: ReplyReader): Reply {
  reader.expect(`ERR${separator}`);
  const token = reader.takeIf("@") ? text(reader) : undefined;
  const code = errorCode(reader);
  const command = reader.takeIf("cm") ? text(reader) : undefined;
  // A field is looked for only after a command; without one, "fd" would make the next step fail.
  const field = command !== undefined && reader.takeIf("fd") ? text(reader) : undefined;
  reader.expect("#");
  return { ok: false, error: { tag: "ProtocolErrorReply", token, errorCode: code, command, field } };
}
function success(reader: ReplyReader): Reply {
  const command = commandName(reader);
  const fields = new Map<string, string>();
  // The "#" is looked for before each name, so a reply without fields is a success as well.
  while (!reader.takeIf("#")) {
    const name = reader.take(letter, "a letter") + reader.take(letter, "a letter");
    // An empty value is allowed here, and a repeated name keeps its last value.
    fields.set(name, reader.takeWhile(printable));
    reader.expect(separator);
  }
  return { ok: true, value: { command, fields } };
}
function deviceError(reader: ReplyReader): Reply {
  const command = commandName(reader);
  const code = errorCode(reader);
  reader.expect("#");
  return { ok: false, error: { tag: "DeviceErrorReply", command, errorCode: code } };
}

/** Before anything is believed. The first "#" ends what the checksum covers. */
function checkChecksum(body: string): void {
  // A reader of its own leaves the caller's at the start of the body, which is still to be parsed.
  const reader = new ReplyReader(body);
  const computed = crc16("XMODEM", reader.takeUpTo("#")).toString(16);
  // Going through a number evens out capitals and leading zeros: "0A3F" and "a3f" are the same
  // checksum.
  const received = parseInt(reader.takeWhile(hexDigit, "a hexadecimal digit"), 16).toString(16);
  if (received !== computed) throw new UnreadableReply(`Invalid CRC: expected ${computed}, got: ${received}`);
}

/** Reads the printer's reply to a command. */
export function posnetReplyParser(received: string): Reply {
  try {
    const reader = new ReplyReader(received);
    reader.expect(start);
    checkChecksum(reader.rest);
    // The protocol error has to be tried first: "ERR" also passes for a command name, so "ERR",
    // tab, "?5" would otherwise be read as a device error.
    const reply = reader.takeEither(
      () => protocolError(reader),
      () =>
        reader.takeEither(
          () => success(reader),
          () => deviceError(reader),
        ),
    );
    // The checksum has been compared already; its digits are only skipped to reach the end
    // character.
    reader.takeWhile(hexDigit);
    reader.expect(end);
    return reply;
  } catch (error) {
    // Other exceptions are no matter of the reply and go on to the caller.
    if (!(error instanceof UnreadableReply)) throw error;
    return { ok: false, error: { tag: "MalformedReply", message: error.message } };
  }
}
