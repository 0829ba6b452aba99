import { onCleanup } from "../../core/environment.ts";
import { startTask } from "../../core/task.ts";
import type { Dynamic } from "../../fennic/dynamic.ts";
import { newRef } from "../../fennic/ref.ts";
import { translateText } from "../../i18n/texts.ts";
import type { FiscalConnection } from "../../model/fiscal/fiscalConnection.ts";
import type { PaperEnv } from "../../printers/driver.ts";
import { failureOf } from "../../printers/outcome.ts";
import type { FiscalTaskResult } from "../../printers/outcome.ts";
import type { PrinterLock } from "../../printers/printerLock.ts";
import { runOnDevice } from "../../printers/runOnDevice.ts";
import { makeDialog } from "../../ui/dialog.ts";
import { simpleMessage } from "../../ui/messageBox.ts";
import type { Message } from "../../ui/messageBox.ts";
import type { FiscalAction } from "./fiscalActions.ts";
import { fiscalStatusDialog } from "./statusDialog.ts";
import type { FiscalOutcome, FiscalRun } from "./statusDialog.ts";

/** Runs an action on the device that is set. Rejects as its tasks do. */
export type FiscalRunner = (
  action: FiscalAction,
  updateStatus: (text: string) => void,
  signal: AbortSignal,
) => Promise<FiscalTaskResult>;
/** Absent while there is no device. */
export type RunFiscalAction = Dynamic<((action: FiscalAction) => void) | undefined>;

interface RunnerEnv {
  readonly openMessageBox: (message: Message) => void;
  readonly runner: Dynamic<FiscalRunner | undefined>;
  /** Held by whatever prints on this device. */
  readonly printerLock: PrinterLock;
}

async function outcomeOf(task: Promise<FiscalTaskResult>): Promise<FiscalOutcome> {
  try {
    return { ok: true, value: await task };
  } catch (error) {
    return { ok: false, error: failureOf(error) };
  }
}

/** Made once for a session: it mounts the dialog, which must not end with a device whose settings change. */
export function runFiscalAction({ openMessageBox, runner, printerLock }: RunnerEnv): RunFiscalAction {
  let shown: { readonly run: FiscalRun; readonly close: () => void } | undefined;
  const openDialog = makeDialog<FiscalRun>((run, close) => {
    const opened = { run, close };
    shown = opened;
    onCleanup(() => {
      if (shown === opened) shown = undefined; // else another one has taken its place
    });
    fiscalStatusDialog(run, close);
  });

  /** The run goes on when its dialog has been left, and shows it again should it fail. */
  function runWithDialog(run: FiscalRunner, action: FiscalAction): void {
    const [status, outcome, isRunning] = [newRef(""), newRef<FiscalOutcome | undefined>(undefined), newRef(false)];
    const log = (text: string): void => console.log(`POS: task=${action.title}${text}`);
    const updateStatus = (text: string): void => {
      log(` status=${text}`);
      status.write(text);
    };
    function end(last: FiscalOutcome): void {
      outcome.write(last);
      if (last.ok) {
        if (last.value.tag === "ResultNone" && shown?.run === own) shown.close();
        return;
      }
      updateStatus(`POS task=${action.title} error=${last.error.error}`);
      if (shown?.run !== own) openDialog(own);
    }
    function start(): void {
      if (isRunning.read()) return;
      isRunning.write(true);
      startTask(async (signal) => {
        const held = await printerLock.tryRun((running) => {
          log("");
          return outcomeOf(run(action, updateStatus, running));
        }, signal);
        isRunning.write(false);
        if (held) end(held.value);
        else updateStatus(translateText("print.errors.deviceIsPrinting"));
      });
    }
    const own: FiscalRun = {
      title: action.title,
      status: status.dynamic,
      outcome: outcome.dynamic,
      isRunning: isRunning.dynamic,
      start,
    };
    openDialog(own);
    start();
  }

  function runSilently(run: FiscalRunner, action: FiscalAction): void {
    const log = (text: string): void => console.log(`POS: task=${action.title} ${text}`);
    startTask(async (signal) => {
      const last = await outcomeOf(run(action, (text) => log(`status=${text}`), signal));
      if (last.ok) return;
      const { title, message, error } = last.error;
      log(`error=(title=${title},message=${message},error=${error})`);
      openMessageBox(simpleMessage({ title: action.title, message: `error: ${title}\n${message}` }));
    });
  }

  return runner.map(
    (run) =>
      run && ((action) => (action.showStatusModalDialog ? runWithDialog(run, action) : runSilently(run, action))),
  );
}

/** What it takes to reach whatever device somebody has set. */
export interface DeviceEnv extends Pick<RunnerEnv, "openMessageBox"> {
  readonly device: PaperEnv["device"];
  readonly print: Pick<PaperEnv, "lookupPrinter"> & { readonly legacyPrintSettings: Pick<RunnerEnv, "printerLock"> };
}
/** Made once for each place that has such a device. */
export function runActionsOn(
  { device, openMessageBox, print }: DeviceEnv,
  connection: Dynamic<FiscalConnection | undefined>,
): RunFiscalAction {
  const env = { device, lookupPrinter: print.lookupPrinter };
  const runner = connection.map(
    (target): FiscalRunner | undefined =>
      target &&
      (async (action, updateStatus, signal) => runOnDevice(env, target, await action.tasks(), updateStatus, signal)),
  );
  return runFiscalAction({ openMessageBox, runner, printerLock: print.legacyPrintSettings.printerLock });
}
