import { sendMoraineLog } from "./log.ts";
import { readFrameJson, writeEnvelope } from "./messages.ts";
import { forward } from "./side.ts";
import type { RelayProxy } from "./side.ts";
import { textFrame } from "./webSocket.ts";
import type { WsFrame } from "./webSocket.ts";

const ways = {
  TConnect: { tag: "[T-Connect]", other: "takeaway", otherName: "takeaway" },
  Takeaway: { tag: "[Takeaway]", other: "tconnect", otherName: "T-Connect" },
} as const;

/** What one of the portal's programs says goes to the other one as it is, and in an envelope to the relay service. */
export function passOn(proxy: RelayProxy, source: keyof typeof ways, frame: WsFrame): void {
  const { tag, other, otherName } = ways[source];
  forward(proxy[other], frame, `${tag} Failed to send msg to ${otherName}: `);
  const read = readFrameJson(frame.payload);
  if (!read.ok) {
    const problem = `${tag} Failed to parse message: ${read.error}. Msg: ${frame.payload}`;
    return sendMoraineLog(proxy.moraine, source, "LogError", problem);
  }
  const envelope = writeEnvelope({ source, targets: ["Moraine"], payload: read.value });
  forward(proxy.moraine, textFrame(envelope), `${tag} Failed to send msg to moraine: `);
}
