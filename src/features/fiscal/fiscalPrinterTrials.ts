import { newRef } from "../../fennic/ref.ts";
import type { FiscalConnection } from "../../model/fiscal/fiscalConnection.ts";
import { printNonFiscal } from "../../printers/runOnDevice.ts";
import { connectionTestFiscalAction } from "./fiscalActions.ts";
import { runActionsOn } from "./runFiscalAction.ts";
import type { DeviceEnv } from "./runFiscalAction.ts";

/** For the form of a printer, and made with it: the printer needn't be this terminal's fiscal device. */
export function fiscalPrinterTrials(env: DeviceEnv) {
  const tested = newRef<FiscalConnection | undefined>(undefined);
  const run = runActionsOn(env, tested.dynamic);
  return {
    testConnection(connection: FiscalConnection): void {
      tested.write(connection);
      run.read()?.(connectionTestFiscalAction());
    },
    printNonFiscal,
  };
}
