import { captureUserReportedErrorMessage } from "../../../device/crashReports.ts";
import { errorDescription, sendMoraineLog } from "./log.ts";
import { eventFrame, keepAlive, readEnvelope, writeAuthMessage, writeEnvelope } from "./messages.ts";
import { dropConnection, followSocket, forward, patience, sendNow } from "./side.ts";
import type { ClientSide, RelayProxy } from "./side.ts";
import { binaryFrame, textFrame, wsOnError, wsOnMessage, wsOnOpen, wsTerminate } from "./webSocket.ts";

function tick(moraine: ClientSide): void {
  if (moraine.counter > patience) {
    console.error("[Moraine] Terminating connection as it's not responding");
    dropConnection(moraine, "[Moraine]", wsTerminate);
  } else if (sendNow(moraine, textFrame(keepAlive)).ok) {
    moraine.counter += 1;
  }
}

function deliver({ moraine, tconnect, takeaway }: RelayProxy, text: string): void {
  moraine.counter = 0;
  const read = readEnvelope(text);
  if (!read.ok) {
    const problem = `[Moraine] Failed to parse received message: ${read.error}`;
    return sendMoraineLog(moraine, "Moraine", "LogError", problem);
  }
  console.log(`[Moraine] Received message: ${writeEnvelope(read.value)}`);
  const frame = binaryFrame(eventFrame(read.value.payload));
  for (const target of read.value.targets) {
    if (target === "TConnect") forward(tconnect, frame, "[Moraine] Failed to send msg to T-Connect: ");
    if (target === "Takeaway") forward(takeaway, frame, "[Moraine] Failed to send msg to takeaway: ");
  }
}

/** Authenticates on the new connection to the relay service and passes on what it brings. */
export function setupMoraineHandlers(proxy: RelayProxy): void {
  const { moraine, tconnectIds, authData } = proxy;
  const { conn } = moraine.cell;
  if (conn === undefined) return console.error("[Moraine] Could not setup handlers");
  wsOnOpen(conn, () => {
    const message = textFrame(writeAuthMessage(tconnectIds, authData));
    forward(moraine, message, "[Moraine] Failed to send initial message: ");
  });
  wsOnError(conn, (error) => {
    const text = `[Moraine] Connection failed: ${errorDescription(error)}`;
    console.error(text);
    captureUserReportedErrorMessage(text, undefined, {});
  });
  wsOnMessage(conn, ({ payload }) => deliver(proxy, payload));
  followSocket(
    moraine,
    conn,
    () => tick(moraine),
    (code, reason) => console.log(`[Moraine] Connection closed. Code: ${code} Reason: ${reason}`),
  );
}
