/*
 * Ties a simulated page to the simulator, by single POST requests and by one WebSocket that is
 * opened anew after it closes. Incoming messages pass through the listeners in the order of their
 * registration. The link registers its own `State` listener first, in the constructor, so `state`
 * is already new when a later handler runs. Outgoing messages go straight to an open socket or
 * wait in `#unsent` until one opens.
 */
import type { FromPage, Host, HostState, ToPage } from "../hostState.ts";

type Of<T extends ToPage["tag"]> = Extract<ToPage, { readonly tag: T }>;

export const simulatorSocket = (path: string, query: { readonly [name: string]: string }): WebSocket =>
  new WebSocket(`${location.origin.replace(/^http/, "ws")}/simulator/${path}?${new URLSearchParams(query)}`);

/** Sends JSON to the simulator; fails with its text. */
export async function askSimulator(path: string, body: unknown): Promise<unknown> {
  const answer = await fetch(`/simulator/${path}`, { method: "POST", body: JSON.stringify(body) });
  const result = (await answer.json()) as { readonly error?: string; readonly message?: string };
  // With a successful status the text of a failure is under `error`, with another status under
  // `message`.
  const error = answer.ok ? result.error : result.message;
  if (error !== undefined) throw new Error(error);
  return result;
}

/** The stand-in's line to the simulator, whose page presses the buttons and shows what happens. */
export class HostLink {
  state: HostState;
  /** Names this page as a receiver of push messages. */
  token = `simulated-${Math.random().toString(36).slice(2)}`;
  readonly #host: Host;
  readonly #listeners: ((message: ToPage) => void)[] = [];
  #socket: WebSocket | undefined;
  #unsent: string[] = [];

  constructor(host: Host, state: HostState) {
    this.#host = host;
    this.state = state;
    this.on("State", (message) => (this.state = message.state));
    this.on("NewPushToken", ({ token }) => (this.token = token));
    this.#connect();
  }

  on<T extends ToPage["tag"]>(tag: T, handler: (message: Of<T>) => void): void {
    this.#listeners.push((message) => {
      if (message.tag === tag) handler(message as Of<T>);
    });
  }
  /** The phone's settings have changed, whoever changed them. */
  onProblemsChanged(handler: () => void): void {
    // Compared as JSON, since each `State` message brings a freshly parsed array that is never
    // identical to the last.
    let known = JSON.stringify(this.state.problems);
    this.on("State", ({ state }) => {
      const problems = JSON.stringify(state.problems);
      if (problems === known) return;
      known = problems;
      handler();
    });
  }
  change(change: Partial<HostState>): void {
    // Takes effect here at once; readers of `state` needn't wait for the simulator to send it
    // back.
    this.state = { ...this.state, ...change };
    this.#send({ tag: "Change", change });
  }
  report(kind: string, text: string): void {
    this.#send({ tag: "Report", kind, text });
  }

  #send(message: FromPage): void {
    const text = JSON.stringify(message);
    if (this.#socket?.readyState === WebSocket.OPEN) this.#socket.send(text);
    else this.#unsent.push(text);
  }
  #connect(): void {
    const socket = (this.#socket = simulatorSocket("host", { host: this.#host, token: this.token }));
    socket.addEventListener("open", () => {
      // `splice(0)` empties the queue while handing it over, so a later reconnection doesn't send
      // the same messages twice.
      for (const text of this.#unsent.splice(0)) socket.send(text);
    });
    socket.addEventListener("message", ({ data }) => {
      const message = JSON.parse(data as string) as ToPage;
      for (const listener of this.#listeners) listener(message);
    });
    // Tries again after two seconds, with the token of that moment. The listeners belong to the
    // link and not to the socket, so they stay registered.
    socket.addEventListener("close", () => setTimeout(() => this.#connect(), 2000));
  }
}
