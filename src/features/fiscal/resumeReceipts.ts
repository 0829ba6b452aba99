import { startInBackground } from "../../core/task.ts";
import { delay } from "../../core/timer.ts";
import type { PlainKey } from "../../i18n/keys.ts";
import { translateText } from "../../i18n/texts.ts";
import type { OwedReceipt } from "../../model/fiscal/owedReceipt.ts";
import { cashRegister } from "../../model/orders/sideRecords.ts";
import type { AllOwedWork, Note } from "../../stores/owedWork.ts";
import { simpleMessage } from "../../ui/messageBox.ts";
import type { Message } from "../../ui/messageBox.ts";
import { settleReceipt } from "./receiptOnServer.ts";
import type { ReceiptServer } from "./receiptOnServer.ts";
import { afterAnswer } from "./receiptSteps.ts";

export interface OwedReceiptsEnv extends ReceiptServer {
  readonly openMessageBox: (message: Message) => void;
  readonly owedWork: Pick<AllOwedWork, "openReceipts" | "receipts">;
}

/** Where staff find out whether the receipt is there: the virtual cash register prints nothing itself. */
export const whereToLook = (printerType: string | undefined): string =>
  translateText(printerType === cashRegister ? "receipt.message.lookInWkf" : "receipt.message.lookAtPrinter");

/** Does what is left of a receipt that no dialog is waiting for, and tells staff what is left to them. */
export async function resumeReceipt(env: OwedReceiptsEnv, id: string, signal: AbortSignal): Promise<void> {
  const { openMessageBox, owedWork, timer } = env;
  const settle = (note: Note<OwedReceipt>, inTurn: AbortSignal) => settleReceipt(env, id, note, inTurn);
  let rest = await owedWork.receipts.inTurn(id, settle, signal);
  while (rest === "Unheard") {
    await delay(timer, 5000, signal);
    rest = await owedWork.receipts.inTurn(id, settle, signal);
  }
  const title = `${translateText("order.title")} ${id}`;
  const tell = (key: PlainKey): void => openMessageBox(simpleMessage({ title, message: translateText(key) }));
  if (rest === "PrintedTwice") tell("receipt.error.printedTwice");
  if (rest === "Missing") tell("printReceipt.retryInfo");
  const owed = owedWork.receipts.find(id);
  if (rest !== "InDoubt" || !owed) return;
  const { printedAt, printerType } = owed.receiptInfo;
  async function confirm(later: AbortSignal): Promise<void> {
    const answer = { isOut: true, printedAt };
    await owedWork.receipts.inTurn(id, (note) => note.write(afterAnswer(note.read(), answer)), later);
    await resumeReceipt(env, id, later);
  }
  const message = `${translateText("receipt.error.perhapsPrinted")}. ${whereToLook(printerType)}`;
  openMessageBox({
    ...simpleMessage({ title: owed.restaurantId ? title : translateText("order.actions.printReceipt"), message }),
    mAction: { label: translateText("receipt.action.confirmPrinted"), action: () => startInBackground(confirm) },
  });
}

/** Goes on where the program was closed in the middle of a receipt. */
export const resumeReceipts = (env: OwedReceiptsEnv): void =>
  env.owedWork.receipts.forEachLeft(({ id }) => startInBackground((signal) => resumeReceipt(env, id, signal)));
