import type { Result } from "../core/result.ts";
import type { FiscalConnection } from "../model/fiscal/fiscalConnection.ts";
import type { PrintCommand } from "../model/printing/printCommand.ts";
import type { Driver, FiscalTasks, PaperEnv } from "./driver.ts";
import { makes } from "./makes.ts";
import type { FiscalPrinterConnection } from "./makes.ts";
import { Refusal } from "./outcome.ts";
import type { FiscalTaskError, FiscalTaskResult } from "./outcome.ts";

/** Runs the task of the device's make. */
export async function runOnDevice(
  env: PaperEnv,
  connection: FiscalConnection,
  tasks: FiscalTasks,
  updateStatus: (text: string) => void,
  signal: AbortSignal,
): Promise<FiscalTaskResult> {
  // The driver is that of the connection's tag.
  const driver = (await makes[connection.tag].load()) as Driver<FiscalConnection & PaperEnv>;
  const device = {
    updateStatus,
    address: connection.tag === "Dummy" ? "" : `${connection.host}:${connection.port}`,
    async connect<T>(task: (link: never) => Promise<T>): Promise<T> {
      const outcome = await driver.run({ ...connection, ...env }, updateStatus, task, signal);
      if (!outcome.ok) throw new Refusal(outcome.error);
      return outcome.value;
    },
  };
  return tasks(driver)(device, signal);
}

/** Prints a document once. It waits until the printer has done with receipts and whatever else it is at. */
export async function printNonFiscal(
  connection: FiscalPrinterConnection,
  document: readonly PrintCommand[],
  signal: AbortSignal,
): Promise<Result<void, FiscalTaskError>> {
  const driver = await makes[connection.tag].load();
  return driver.run(
    connection,
    () => {},
    (link) => driver.printDocument(link, document),
    signal,
  );
}
