/*
 * Lets the printer form try a fiscal printer that it has only just been given. For a connection
 * test, the entered connection goes into a ref, from which a runner is derived, and the general
 * machinery for fiscal actions then works with that runner. A non-fiscal printout takes a shorter
 * way and goes straight to the function that prints it.
 */
import type { MobileDevice } from "../../../device/mobileDevice.ts";
import { newRef } from "../../../fennic/ref.ts";
import type { FiscalConnection } from "../../../model/fiscal/fiscalConnection.ts";
import { connectionTestFiscalAction, loadFiscalDrivers } from "../../fiscal/fiscalActions.ts";
import { runFiscalAction } from "../../fiscal/runFiscalAction.ts";
import type { FiscalRunner } from "../../fiscal/runFiscalAction.ts";
import type { Session } from "../../session.ts";
import type { PrintService } from "../printService.ts";
import type { FiscalPrinterTrials } from "./printerForm.ts";

interface FiscalTrialsEnv extends Pick<Session, "openMessageBox"> {
  readonly device: Pick<MobileDevice, "bluetooth" | "fetch">;
  readonly print: Pick<PrintService, "legacyPrintSettings" | "lookupPrinter">;
}

/** Made with the form: the printer needn't be this terminal's fiscal device. */
export function fiscalPrinterTrials({ device, openMessageBox, print }: FiscalTrialsEnv): FiscalPrinterTrials {
  const tested = newRef<FiscalConnection | undefined>(undefined);
  // No connection, no runner. The drivers are loaded when an action runs, so that opening the form
  // doesn't wait for them.
  const runner = tested.dynamic.map(
    (connection): FiscalRunner | undefined =>
      connection &&
      (async (action, updateStatus, signal) => {
        const { runOnDevice } = await loadFiscalDrivers();
        const env = { device, lookupPrinter: print.lookupPrinter };
        return runOnDevice(env, connection, await action.tasks(), updateStatus, signal);
      }),
  );
  const run = runFiscalAction({ openMessageBox, runner, printerLock: print.legacyPrintSettings.printerLock });
  return {
    testConnection(connection) {
      // Has to come before the read below: the runner is derived from this ref, and the action
      // would otherwise go to the printer tested before, or to none.
      tested.write(connection);
      run.read()?.(connectionTestFiscalAction());
    },
    async printNonFiscal(...given) {
      // Imported on first use; later calls get the same module from the loader's cache.
      const { printNonFiscal } = await import("../fiscalDocuments.ts");
      return printNonFiscal(...given);
    },
  };
}
