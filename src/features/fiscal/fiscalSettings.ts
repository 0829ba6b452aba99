import type { Storage } from "../../core/storage.ts";
import { combine } from "../../fennic/dynamic.ts";
import type { Dynamic } from "../../fennic/dynamic.ts";
import { persistentRef } from "../../fennic/persistent.ts";
import type { Ref } from "../../fennic/ref.ts";
import type { CashDrawerTrigger, FiscalConnection } from "../../model/fiscal/fiscalConnection.ts";
import { userItems } from "../../model/storedItems.ts";
import { isFiscalPrinter } from "../../printers/makes.ts";

/** This terminal's fiscal device, and what it does by itself. */
export interface FiscalizationSettings {
  readonly connection: Ref<FiscalConnection | undefined>;
  /** Whether receipts are printed without being asked for. */
  readonly autoPrintEnabled: Ref<boolean>;
  /** Empty: the cash drawer never opens. */
  readonly cashDrawerOpenTriggers: Ref<readonly CashDrawerTrigger[]>;
}

export const loadFiscalizationSettings = (storage: Storage): FiscalizationSettings => ({
  connection: persistentRef(userItems["fiscalPrinter:connection"], storage),
  autoPrintEnabled: persistentRef(userItems["fiscalPrinter:autoPrintEnabled"], storage),
  cashDrawerOpenTriggers: persistentRef(userItems["fiscalPrinter:cashDrawerOpenTriggers"], storage),
});

function hasCashDrawer(connection: FiscalConnection): boolean {
  return isFiscalPrinter(connection) ? (connection.cashDrawerEnabled ?? false) : connection.tag === "Dummy";
}
export const connectionCashDrawerEnabled = (connection: Dynamic<FiscalConnection | undefined>): Dynamic<boolean> =>
  connection.map((device) => device !== undefined && hasCashDrawer(device));

/** Whether the cash drawer opens at that moment. */
export const shouldOpenCashDrawer = (
  trigger: CashDrawerTrigger,
  { connection, cashDrawerOpenTriggers }: FiscalizationSettings,
): Dynamic<boolean> =>
  combine(
    connectionCashDrawerEnabled(connection.dynamic),
    cashDrawerOpenTriggers.dynamic,
    (isEnabled, triggers) => isEnabled && triggers.some(({ tag }) => tag === trigger.tag),
  );
