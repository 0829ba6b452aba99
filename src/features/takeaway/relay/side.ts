import type { Result } from "../../../core/result.ts";
import { startTask } from "../../../core/task.ts";
import type { Timer } from "../../../core/timer.ts";
import type { WebSocketBridge } from "../../../device/hostGlobals.ts";
import { retryOrLogError } from "../retryPolicy.ts";
import type { RelayAuthData } from "./messages.ts";
import { wsClose, wsConnect, wsOnClose, wsReadyState, wsSend } from "./webSocket.ts";
import type { ConnectionCell, WsConnection, WsFrame, WsServer } from "./webSocket.ts";

export interface RelayHost {
  readonly bridge: WebSocketBridge;
  readonly timer: Timer;
}

/** One of the relay's connections, whichever socket it has at the time. */
interface Side {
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
/** Where the portal's terminal app connects to this program. */
export interface TConnectSide extends Side {
  readonly cell: WsServer;
}
export const newSide = <C extends ConnectionCell>(timer: Timer, cell: C) => ({
  timer,
  cell,
  stopTick(): void {},
  counter: 0,
});

export interface RelayProxy {
  readonly tconnect: TConnectSide;
  readonly takeaway: ClientSide;
  readonly moraine: ClientSide;
  readonly tconnectIds: readonly string[];
  readonly authData: RelayAuthData;
}

/** So many ticks without a sign of life, and the connection counts as dead. */
export const patience = 3;

function repeat(timer: Timer, ms: number, run: () => void): () => void {
  const next = () =>
    timer.setTimeout(ms, () => {
      pending = next(); // first, so that `run` can end it
      run();
    });
  let pending = next();
  return () => timer.cancelTimeout(pending);
}

/**
 * Runs the tick as long as the socket lives. Its close event may come when the side has let go of it, even when it holds a
 * newer one, whose tick and counter must stay as they are.
 */
export function followSocket(
  side: Side,
  mine: WsConnection,
  tick: () => void,
  closed: (code: number, reason: string) => void,
): void {
  side.stopTick();
  const stop = repeat(side.timer, 20_000, tick);
  side.stopTick = stop;
  side.counter = 0;
  wsOnClose(mine, (code, reason) => {
    stop();
    if (side.cell.conn === undefined || side.cell.conn === mine) {
      side.cell.conn = undefined;
      side.counter = 0;
    }
    closed(code, reason);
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

export function sendNow({ cell }: Side, frame: WsFrame): Result<unknown, string> {
  const open = checkConnection(cell);
  if (open.ok) wsSend(open.value, frame);
  return open;
}

/** Sends the frame as soon as the side has an open socket. After a while it gives up, and says so with `failure`. */
export const forward = (target: Side, frame: WsFrame, failure: string): void =>
  startTask((signal) => {
    const attempt = (): Result<unknown, string> => {
      const sent = sendNow(target, frame);
      return sent.ok ? sent : { ok: false, error: failure + sent.error };
    };
    return retryOrLogError(target.timer, attempt, signal);
  });

/** Ends the connection, if it is open, and lets go of it either way. */
export function dropConnection({ cell }: Side, tag: string, end: (conn: WsConnection) => void): void {
  const open = checkConnection(cell);
  if (open.ok) end(open.value);
  else console.log(`${tag} Failed to close connection: ${open.error}`);
  cell.conn = undefined;
}

const connect = (bridge: WebSocketBridge, address: string): WsConnection =>
  wsConnect(bridge, address, { handshakeTimeout: 10_000 });
export const openClientSide = ({ bridge, timer }: RelayHost, address: string): ClientSide => ({
  ...newSide<ConnectionCell>(timer, { conn: connect(bridge, address) }),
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
