import type { WebSocketBridge, WsServerHandle, WsSocketHandle } from "../../../device/hostGlobals.ts";

type Handler = (...event: readonly never[]) => void;

/** One end of a connection: the test plays the other one. */
class MemorySocket {
  readonly url: string;
  state = 0;
  /** Binary frames stand in angle brackets. */
  readonly sent: string[] = [];
  /** How this program has ended it. Its close event comes with `end` alone. */
  ending: string | undefined;
  readonly handlers: (readonly [event: string, handler: Handler])[] = [];
  constructor(url: string) {
    this.url = url;
  }
  #fire(event: string, ...values: readonly unknown[]): void {
    for (const [name, handler] of this.handlers) if (name === event) handler(...(values as never[]));
  }
  open(): this {
    this.state = 1;
    this.#fire("open");
    return this;
  }
  say = (text: string, isBinary = true): void => this.#fire("message", text, isBinary);
  fail = (error: unknown): void => this.#fire("error", error);
  end(code = 1006, reason = ""): void {
    this.state = 3;
    this.#fire("close", code, reason);
  }
  /** What has been sent since the last call. */
  take = (): readonly string[] => this.sent.splice(0);
}
export type { MemorySocket };

interface MemoryServer {
  readonly address: string;
  readonly handlers: ((socket: WsSocketHandle, request: unknown) => void)[];
}

/** For tests: the desktop application's sockets without any network. */
export function memoryBridge() {
  const sockets: MemorySocket[] = [];
  const servers = new Set<MemoryServer>();
  const of = (handle: WsSocketHandle): MemorySocket => handle as unknown as MemorySocket;
  const newSocket = (url: string): MemorySocket => {
    const socket = new MemorySocket(url);
    sockets.push(socket);
    return socket;
  };
  const bridge: WebSocketBridge = {
    createServer({ host, port }) {
      const address = `${host}:${port}`;
      if ([...servers].some((other) => other.address === address)) throw new Error(`${address} is in use`);
      const server: MemoryServer = { address, handlers: [] };
      servers.add(server);
      return server as unknown as WsServerHandle;
    },
    onServerConnection: (server, handler) => void (server as unknown as MemoryServer).handlers.push(handler),
    closeServer: (server) => void servers.delete(server as unknown as MemoryServer),
    create(url, options) {
      if (!/^wss?:/.test(url) || options?.handshakeTimeout !== 10_000) throw new Error(`Invalid URL: ${url}`);
      return newSocket(url) as unknown as WsSocketHandle;
    },
    attachHandler: (socket: WsSocketHandle, event: string, handler: Handler) =>
      void of(socket).handlers.push([event, handler]),
    onMessage: (socket, handler) => void of(socket).handlers.push(["message", handler]),
    readyState: (socket) => of(socket).state,
    sendText: (socket, data) => void of(socket).sent.push(data),
    sendBinary: (socket, data) => void of(socket).sent.push(`<${data}>`),
    close(socket, code, reason) {
      Object.assign(of(socket), { state: 2, ending: `${code} ${reason}` });
    },
    terminate(socket) {
      Object.assign(of(socket), { state: 2, ending: "terminated" });
    },
  };
  return {
    bridge,
    sockets,
    servers,
    /** The newest socket to this address. */
    to: (url: string): MemorySocket => sockets.filter((socket) => socket.url === url).at(-1)!,
    /** The portal's terminal app comes, if anybody listens. */
    connect: (): MemorySocket | undefined => {
      const [server] = servers;
      if (!server) return undefined;
      const socket = newSocket("T-Connect");
      socket.state = 1;
      for (const handler of server.handlers) handler(socket as unknown as WsSocketHandle, {});
      return socket;
    },
  };
}
