import { AsyncLocalStorage } from "node:async_hooks";
import { EventEmitter } from "node:events";
import type { Socket } from "node:net";
import { vi } from "vitest";
import { makeBackend } from "../src/backend/backend.ts";
import type { Backend } from "../src/backend/backend.ts";
import { unexpected } from "../src/core/standIn.fixture.ts";
import { abortable, startTask } from "../src/core/task.ts";
import { hostTimer } from "../src/core/timer.ts";
import { nowUTCTime } from "../src/core/utcTime.ts";
import { hostGlobals } from "../src/device/hostGlobals.ts";
import type { PlatformSocket } from "../src/device/hostGlobals.ts";
import type { MobileDevice } from "../src/device/mobileDevice.ts";
import type { FiscalConnection } from "../src/model/fiscal/fiscalConnection.ts";
import { PrinterId } from "../src/model/ids.ts";
import { answerJsonRpc } from "./jsonRpc.ts";
import type { FiscalDeviceName } from "./printers/fiscalMemory.ts";
import { registerAccount } from "./printers/fiscalRegister.ts";
import type { HttpDevice } from "./printers/httpDevice.ts";
import { simulatedDeviceAt } from "./printers/tcpDevice.ts";
import { callerOfToken } from "./tokens.ts";
import type { World } from "./world.ts";

// For tests: windows of the program on several devices, all in this process and in its own time. What they do happens in the same
// order each time.

export interface AppWindow {
  /** Its windows share locks and storage. */
  readonly device: string;
  isOpen: boolean;
  /** What others get back when it closes. */
  readonly held: Set<() => void>;
}
/** The window whose code is running; none while the world outside has its turn. */
const running = new AsyncLocalStorage<AppWindow | undefined>();

export const newWindow = (device: string): AppWindow => ({ device, isOpen: true, held: new Set() });
export const inWindow = <T>(window: AppWindow, task: () => T): T => running.run(window, task);
/** In the middle of whatever it is doing: nothing that it waits for comes any more. */
export function closeWindow(window: AppWindow): void {
  window.isOpen = false;
  for (const release of window.held) release();
}

/** Everything that is waited for comes in this way. */
function later(ms: number, receiver: AppWindow | undefined, task: () => void): NodeJS.Timeout {
  return setTimeout(() => {
    if (receiver?.isOpen !== false) running.run(receiver, task);
  }, ms);
}
/** Has the world outside do something, so many milliseconds away. */
export function outside<T>(task: () => T | Promise<T>, there = 1, back = there): Promise<T> {
  const caller = running.getStore();
  return new Promise((resolve, reject) => {
    const act = async (): Promise<T> => task();
    later(there, undefined, () => {
      act().then(
        (value) => later(back, caller, () => resolve(value)),
        (error: Error) => later(back, caller, () => reject(error)),
      );
    });
  });
}

let time = 0;
interface Timeout {
  readonly at: number;
  readonly run: () => void;
}
/** The next one last. */
const timeouts: Timeout[] = [];
function startTimeout(run: () => void, ms = 0): Timeout {
  const timeout = { at: time + ms, run };
  const place = timeouts.findIndex(({ at }) => at <= timeout.at);
  timeouts.splice(place < 0 ? timeouts.length : place, 0, timeout);
  return timeout;
}
function endTimeout(timeout: Timeout | undefined): void {
  const place = timeout ? timeouts.indexOf(timeout) : -1;
  if (place >= 0) timeouts.splice(place, 1);
}
/** Lets time pass until it is so, or so many milliseconds are over; gives whether it is. */
export async function passTime(ms: number, isEnough: () => boolean = () => false): Promise<boolean> {
  for (const end = time + ms; ;) {
    await new Promise((resolve) => void setImmediate(resolve)); // all that can go on without time
    if (isEnough()) return true;
    const next = timeouts.at(-1);
    time = Math.min(next?.at ?? end, end);
    if (!next || next.at >= end) return false;
    timeouts.pop();
    next.run();
  }
}

export function endOf(task: Promise<unknown>): () => boolean {
  let isOver = false;
  const end = (): void => void (isOver = true);
  task.then(end, end);
  return () => isOver;
}
/** Lets time pass until the task has ended. */
export async function inTime<T>(task: Promise<T>): Promise<T> {
  await passTime(3_600_000, endOf(task));
  return task;
}

const turns = new Map<string, (() => void)[]>();
const locks = {
  request<T>(name: string, { signal }: { readonly signal: AbortSignal }, task: () => T | Promise<T>): Promise<T> {
    const owner = running.getStore()!;
    const key = `${owner.device} ${name}`;
    const queue = turns.get(key) ?? [];
    turns.set(key, queue);
    const run = async (): Promise<T> => task();
    if (!owner.isOpen) return new Promise(() => {});
    return new Promise((resolve, reject) => {
      const begin = (): void =>
        void later(0, owner, () => {
          signal.removeEventListener("abort", giveUp);
          void run().then(resolve, reject).finally(leave);
        });
      const leave = (): void => {
        owner.held.delete(leave);
        const place = queue.indexOf(begin);
        if (place >= 0) queue.splice(place, 1);
        if (place === 0) queue[0]?.();
      };
      owner.held.add(leave);
      const giveUp = (): void => {
        leave();
        reject(signal.reason as Error);
      };
      signal.addEventListener("abort", giveUp);
      if (queue.push(begin) === 1) begin();
    });
  },
};

/** One end of a connection, as Node's sockets are. */
class End extends EventEmitter {
  readonly #owner: AppWindow | undefined;
  other!: End;
  destroyed = false;
  constructor(owner: AppWindow | undefined) {
    super();
    this.#owner = owner;
  }
  get writable(): boolean {
    return !this.destroyed;
  }
  setNoDelay(): void {}
  write(bytes: Uint8Array): void {
    const { other } = this;
    later(1, other.#owner, () => other.destroyed || other.emit("data", Buffer.from(bytes)));
  }
  destroy(hadError = false): void {
    for (const end of [this, this.other]) {
      if (!end.destroyed) later(1, end.#owner, () => end.emit("close", hadError));
      end.destroyed = true;
    }
  }
  resetAndDestroy(): void {
    this.destroy(true);
  }
}

/** The desktop shell's TCP socket. Who connects to a device waits until it is free. */
class WindowSocket implements PlatformSocket {
  state = 0;
  onData?: (data: Uint8Array) => void;
  onClose?: (hadError: boolean) => void;
  readonly #owner = running.getStore()!;
  readonly #near = new End(this.#owner);
  readonly #given = new AbortController();

  open(host: string, port: number, success?: () => void): void {
    this.state = 1;
    const device = simulatedDeviceAt(host, port);
    const far = new End(undefined);
    [this.#near.other, far.other] = [far, this.#near];
    const hangUp = (): void => this.close();
    this.#owner.held.add(hangUp);
    void running.run(undefined, async () => {
      const leave = await device?.admit(this.#given.signal);
      if (this.#given.signal.aborted || !device) return leave?.();
      far.once("close", () => {
        this.#owner.held.delete(hangUp);
        leave!();
      });
      void device.serve(far as unknown as Socket);
      later(1, this.#owner, () => {
        this.state = 2;
        success?.();
      });
    });
    this.#near.on("data", (bytes: Buffer) => this.onData?.(bytes));
    this.#near.on("close", (hadError: boolean) => {
      this.state = 0;
      this.onClose?.(hadError);
    });
  }
  write(data: Uint8Array, success?: () => void, failure?: (error: unknown) => void): void {
    if (this.state !== 2) return failure?.("Socket isn't open");
    this.#near.write(data);
    later(1, this.#owner, () => success?.());
  }
  shutdownWrite(): void {}
  close(success?: () => void): void {
    this.#given.abort();
    later(2, undefined, () => this.#near.destroy());
    later(4, this.#owner, () => success?.());
  }
}

/** A terminal's calls, answered in this process. They may fare worse on their way. */
export function openBackend(
  world: World,
  token: string,
  way: (answer: () => Promise<Response>) => Promise<Response> = (answer) => outside(answer, 20),
): Backend {
  /** Node's own `Response` would give its text a moment later, in real time. */
  async function answer(body: string): Promise<Response> {
    const reply = await answerJsonRpc(callerOfToken(world, token)!, body);
    return { status: 200, text: async () => JSON.stringify(reply!.json) } as Response;
  }
  return makeBackend({
    locale: "PL",
    appVersion: "1",
    url: "",
    securityPolicy: "unrestricted",
    sessionId: "s",
    authToken: token,
    host: {
      fetch: (_, { body, signal }) =>
        abortable(
          way(() => answer(body as string)),
          signal!,
        ),
      openSocket: unexpected("openSocket"),
      timer: hostTimer,
      now: nowUTCTime,
      random: () => 0.5,
    },
  });
}

/** A fiscal device of that world, as a terminal is set to it. */
export function fiscalConnectionTo({ hardware }: World, name: FiscalDeviceName): FiscalConnection {
  const address = { host: "127.0.0.1", port: hardware.devices.get(name)!.port };
  if (name === "fiscalRegister") {
    const nonFiscalPrinter = { tag: "ManagedEscPosPrinterRef", contents: PrinterId(1) } as const;
    return { tag: "WKF", ...address, nonFiscalPrinter, auth: { ...registerAccount, vendorDeviceId: "t1" } };
  }
  const tag = ({ posnet: "POSNET", elzab: "ElZab", novitus: "Novitus" } as const)[name];
  return { tag, ...address, cashDrawerEnabled: true };
}
/** The host's way to its fiscal register. */
export const fetchFromRegister =
  ({ hardware }: World): MobileDevice["fetch"] =>
  async ({ method, url, body = "{}" }, signal) => {
    const register = hardware.devices.get("fiscalRegister") as HttpDevice;
    const request = { method: method === "FetchGet" ? "GET" : "POST", path: new URL(url).pathname, body };
    const answer = await abortable(
      outside(() => register.answer(request)),
      signal,
    );
    return answer ? { ok: true, value: { status: answer.status, text: answer.body } } : { ok: false, error: "Broken" };
  };

/** From now on the program's windows are those of this file, until `closeHost`. */
export function openHost(): void {
  time = Date.UTC(2025, 2, 5, 11);
  timeouts.length = 0;
  turns.clear();
  vi.spyOn(Date, "now").mockImplementation(() => time);
  vi.spyOn(hostTimer, "setTimeout").mockImplementation((ms, task) =>
    later(ms, running.getStore(), () => startTask(task)),
  );
  vi.stubGlobal("setTimeout", startTimeout);
  vi.stubGlobal("clearTimeout", endTimeout);
  vi.stubGlobal("navigator", { locks });
  hostGlobals.Socket = WindowSocket;
}
export function closeHost(): void {
  vi.unstubAllGlobals();
  vi.restoreAllMocks();
  delete hostGlobals.Socket;
}
