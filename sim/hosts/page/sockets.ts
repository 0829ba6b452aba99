import type { PlatformSocket, SocketAPI, SocketDescriptor } from "../../../src/device/hostGlobals.ts";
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
  const fail = (error: string): void => {
    for (const write of writes.splice(0)) write.failure?.(error);
    if (state === "opened") return onError(error);
    if (state === "opening") failure(error);
    state = "failed";
  };
  socket.addEventListener("message", ({ data }: MessageEvent<string | ArrayBuffer>) => {
    if (typeof data !== "string") return onData(new Uint8Array(data));
    if (data === "written") return writes.shift()?.success?.();
    if (data !== "opened") return fail(data.replace("error ", ""));
    state = "opened";
    success();
  });
  socket.addEventListener("close", ({ code }) => {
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
    connectionOf(descriptor).socket.send("end");
    success?.();
  },
  close(descriptor, success) {
    const { socket } = connectionOf(descriptor);
    if (socket.readyState === WebSocket.CLOSED) return success?.();
    socket.addEventListener("close", () => success?.());
    socket.close();
  },
};

/** The phones' socket plugin. */
export class PhoneSocket implements PlatformSocket {
  state = 0;
  onData: ((data: Uint8Array) => void) | undefined;
  onClose: ((hadError: boolean) => void) | undefined;
  onError: Failure;
  #descriptor: SocketDescriptor | undefined;

  open(host: string, port: number, success?: () => void, failure?: Failure): void {
    if (this.state !== 0) return failure?.("Socket already opened");
    this.state = 1;
    this.#descriptor = socketApi.open(
      host,
      port,
      () => {
        this.state = 2;
        success?.();
      },
      (error) => {
        this.state = 0;
        failure?.(error);
      },
      (data) => this.onData?.(data),
      (hadError) => {
        this.state = 0;
        this.onClose?.(hadError);
      },
      (error) => this.onError?.(error),
    );
  }
  write(data: Uint8Array, success?: () => void, failure?: Failure): void {
    if (this.#descriptor === undefined) return failure?.("Socket isn't open");
    socketApi.write(this.#descriptor, data, success, failure);
  }
  shutdownWrite(success?: () => void, failure?: Failure): void {
    if (this.#descriptor === undefined) return failure?.("Socket isn't open");
    socketApi.shutdownWrite(this.#descriptor, success, failure);
  }
  close(success?: () => void, failure?: Failure): void {
    if (this.#descriptor === undefined || this.state === 0) return success?.();
    this.state = 3;
    socketApi.close(this.#descriptor, success, failure);
  }
}
