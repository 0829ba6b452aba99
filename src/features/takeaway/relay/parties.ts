import { captureUserReportedErrorMessage } from "../../../device/crashReports.ts";
import {
  eventFrame,
  heartbeat,
  keepAlive,
  logPayload,
  readEnvelope,
  readFrameJson,
  writeAuthMessage,
  writeEnvelope,
} from "./messages.ts";
import type { RelayAuthData, Target } from "./messages.ts";
import { closeClientSide, dropConnection, followSocket, forward, sendNow } from "./side.ts";
import type { ClientSide, Side, TConnectSide } from "./side.ts";
import {
  binaryFrame,
  textFrame,
  wsClose,
  wsOnError,
  wsOnMessage,
  wsOnOpen,
  wsOnServerConnection,
  wsSend,
  wsTerminate,
} from "./webSocket.ts";
import type { WsFrame } from "./webSocket.ts";

export interface RelayProxy {
  readonly tconnect: TConnectSide;
  readonly takeaway: ClientSide;
  readonly moraine: ClientSide;
  readonly tconnectIds: readonly string[];
  readonly authData: RelayAuthData;
}

/** With its call trace, where it has one. */
const errorDescription = (error: unknown): string =>
  error instanceof Error ? (error.stack ?? error.message) : String(error);

/** What becomes of a text that can't be sent: an error is tried again, the others go to the console. */
type RelayLogLevel = "LogError" | "LogWarning" | "LogInfo";

/** Tells Moraine, and the console first. */
function sendMoraineLog({ moraine }: RelayProxy, source: Target, level: RelayLogLevel, text: string): void {
  console.log(text);
  const frame = textFrame(writeEnvelope({ source, targets: ["Moraine"], payload: logPayload(text) }));
  const failure = (reason: string): string => `Failed to send log-msg to moraine: ${reason}. Msg: ${text}`;
  if (level === "LogError") return forward(moraine, frame, failure);
  const sent = sendNow(moraine, frame);
  if (sent.ok) return;
  if (level === "LogWarning") console.warn(failure(sent.error));
  else console.log(failure(sent.error));
}

/** Brings one party what another one says. */
const bring = (frame: WsFrame, from: Side, to: Side): void =>
  forward(to, frame, (reason) => `${from.tag} Failed to send msg to ${to.name}: ${reason}`);

/** What T-Connect or Takeaway says goes to the other one as it is, and in an envelope to Moraine. */
function passOn(proxy: RelayProxy, source: "TConnect" | "Takeaway", frame: WsFrame): void {
  const { tconnect, takeaway, moraine } = proxy;
  const [from, to] = source === "TConnect" ? [tconnect, takeaway] : [takeaway, tconnect];
  bring(frame, from, to);
  const read = readFrameJson(frame.payload);
  if (!read.ok) {
    const problem = `${from.tag} Failed to parse message: ${read.error}. Msg: ${frame.payload}`;
    return sendMoraineLog(proxy, source, "LogError", problem);
  }
  bring(textFrame(writeEnvelope({ source, targets: ["Moraine"], payload: read.value })), from, moraine);
}

/** Takes up each new connection of T-Connect. */
export function attachTConnectHandlers(proxy: RelayProxy): void {
  const { tconnect } = proxy;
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
      sendMoraineLog(proxy, "TConnect", "LogError", `[T-Connect] connection failed: ${errorDescription(error)}`),
    );
    followSocket(tconnect, conn, {
      beat() {
        tconnect.counter += 1;
        wsSend(conn, binaryFrame(heartbeat));
      },
      giveUp(problem) {
        sendMoraineLog(proxy, "TConnect", "LogWarning", problem);
        dropConnection(tconnect, wsTerminate);
      },
      closed: (text) => console.log(text),
    });
  });
}

/** T-Connect then starts anew. */
export const closeTConnectConnection = ({ tconnect }: RelayProxy, reason: string): void =>
  dropConnection(tconnect, (conn) => wsClose(conn, 1012, reason));

/** Whether the other end has said why it closes; the other codes are made up by the one who notices. */
const isSentCode = (code: number): boolean =>
  (code >= 1000 && code <= 1014 && ![1004, 1005, 1006].includes(code)) || (code >= 3000 && code <= 4999);

/** Takes up the new connection to Takeaway. T-Connect's ends with it, as if the two were connected directly. */
export function attachTakeawayHandlers(proxy: RelayProxy): void {
  const { takeaway, tconnect } = proxy;
  const { conn } = takeaway.cell;
  if (conn === undefined) return console.error("[Takeaway] Could not setup handlers");
  wsOnMessage(conn, (frame) => {
    console.log(`[Takeaway] Received message: ${frame.payload}`);
    takeaway.counter = 0;
    if (frame.payload === heartbeat) sendNow(takeaway, binaryFrame(heartbeat));
    else passOn(proxy, "Takeaway", frame);
  });
  wsOnError(conn, (error) =>
    sendMoraineLog(proxy, "Takeaway", "LogError", `[Takeaway] connection failed: ${errorDescription(error)}`),
  );
  followSocket(takeaway, conn, {
    beat: () => void (takeaway.counter += 1),
    giveUp: () => closeClientSide(takeaway),
    closed(text, code, reason) {
      sendMoraineLog(proxy, "Takeaway", "LogInfo", text);
      sendMoraineLog(proxy, "Takeaway", "LogInfo", "[Takeaway] Sending close signal to T-Connect");
      if (isSentCode(code)) closeTConnectConnection(proxy, reason);
      else dropConnection(tconnect, wsTerminate);
    },
  });
}

function deliver(proxy: RelayProxy, text: string): void {
  const { moraine, tconnect, takeaway } = proxy;
  moraine.counter = 0;
  const read = readEnvelope(text);
  if (!read.ok) {
    const problem = `[Moraine] Failed to parse received message: ${read.error}`;
    return sendMoraineLog(proxy, "Moraine", "LogError", problem);
  }
  console.log(`[Moraine] Received message: ${writeEnvelope(read.value)}`);
  const frame = binaryFrame(eventFrame(read.value.payload));
  for (const target of read.value.targets) {
    if (target === "TConnect") bring(frame, moraine, tconnect);
    if (target === "Takeaway") bring(frame, moraine, takeaway);
  }
}

/** Authenticates on the new connection to Moraine and delivers what it brings. */
export function setupMoraineHandlers(proxy: RelayProxy): void {
  const { moraine, tconnectIds, authData } = proxy;
  const { conn } = moraine.cell;
  if (conn === undefined) return console.error("[Moraine] Could not setup handlers");
  wsOnOpen(conn, () => {
    const message = textFrame(writeAuthMessage(tconnectIds, authData));
    forward(moraine, message, (reason) => `[Moraine] Failed to send initial message: ${reason}`);
  });
  wsOnError(conn, (error) => {
    const text = `[Moraine] Connection failed: ${errorDescription(error)}`;
    console.error(text);
    captureUserReportedErrorMessage(text, undefined, {});
  });
  wsOnMessage(conn, ({ payload }) => deliver(proxy, payload));
  followSocket(moraine, conn, {
    beat() {
      if (sendNow(moraine, textFrame(keepAlive)).ok) moraine.counter += 1;
    },
    giveUp: () => dropConnection(moraine, wsTerminate),
    closed: (text) => console.log(text),
  });
}
