import { createServer } from "node:net";
import type { Server, Socket } from "node:net";
import { Device } from "./device.ts";

/** What a device does with the bytes of one connection. */
interface Receiver {
  readonly receive: (bytes: Uint8Array) => void;
  /** The connection has ended, perhaps in the middle of something. */
  readonly end: () => void;
}

// On the global scope, so that they are still known when the server has loaded this file anew.
const known = globalThis as { simulatedDevices?: Map<number, TcpDevice> };
const devices = (known.simulatedDevices ??= new Map<number, TcpDevice>());
const ownAddresses = ["localhost", "127.0.0.1", "::1"];

/** The simulated device behind an address, if there is one. */
export const simulatedDeviceAt = (host: string, port: number): TcpDevice | undefined =>
  ownAddresses.includes(host) ? devices.get(port) : undefined;

/** A device with a port on this machine. Like real printers it serves one connection, and the next ones wait. */
export class TcpDevice extends Device {
  readonly #connect: (send: (bytes: Uint8Array) => void) => Receiver;
  readonly #sockets = new Set<Socket>();
  #served: Promise<unknown> = Promise.resolve();
  #admitted: Promise<unknown> = Promise.resolve();

  constructor(port: number, connect: (send: (bytes: Uint8Array) => void) => Receiver) {
    super(port);
    this.#connect = connect;
  }
  protected newServer(): Server {
    return createServer((socket) => void this.serve(socket));
  }
  protected endConnections(): void {
    for (const socket of this.#sockets) socket.destroy();
  }
  override async open(): Promise<this> {
    await super.open();
    devices.set(this.port, this);
    return this;
  }
  override async close(): Promise<void> {
    if (devices.get(this.port) === this) devices.delete(this.port);
    await super.close();
  }

  /**
   * TCP connects before a device has a say. So a client of the simulator's own first waits here for its turn, and calls
   * the answer once its connection has ended.
   */
  async admit(signal: AbortSignal): Promise<() => void> {
    const before = this.#admitted;
    let leave = (): void => {};
    this.#admitted = Promise.all([before, new Promise<void>((resolve) => (leave = resolve))]);
    const givenUp = new Promise<void>((resolve) => signal.addEventListener("abort", () => resolve()));
    const late = new Promise((resolve) => setTimeout(resolve, this.strike("late")));
    await Promise.race([givenUp, Promise.all([before, late])]);
    if (signal.aborted) leave();
    return leave;
  }

  /** What happens at its port; tests without a network connect here. */
  async serve(socket: Socket): Promise<void> {
    this.#sockets.add(socket);
    socket.setNoDelay(); // a reply in pieces would wait for the receipt of the first
    socket.on("error", () => {}); // its close follows
    const before = this.#served;
    const closed = new Promise<void>((resolve) => {
      socket.once("close", () => {
        this.#sockets.delete(socket);
        resolve();
      });
    });
    this.#served = Promise.all([before, closed]);
    await before;
    if (socket.destroyed) return;
    const receiver = this.#connect((bytes) => {
      if (socket.writable) socket.write(bytes);
    });
    let left = this.faults.breakAfter ?? Infinity;
    socket.on("data", (bytes: Buffer) => {
      receiver.receive(bytes.subarray(0, left));
      left -= bytes.length;
      if (left > 0) return;
      this.strike("breakAfter");
      socket.resetAndDestroy();
    });
    void closed.then(receiver.end);
  }
}
