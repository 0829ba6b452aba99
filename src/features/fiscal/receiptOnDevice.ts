import { traceJsonValue } from "../../core/pageHooks.ts";
import { translateText } from "../../i18n/texts.ts";
import { encodeFiscalReceipt } from "../../model/fiscal/fiscalReceipt.ts";
import type { FiscalReceipt } from "../../model/fiscal/fiscalReceipt.ts";
import type { OpenReceipt, OwedReceipt, ReceiptState } from "../../model/fiscal/owedReceipt.ts";
import type { FiscalDevice, IssuedReceipt, ReceiptDevice } from "../../printers/driver.ts";
import { Refusal } from "../../printers/outcome.ts";
import type { AllOwedWork, Note } from "../../stores/owedWork.ts";
import { afterFailure, afterNumber, isIssued, mayBeOut } from "./receiptSteps.ts";

// The dialogue with the device that prints a receipt. At each moment the receipt's note says what is true of it.

/** One run, in the receipt's turn. */
export interface Run<Link> extends FiscalDevice<Link> {
  readonly device: ReceiptDevice<Link>;
  readonly note: Note<OwedReceipt>;
  readonly openReceipts: AllOwedWork["openReceipts"];
  readonly signal: AbortSignal;
}
export const log = (error: unknown): void => console.error(error);

/**
 * Has the device say what has become of the noted receipt, if there is one, and clears what a broken dialogue has left open
 * there. Gives the number of its last receipt, unless it doesn't tell.
 */
export async function look<Link>(
  { address, device, note, openReceipts, signal }: Omit<Run<Link>, "note"> & Partial<Run<Link>>,
  link: Link,
  hasStood: boolean,
): Promise<string | undefined> {
  const lastNumber = await device.lastNumber?.(link).catch((error: unknown) => {
    if (!(error instanceof Refusal)) throw error;
    return undefined;
  });
  const begun = note?.read();
  if (begun) await note?.write(afterNumber(begun, lastNumber, hasStood));
  async function clear(open: Note<OpenReceipt>): Promise<void> {
    const left = open.read();
    if (!left) return;
    const { numberBefore = lastNumber } = left;
    const isAnotherOut = lastNumber !== undefined && lastNumber !== numberBefore; // what is open now isn't ours
    if (!isAnotherOut) await device.cancelOpen?.(link);
    await open.write(undefined);
  }
  await openReceipts.inTurn(address, clear, signal);
  return lastNumber;
}

/** Prints the noted receipt. Gives what the device has to show. */
async function print<Link>(run: Run<Link>, link: Link, receipt: FiscalReceipt, numberBefore: string | undefined) {
  const { address, device, note, openReceipts, signal, updateStatus } = run;
  traceJsonValue("receipt", encodeFiscalReceipt(receipt));
  if (device.cancelOpen) await openReceipts.inTurn(address, (open) => open.write({ numberBefore }), signal);
  updateStatus(translateText("receipt.progress.printing"));
  function write(state: ReceiptState, known?: IssuedReceipt): Promise<void> {
    const owed = note.read()!;
    return note.write({ ...owed, receiptInfo: { ...owed.receiptInfo, ...known }, state });
  }
  const closing = () => write(numberBefore === undefined ? { tag: "InDoubt" } : { tag: "Closing", numberBefore });
  const issued = (known?: IssuedReceipt) => write({ tag: "Issued", numberBefore }, known);
  try {
    const { shown, ...known } = await device.print(link, receipt, { closing, issued });
    await issued(known);
    await openReceipts.inTurn(address, (open) => open.write(undefined), signal);
    return shown;
  } catch (error) {
    const owed = note.read()!;
    const failed = afterFailure(owed, error);
    if (failed !== owed) await note.write(failed);
    throw error;
  }
}

/** Prints the receipt, unless it may be out, and looks what has become of it; over a second connection should one break. */
export async function attempt<Link>(
  run: Run<Link>,
  announce: (run: Run<Link>, link: Link) => Promise<FiscalReceipt>,
  openDrawer: ReceiptDevice<Link>["openDrawer"],
) {
  const { address, connect, note, openReceipts } = run;
  let failure: unknown;
  let shown: (() => void) | undefined;
  try {
    await connect(async (link) => {
      const lastNumber = await look(run, link, false);
      if (mayBeOut(note.read())) return;
      try {
        shown = await print(run, link, await announce(run, link), lastNumber);
      } catch (error) {
        failure = error;
        await look(run, link, true);
      }
      if (isIssued(note.read())) await openDrawer?.(link).catch(log);
    });
  } catch (error) {
    failure ??= error;
    const isCutShort = mayBeOut(note.read()) || openReceipts.find(address);
    if (isCutShort) await connect((link) => look(run, link, false)).catch(log);
  }
  return { failure, owed: note.read(), shown };
}
