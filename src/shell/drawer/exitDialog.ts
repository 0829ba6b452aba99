import { translateText } from "../../i18n/texts.ts";
import { standingDialog } from "../../ui/dialog.ts";
import { confirmDialog } from "../../ui/messageBox.ts";

/** Asks before the program ends. Returns what opens the question. */
export function exitDialog(exit: () => void): () => void {
  const texts = {
    header: translateText("exitDialog.areYouSure"),
    accept: translateText("generic.confirm"),
    cancel: translateText("generic.cancel"),
    testId: "Navigation",
  };
  return standingDialog("app-exit-dialog", (close) => {
    const accept = (): void => {
      close();
      exit();
    };
    confirmDialog(texts, { accept, cancel: close });
  }).open;
}
