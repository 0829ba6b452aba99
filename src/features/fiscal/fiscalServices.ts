import type { Backend } from "../../backend/backend.ts";
import type { Storage } from "../../core/storage.ts";
import { combine } from "../../fennic/dynamic.ts";
import type { Dynamic } from "../../fennic/dynamic.ts";
import type { CashDrawerTrigger, WkfAuth } from "../../model/fiscal/fiscalConnection.ts";
import type { StaffInfo } from "../../model/staff/staffInfo.ts";
import { clearOpenFiscalAction, openCashDrawerFiscalAction, receiptFiscalAction } from "./fiscalActions.ts";
import { shouldOpenCashDrawer } from "./fiscalSettings.ts";
import type { FiscalizationSettings } from "./fiscalSettings.ts";
import type { PrintableReceipt } from "./receiptAction.ts";
import { wkfAuthConfiguration } from "./registerConfiguration.ts";
import type { OwedReceiptsEnv } from "./resumeReceipts.ts";
import { resumeReceipts } from "./resumeReceipts.ts";
import { runActionsOn } from "./runFiscalAction.ts";
import type { DeviceEnv, RunFiscalAction } from "./runFiscalAction.ts";

/** What screens ask of the fiscal device. Whatever runs is absent while there is none. */
export interface FiscalServices {
  readonly posTaskCb: RunFiscalAction;
  readonly printReceipt: Dynamic<((receipt: PrintableReceipt) => void) | undefined>;
  /** Whether a finished order gets its receipt without being asked for. */
  readonly receiptAutoPrintD: Dynamic<boolean>;
  readonly openCashDrawerOnReceiptPrintD: Dynamic<boolean>;
  /** To be run after an order has been archived. */
  readonly mArchivedOpenCashDrawerD: Dynamic<(() => void) | undefined>;
  /** For the button of the navigation. */
  readonly mOpenCashDrawerD: Dynamic<(() => void) | undefined>;
  /** The virtual cash register: whether it is the device, and whether it has a printer. */
  readonly wkf: Dynamic<{ readonly enabled: boolean; readonly withPrinter: boolean }>;
  /** What such a register accepts this terminal by. */
  readonly wkfAuth: Dynamic<WkfAuth | undefined>;
  readonly fiscalPrinterConfigured: Dynamic<boolean>;
}

interface FiscalServicesEnv extends OwedReceiptsEnv, DeviceEnv {
  readonly backend: Pick<Backend, "getOrderDetails" | "getWkfConfig" | "setOrderReceiptInfo">;
  readonly fiscalizationSettings: FiscalizationSettings;
  readonly sessionId: string;
  readonly staffInfo: Pick<StaffInfo, "isOrderManager" | "restaurants">;
  readonly userStorage: Storage;
}

/** Made once for a session. */
export function newFiscalServices(env: FiscalServicesEnv): FiscalServices {
  const { fiscalizationSettings, staffInfo } = env;
  const { autoPrintEnabled, connection } = fiscalizationSettings;
  const posTaskCb = runActionsOn(env, connection.dynamic);
  resumeReceipts(env);
  env.owedWork.openReceipts.forEachLeft(() => posTaskCb.read()?.(clearOpenFiscalAction(env)));
  const opensDrawer = (tag: CashDrawerTrigger["tag"]): Dynamic<(() => void) | undefined> =>
    combine(posTaskCb, shouldOpenCashDrawer({ tag }, fiscalizationSettings), (run, isOn) =>
      run && isOn ? () => run(openCashDrawerFiscalAction()) : undefined,
    );
  return {
    posTaskCb,
    printReceipt: posTaskCb.map((run) => run && ((receipt) => run(receiptFiscalAction(env, receipt)))),
    receiptAutoPrintD: autoPrintEnabled.dynamic,
    openCashDrawerOnReceiptPrintD: shouldOpenCashDrawer({ tag: "ReceiptPrintedTrigger" }, fiscalizationSettings),
    mArchivedOpenCashDrawerD: opensDrawer("OrderArchivedTrigger"),
    mOpenCashDrawerD: opensDrawer("ButtonClickedTrigger"),
    wkf: connection.dynamic.map((target) => ({
      enabled: target?.tag === "WKF",
      withPrinter: target?.tag === "WKF" && target.nonFiscalPrinter !== undefined,
    })),
    wkfAuth: wkfAuthConfiguration({
      ...env,
      fiscalizationEnabled: staffInfo.restaurants.some((one) => one.fiscalizationEnabled),
    }),
    fiscalPrinterConfigured: connection.dynamic.map((target) => target !== undefined),
  };
}
