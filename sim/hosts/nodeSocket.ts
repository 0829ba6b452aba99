/*
 * Gives the program a callback socket with a numeric state on top of Node's. A connection to a
 * simulated device first waits until that device admits it, while other addresses are connected to
 * at once. From then on Node's events move the state, and the close event gives the place at the
 * device back.
 */
import { connect } from "node:net";
import type { Socket } from "node:net";
import type { PlatformSocket } from "../../src/device/hostGlobals.ts";
import { simulatedDeviceAt } from "../printers/tcpDevice.ts";

/**
 * The positions are the numbers that `state` hands out, so their order matters.
 */
const [closed, opening, opened, closing] = [0, 1, 2, 3];

/** The raw socket of the phone apps and the desktop shell, over Node's. Tests set it as the page's `Socket`. */
export class NodeSocket implements PlatformSocket {
  onData: ((data: Uint8Array) => void) | undefined;
  onClose: ((hadError: boolean) => void) | undefined;
  onError: ((error: unknown) => void) | undefined;
  #state = closed;
  #socket: Socket | undefined;
  #waiting: AbortController | undefined;

  get state(): number {
    return this.#state;
  }

  open(host: string, port: number, success?: () => void, failure?: (error: unknown) => void): void {
    if (this.#state !== closed) return failure?.("Socket already opened");
    this.#state = opening;
    // `close` takes a missing socket to mean that the device hasn't admitted this one yet. A
    // socket left from an earlier connection would make it wait for a close event that has already
    // passed.
    this.#socket = undefined;
    const device = simulatedDeviceAt(host, port);
    if (device === undefined) return this.#connect(host, port, () => {}, success, failure);
    // The callback checks this constant, not the field: closing and opening again puts a new
    // controller into the field, while the old wait must stay aborted.
    const waiting = (this.#waiting = new AbortController());
    void device.admit(waiting.signal).then((leave) => {
      if (!waiting.signal.aborted) this.#connect(host, port, leave, success, failure);
    });
  }

  #connect(
    host: string,
    port: number,
    ended: () => void,
    success: (() => void) | undefined,
    failure: ((error: unknown) => void) | undefined,
  ): void {
    const socket = (this.#socket = connect({ host, port }));
    let hasOpened = false;
    socket.on("connect", () => {
      hasOpened = true;
      this.#state = opened;
      success?.();
    });
    // Copied into a plain Uint8Array, since Node's Buffer has methods of the same name that behave
    // differently.
    socket.on("data", (data: Buffer) => this.onData?.(new Uint8Array(data)));
    socket.on("error", ({ message }) => {
      // Before the connection stands, an error is the failure of `open`. Afterwards it goes to
      // `onError`, and the state changes only with the close event that follows.
      if (hasOpened) return this.onError?.(message);
      this.#state = closed;
      failure?.(message);
    });
    socket.on("close", (hadError) => {
      this.#state = closed;
      // Node sends the close event after errors too, so the place is also given back when
      // connecting has failed.
      ended();
      if (hasOpened) this.onClose?.(hadError);
    });
  }

  write(data: Uint8Array, success?: () => void, failure?: (error: unknown) => void): void {
    if (this.#state !== opened) return failure?.("Socket isn't open");
    this.#socket!.write(data, (error) => (error ? failure?.(error.message) : success?.()));
  }

  shutdownWrite(success?: () => void, failure?: (error: unknown) => void): void {
    if (this.#state !== opened) return failure?.("Socket isn't open");
    this.#socket!.end(success);
  }

  /** What has been written still goes out. */
  close(success?: () => void): void {
    if (this.#state === closed) return success?.();
    const wasOpen = this.#state === opened;
    this.#waiting?.abort();
    if (this.#socket === undefined) {
      this.#state = closed;
      return success?.();
    }
    this.#state = closing;
    // Added after the listener in `#connect`, so the state is already closed when `success` runs.
    this.#socket.once("close", () => success?.());
    if (wasOpen) this.#socket.destroySoon();
    else this.#socket.destroy();
  }
}
