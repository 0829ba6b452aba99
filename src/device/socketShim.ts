import { hostGlobals } from "./hostGlobals.ts";
import type { PlatformSocket, SocketAPI, SocketDescriptor } from "./hostGlobals.ts";

type Answer = (value: unknown) => void;

const [closed, opening, opened, closing] = [0, 1, 2, 3];
/** Names and numbers of the states, each by the other. */
const State = {
  CLOSED: closed,
  OPENING: opening,
  OPENED: opened,
  CLOSING: closing,
  [closed]: "CLOSED",
  [opening]: "OPENING",
  [opened]: "OPENED",
  [closing]: "CLOSING",
};

/** The phones' raw socket over the desktop application's. */
class DesktopSocket implements PlatformSocket {
  static readonly State = State;
  static api: SocketAPI;
  state = closed;
  onData: ((data: Uint8Array) => void) | undefined;
  onClose: ((hadError: boolean) => void) | undefined;
  onError: Answer | undefined;
  #socket!: SocketDescriptor;

  open(host: string, port: number, success?: () => void, failure?: Answer): void {
    if (this.state !== closed) return failure?.("Socket already opened");
    this.state = opening;
    this.#socket = DesktopSocket.api.open(
      host,
      port,
      () => {
        this.state = opened;
        success?.();
      },
      (error) => {
        this.state = closed;
        failure?.(error);
      },
      (data) => this.onData?.(data),
      (hadError) => {
        this.state = closed;
        this.onClose?.(hadError);
      },
      (error) => this.onError?.(error),
    );
  }
  write(data: Uint8Array, success?: () => void, failure?: Answer): void {
    DesktopSocket.api.write(this.#socket, data, success, failure);
  }
  shutdownWrite(success?: () => void, failure?: Answer): void {
    DesktopSocket.api.shutdownWrite(this.#socket, success, failure);
  }
  /** The state is closed once the desktop application reports it. */
  close(success?: () => void, failure?: Answer): void {
    if (this.state === closed) return success?.();
    this.state = closing;
    DesktopSocket.api.close(this.#socket, success, failure);
  }
}

/** Gives the page the `Socket` that phones bring. */
export function installSocketShim(api: SocketAPI): void {
  DesktopSocket.api = api;
  hostGlobals.Socket = DesktopSocket;
}
