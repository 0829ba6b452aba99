/*
 * Gives the page raw TCP sockets by way of one WebSocket for each connection. Binary frames carry
 * data in both directions, while text frames carry control: `opened`, `written` and errors come
 * in, `end` goes out. Each connection keeps a queue of its unconfirmed writes, which `write` fills
 * and the message handler of `openTunnel` empties.
 */
import type { SocketAPI, SocketDescriptor } from "../../../src/device/hostGlobals.ts";
import { simulatorSocket } from "./link.ts";

type Failure = ((error: unknown) => void) | undefined;
interface Write {
  readonly success: (() => void) | undefined;
  readonly failure: Failure;
}
interface Connection {
  readonly socket: WebSocket;
  readonly writes: Write[];
}
/**
 * The descriptor is opaque to callers; behind it is the `Connection` that `openTunnel` returned.
 */
const connectionOf = (descriptor: SocketDescriptor): Connection => descriptor as unknown as Connection;

type Handlers = Parameters<SocketAPI["open"]> extends readonly [unknown, unknown, ...infer H] ? H : never;

/** TCP through the simulator, which opens the true connection. */
export function openTunnel(
  address: { readonly [name: string]: string },
  ...[success, failure, onData, onClose, onError]: Handlers
): SocketDescriptor {
  const socket = simulatorSocket("tcp", address);
  socket.binaryType = "arraybuffer";
  const writes: Write[] = [];
  let state: "opening" | "opened" | "failed" = "opening";
  // Fails the waiting writes first, then tells the owner. Before opening, `failure` is called just
  // once, since the state then becomes `failed` and the close that follows stays silent. After
  // opening the state stays, so `onClose` still comes after `onError`.
  const fail = (error: string): void => {
    for (const write of writes.splice(0)) write.failure?.(error);
    if (state === "opened") return onError(error);
    if (state === "opening") failure(error);
    state = "failed";
  };
  socket.addEventListener("message", ({ data }: MessageEvent<string | ArrayBuffer>) => {
    if (typeof data !== "string") return onData(new Uint8Array(data));
    // Confirmations name no write, so each belongs to the oldest one waiting.
    if (data === "written") return writes.shift()?.success?.();
    if (data !== "opened") return fail(data.replace("error ", ""));
    state = "opened";
    success();
  });
  socket.addEventListener("close", ({ code }) => {
    // The flag says whether the close was an error: 1000 and 1005, a close without a code, give
    // false, while 1006 or 1011 give true.
    if (state === "opened") onClose(code !== 1000 && code !== 1005);
    else fail("The connection was closed");
  });
  return { socket, writes } satisfies Connection as unknown as SocketDescriptor;
}

/** The desktop shell's raw sockets. */
export const socketApi: SocketAPI = {
  open: (host, port, ...handlers) => openTunnel({ host, port: String(port) }, ...handlers),
  write(descriptor, data, success, failure) {
    const { socket, writes } = connectionOf(descriptor);
    if (socket.readyState !== WebSocket.OPEN) return failure?.("Socket isn't open");
    writes.push({ success, failure });
    socket.send(new Uint8Array(data));
  },
  shutdownWrite(descriptor, success) {
    // Ends only the writing; the WebSocket stays open and data can still arrive.
    connectionOf(descriptor).socket.send("end");
    success?.();
  },
  close(descriptor, success) {
    const { socket } = connectionOf(descriptor);
    // A closed socket sends no further `close` event, so waiting for one would never end.
    if (socket.readyState === WebSocket.CLOSED) return success?.();
    socket.addEventListener("close", () => success?.());
    socket.close();
  },
};
