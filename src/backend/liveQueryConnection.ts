import { decodeJsonText } from "../core/jsonText.ts";
import { startKillable } from "../core/task.ts";
import { delay, withTimeout } from "../core/timer.ts";
import type { Timer } from "../core/timer.ts";
import type { Headers } from "./http.ts";
import { LiveQueryClientMessage, LiveQueryServerMessage, writeFrame } from "./liveQueryProtocol.ts";

/** What is used of a `WebSocket`. */
export interface LiveQuerySocket {
  readonly readyState: number;
  send(text: string): void;
  close(): void;
  addEventListener(type: "open" | "close" | "error", handler: () => void): void;
  addEventListener(type: "message", handler: (event: { readonly data: unknown }) => void): void;
}
const [opening, open] = [0, 1];

export interface LiveQueryHost {
  readonly openSocket: (address: string) => LiveQuerySocket;
  readonly timer: Timer;
  /** A number from 0 up to, but not including, 1. */
  readonly random: () => number;
}

/** One socket from its opening to its end, which takes all timers and listeners with it. */
export interface LiveQueryConnection {
  /** What is sent before the login, or while the socket isn't open, is lost. */
  readonly send: (message: LiveQueryClientMessage) => void;
  /** Hands on every message that reads, until the returned function is called. */
  readonly listen: (listener: (message: LiveQueryServerMessage) => void) => () => void;
  /** Pings at once: after a sleep the socket may be dead, and whoever wants data shouldn't wait for the next ping. */
  readonly check: () => void;
  readonly end: () => void;
}

interface ConnectionEvents {
  readonly onAuthenticated: (connection: LiveQueryConnection) => void;
  readonly onClosed: () => void;
  readonly onClientError: (message: string) => void;
}

export const liveQueryLog = (line: string): void => console.log(`[livequery] ${line}`);

/** Five to ten seconds, so that the terminals don't all come back at once. */
export const randomDelay = ({ random }: LiveQueryHost): number => 5000 + Math.floor(random() * 5001);

/** Pings start after the authentication: until then nothing else notices that a socket stays silent. */
const authenticationLimit = 60_000;

const loggedLength = 256;
function cutForLog(frame: string): string {
  const start = Array.from(frame.slice(0, 2 * (loggedLength + 1))); // a character takes one place or two
  return start.length > loggedLength ? `${start.slice(0, loggedLength).join("")}... (redacted)` : frame;
}

/** The text of a sent message, without the values of the headers: one of them is the token. */
const loggedMessage = (message: LiveQueryClientMessage, frame: string): string =>
  message.tag === "Authenticate"
    ? JSON.stringify({ tag: message.tag, headers: message.headers.map(([name]) => name) })
    : frame;

export function connectLiveQuery(
  host: LiveQueryHost,
  address: string,
  headers: Headers,
  { onAuthenticated, onClosed, onClientError }: ConnectionEvents,
): LiveQueryConnection {
  liveQueryLog(`web socket connecting ${address}`);
  const socket = host.openSocket(address);
  const listeners = new Set<(message: LiveQueryServerMessage) => void>();
  let greeted = false; // a socket may come open already, and the server wants the login first
  let ended = false;
  let pongs = 0;
  let stopPings = (): void => {};
  let pingNow = (): void => {};
  let stopBackoff: (() => void) | undefined;

  function close(): void {
    if (socket.readyState === opening || socket.readyState === open) socket.close();
  }
  function release(): void {
    ended = true;
    stopWaiting();
    stopPings();
    stopBackoff?.();
    listeners.clear();
  }
  /** Whoever reconnects doesn't wait for the browser, which can take minutes to close a dead connection. */
  function lose(): void {
    if (ended) return;
    liveQueryLog("web socket on close, reconnecting");
    release();
    close();
    onClosed();
  }
  function send(message: LiveQueryClientMessage): void {
    const frame = writeFrame(LiveQueryClientMessage, message);
    liveQueryLog(`web socket sending: ${loggedMessage(message, frame)}`);
    if (greeted && socket.readyState === open) socket.send(frame);
  }

  async function keepPinging(interval: number, timeout: number, signal: AbortSignal): Promise<void> {
    let before: number;
    const asked = (): Promise<void> => new Promise((resolve) => (pingNow = resolve));
    do {
      if (interval > timeout) await withTimeout(host.timer, (interval - timeout) * 1000, asked, signal);
      before = pongs;
      send({ tag: "Ping", payload: "ping!" });
      await delay(host.timer, timeout * 1000, signal);
    } while (pongs > before);
    lose();
  }
  const closeAfter = (ms: number): (() => void) =>
    startKillable(async (signal) => {
      await delay(host.timer, ms, signal);
      lose();
    });
  const stopWaiting = closeAfter(authenticationLimit);

  function handle(message: LiveQueryServerMessage): void {
    switch (message.tag) {
      case "AuthenticationOk":
        stopWaiting();
        liveQueryLog("launching pending subscriptions");
        return onAuthenticated(connection);
      case "KeepaliveInterval": {
        liveQueryLog("starting pinging");
        const { pingIntervalSeconds, pongTimeoutSeconds } = message;
        stopPings(); // an older loop would close a healthy connection
        stopPings = startKillable((signal) => keepPinging(pingIntervalSeconds, pongTimeoutSeconds, signal));
        return;
      }
      case "Pong":
        pongs++;
        return;
      case "Heartbeat":
        return send({ tag: "HeartbeatResponse" });
      case "Error":
        if (message.error.tag === "UpdateError") return;
        onClientError(message.error.msg);
        liveQueryLog("closing with randomized backoff");
        stopBackoff ??= closeAfter(randomDelay(host));
        return;
      case "SubscriptionOk":
      case "UnsubscriptionOk":
      case "Update":
      case "SyncOk":
        return; // for the subscriptions
    }
  }
  function receive(frame: string): void {
    liveQueryLog(`web socket receiving: ${cutForLog(frame)}`);
    const message = decodeJsonText(LiveQueryServerMessage, frame);
    if (!message.ok) return liveQueryLog(`server message decode error: ${message.error}`);
    for (const receiver of [handle, ...listeners]) {
      if (receiver === handle || listeners.has(receiver)) startKillable(() => receiver(message.value));
    }
  }

  const connection: LiveQueryConnection = {
    send,
    listen(listener) {
      if (!ended) listeners.add(listener);
      return () => void listeners.delete(listener);
    },
    check: () => pingNow(),
    end() {
      release();
      close();
    },
  };
  socket.addEventListener("close", lose);
  socket.addEventListener("error", () => liveQueryLog("web wocket on error, message: "));
  socket.addEventListener("open", () => {
    liveQueryLog("web socket on open, authenticating");
    greeted = true;
    send({ tag: "Authenticate", headers });
  });
  socket.addEventListener("message", ({ data }) => {
    if (!ended) receive(String(data));
  });
  return connection;
}
