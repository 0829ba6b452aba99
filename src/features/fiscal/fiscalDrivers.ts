import type { Day } from "../../core/day.ts";
import type { Result } from "../../core/result.ts";
import { text } from "../../fennic/dom/builder.ts";
import type { PlainKey } from "../../i18n/keys.ts";
import { translateText } from "../../i18n/texts.ts";
import type { FiscalConnection } from "../../model/fiscal/fiscalConnection.ts";
import { iconDone } from "../../ui/icons.ts";
import { documentTasks } from "../printing/fiscalDocuments.ts";
import { testPrintout } from "../printing/testPrintout.ts";
import { elzabPrintingFailed } from "./elzab/elzabErrors.ts";
import { runElzabTask } from "./elzab/elzabPrinter.ts";
import { elzabDailyReport, elzabDeviceInfo, elzabOpenCashDrawer } from "./elzab/elzabTasks.ts";
import type { FiscalDevice, FiscalTask, FiscalTasks } from "./fiscalTask.ts";
import { runNovitusTask } from "./novitus/novitusPrinter.ts";
import {
  novitusCancelReceipt,
  novitusDailyReport,
  novitusDeviceInfo,
  novitusOpenCashDrawer,
} from "./novitus/novitusTasks.ts";
import { Refusal } from "./outcome.ts";
import type { FiscalTaskError, FiscalTaskResult } from "./outcome.ts";
import { runPosnetTask } from "./posnet/posnetPrinter.ts";
import {
  posnetCancelTransactionTask,
  posnetDailyReportTask,
  posnetDeviceInfoTask,
  posnetOpenCashDrawerTask,
} from "./posnet/posnetTasks.ts";
import { runWkfTask, wkfCancelTask, wkfDailyReportTask, wkfStatusTask } from "./register/registerTasks.ts";
import type { RegisterEnv } from "./register/registerTasks.ts";
import { outcomeRow } from "./statusDialog.ts";
import { openDummyCashDrawer, printDummyDailyReport, runDummyFiscalTask } from "./testPrinter.ts";

/** All that a task does, over one connection. */
const once =
  <Link>(task: (link: Link) => Promise<unknown>, result: FiscalTaskResult = { tag: "ResultNone" }): FiscalTask<Link> =>
  async ({ connect }) => {
    await connect(task);
    return result;
  };
const nothing = async (): Promise<void> => {};

export function testPrintoutTasks(): FiscalTasks {
  const { posnet, novitus, elzab } = documentTasks(testPrintout().document);
  return {
    posnet: once(posnet),
    novitus: once(novitus),
    elzab: once(elzab),
    wkf: once(nothing),
    dummy: once(nothing),
  };
}

export const openCashDrawerTasks: FiscalTasks = {
  posnet: once(posnetOpenCashDrawerTask),
  novitus: once(novitusOpenCashDrawer),
  elzab: once(elzabOpenCashDrawer),
  wkf: once(nothing),
  dummy: once(openDummyCashDrawer),
};

/** Only POSNET and Novitus ask for the day. */
export const dailyReportTasks = (day: Day): FiscalTasks => ({
  posnet: once((link) => posnetDailyReportTask(link, day)),
  novitus: once((link) => novitusDailyReport(link, day)),
  elzab: once(elzabDailyReport),
  wkf: once(wkfDailyReportTask),
  dummy: once(printDummyDailyReport),
});

const done = (message: PlainKey): FiscalTaskResult => ({
  tag: "ResultContent",
  content: () => outcomeRow(iconDone, () => text(translateText(message))),
});

const isFine = done("print.messages.everythingIsFine");
export const connectionTestTasks: FiscalTasks = {
  posnet: once(posnetDeviceInfoTask, isFine),
  novitus: once(novitusDeviceInfo, isFine),
  elzab: once(elzabDeviceInfo, isFine),
  wkf: once(wkfStatusTask, isFine),
  dummy: once(nothing, isFine),
};

const isCancelled = done("print.messages.currentTransactionCanceled");
export const cancelTransactionTasks: FiscalTasks = {
  posnet: once(posnetCancelTransactionTask, isCancelled),
  novitus: once(novitusCancelReceipt, isCancelled),
  elzab: () => Promise.reject(new Refusal(elzabPrintingFailed("The printer has no command for this"))),
  wkf: once(wkfCancelTask, isCancelled),
  dummy: once(nothing, isCancelled),
};

type Run<Link> = <T>(task: (link: Link) => Promise<T>) => Promise<Result<T, FiscalTaskError>>;

/** Runs the task of the device's family. */
export function runOnDevice(
  env: Omit<RegisterEnv, "connection">,
  connection: FiscalConnection,
  tasks: FiscalTasks,
  updateStatus: (text: string) => void,
  signal: AbortSignal,
): Promise<FiscalTaskResult> {
  const deviceOf = <Link>(run: Run<Link>): FiscalDevice<Link> => ({
    updateStatus,
    async connect(task) {
      const outcome = await run(task);
      if (!outcome.ok) throw new Refusal(outcome.error);
      return outcome.value;
    },
  });
  switch (connection.tag) {
    case "POSNET":
      return tasks.posnet(
        deviceOf((task) => runPosnetTask(connection, updateStatus, task, signal)),
        signal,
      );
    case "Novitus":
      return tasks.novitus(
        deviceOf((task) => runNovitusTask(connection, updateStatus, task, signal)),
        signal,
      );
    case "ElZab":
      return tasks.elzab(
        deviceOf((task) => runElzabTask(connection, updateStatus, task, signal)),
        signal,
      );
    case "WKF":
      return tasks.wkf(
        deviceOf((task) => runWkfTask({ ...env, connection }, updateStatus, task, signal)),
        signal,
      );
    case "Dummy":
      return tasks.dummy(
        deviceOf((task) => runDummyFiscalTask(updateStatus, task, signal)),
        signal,
      );
  }
}
