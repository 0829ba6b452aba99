import type { Result } from "../../core/result.ts";
import type { TcpAddress } from "../../device/tcpSocket.ts";
import { runDeviceTask } from "../deviceTask.ts";
import type { DeviceLink } from "../deviceTask.ts";
import { OnHold, Refusal, UnclearOutcome } from "../outcome.ts";
import type { FiscalTaskError } from "../outcome.ts";
import { ReplyReader, UnreadableReply } from "../replyReader.ts";
import { dump, elzabErrorOfCode, elzabInvalidResponse, elzabPrintingFailed } from "./elzabErrors.ts";
import { elzabFrameParser, encodeElzabFrame, endOfElzabFrame } from "./elzabFrame.ts";

export interface ElzabLink extends DeviceLink {
  /** The number of the next command. */
  commandCounter: number;
}

export const runElzabTask = <T>(
  address: TcpAddress,
  updateStatus: (text: string) => void,
  task: (link: ElzabLink) => Promise<T>,
  signal: AbortSignal,
): Promise<Result<T, FiscalTaskError>> =>
  runDeviceTask(address, updateStatus, (link) => task({ ...link, commandCounter: 1 }), signal);

/** What the reading gives; what can't be read ends the task. */
function readOrRefuse<T>(read: () => T, refusal: (reason: string) => FiscalTaskError): T {
  try {
    return read();
  } catch (error) {
    throw error instanceof UnreadableReply ? new UnclearOutcome(refusal(error.message)) : error;
  }
}

/** Sends a command and gives the data of the reply. */
async function elzabExchange(link: ElzabLink, command: string): Promise<string> {
  const header = { commandId: link.commandCounter, frameNo: 1, maxFrameNo: 1 };
  const frame = encodeElzabFrame({ header, data: command });
  await link.send(frame);
  const reply = await link.receive(endOfElzabFrame, 15_000);
  const { data } = readOrRefuse(
    () => elzabFrameParser(reply),
    (reason) =>
      elzabInvalidResponse(`printer response frame: ${dump(reply)}, requestFrame: ${dump(frame)}, message: ${reason}`),
  );
  link.commandCounter += 1;
  return data;
}

/** Sends a command that the printer answers with nothing, or with why it refuses. */
export async function elzabCommand(link: ElzabLink, command: string): Promise<void> {
  const answer = await elzabExchange(link, command);
  if (answer === "") return;
  const code = Number(/^\d+/.exec(answer)?.[0]);
  const failure = elzabErrorOfCode(command, answer, code);
  throw code === 711 || code === 713 ? new OnHold(failure) : new Refusal(failure);
}

/** Sends a command that the printer answers with data. */
export async function elzabQuery<T>(link: ElzabLink, command: string, read: (reader: ReplyReader) => T): Promise<T> {
  const answer = await elzabExchange(link, command);
  return readOrRefuse(
    () => read(new ReplyReader(answer)),
    (reason) => elzabPrintingFailed(`Error parsing ${command} reponse body: ${answer}\nerror:${reason}`),
  );
}
