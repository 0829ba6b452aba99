import type { DeviceLink } from "./deviceTask.ts";
import type { ElzabLink } from "./elzab/elzabPrinter.ts";
import type { FiscalTaskResult } from "./outcome.ts";
import type { RegisterLink } from "./register/registerTasks.ts";
import type { DummyLink } from "./testPrinter.ts";

/** A device, while an action runs. */
export interface FiscalDevice<Link> {
  /** Runs a task over a connection of its own. Rejects with a `Refusal`, or with what else has ended it. */
  readonly connect: <T>(task: (link: Link) => Promise<T>) => Promise<T>;
  readonly updateStatus: (text: string) => void;
}
export type FiscalTask<Link> = (device: FiscalDevice<Link>, signal: AbortSignal) => Promise<FiscalTaskResult>;
/** One for each family of devices. */
export interface FiscalTasks {
  readonly posnet: FiscalTask<DeviceLink>;
  readonly novitus: FiscalTask<DeviceLink>;
  readonly elzab: FiscalTask<ElzabLink>;
  readonly wkf: FiscalTask<RegisterLink>;
  readonly dummy: FiscalTask<DummyLink>;
}
