import type { Storage } from "../../../core/storage.ts";
import { combine } from "../../../fennic/dynamic.ts";
import type { Dynamic } from "../../../fennic/dynamic.ts";
import { persistentRef } from "../../../fennic/persistent.ts";
import type { Ref } from "../../../fennic/ref.ts";
import type { BluetoothDeviceInfo, DesktopPrinterInfo, PrintBackend } from "../../../model/printing/hostPrinters.ts";
import { userItems } from "../../../model/storedItems.ts";
import { newPrinterLock } from "../../../printers/printerLock.ts";
import type { PrinterLock } from "../../../printers/printerLock.ts";

/** How this device prints for staff whose printers the backend doesn't keep. */
export interface LegacyPrintSettings {
  readonly printBackend: Ref<PrintBackend | undefined>;
  /** What the host offers. */
  readonly availableBackends: readonly PrintBackend[];
  readonly selectedBluetoothPrinter: Ref<BluetoothDeviceInfo | undefined>;
  /** Absent: the system's default printer. */
  readonly selectedElectronPrinter: Ref<DesktopPrinterInfo | undefined>;
  readonly autoPrintAfterAccept: Ref<boolean>;
  readonly numCopies: Ref<number>;
  readonly printInvoices: Ref<boolean>;
  readonly invoicesNumCopies: Ref<number>;
  /** Held by a print of this device and by actions of its fiscal printer. */
  readonly printerLock: PrinterLock;
}

export function loadLegacyPrintSettings(
  availableBackends: readonly PrintBackend[],
  storage: Storage,
): LegacyPrintSettings {
  return {
    printBackend: persistentRef({ ...userItems.printer, initial: availableBackends[0] }, storage),
    availableBackends,
    selectedBluetoothPrinter: persistentRef(userItems["print:printer"], storage),
    selectedElectronPrinter: persistentRef(userItems["print:printer:electron"], storage),
    autoPrintAfterAccept: persistentRef(userItems["print:autoPrint"], storage),
    numCopies: persistentRef(userItems["print:numCopiesKey"], storage),
    printInvoices: persistentRef(userItems["print:printInvoices"], storage),
    invoicesNumCopies: persistentRef(userItems["print:invoicesNumCopiesKey"], storage),
    printerLock: newPrinterLock(),
  };
}

export const legacyPrintBackendReady = (settings: LegacyPrintSettings): Dynamic<boolean> =>
  combine(settings.printBackend.dynamic, settings.selectedBluetoothPrinter.dynamic, (backend, bluetoothPrinter) =>
    backend?.tag === "BluetoothPrinter" ? bluetoothPrinter !== undefined : backend !== undefined,
  );
