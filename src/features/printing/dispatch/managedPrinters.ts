import type { Backend } from "../../../backend/backend.ts";
import { errorText } from "../../../core/errorText.ts";
import { debugLog } from "../../../core/log.ts";
import type { Result } from "../../../core/result.ts";
import { equal } from "../../../core/schema.ts";
import type { AccountId } from "../../../core/uuid.ts";
import type { LocalNotification, MobileDevice } from "../../../device/mobileDevice.ts";
import { translateText } from "../../../i18n/texts.ts";
import type { PrinterId } from "../../../model/ids.ts";
import type { TitledDocument } from "../../../model/printing/printCommand.ts";
import { PrinterInfo } from "../../../model/printing/printer.ts";
import type { Printer, PrinterForAccount } from "../../../model/printing/printer.ts";
import { fiscalConnectionOf } from "../../../printers/makes.ts";
import type { Parts } from "../../../stores/owedWork.ts";
import {
  desktopPrintOnSystemPrinter,
  printEscPosOverTcp,
  printNonFiscalOnFiscalPrinter,
  printOnBluetoothPrinter,
} from "./printDocument.ts";
import type { DispatchEnv, PrintJob, PrintProgress } from "./printDocument.ts";
import { reportPrintInternalError, showPrintingFailed, timeToRead } from "./printErrors.ts";
import type { OpenMessageBox, ShowFailure } from "./printErrors.ts";

/** One printout for one of the account's printers. */
interface ManagedPrintItem {
  readonly printerForAccount: PrinterForAccount;
  readonly copies: number;
  readonly titledDocument: TitledDocument;
}
interface QueuedPrintJob extends PrintJob {
  readonly printerId: PrinterId;
  readonly title: string;
}

interface PrintQueueEnv {
  readonly backend: Pick<Backend, "enqueuePrintJob">;
  readonly accountId: AccountId;
  readonly openMessageBox: OpenMessageBox;
  /** The printers that have had theirs. */
  readonly parts?: Parts | undefined;
  /** It is needed soon: staff must see to a printer that is off, though it is tried again. */
  readonly isUrgent?: boolean;
}
export interface ManagedPrintEnv extends DispatchEnv, PrintQueueEnv {
  readonly device: DispatchEnv["device"] & Pick<MobileDevice, "scheduleNotification">;
  readonly showFailure: ShowFailure;
}

const queuePrintJob = (
  { backend, accountId }: Omit<PrintQueueEnv, "openMessageBox">,
  { printerId, document, title, copies }: QueuedPrintJob,
  signal: AbortSignal,
): Promise<Result<unknown, string>> =>
  backend.enqueuePrintJob({ accountId, printerId, job: { tag: "PrintDocument", document, title, copies } }, signal);

const noAnswer = { ok: false, error: "No answer" } as const;
/** The part that says that it may have come out, but not whether: after a restart only staff can tell. */
const mayBeOut = (part: string): string => `${part} asked`;
/** The part that says that staff know of a printer that is tried again. */
const toldOf = (part: string): string => `${part} told`;

interface Failure {
  readonly canWait: boolean;
  /** The printer was off, so that nothing has come out. */
  readonly isOff: boolean;
  readonly isTold: boolean;
  readonly isUrgent: boolean;
}
/** A printer that is off is tried again while there is time. It may just not be on yet: staff hear of it once that is urgent. */
export function afterFailure({ canWait, isOff, isTold, isUrgent }: Failure) {
  const isTriedAgain = isOff && canWait;
  return { isTriedAgain, isNews: !isTold && (isUrgent || !isTriedAgain) };
}
/** Prints one part of what is owed, unless a closed program may have done so: whoever starts it anew would get it twice. */
export async function printPart(
  { isUrgent = false, parts }: Pick<PrintQueueEnv, "isUrgent" | "parts">,
  part: string,
  print: (progress: PrintProgress) => Promise<void>,
  signal: AbortSignal,
): Promise<void> {
  const note = async (isOver: boolean): Promise<void> => parts?.note(part, isOver);
  const noteSending = async (isSending: boolean): Promise<void> => parts?.note(mayBeOut(part), isSending);
  if (parts?.isOver(mayBeOut(part))) throw new Error(noAnswer.error);
  try {
    await print({ onSending: () => noteSending(true), onSent: () => void note(true) });
    await note(true);
  } catch (error) {
    signal.throwIfAborted(); // what may have come out stays noted
    const canWait = parts?.leave !== undefined;
    const isOff = !parts?.isOver(mayBeOut(part));
    const isTold = parts?.isOver(toldOf(part)) ?? false;
    const { isNews, isTriedAgain } = afterFailure({ canWait, isOff, isTold, isUrgent });
    await noteSending(false);
    if (isTriedAgain) parts?.leave?.();
    else await note(canWait); // staff see to it, while others are tried again
    if (!isNews) return;
    if (isTriedAgain) await parts?.note(toldOf(part), true);
    throw error;
  }
}
/** Leaves the jobs to the terminals that operate their printers. One that can't be queued holds up no other. */
async function enqueuePrintJobs(
  env: PrintQueueEnv,
  jobs: readonly (QueuedPrintJob & { readonly printerName: string })[],
  signal: AbortSignal,
): Promise<void> {
  const queue = async ({ printerName, ...job }: (typeof jobs)[number]): Promise<readonly string[]> => {
    const part = `${job.printerId}`;
    const asked = mayBeOut(part);
    const wasAsked = env.parts?.isOver(asked);
    await env.parts?.note(asked, true);
    const answer = wasAsked ? noAnswer : await queuePrintJob(env, job, signal);
    if (answer.ok || env.parts?.leave) await env.parts?.note(part, true);
    return answer.ok ? [] : [`${printerName}: ${failureText(answer.error, job.title)}`];
  };
  const problems = (await Promise.all(jobs.map(queue))).flat();
  if (problems.length === 0) return;
  const problem = `Error while enqueueing print job in the backend: ${problems.join(", ")}`;
  throw reportPrintInternalError(env.openMessageBox, problem);
}

/** Prints from this terminal. */
export function printOnManagedPrinter(
  env: DispatchEnv,
  { info, ...job }: PrintJob & { readonly info: PrinterInfo },
  signal: AbortSignal,
): Promise<void> {
  const encoding = "AsciiTransliteration";
  switch (info.tag) {
    case "BluetoothPrinter":
      return printOnBluetoothPrinter(env, { ...job, address: info.ident, encoding }, signal);
    case "SystemPrinter":
      return desktopPrintOnSystemPrinter(env.device, { ...job, printerName: info.ident }, signal);
    case "FiscalNetworkPrinter":
      return printNonFiscalOnFiscalPrinter(env, { ...job, connection: fiscalConnectionOf(info) }, signal);
    case "VoucherNetworkPrinter":
      return printEscPosOverTcp(info, { ...job, encoding }, signal);
  }
}

/** Why something hasn't come out, and what: an order's number is in its ticket's title. */
export const failureText = (error: unknown, title: string | undefined): string =>
  errorText(error) + (title === undefined ? "" : ` (${title})`);
/** What staff read of a printer's failure. */
export const failureNotification = (id: number, { name }: Printer, text: string): LocalNotification => ({
  id,
  title: `${translateText("print.errors.generic")}: ${name}`,
  text,
});

/** Whether staff have nothing to read of it. */
async function printItem(env: ManagedPrintEnv, item: ManagedPrintItem, signal: AbortSignal): Promise<boolean> {
  const { printer } = item.printerForAccount;
  const { id, name, info } = printer;
  const { document, title } = item.titledDocument;
  try {
    const print = async (progress: PrintProgress): Promise<void> => {
      await printOnManagedPrinter(env, { info, document, copies: item.copies, ...progress }, signal);
      debugLog(`[Print.Printer] Printer ${id} (${name}) printed successfully`);
    };
    await printPart(env, `${id}`, print, signal);
    return true;
  } catch (error) {
    console.error(`[Print.Printer] Printer ${id} (${name}) failed printing`, error);
    const problem = failureText(error, title);
    env.device.scheduleNotification(failureNotification(2, printer, problem));
    // Not every host shows notifications, and the next printout takes this one away.
    showPrintingFailed(env.showFailure, `${name}: ${errorText(error)}`, title);
    return false;
  }
}

/** Neighbours for the same printer, whose tickets follow each other. */
function groupByPrinter(items: readonly ManagedPrintItem[]): readonly (readonly ManagedPrintItem[])[] {
  const infoOf = ({ printerForAccount }: ManagedPrintItem): PrinterInfo => printerForAccount.printer.info;
  const groups: ManagedPrintItem[][] = [];
  for (const item of items) {
    const last = groups.at(-1);
    if (last && equal(PrinterInfo, infoOf(last[0]!), infoOf(item))) last.push(item);
    else groups.push([item]);
  }
  return groups;
}

/**
 * Prints here what this terminal's printers are for, and queues the rest for other terminals. Neither waits for the other:
 * without the internet the kitchen still gets its ticket. Staff are told of each printer that fails.
 */
export async function printOnManagedPrinters(
  env: ManagedPrintEnv,
  items: readonly ManagedPrintItem[],
  signal: AbortSignal,
): Promise<void> {
  const due = items.filter(({ printerForAccount: { printer } }) => !env.parts?.isOver(`${printer.id}`));
  const remote = due.filter(({ printerForAccount }) => !printerForAccount.operatedByThisTerminal);
  const jobs = remote.map(({ printerForAccount: { printer }, copies, titledDocument }) => {
    return { ...titledDocument, copies, printerId: printer.id, printerName: printer.name };
  });
  const own = due.filter(({ printerForAccount }) => printerForAccount.operatedByThisTerminal);
  async function printGroup(group: readonly ManagedPrintItem[]): Promise<boolean> {
    let isOut = true;
    for (const item of group) isOut = (await printItem(env, item, signal)) && isOut;
    return isOut;
  }
  const printing = [enqueuePrintJobs(env, jobs, signal).then(() => true), ...groupByPrinter(own).map(printGroup)];
  const all = await Promise.allSettled(printing); // who waits for the paper waits for all of it
  if (!all.every((one) => one.status === "fulfilled" && one.value)) await timeToRead(env.parts, signal);
  await Promise.all(printing);
}
