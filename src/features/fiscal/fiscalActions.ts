import type { Day } from "../../core/day.ts";
import type { PlainKey } from "../../i18n/keys.ts";
import { translateText } from "../../i18n/texts.ts";
import type { FiscalTasks } from "./fiscalTask.ts";
import type { PrintableReceipt, ReceiptEnv } from "./receiptAction.ts";

// What the terminal can ask of its fiscal device. The devices' own languages load when the first of this is asked.

export const loadFiscalDrivers = () => import("./fiscalDrivers.ts");
const loadReceiptAction = () => import("./receiptAction.ts");
/** Fetches them ahead, so that receipts need no network. */
export async function loadFiscalParts(): Promise<void> {
  await Promise.all([loadFiscalDrivers(), loadReceiptAction()]);
}
type Drivers = Awaited<ReturnType<typeof loadFiscalDrivers>>;

export interface FiscalAction {
  readonly title: string;
  /** Else it runs silently, and only a failure is shown. */
  readonly showStatusModalDialog: boolean;
  /** Asked for at each run. */
  readonly tasks: () => Promise<FiscalTasks>;
}
const action = (title: PlainKey, tasks: (drivers: Drivers) => FiscalTasks): FiscalAction => ({
  title: translateText(title),
  showStatusModalDialog: true,
  tasks: async () => tasks(await loadFiscalDrivers()),
});

export const testPrintoutFiscalAction = (): FiscalAction =>
  action("views.settings.testPrintout", (drivers) => drivers.testPrintoutTasks());
export const openCashDrawerFiscalAction = (): FiscalAction => ({
  ...action("print.tasks.openCashDrawer", (drivers) => drivers.openCashDrawerTasks),
  showStatusModalDialog: false,
});
export const dailyReportFiscalAction = (day: Day): FiscalAction =>
  action("print.tasks.dailyReport", (drivers) => drivers.dailyReportTasks(day));
export const connectionTestFiscalAction = (): FiscalAction =>
  action("print.testing.connectionTest", (drivers) => drivers.connectionTestTasks);
export const cancelTransactionFiscalAction = (): FiscalAction =>
  action("print.tasks.cancelingTransaction", (drivers) => drivers.cancelTransactionTasks);

/** Issues one receipt. What its runs have come to stays known from one to the next. */
export function receiptFiscalAction(env: ReceiptEnv, printable: PrintableReceipt): FiscalAction {
  let tasks: FiscalTasks | undefined;
  return {
    title: translateText("print.tasks.fiscalizingTheOrder"),
    showStatusModalDialog: true,
    tasks: async () => (tasks ??= (await loadReceiptAction()).receiptTasks(env, printable)),
  };
}
