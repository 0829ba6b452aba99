import { array, bool, optional } from "../../core/schema.ts";
import type { Storage } from "../../core/storage.ts";
import { combine } from "../../fennic/dynamic.ts";
import type { Dynamic } from "../../fennic/dynamic.ts";
import { persistentRef } from "../../fennic/persistent.ts";
import type { Ref } from "../../fennic/ref.ts";
import { CashDrawerTrigger, FiscalConnection } from "../../model/fiscal/fiscalConnection.ts";

/** This terminal's fiscal device, and what it does by itself. */
export interface FiscalizationSettings {
  readonly connection: Ref<FiscalConnection | undefined>;
  /** Whether receipts are printed without being asked for. */
  readonly autoPrintEnabled: Ref<boolean>;
  /** Empty: the cash drawer never opens. */
  readonly cashDrawerOpenTriggers: Ref<readonly CashDrawerTrigger[]>;
}

export function loadFiscalizationSettings(storage: Storage): FiscalizationSettings {
  const triggers: readonly CashDrawerTrigger[] = [{ tag: "ReceiptPrintedTrigger" }];
  return {
    connection: persistentRef(optional(FiscalConnection), storage, "fiscalPrinter:connection", undefined),
    autoPrintEnabled: persistentRef(bool, storage, "fiscalPrinter:autoPrintEnabled", false),
    cashDrawerOpenTriggers: persistentRef(
      array(CashDrawerTrigger),
      storage,
      "fiscalPrinter:cashDrawerOpenTriggers",
      triggers,
    ),
  };
}

function hasCashDrawer(connection: FiscalConnection | undefined): boolean {
  switch (connection?.tag) {
    case "POSNET":
    case "Novitus":
    case "ElZab":
      return connection.cashDrawerEnabled ?? false;
    case "Dummy":
      return true;
    case "WKF":
    case undefined:
      return false;
  }
}
export const connectionCashDrawerEnabled = (connection: Dynamic<FiscalConnection | undefined>): Dynamic<boolean> =>
  connection.map(hasCashDrawer);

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
