import { createServer } from "node:http";
import type { IncomingMessage, Server } from "node:http";
import type { AddressInfo } from "node:net";
import { Device } from "./device.ts";

export interface HttpRequest {
  readonly method: string;
  /** Such as "/print". */
  readonly path: string;
  readonly body: string;
}
export interface HttpAnswer {
  readonly status: number;
  readonly body: string;
}

async function bodyOf(request: IncomingMessage): Promise<string> {
  const pieces: Buffer[] = [];
  for await (const piece of request) pieces.push(piece as Buffer);
  return String(Buffer.concat(pieces));
}

/** A device that answers HTTP requests. */
export class HttpDevice extends Device {
  readonly #answer: (request: HttpRequest) => HttpAnswer | Promise<HttpAnswer>;
  #server: Server | undefined;
  #port: number;

  /** With port 0 the system chooses one at the first `open`. */
  constructor(port: number, answer: (request: HttpRequest) => HttpAnswer | Promise<HttpAnswer>) {
    super();
    this.#port = port;
    this.#answer = answer;
  }
  get port(): number {
    return this.#port;
  }
  protected get isOpen(): boolean {
    return this.#server !== undefined;
  }

  async open(): Promise<this> {
    const server = createServer((request, response) => {
      const { method = "GET", url: path = "/" } = request;
      void bodyOf(request)
        .then((body) => this.answer({ method, path, body }))
        .then(
          (answer) => {
            if (answer === undefined) request.socket.destroy();
            else response.writeHead(answer.status, { "Content-Type": "application/json" }).end(answer.body);
          },
          (error: unknown) => response.writeHead(500).end(String(error)),
        );
    });
    await new Promise<void>((resolve, reject) => {
      server.once("error", reject);
      server.listen(this.#port, "127.0.0.1", resolve);
    });
    this.#server = server;
    this.#port = (server.address() as AddressInfo).port;
    return this;
  }
  async close(): Promise<void> {
    const server = this.#server;
    if (server === undefined) return;
    this.#server = undefined;
    const closed = new Promise((resolve) => server.close(resolve));
    server.closeAllConnections();
    await closed;
  }

  /** Undefined: the connection breaks. */
  async answer(request: HttpRequest): Promise<HttpAnswer | undefined> {
    const late = this.strike("late");
    if (late > 0) await new Promise((resolve) => setTimeout(resolve, late));
    if (request.body.length >= (this.faults.breakAfter ?? Infinity)) return void this.strike("breakAfter");
    return this.#answer(request);
  }
}
