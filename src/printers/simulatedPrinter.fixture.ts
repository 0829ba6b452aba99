import { afterEach, beforeEach, vi } from "vitest";
import { NodeSocket } from "../../sim/hosts/nodeSocket.ts";
import type { Faults } from "../../sim/printers/device.ts";
import type { TcpDevice } from "../../sim/printers/tcpDevice.ts";
import { emptyWorld } from "../../sim/world.ts";
import type { World } from "../../sim/world.ts";
import type { Result } from "../core/result.ts";
import { startTask } from "../core/task.ts";
import { hostTimer } from "../core/timer.ts";
import { AccountId } from "../core/uuid.ts";
import { hostGlobals } from "../device/hostGlobals.ts";
import type { MobileDevice } from "../device/mobileDevice.ts";
import { fetchResult } from "../device/nativeFetch.ts";
import type { TcpAddress } from "../device/tcpSocket.ts";
import type { FiscalTaskError } from "./outcome.ts";

/** As a host's native code does it. */
export const fetchNatively: MobileDevice["fetch"] = ({ method, url, body = "{}" }, running) => {
  const answer = fetch(url, method === "FetchGet" ? {} : { method: "POST", body });
  return fetchResult(
    answer.then(async (response) => ({ status: response.status, text: await response.text() })),
    running,
  );
};

type Runner<Link> = <T>(
  address: TcpAddress,
  updateStatus: (text: string) => void,
  task: (link: Link) => Promise<T>,
  signal: AbortSignal,
) => Promise<Result<T, FiscalTaskError>>;

/** A new printer for each test of a driver, at the other end of a real connection. */
export class SimulatedPrinter<Link> {
  readonly #runner: Runner<Link>;
  /** What staff have seen of the running tasks. */
  readonly seen: string[] = [];
  world!: World;
  device!: TcpDevice;

  constructor(runner: Runner<Link>, start: (world: World) => Promise<TcpDevice>) {
    this.#runner = runner;
    beforeEach(async () => {
      for (const level of ["log", "info", "error"] as const) vi.spyOn(console, level).mockReturnValue();
      hostGlobals.Socket = NodeSocket;
      this.seen.length = 0;
      this.world = emptyWorld({}, AccountId(1));
      this.device = await start(this.world);
    });
    afterEach(async () => {
      vi.restoreAllMocks();
      delete hostGlobals.Socket;
      await this.device.close();
    });
  }

  /** What the task gives, or why it failed: the message and the detail that staff see, or what was raised. */
  async run<T>(task: (link: Link) => Promise<T>): Promise<T | string> {
    const address = { host: "127.0.0.1", port: this.device.port };
    const { signal } = new AbortController();
    try {
      const result = await this.#runner(address, (text) => void this.seen.push(text), task, signal);
      return result.ok ? result.value : `${result.error.message} ${result.error.error}`;
    } catch (error) {
      return (error as Error).message;
    }
  }

  /** A silence lasts for one command, and whoever waits for its reply gives up at once. */
  async setFaults(faults: Partial<Faults>): Promise<void> {
    await this.device.setFaults(faults.silent === undefined ? faults : { ...faults, times: 1 });
    if (faults.silent === undefined) return;
    const { setTimeout: inTime } = hostTimer;
    const giveUp = (task: Parameters<typeof inTime>[1]): void => {
      if (this.device.faults.silent === undefined) startTask(task);
    };
    vi.spyOn(hostTimer, "setTimeout").mockImplementation((limit, task) =>
      limit > 3000 ? setInterval(giveUp, 2, task) : inTime(limit, task),
    );
  }
}
