/*
 * Wraps the host's socket bridge so that callers pass around one value that carries both the
 * bridge and the handle it needs. Connections come about in two ways: wsConnect dials out, while
 * wsStartServer listens and puts each arrival in the server's conn cell. Either way the same send,
 * close and listen functions serve the result. Frames travel as a string with a flag, in both
 * directions.
 */
import type { WebSocketBridge, WsServerHandle, WsSocketHandle } from "../../../device/hostGlobals.ts";

/** A socket of the desktop application. */
export interface WsConnection {
  readonly bridge: WebSocketBridge;
  readonly socket: WsSocketHandle;
}
/** Where somebody keeps the socket that counts. */
export interface ConnectionCell {
  conn: WsConnection | undefined;
}
/** It holds one incoming connection: a newer one takes the place of the older. */
export interface WsServer extends ConnectionCell {
  readonly bridge: WebSocketBridge;
  readonly server: WsServerHandle;
}
/**
 * The payload is a string for both kinds, so only isBinary tells them apart and it has to travel
 * along.
 */
export interface WsFrame {
  readonly payload: string;
  readonly isBinary: boolean;
}
export const textFrame = (payload: string): WsFrame => ({ payload, isBinary: false });
export const binaryFrame = (payload: string): WsFrame => ({ payload, isBinary: true });

type WsReadyState =
  | { readonly tag: "Connecting" | "Open" | "Closing" | "Closed" }
  | { readonly tag: "Unknown"; readonly contents: number };
/**
 * The order matters: the bridge's number is the index here, as in the WebSocket standard, from 0
 * for Connecting to 3 for Closed.
 */
const readyStates = ["Connecting", "Open", "Closing", "Closed"] as const;

export function wsStartServer(bridge: WebSocketBridge, host: string, port: number): WsServer {
  const server = bridge.createServer({ host, port });
  // The cell is filled later by the handler below, so conn is undefined until somebody connects.
  // It isn't emptied when that socket closes; wsReadyState tells whether it is still open.
  const held: WsServer = { bridge, server, conn: undefined };
  bridge.onServerConnection(server, (socket) => {
    console.log("New incomming connection");
    // The older socket has to go before the cell is overwritten, since the cell is what leads to
    // it. The first arrival finds the cell empty and ends nothing.
    if (held.conn) wsTerminate(held.conn);
    held.conn = { bridge, socket };
  });
  return held;
}
export const wsStopServer = ({ bridge, server }: WsServer): void => bridge.closeServer(server);

/** Runs the handler when the server already holds the new connection. */
export const wsOnServerConnection = ({ bridge, server }: WsServer, handler: () => void): void =>
  bridge.onServerConnection(server, handler);

/** Throws for an address that can't be one. */
export const wsConnect = (
  bridge: WebSocketBridge,
  url: string,
  options?: { readonly handshakeTimeout: number },
): WsConnection => ({ bridge, socket: bridge.create(url, options ?? null) });

/**
 * A number outside the table is kept instead of failing: 1 gives Open, while 7 gives Unknown with
 * contents 7.
 */
export function wsReadyState({ bridge, socket }: WsConnection): WsReadyState {
  const state = bridge.readyState(socket);
  const tag = readyStates[state];
  return tag === undefined ? { tag: "Unknown", contents: state } : { tag };
}

export function wsSend({ bridge, socket }: WsConnection, { payload, isBinary }: WsFrame): void {
  if (isBinary) bridge.sendBinary(socket, payload);
  else bridge.sendText(socket, payload);
}
export const wsClose = ({ bridge, socket }: WsConnection, code: number, reason: string): void =>
  bridge.close(socket, code, reason);
/** Drops the connection without saying so to the other end. */
export const wsTerminate = ({ bridge, socket }: WsConnection): void => bridge.terminate(socket);

export const wsOnOpen = ({ bridge, socket }: WsConnection, handler: () => void): void =>
  bridge.attachHandler(socket, "open", handler);
export const wsOnClose = ({ bridge, socket }: WsConnection, handler: (code: number, reason: string) => void): void =>
  bridge.attachHandler(socket, "close", handler);
export const wsOnError = ({ bridge, socket }: WsConnection, handler: (error: unknown) => void): void =>
  bridge.attachHandler(socket, "error", handler);
export const wsOnMessage = ({ bridge, socket }: WsConnection, handler: (frame: WsFrame) => void): void =>
  bridge.onMessage(socket, (payload, isBinary) => handler({ payload, isBinary }));
