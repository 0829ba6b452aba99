import { errorDescription, sendMoraineLog } from "./log.ts";
import { heartbeat } from "./messages.ts";
import { passOn } from "./passOn.ts";
import { dropConnection, followSocket, newSide, patience } from "./side.ts";
import type { RelayHost, RelayProxy, TConnectSide } from "./side.ts";
import {
  binaryFrame,
  wsClose,
  wsOnError,
  wsOnMessage,
  wsOnServerConnection,
  wsSend,
  wsStartServer,
  wsTerminate,
} from "./webSocket.ts";
import type { WsConnection } from "./webSocket.ts";

/** Listens for the portal's terminal app. */
export const createTConnectSide = ({ bridge, timer }: RelayHost, host: string, port: number): TConnectSide =>
  newSide(timer, wsStartServer(bridge, host, port));

export const terminateTConnectConnection = (side: TConnectSide): void =>
  dropConnection(side, "[T-Connect]", wsTerminate);
export const closeTConnectConnection = (side: TConnectSide, code: number, reason: string): void =>
  dropConnection(side, "[T-Connect]", (conn) => wsClose(conn, code, reason));

function tick({ tconnect, moraine }: RelayProxy, conn: WsConnection): void {
  if (tconnect.counter <= patience) {
    tconnect.counter += 1;
    return wsSend(conn, binaryFrame(heartbeat));
  }
  const problem = "[T-Connect] Terminating connection as it's not responding";
  console.error(problem);
  sendMoraineLog(moraine, "TConnect", "LogWarning", problem);
  terminateTConnectConnection(tconnect);
}

/** Has the proxy take up each new connection of the terminal app. */
export function attachTConnectHandlers(proxy: RelayProxy): void {
  const { tconnect, moraine } = proxy;
  wsOnServerConnection(tconnect.cell, () => {
    const { conn } = tconnect.cell;
    if (conn === undefined) {
      return console.error("[T-Connect] Failed to setup handlers on incomming connection. No connection found.");
    }
    wsOnMessage(conn, (frame) => {
      console.log(`[T-Connect] Received message: ${frame.payload}`);
      tconnect.counter = 0;
      if (frame.payload !== heartbeat) passOn(proxy, "TConnect", frame);
    });
    wsOnError(conn, (error) =>
      sendMoraineLog(moraine, "TConnect", "LogError", `[T-Connect] connection failed: ${errorDescription(error)}`),
    );
    followSocket(
      tconnect,
      conn,
      () => tick(proxy, conn),
      (code, reason) => console.log(`[T-Connect] Connection closed. Code: ${code} Reason: ${reason}`),
    );
  });
}
