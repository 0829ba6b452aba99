import type { Result } from "../../../core/result.ts";
import { startTask } from "../../../core/task.ts";
import { retryOrLogError } from "../retryPolicy.ts";
import { logPayload, writeEnvelope } from "./messages.ts";
import type { Target } from "./messages.ts";
import { sendNow } from "./side.ts";
import type { ClientSide } from "./side.ts";
import { textFrame } from "./webSocket.ts";

/** What becomes of a text that can't be sent: an error is tried again, the others go to the console. */
type RelayLogLevel = "LogError" | "LogWarning" | "LogInfo";

/** Tells the relay service, and the console first. */
export function sendMoraineLog(moraine: ClientSide, source: Target, level: RelayLogLevel, text: string): void {
  console.log(text);
  const frame = textFrame(writeEnvelope({ source, targets: ["Moraine"], payload: logPayload(text) }));
  const attempt = (): Result<unknown, string> => {
    const sent = sendNow(moraine, frame);
    return sent.ok ? sent : { ok: false, error: `Failed to send log-msg to moraine: ${sent.error}. Msg: ${text}` };
  };
  if (level === "LogError") return startTask((signal) => retryOrLogError(moraine.timer, attempt, signal));
  const sent = attempt();
  if (sent.ok) return;
  if (level === "LogWarning") console.warn(sent.error);
  else console.log(sent.error);
}

/** With its call trace, where it has one. */
export const errorDescription = (error: unknown): string =>
  error instanceof Error ? (error.stack ?? error.message) : String(error);
