import { errorText } from "../../../core/errorText.ts";
import { hostTimer, withTimeout } from "../../../core/timer.ts";
import type { TrackEvent } from "../../../core/timeTrace.ts";
import type { BluetoothSerial, MobileDevice } from "../../../device/mobileDevice.ts";
import type { TcpAddress } from "../../../device/tcpSocket.ts";
import { translateText } from "../../../i18n/texts.ts";
import type { FiscalConnection } from "../../../model/fiscal/fiscalConnection.ts";
import type { PrintCommand } from "../../../model/printing/printCommand.ts";
import type { BytePrinter, EscPosEncoding, EscPosInterpreterConfig } from "../../../printers/escPos/escPos.ts";
import { withBluetoothPrinter, withNetworkEscPosPrinter } from "../../../printers/escPos/escPosPrinter.ts";
import { isFiscalPrinter } from "../../../printers/makes.ts";
import { printNonFiscal } from "../../../printers/runOnDevice.ts";
import { loadEscPos, loadHtmlPrintout, printoutHtml } from "../printoutParts.ts";
import { printHtmlInIframe } from "../render/printFrame.ts";
import type { LegacyPrintSettings } from "../service/legacyPrintSettings.ts";
import { printerError, reportPrintConfigurationError, UnansweredPrint } from "./printErrors.ts";
import type { OpenMessageBox } from "./printErrors.ts";

/** What the ways to a printer need of the session. */
export interface DispatchEnv {
  readonly device: Pick<MobileDevice, "bluetooth" | "printSilent">;
  readonly printSettings: LegacyPrintSettings;
  readonly openMessageBox: OpenMessageBox;
  readonly trackEvent: TrackEvent;
}

/** Called on the way to a printer. */
export interface PrintProgress {
  /** Waited for before a printer gets anything: from here on it may come out. */
  readonly onSending?: () => Promise<void> | undefined;
  /** A receipt printer has been given everything. Printing can still fail, but goes on by itself from here. */
  readonly onSent?: () => void;
}
export interface PrintJob extends PrintProgress {
  readonly document: readonly PrintCommand[];
  readonly copies: number;
}
interface EscPosPrintJob extends PrintJob {
  readonly encoding: EscPosEncoding;
}

async function timesCopies(copies: number, printOnce: () => Promise<unknown>): Promise<void> {
  for (let copy = 0; copy < copies; copy += 1) await printOnce();
}

/** All copies go through one connection. */
async function sendCopies(
  { document, copies, encoding, onSending, onSent }: EscPosPrintJob,
  config?: EscPosInterpreterConfig,
) {
  const { bluetoothEscPosConfig, escPosCommandsOfDocument, printEscPos } = await loadEscPos();
  const commands = escPosCommandsOfDocument({ ...(config ?? bluetoothEscPosConfig), encoding }, document);
  return async (printer: BytePrinter, signal: AbortSignal): Promise<void> => {
    await onSending?.();
    await timesCopies(copies, () => printEscPos(encoding, commands, printer, signal));
    onSent?.();
  };
}

export const printEscPosOverTcp = async (
  { host, port, charactersPerLine }: TcpAddress & EscPosInterpreterConfig,
  job: EscPosPrintJob,
  signal: AbortSignal,
): Promise<void> => withNetworkEscPosPrinter({ host, port }, await sendCopies(job, { charactersPerLine }), signal);

export const printOnBluetoothEscPosPrinter = async (
  { bluetooth, address }: { readonly bluetooth: BluetoothSerial; readonly address: string },
  job: EscPosPrintJob,
  signal: AbortSignal,
): Promise<void> => withBluetoothPrinter(bluetooth, address, await sendCopies(job), signal);

/** No address: nobody has chosen a printer yet. */
export async function printOnBluetoothPrinter(
  { device, openMessageBox, trackEvent }: DispatchEnv,
  { address, ...job }: EscPosPrintJob & { readonly address: string | undefined },
  signal: AbortSignal,
): Promise<void> {
  trackEvent("vek:print_start_dsl", []);
  if (address === undefined) {
    throw reportPrintConfigurationError(openMessageBox, translateText("print.errors.noPrinterConnected"));
  }
  await printOnBluetoothEscPosPrinter({ bluetooth: device.bluetooth, address }, job, signal);
}

/** No name: the system's default printer. */
export async function desktopPrintOnSystemPrinter(
  device: Pick<MobileDevice, "printSilent">,
  { printerName, document, copies, onSending }: PrintJob & { readonly printerName: string | undefined },
  signal: AbortSignal,
): Promise<void> {
  const html = await printoutHtml(document);
  await onSending?.();
  signal.throwIfAborted();
  const printing = device.printSilent({ printerName, html, copies }, signal);
  const isOver = await withTimeout(hostTimer, 60_000, () => printing.then(() => true), signal);
  if (!isOver) throw new UnansweredPrint(printing);
}

export async function desktopPrintOnSelectedPrinter(
  { device, printSettings, openMessageBox, trackEvent }: DispatchEnv,
  job: PrintJob,
  signal: AbortSignal,
): Promise<void> {
  const printerName = printSettings.selectedElectronPrinter.read()?.systemName;
  trackEvent("vek:electron_print", []);
  try {
    await desktopPrintOnSystemPrinter(device, { ...job, printerName }, signal);
  } catch (error) {
    const message = errorText(error);
    trackEvent("vek:electron_print_error", [["error", message]]);
    throw printerError(openMessageBox, message);
  }
}

/** The host's dialog asks for the number of copies. */
export async function webPrint(
  trackEvent: TrackEvent,
  document: readonly PrintCommand[],
  signal: AbortSignal,
): Promise<void> {
  trackEvent("vek:web_print_dsl", []);
  const { printDocumentWidget } = await loadHtmlPrintout();
  await printHtmlInIframe(() => printDocumentWidget(document), signal);
}

export async function printNonFiscalOnFiscalPrinter(
  { openMessageBox }: Pick<DispatchEnv, "openMessageBox">,
  { connection, document, copies, onSending }: PrintJob & { readonly connection: FiscalConnection },
  signal: AbortSignal,
): Promise<void> {
  await onSending?.();
  if (!isFiscalPrinter(connection)) {
    const problem = "Configured fiscal printer does not support non-fiscal printing yet it's selected as print backend";
    throw reportPrintConfigurationError(openMessageBox, problem);
  }
  await timesCopies(copies, async () => {
    const outcome = await printNonFiscal(connection, document, signal);
    if (!outcome.ok) throw printerError(openMessageBox, outcome.error.error);
  });
}
