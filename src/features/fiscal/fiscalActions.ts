import type { Day } from "../../core/day.ts";
import { text } from "../../fennic/dom/builder.ts";
import type { PlainKey } from "../../i18n/keys.ts";
import { translateText } from "../../i18n/texts.ts";
import type { Driver, FiscalTasks } from "../../printers/driver.ts";
import { makes } from "../../printers/makes.ts";
import { testPrintout } from "../../printers/testPrintout.ts";
import { iconDone } from "../../ui/icons.ts";
import type { PrintableReceipt } from "./receiptAction.ts";
import type { OwedReceiptsEnv } from "./resumeReceipts.ts";
import { outcomeRow } from "./statusDialog.ts";

// What the terminal can ask of its fiscal device, of whatever make that is.

const loadReceiptAction = () => import("./receiptAction.ts");
/** Fetches it ahead with the devices' own languages, so that receipts need no network. */
export async function loadFiscalParts(): Promise<void> {
  await Promise.all([loadReceiptAction(), ...Object.values(makes).map(({ load }) => load())]);
}

export interface FiscalAction {
  readonly title: string;
  /** Else it runs silently, and only a failure is shown. */
  readonly showStatusModalDialog: boolean;
  /** Asked for at each run. */
  readonly tasks: () => Promise<FiscalTasks>;
}

/** All that it does, it does over one connection. A message stays to be read. */
const action = (
  title: PlainKey,
  task: (driver: Driver<never>, link: never) => Promise<unknown>,
  message?: PlainKey,
): FiscalAction => ({
  title: translateText(title),
  showStatusModalDialog: true,
  async tasks() {
    return (driver) => async (device) => {
      await device.connect((link) => task(driver, link));
      if (message === undefined) return { tag: "ResultNone" };
      return { tag: "ResultContent", content: () => outcomeRow(iconDone, () => text(translateText(message))) };
    };
  },
});

export const testPrintoutFiscalAction = (): FiscalAction =>
  action("views.settings.testPrintout", (driver, link) => driver.printDocument(link, testPrintout().document));
export const openCashDrawerFiscalAction = (): FiscalAction => ({
  ...action("print.tasks.openCashDrawer", (driver, link) => driver.openCashDrawer(link)),
  showStatusModalDialog: false,
});
export const dailyReportFiscalAction = (day: Day): FiscalAction =>
  action("print.tasks.dailyReport", (driver, link) => driver.dailyReport(link, day));
export const connectionTestFiscalAction = (): FiscalAction =>
  action(
    "print.testing.connectionTest",
    (driver, link) => driver.testConnection(link),
    "print.messages.everythingIsFine",
  );
export const cancelTransactionFiscalAction = (): FiscalAction =>
  action(
    "print.tasks.cancelingTransaction",
    (driver, link) => driver.cancelReceipt(link),
    "print.messages.currentTransactionCanceled",
  );

/** For a receipt that the program has left open when it was closed. */
export const clearOpenFiscalAction = ({ owedWork }: OwedReceiptsEnv): FiscalAction => ({
  title: translateText("print.tasks.cancelingTransaction"),
  showStatusModalDialog: false,
  tasks: async () => (await loadReceiptAction()).clearingTasks(owedWork),
});

/** Issues one receipt. What its runs have come to stays known from one to the next. */
export function receiptFiscalAction(env: OwedReceiptsEnv, printable: PrintableReceipt): FiscalAction {
  let tasks: FiscalTasks | undefined;
  return {
    title: translateText("print.tasks.fiscalizingTheOrder"),
    showStatusModalDialog: true,
    tasks: async () => (tasks ??= (await loadReceiptAction()).receiptTasks(env, printable)),
  };
}
