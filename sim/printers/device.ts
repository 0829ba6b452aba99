import type { Server } from "node:net";
import { ownPort } from "../ownPort.ts";

/** What can be wrong with a device. */
export interface Faults {
  /** The port is closed. */
  readonly off: boolean;
  /** Connections open so many milliseconds later. */
  readonly late: number;
  /** A connection breaks after so many bytes. */
  readonly breakAfter: number | undefined;
  /** After so many times the device works again. */
  readonly times: number | undefined;

  // Fiscal printers. Commands go by their own names: trline, LIT, paragon.
  /** The command takes effect, but no reply comes. */
  readonly silent: string | undefined;
  readonly refuse: { readonly command: string; readonly code: number } | undefined;
  /** The command takes effect, but its reply can't be read. */
  readonly garbled: string | undefined;
  /** The command takes effect, but its reply comes when the terminal has given it up. */
  readonly slow: string | undefined;
  readonly noPaper: boolean;
  /** Somebody has left a receipt open. */
  readonly receiptOpen: boolean;
  readonly noDrawer: boolean;

  // The virtual cash register
  /** The HTTP status of all answers. */
  readonly status: number | undefined;
  readonly offline: boolean;
  /** Receipts end as cancelled ones. */
  readonly cancelled: boolean;
  /** Answers lack what the receipt printer shall print. */
  readonly withoutPieces: boolean;
  /** The tax repository doesn't take the daily report. */
  readonly reportRefused: boolean;
}
export const noFaults: Faults = {
  off: false,
  late: 0,
  breakAfter: undefined,
  times: undefined,
  silent: undefined,
  refuse: undefined,
  garbled: undefined,
  slow: undefined,
  noPaper: false,
  receiptOpen: false,
  noDrawer: false,
  status: undefined,
  offline: false,
  cancelled: false,
  withoutPieces: false,
  reportRefused: false,
};

/** What is wrong, in words. */
export function faultTexts(faults: Faults): readonly string[] {
  const { late, breakAfter, silent, refuse, garbled, slow, status, times } = faults;
  const texts = [
    faults.off && "off",
    late > 0 && `${late} ms late`,
    breakAfter !== undefined && `breaks off after ${breakAfter} bytes`,
    silent !== undefined && `doesn't reply to ${silent}`,
    refuse && `refuses ${refuse.command} with ${refuse.code}`,
    garbled !== undefined && `garbles the reply to ${garbled}`,
    slow !== undefined && `replies to ${slow} after 20 s`,
    faults.noPaper && "no paper",
    faults.receiptOpen && "somebody has left a receipt open",
    faults.noDrawer && "no drawer",
    status !== undefined && `answers with status ${status}`,
    faults.offline && "not online",
    faults.cancelled && "cancels receipts",
    faults.withoutPieces && "gives nothing to print",
    faults.reportRefused && "its reports aren't taken",
  ].flatMap((text) => text || []);
  return times === undefined || texts.length === 0 ? texts : [...texts, times === 1 ? "once" : `${times} times`];
}

/** Something with a port on this machine. */
export abstract class Device {
  #faults = noFaults;
  #server: Server | undefined;
  #port: number;

  /** With port 0 it gets one at the first `open`. */
  constructor(port: number) {
    this.#port = port;
  }
  get port(): number {
    return this.#port;
  }
  protected abstract newServer(): Server;
  protected abstract endConnections(server: Server): void;

  /** Fails when the port is in use. */
  async open(): Promise<this> {
    this.#port ||= await ownPort(); // also when it is switched off and on again
    const server = this.newServer();
    await new Promise<void>((resolve, reject) => {
      server.once("error", reject);
      server.listen(this.#port, "127.0.0.1", resolve);
    });
    this.#server = server;
    return this;
  }
  async close(): Promise<void> {
    const server = this.#server;
    if (server === undefined) return;
    this.#server = undefined;
    const closed = new Promise((resolve) => server.close(resolve));
    this.endConnections(server);
    await closed;
  }

  get faults(): Faults {
    return this.#faults;
  }
  /** All others end. */
  async setFaults(faults: Partial<Faults>): Promise<void> {
    this.#faults = { ...noFaults, ...faults };
    if (this.#faults.off) await this.close();
    else if (!this.#server) await this.open();
  }
  /** What is wrong in this way. If something is, that was one of the `times`. */
  strike<F extends keyof Faults>(name: F): Faults[F] {
    const { [name]: fault, times } = this.#faults;
    if (fault && times !== undefined) this.#faults = times > 1 ? { ...this.#faults, times: times - 1 } : noFaults;
    return fault;
  }
}
