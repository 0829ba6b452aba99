/*
 * Offers WebSocket clients and servers to the page, all carried over a single connection to the
 * simulator. Calls become orders with the id of a socket or server, and events come back with such
 * an id, by which `take` finds the handlers to run. The handles given to the page are the records
 * kept in the two maps. If the shared connection is lost, the sockets still known are ended.
 */
import type { WebSocketBridge, WsServerHandle, WsSocketHandle } from "../../../src/device/hostGlobals.ts";
import type { WebSocketEvent, WebSocketOrder } from "../hostState.ts";
import { simulatorSocket } from "./link.ts";

/**
 * Parameters of type `never` let handlers with any parameters be stored together; `run` casts the
 * arguments to fit.
 */
type Handler = (...event: readonly never[]) => void;
interface PageSocket {
  readonly id: number;
  /** As a WebSocket's: 0 connecting, 1 open, 2 closing, 3 closed. */
  state: number;
  readonly handlers: { readonly [event in "open" | "close" | "error" | "message"]: Handler[] };
}
interface PageServer {
  readonly id: number;
  readonly handlers: Handler[];
}
const run = (handlers: readonly Handler[], ...event: readonly unknown[]): void => {
  for (const handler of handlers) handler(...(event as never[]));
};

/** The desktop shell's WebSockets: the simulator opens the true ones. */
export function webSocketBridge(): WebSocketBridge {
  const sockets = new Map<number, PageSocket>();
  const servers = new Map<number, PageServer>();
  let lastId = 0;
  let link: WebSocket | undefined;

  // Sockets the page creates begin at 0, those a server accepts at 1, as they are open already.
  function newSocket(id: number, state: number): PageSocket {
    const socket = { id, state, handlers: { open: [], close: [], error: [], message: [] } };
    sockets.set(id, socket);
    return socket;
  }
  function end(socket: PageSocket, code: number, reason: string): void {
    // State and map are brought up to date before the handlers run: they see 3, and a second
    // `Close` for this id finds no socket, so they run once.
    socket.state = 3;
    sockets.delete(socket.id);
    run(socket.handlers.close, code, reason);
  }
  function take(event: WebSocketEvent): void {
    // A new connection at a server. Its socket is registered before the server's handlers get it,
    // so they can attach handlers or send at once. If the server has been closed meanwhile, nobody
    // is told.
    if (event.tag === "Connection")
      return run(servers.get(event.server)?.handlers ?? [], newSocket(event.socket, 1), {});
    const socket = sockets.get(event.socket);
    // Events for a socket that has already ended are dropped.
    if (!socket) return;
    switch (event.tag) {
      case "Open":
        if (socket.state !== 0) return; // closed meanwhile
        socket.state = 1;
        return run(socket.handlers.open, {});
      case "Message":
        return run(socket.handlers.message, event.text, event.isBinary);
      // An error leaves the socket's state alone; only `Close` ends it.
      case "Error":
        return run(socket.handlers.error, new Error(event.message));
      case "Close":
        return end(socket, event.code, event.reason);
    }
  }
  function order(what: WebSocketOrder): void {
    // The connection is opened with the first order, and again with the next one after it was
    // lost.
    link ??= openLink();
    const text = JSON.stringify(what);
    // Orders given while it is still connecting each add an `open` listener. These run in the
    // order they were added, so a `Connect` goes out before the `Send` that follows it.
    if (link.readyState === WebSocket.OPEN) link.send(text);
    else link.addEventListener("open", () => link?.send(text));
  }
  function openLink(): WebSocket {
    const opened = simulatorSocket("websockets", {});
    opened.addEventListener("message", ({ data }) => take(JSON.parse(data as string) as WebSocketEvent));
    opened.addEventListener("close", () => {
      // Cleared first, so that a close handler that gives an order opens a new connection and
      // doesn't use the dead one.
      link = undefined;
      // 1006 is the code for a connection lost without a closing handshake. `end` deletes from the
      // map during this loop, which a `Map` allows.
      for (const socket of sockets.values()) end(socket, 1006, "");
    });
    return opened;
  }

  const of = (handle: WsSocketHandle): PageSocket => handle as unknown as PageSocket;
  const server = (handle: WsServerHandle): PageServer => handle as unknown as PageServer;
  const send = (handle: WsSocketHandle, text: string, isBinary: boolean): void =>
    order({ tag: "Send", socket: of(handle).id, text, isBinary });
  return {
    createServer({ host, port }) {
      // Port 0 is let through; -1 and 65536 are refused before anything is registered.
      if (port < 0 || port > 65_535) throw new RangeError(`There is no port ${port}`);
      const opened: PageServer = { id: ++lastId, handlers: [] };
      servers.set(opened.id, opened);
      order({ tag: "Listen", server: opened.id, host, port });
      return opened as unknown as WsServerHandle;
    },
    onServerConnection: (handle, handler) => void server(handle).handlers.push(handler),
    closeServer(handle) {
      // New connections find no handlers from now on; sockets accepted earlier stay in their own
      // map.
      servers.delete(server(handle).id);
      order({ tag: "Unlisten", server: server(handle).id });
    },
    create(url, options) {
      if (!/^wss?:[^#]*$/.test(url) || !URL.canParse(url)) throw new SyntaxError(`Invalid URL: ${url}`);
      const socket = newSocket(++lastId, 0);
      // `null` stands for no timeout given, as JSON would leave out an undefined field.
      order({ tag: "Connect", socket: socket.id, url, handshakeTimeout: options?.handshakeTimeout ?? null });
      return socket as unknown as WsSocketHandle;
    },
    attachHandler: (socket: WsSocketHandle, event: "open" | "close" | "error", handler: Handler) =>
      void of(socket).handlers[event].push(handler),
    onMessage: (socket, handler) => void of(socket).handlers.message.push(handler),
    readyState: (socket) => of(socket).state,
    close(socket, code, reason) {
      // Never lowers the state, so a socket at 3 isn't set back to 2. Close handlers don't run
      // here but when the simulator's `Close` event arrives or the connection is lost.
      if (of(socket).state < 2) of(socket).state = 2;
      order({ tag: "Close", socket: of(socket).id, code, reason });
    },
    sendText: (socket, text) => send(socket, text, false),
    sendBinary: (socket, text) => send(socket, text, true),
    terminate(socket) {
      // As with `close`, the socket counts as closing until the simulator confirms the end.
      if (of(socket).state < 2) of(socket).state = 2;
      order({ tag: "Terminate", socket: of(socket).id });
    },
  };
}
