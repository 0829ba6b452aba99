/*
 * Serves HTTP for a simulated device: it reads a request's whole body, applies lateness and
 * breakage if they are switched on, and then hands method, path and body to the function given at
 * construction. The answer goes out as JSON, and an error thrown on the way becomes status 500
 * with its text.
 */
import { createServer } from "node:http";
import type { Server } from "node:http";
import { text } from "node:stream/consumers";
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

/** A device that answers HTTP requests. */
export class HttpDevice extends Device {
  readonly #answer: (request: HttpRequest) => HttpAnswer | Promise<HttpAnswer>;

  constructor(port: number, answer: (request: HttpRequest) => HttpAnswer | Promise<HttpAnswer>) {
    super(port);
    this.#answer = answer;
  }
  protected newServer(): Server {
    return createServer((request, response) => {
      const { method = "GET", url: path = "/" } = request;
      void text(request)
        .then((body) => this.answer({ method, path, body }))
        .then(
          (answer) => {
            // Destroying the socket gives the client a broken connection instead of an HTTP
            // status.
            if (answer === undefined) request.socket.destroy();
            else response.writeHead(answer.status, { "Content-Type": "application/json" }).end(answer.body);
          },
          (error: unknown) => response.writeHead(500).end(String(error)),
        );
    });
  }
  protected endConnections(server: Server): void {
    server.closeAllConnections();
  }

  /** Undefined: the connection breaks. */
  async answer(request: HttpRequest): Promise<HttpAnswer | undefined> {
    const late = this.strike("late");
    if (late > 0) await new Promise((resolve) => setTimeout(resolve, late));
    // Without `breakAfter` the limit is Infinity, which no body reaches. With 100, a body of 100
    // characters breaks the connection and one of 99 is answered.
    if (request.body.length >= (this.faults.breakAfter ?? Infinity)) return void this.strike("breakAfter");
    return this.#answer(request);
  }
}
