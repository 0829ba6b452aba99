import { newRootEvent } from "../../fennic/event.ts";
import { translateText } from "../../i18n/texts.ts";
import { dialogShell } from "../../ui/dialog.ts";
import { confirmDialog } from "../../ui/messageBox.ts";

/** Asks before the program ends. Returns what opens the question. */
export function exitDialog(exit: () => void): () => void {
  const opening = newRootEvent<void>();
  const closing = newRootEvent<void>();
  const shell = {
    openDialogEvent: opening.event,
    closeDialogEvent: closing.event,
    dialogStatusCb() {},
    dismissCb() {},
  };
  const texts = {
    header: translateText("exitDialog.areYouSure"),
    accept: translateText("generic.confirm"),
    cancel: translateText("generic.cancel"),
    testId: "Navigation",
  };
  const accept = (): void => {
    closing.fire();
    exit();
  };
  dialogShell("app-exit-dialog", shell, () => confirmDialog(texts, { accept, cancel: closing.fire }));
  return opening.fire;
}
