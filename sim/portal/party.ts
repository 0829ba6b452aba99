import { WebSocket, WebSocketServer } from "ws";
import { ownPort } from "../ownPort.ts";

/** One of the takeaway portal's outside programs. It talks over WebSockets, and can be made to misbehave. */
export class Party {
  /** What it has been told, signs of life apart. */
  readonly received: string[] = [];
  readonly #hear: (text: string, socket: WebSocket) => void;
  readonly #sockets = new Set<WebSocket>();
  #isSilent = false;
  #port = 0;
  #stop: () => void = () => {};

  constructor(hear: (text: string, socket: WebSocket) => void) {
    this.#hear = hear;
  }
  /** Where it listens, or where it looks for the terminal. */
  get port(): number {
    return this.#port;
  }

  #meet(socket: WebSocket): void {
    this.#sockets.add(socket);
    if (this.#isSilent) socket.pause();
    socket.on("error", () => {}); // its close follows
    socket.on("close", () => this.#sockets.delete(socket));
    socket.on("message", (data: Buffer) => this.#hear(data.toString(), socket));
  }
  say(text: string): void {
    if (this.#isSilent) return;
    for (const socket of this.#sockets) if (socket.readyState === WebSocket.OPEN) socket.send(text);
  }
  /** A silent one keeps its connections, and does nothing at all on them. */
  beSilent(on: boolean): void {
    this.#isSilent = on;
    for (const socket of this.#sockets) {
      if (on) socket.pause();
      else socket.resume();
    }
  }
  /** Ends its connections: with a code, or as if the cable had been pulled. */
  cut(code?: number): void {
    for (const socket of this.#sockets) {
      if (code === undefined) socket.terminate();
      else socket.close(code, "Ended by the simulator");
    }
  }

  /** Fails when the port is in use; with port 0 it gets one. */
  async listen(port = this.#port): Promise<this> {
    this.#port = port || (await ownPort());
    const server = new WebSocketServer({ host: "127.0.0.1", port: this.#port });
    await new Promise((resolve, reject) => server.once("listening", resolve).once("error", reject));
    server.on("connection", (socket) => this.#meet(socket));
    this.#stop = () => server.close();
    return this;
  }
  /** Connects to this port, again and again. */
  lookFor(port = this.#port): this {
    this.#port = port;
    let next: NodeJS.Timeout | undefined;
    const connect = (): void => {
      const socket = new WebSocket(`ws://127.0.0.1:${port}`);
      socket.on("open", () => this.#meet(socket));
      socket.on("error", () => {});
      socket.on("close", () => (next = setTimeout(connect, 500)));
      this.#stop = () => {
        socket.removeAllListeners("close").terminate();
        clearTimeout(next);
      };
    };
    connect();
    return this;
  }
  /** Away until it listens or looks again. */
  stop(): void {
    this.#stop();
    for (const socket of this.#sockets) socket.terminate();
    this.#sockets.clear();
  }
}

/** The programs that a terminal's relay connects. */
export interface RelayParties {
  readonly relayService: Party;
  readonly gateway: Party;
  /** T-Connect, beside the terminal. */
  readonly terminalApp: Party;
  readonly close: () => void;
}
