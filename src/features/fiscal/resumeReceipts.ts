import { startInBackground } from "../../core/task.ts";
import { delay } from "../../core/timer.ts";
import { translateText } from "../../i18n/texts.ts";
import type { OwedReceipt } from "../../model/fiscal/owedReceipt.ts";
import type { AllOwedWork, Note } from "../../stores/owedWork.ts";
import { simpleMessage } from "../../ui/messageBox.ts";
import type { Message } from "../../ui/messageBox.ts";
import { settleReceipt } from "./receiptOnServer.ts";
import type { ReceiptRest, ReceiptServer } from "./receiptOnServer.ts";

export interface OwedReceiptsEnv extends ReceiptServer {
  readonly openMessageBox: (message: Message) => void;
  readonly owedWork: Pick<AllOwedWork, "receipts">;
}

/** Settles a receipt, in so many tries. Each takes its turn, so that an outage holds up nobody. */
export async function storeReceipt(
  env: OwedReceiptsEnv,
  id: string,
  tries: number,
  signal: AbortSignal,
): Promise<ReceiptRest> {
  const settle = (note: Note<OwedReceipt>, inTurn: AbortSignal) => settleReceipt(env, id, note, inTurn);
  for (let left = tries; ; left--) {
    const rest = await env.owedWork.receipts.inTurn(id, settle, signal);
    if (rest !== "Unheard" || left === 1) return rest;
    await delay(env.timer, 5000, signal);
  }
}

/** Staff have seen the receipt. */
export const confirmReceipt = ({ owedWork }: OwedReceiptsEnv, id: string, signal: AbortSignal): Promise<void> =>
  owedWork.receipts.inTurn(
    id,
    async (note) => {
      const owed = note.read();
      if (owed) await note.write({ ...owed, stage: "Issued" });
    },
    signal,
  );

/** Goes on with a receipt whose dialog is gone, and tells staff what is left to them. */
export async function resumeReceipt(env: OwedReceiptsEnv, id: string, signal: AbortSignal): Promise<void> {
  const rest = await storeReceipt(env, id, Infinity, signal);
  const title = `${translateText("order.title")} ${id}`;
  if (rest === "PrintedTwice") {
    env.openMessageBox(simpleMessage({ title, message: translateText("receipt.error.printedTwice") }));
  }
  if (rest !== "InDoubt") return;
  async function confirm(later: AbortSignal): Promise<void> {
    await confirmReceipt(env, id, later);
    await resumeReceipt(env, id, later);
  }
  const texts = ["receipt.error.perhapsPrinted", "receipt.message.lookAtPrinter"] as const;
  env.openMessageBox({
    ...simpleMessage({ title, message: texts.map(translateText).join(". ") }),
    mAction: { label: translateText("receipt.action.confirmPrinted"), action: () => startInBackground(confirm) },
  });
}

/** Goes on where the program was closed in the middle of a receipt. */
export function resumeReceipts(env: OwedReceiptsEnv): void {
  for (const { id } of env.owedWork.receipts.all()) startInBackground((signal) => resumeReceipt(env, id, signal));
}
