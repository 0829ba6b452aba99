import type { Backend } from "../../../backend/backend.ts";
import { onCleanup } from "../../../core/environment.ts";
import type { Day } from "../../../core/day.ts";
import { errorText } from "../../../core/errorText.ts";
import { businessDate, formatDateTimeDMYHM, utcToLocalDateTime } from "../../../core/localDateTime.ts";
import { debugLog } from "../../../core/log.ts";
import { equal } from "../../../core/schema.ts";
import { startSchedule } from "../../../core/schedule.ts";
import type { TimerSchedule } from "../../../core/schedule.ts";
import type { Storage } from "../../../core/storage.ts";
import { startTask } from "../../../core/task.ts";
import type { Task } from "../../../core/task.ts";
import type { Timer } from "../../../core/timer.ts";
import type { UTCTime } from "../../../core/utcTime.ts";
import type { AccountId } from "../../../core/uuid.ts";
import type { MobileDevice } from "../../../device/mobileDevice.ts";
import { forEachDyn } from "../../../fennic/dynamic.ts";
import type { Dynamic } from "../../../fennic/dynamic.ts";
import { subscribeEvent } from "../../../fennic/event.ts";
import type { Event } from "../../../fennic/event.ts";
import { translateText } from "../../../i18n/texts.ts";
import type { PrinterId } from "../../../model/ids.ts";
import { textLines, withDefaultStyle } from "../../../model/printing/printCommand.ts";
import type { PrintCommand } from "../../../model/printing/printCommand.ts";
import type { Printer } from "../../../model/printing/printer.ts";
import { PrintDocument } from "../../../model/printing/printerRequests.ts";
import type { ScheduledPrintJob } from "../../../model/printing/printerRequests.ts";
import type { StaffInfo } from "../../../model/staff/staffInfo.ts";
import { failureNotification, failureText } from "../dispatch/managedPrinters.ts";
import type { PrintJob } from "../dispatch/printDocument.ts";
import { UnansweredPrint } from "../dispatch/printErrors.ts";
import { printedJobs } from "./printedJobs.ts";

interface RemotePrintEnv {
  readonly backend: Pick<Backend, "getPrintJobs" | "deletePrintJobs">;
  readonly device: Pick<MobileDevice, "wakeUp" | "scheduleNotification" | "clearNotification">;
  readonly accountId: AccountId;
  /** Has all queues looked into now. */
  readonly syncEvent: Event<void>;
  readonly print: (printer: Printer, job: PrintJob, signal: AbortSignal) => Promise<void>;
  /** Those that this terminal operates. */
  readonly printers: Dynamic<readonly Printer[]>;
  readonly timer: Timer;
  readonly now: () => UTCTime;
  readonly staffInfo: Pick<StaffInfo, "startOfDayOffset" | "timezone">;
  /** Knows after a restart what has been printed. */
  readonly userStorage: Storage;
}

/** Also those of a session that has ended meanwhile: its last job goes on. */
export const jobsBeingPrinted = new Set<number>();

/** A browser sends a call again whose connection breaks: the queue then has the same job twice, moments apart. */
const isRepetition = (a: ScheduledPrintJob, b: ScheduledPrintJob): boolean =>
  Math.abs(a.createdAt - b.createdAt) < 5000 && equal(PrintDocument, a.job, b.job);

/** What has waited since an earlier day, because nobody was there to print it, says so in large letters. */
function documentOf(
  { now, staffInfo }: RemotePrintEnv,
  { createdAt, job }: ScheduledPrintJob,
): readonly PrintCommand[] {
  const { startOfDayOffset, timezone } = staffInfo;
  const dayOf = (time: UTCTime): Day => businessDate(timezone, startOfDayOffset, time);
  if (dayOf(createdAt) === dayOf(now())) return job.document;
  const style = withDefaultStyle((plain) => ({ ...plain, fontSize: "Double" }));
  return [...textLines(style, formatDateTimeDMYHM(utcToLocalDateTime(createdAt, timezone))), ...job.document];
}

const printingNotification = ({ name }: Printer) => ({
  id: 2,
  title: `${translateText("print.printing")}: ${name}`,
  text: name,
});

/**
 * Prints what other terminals have queued for this one's printers: looks into each queue at once and after every interval
 * in milliseconds, until the scope ends or the printer belongs to another terminal.
 */
export function startRemotePrintJobListeners(env: RemotePrintEnv, interval: number): void {
  const { backend, device, accountId, printers, timer } = env;
  const log = (text: string): void => debugLog(`[Remote Print] ${text}`);
  const schedules = new Map<PrinterId, TimerSchedule<Printer>>();
  const printed = printedJobs(env.userStorage);
  /** What each printer has printed last. */
  const latest = new Map<PrinterId, readonly ScheduledPrintJob[]>();
  function stateOf(printer: Printer, job: ScheduledPrintJob): "new" | "printing" | "printed" {
    if (jobsBeingPrinted.has(job.id)) return "printing";
    const isPrinted = printed.has(printer.id, job.id) || latest.get(printer.id)?.some((one) => isRepetition(one, job));
    return isPrinted ? "printed" : "new";
  }

  async function deleteJob(id: number, logJob: typeof log, signal: AbortSignal): Promise<void> {
    logJob(`print job completed, deleting print job: ${id}`);
    const answer = await backend.deletePrintJobs({ accountId, jobs: [id] }, signal);
    if (!answer.ok) return logJob(`failed to delete print job: ${id} with error ${answer.error}`);
    logJob(`deleted print job: ${id}`);
  }

  async function printJob(
    scheduled: ScheduledPrintJob,
    queue: readonly ScheduledPrintJob[],
    printer: Printer,
    logJob: typeof log,
    signal: AbortSignal,
  ): Promise<void> {
    const { id, job } = scheduled;
    const { copies } = job;
    const document = documentOf(env, scheduled);
    logJob(`processing print job: ${id}`);
    jobsBeingPrinted.add(id);
    const repeated = queue.filter((one) => one.id === id || isRepetition(one, scheduled));
    const onSent = (): void => repeated.forEach((one) => printed.add(printer.id, one.id)); // a restart would print it again
    async function follow(print: Task<void>): Promise<void> {
      try {
        await print(signal);
        onSent();
        latest.set(printer.id, [...(latest.get(printer.id) ?? []), scheduled].slice(-20));
      } catch (error) {
        logJob(`failed to print job ${id} with error: ${errorText(error)}`);
        device.scheduleNotification(failureNotification(3, printer, failureText(error, job.title)));
        if (error instanceof UnansweredPrint) return startTask(() => follow(() => error.end)); // the next ones don't wait
        for (const one of repeated) printed.remove(printer.id, one.id);
      }
      jobsBeingPrinted.delete(id);
    }
    await follow((running) => env.print(printer, { document, copies, onSent }, running));
  }

  async function poll(printer: Printer, logJob: typeof log, signal: AbortSignal): Promise<void> {
    logJob("getting print jobs");
    const answer = await backend.getPrintJobs({ accountId, printerId: printer.id }, signal);
    if (!answer.ok) return logJob(`failed to get print jobs with error: ${answer.error}`);
    const jobs = answer.value;
    const ids = jobs.map(({ id }) => id);
    printed.keepOnly(printer.id, ids);
    if (jobs.length === 0) return logJob("got no print jobs");
    logJob(`got print jobs: ${ids.join(", ")}`);
    const hasNew = jobs.some((job) => stateOf(printer, job) === "new");
    if (hasNew) {
      device.wakeUp();
      device.scheduleNotification(printingNotification(printer));
    }
    for (const job of jobs) {
      if (!schedules.has(printer.id)) break; // whoever has taken over prints the rest
      if (stateOf(printer, job) === "new") await printJob(job, jobs, printer, logJob, signal);
      if (stateOf(printer, job) !== "printed") continue;
      printed.add(printer.id, job.id); // a repetition is known only until the next restart
      startTask((running) => deleteJob(job.id, logJob, running)); // the next ticket doesn't wait for the internet
    }
    if (hasNew) device.clearNotification(2);
  }

  function listen(printer: Printer): TimerSchedule<Printer> {
    const logJob = (text: string): void => log(`[Printer ${printer.id} - ${printer.name}] ${text}`);
    const schedule = startSchedule({
      name: `Print job listener for printer ${printer.id}`,
      timer,
      interval,
      configuration: printer,
      action: (current, signal) => poll(current, logJob, signal),
    });
    schedule.rush();
    return schedule;
  }
  function stop(id: PrinterId, schedule: TimerSchedule<Printer>): void {
    schedule.stop();
    schedules.delete(id);
  }

  log("initializing");
  onCleanup(() => schedules.forEach((schedule, id) => stop(id, schedule)));
  forEachDyn((operated) => {
    const ids = new Set(operated.map(({ id }) => id));
    for (const [id, schedule] of schedules) if (!ids.has(id)) stop(id, schedule);
    for (const printer of operated) {
      const schedule = schedules.get(printer.id);
      if (schedule) schedule.reconfigure(printer);
      else schedules.set(printer.id, listen(printer));
    }
  }, printers);
  subscribeEvent(() => schedules.forEach((schedule) => schedule.rush()), env.syncEvent);
  log("initialized");
}
