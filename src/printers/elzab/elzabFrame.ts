import { crc16, encodeWindows1250 } from "../bytes.ts";
import { ReplyReader, UnreadableReply } from "../replyReader.ts";

const [start, end, dataFollows, separator] = ["\x02", "\x03", "\x1c", "\x1d"];
export const endOfElzabFrame = end;

interface ElzabFrameHeader {
  /** Counts the commands of a connection. */
  readonly commandId?: number | undefined;
  readonly receiverStatus?: string;
  readonly frameNo?: number | undefined;
  readonly maxFrameNo?: number | undefined;
  readonly dataTransformation?: string;
  readonly directionSender?: { readonly direction: string; readonly sender: string };
}
interface ElzabFrame {
  readonly header: ElzabFrameHeader;
  readonly data: string;
}

/** The frame, a character for each byte. */
export function encodeElzabFrame({ header, data }: ElzabFrame): string {
  const { commandId, receiverStatus, frameNo, maxFrameNo, dataTransformation, directionSender } = header;
  const fields = [commandId, receiverStatus, frameNo, maxFrameNo, dataTransformation];
  if (directionSender) fields.push(directionSender.direction, directionSender.sender);
  const body = encodeWindows1250(fields.join(separator) + dataFollows + data);
  return start + body + crc16("ARC", body).toString(16).padStart(4, "0") + end;
}

/** Reads a printer's frame, whose checksum nobody compares. Throws an `UnreadableReply`. */
export function elzabFrameParser(reply: string): ElzabFrame {
  const reader = new ReplyReader(reply);
  function optionalNumber(): number | undefined {
    const digits = reader.takeWhile(/\d/);
    reader.expect(separator);
    return digits === "" ? undefined : Number(digits);
  }
  reader.expect(start);
  const header = {
    commandId: optionalNumber(),
    receiverStatus: reader.takeUpTo(separator),
    frameNo: optionalNumber(),
    maxFrameNo: optionalNumber(),
    dataTransformation: reader.takeUpTo(dataFollows),
  };
  const dataAndChecksum = reader.takeUpTo(end);
  if (dataAndChecksum.length < 4) throw new UnreadableReply("Expected a checksum");
  return { header, data: dataAndChecksum.slice(0, -4) };
}
