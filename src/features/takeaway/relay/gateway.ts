import { errorDescription, sendMoraineLog } from "./log.ts";
import { heartbeat } from "./messages.ts";
import { passOn } from "./passOn.ts";
import { closeClientSide, followSocket, patience, sendNow } from "./side.ts";
import type { ClientSide, RelayProxy } from "./side.ts";
import { closeTConnectConnection, terminateTConnectConnection } from "./terminalApp.ts";
import { binaryFrame, wsOnError, wsOnMessage } from "./webSocket.ts";
import type { WsFrame } from "./webSocket.ts";

function tick(takeaway: ClientSide): void {
  if (takeaway.counter > patience) {
    console.error("[Takeaway] Terminating connection as it's not responding");
    closeClientSide(takeaway);
  } else {
    takeaway.counter += 1;
  }
}

function receive(proxy: RelayProxy, frame: WsFrame): void {
  console.log(`[Takeaway] Received message: ${frame.payload}`);
  proxy.takeaway.counter = 0;
  if (frame.payload === heartbeat) sendNow(proxy.takeaway, binaryFrame(heartbeat));
  else passOn(proxy, "Takeaway", frame);
}

/** Whether the other end has said why it closes; the other codes are made up by the one who notices. */
const isSentCode = (code: number): boolean =>
  (code >= 1000 && code <= 1014 && ![1004, 1005, 1006].includes(code)) || (code >= 3000 && code <= 4999);

/** The terminal app's connection ends with that to the gateway: it then starts anew, as with the gateway itself. */
function endTogether({ tconnect, moraine }: RelayProxy, code: number, reason: string): void {
  const tell = (text: string): void => sendMoraineLog(moraine, "Takeaway", "LogInfo", `[Takeaway] ${text}`);
  tell(`Connection closed. Code: ${code} Reason: ${reason}`);
  tell("Sending close signal to T-Connect");
  if (isSentCode(code)) closeTConnectConnection(tconnect, 1012, reason);
  else terminateTConnectConnection(tconnect);
}

/** Passes on what the new connection to the portal's gateway brings. */
export function attachTakeawayHandlers(proxy: RelayProxy): void {
  const { takeaway, moraine } = proxy;
  const { conn } = takeaway.cell;
  if (conn === undefined) return console.error("[Takeaway] Could not setup handlers");
  wsOnMessage(conn, (frame) => receive(proxy, frame));
  wsOnError(conn, (error) =>
    sendMoraineLog(moraine, "Takeaway", "LogError", `[Takeaway] connection failed: ${errorDescription(error)}`),
  );
  followSocket(
    takeaway,
    conn,
    () => tick(takeaway),
    (code, reason) => endTogether(proxy, code, reason),
  );
}
