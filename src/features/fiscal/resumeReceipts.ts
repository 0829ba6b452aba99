import { startInBackground } from "../../core/task.ts";
import { inWindowTurn } from "../../device/windowLocks.ts";
import { translateText } from "../../i18n/texts.ts";
import { OrderId } from "../../model/ids.ts";
import { simpleMessage } from "../../ui/messageBox.ts";
import type { Message } from "../../ui/messageBox.ts";
import { knownReceipt, receiptTurn, storeReceiptInfoOnServer } from "./receiptOnServer.ts";
import type { OwedReceipts, ReceiptServer } from "./receiptOnServer.ts";

interface ResumeReceiptsEnv extends ReceiptServer {
  readonly owedReceipts: OwedReceipts;
  readonly openMessageBox: (message: Message) => void;
}

async function resume(env: ResumeReceiptsEnv, id: string, signal: AbortSignal): Promise<void> {
  const { owedReceipts, openMessageBox } = env;
  const owed = owedReceipts.find(id);
  if (!owed) return; // another window has seen to it
  const orderId = OrderId(Number(id));
  const title = `${translateText("order.title")} ${id}`;
  const store = (running: AbortSignal): Promise<void> =>
    owedReceipts.settle(
      id,
      async (inTurn) => {
        if (await storeReceiptInfoOnServer(env, { orderId, owed }, () => {}, inTurn)) return;
        openMessageBox(simpleMessage({ title, message: translateText("receipt.error.printedTwice") }));
      },
      running,
    );
  if (owed.isIssued) return store(signal);
  const known = await knownReceipt(env, { orderId, restaurantId: owed.restaurantId }, signal);
  if (known.ok && known.value && !known.value.preparedOnly) return owedReceipts.forget(id); // tried again at another terminal
  const texts = ["receipt.error.perhapsPrinted", "receipt.message.lookAtPrinter"] as const;
  openMessageBox({
    ...simpleMessage({ title, message: texts.map(translateText).join(". ") }),
    mAction: { label: translateText("receipt.action.confirmPrinted"), action: () => startInBackground(store) },
  });
}

/** Goes on where the program was closed between a receipt and the backend's record of it. */
export function resumeReceipts(env: ResumeReceiptsEnv): void {
  for (const { id } of env.owedReceipts.all()) {
    startInBackground((signal) => inWindowTurn(receiptTurn(id), (inTurn) => resume(env, id, inTurn), signal));
  }
}
