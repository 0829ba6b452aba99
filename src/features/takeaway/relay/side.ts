import { runCleanupScope } from "../../../core/environment.ts";
import type { Result } from "../../../core/result.ts";
import { startTask } from "../../../core/task.ts";
import type { Timer } from "../../../core/timer.ts";
import type { WebSocketBridge } from "../../../device/hostGlobals.ts";
import { subscribeEvent } from "../../../fennic/event.ts";
import { tickEvery } from "../../../fennic/tickEvery.ts";
import { retryOrLogError } from "../retryPolicy.ts";
import { wsClose, wsConnect, wsOnClose, wsReadyState, wsSend, wsStartServer } from "./webSocket.ts";
import type { ConnectionCell, WsConnection, WsFrame, WsServer } from "./webSocket.ts";

export interface RelayHost {
  readonly bridge: WebSocketBridge;
  readonly timer: Timer;
}

interface SideNames {
  /** The beginning of all that the logs say of it. */
  readonly tag: "[T-Connect]" | "[Takeaway]" | "[Moraine]";
  /** Within a sentence of theirs. */
  readonly name: "T-Connect" | "takeaway" | "moraine";
}
/** One of the relay's connections, whichever socket it has at the time. */
export interface Side extends SideNames {
  readonly timer: Timer;
  readonly cell: ConnectionCell;
  /** Ends what is done regularly for the current socket. */
  stopTick: () => void;
  /** Ticks since the other end was last heard. */
  counter: number;
}
/** Where this program is the client. */
export interface ClientSide extends Side {
  readonly bridge: WebSocketBridge;
}
/** Where T-Connect connects to this program. */
export interface TConnectSide extends Side {
  readonly cell: WsServer;
}
const newSide = <C extends ConnectionCell>(names: SideNames, timer: Timer, cell: C) => ({
  ...names,
  timer,
  cell,
  stopTick(): void {},
  counter: 0,
});

interface SocketHandlers {
  /** Counts the tick, and shows the other end that this one lives. */
  readonly beat: () => void;
  /** The other end has been silent for too long. */
  readonly giveUp: (problem: string) => void;
  readonly closed: (text: string, code: number, reason: string) => void;
}
/**
 * Looks regularly whether the other end lives, as long as the socket does. The close event may come when the side has let
 * go of the socket, even when it holds a newer one, whose tick and counter must stay as they are.
 */
export function followSocket(side: Side, mine: WsConnection, { beat, giveUp, closed }: SocketHandlers): void {
  side.stopTick();
  const look = (): void => {
    if (side.counter > 3) {
      const problem = `${side.tag} Terminating connection as it's not responding`;
      console.error(problem);
      giveUp(problem);
    } else beat();
  };
  const [, stop] = runCleanupScope(() => subscribeEvent(look, tickEvery(side.timer, 20_000)));
  side.stopTick = stop;
  side.counter = 0;
  wsOnClose(mine, (code, reason) => {
    stop();
    if (side.cell.conn === undefined || side.cell.conn === mine) {
      side.cell.conn = undefined;
      side.counter = 0;
    }
    closed(`${side.tag} Connection closed. Code: ${code} Reason: ${reason}`, code, reason);
  });
}

const refusals = {
  Connecting: "Connecting in progress",
  Closing: "Connection closing",
  Closed: "Connection closed",
};
/** The socket, if it can be used now, else why not. */
function checkConnection({ conn }: ConnectionCell): Result<WsConnection, string> {
  if (conn === undefined) return { ok: false, error: "No connection available" };
  const state = wsReadyState(conn);
  if (state.tag === "Open") return { ok: true, value: conn };
  if (state.tag !== "Unknown") return { ok: false, error: refusals[state.tag] };
  return { ok: false, error: `Connection not available. Unrecognized state ${state.contents}` };
}

/** Sends the frame if the side has an open socket, else says why it can't. */
export function sendNow({ cell }: Side, frame: WsFrame): Result<unknown, string> {
  const open = checkConnection(cell);
  if (open.ok) wsSend(open.value, frame);
  return open;
}

/** Sends the frame as soon as the side has an open socket. After a while it gives up, and says so with `failure`. */
export const forward = (target: Side, frame: WsFrame, failure: (reason: string) => string): void =>
  startTask((signal) => {
    const attempt = (): Result<unknown, string> => {
      const sent = sendNow(target, frame);
      return sent.ok ? sent : { ok: false, error: failure(sent.error) };
    };
    return retryOrLogError(target.timer, attempt, signal);
  });

/** Ends the connection, if it is open, and lets go of it either way. */
export function dropConnection({ cell, tag }: Side, end: (conn: WsConnection) => void): void {
  const open = checkConnection(cell);
  if (open.ok) end(open.value);
  else console.log(`${tag} Failed to close connection: ${open.error}`);
  cell.conn = undefined;
}

export const createTConnectSide = ({ bridge, timer }: RelayHost, host: string, port: number): TConnectSide =>
  newSide({ tag: "[T-Connect]", name: "T-Connect" }, timer, wsStartServer(bridge, host, port));

const connect = (bridge: WebSocketBridge, address: string): WsConnection =>
  wsConnect(bridge, address, { handshakeTimeout: 10_000 });
export const openClientSide = (names: SideNames, { bridge, timer }: RelayHost, address: string): ClientSide => ({
  ...newSide<ConnectionCell>(names, timer, { conn: connect(bridge, address) }),
  bridge,
});
/** Ends the connection, also one that is still being made. */
export function closeClientSide({ cell }: ClientSide): void {
  const { conn } = cell;
  cell.conn = undefined;
  if (conn) wsClose(conn, 1000, "");
}
export function reopenClientSide(side: ClientSide, address: string): void {
  closeClientSide(side);
  side.cell.conn = connect(side.bridge, address);
}
