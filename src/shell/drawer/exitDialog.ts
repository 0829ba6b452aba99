import { translateText } from "../../i18n/texts.ts";
import { confirmDialog } from "../../ui/messageBox.ts";

/** Asks before the program ends. Returns what opens the question. */
export function exitDialog(exit: () => void): () => void {
  const ask = confirmDialog("app-exit-dialog");
  return () => ask({ header: translateText("exitDialog.areYouSure"), testId: "Navigation", yes: exit });
}
