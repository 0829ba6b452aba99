import { number } from "../core/schema.ts";
import { dynText, text } from "../fennic/dom/builder.ts";
import { invariantRef } from "../fennic/ref.ts";
import { mdcProgressBar } from "../form/mdcProgress.ts";
import { translateText } from "../i18n/texts.ts";
import type { UpgradeDownload } from "../stores/upgradeStore.ts";
import { withFieldId } from "../ui/action.ts";
import { dialogClose, dialogContent, dialogSurface, dialogTitle, dialogWhileJust } from "../ui/dialog.ts";
import { lineBreak } from "../ui/elements.ts";

function downloading({ progress }: UpgradeDownload): void {
  text(translateText("upgrade.message.downloading"));
  lineBreak();
  dynText(progress.map((percent) => `${number.show(percent)}%`));
  mdcProgressBar(progress.map((percent) => percent / 100));
}

/** Shows how the download of a newer version goes, or why it has failed. Hidden, it goes on. */
export function upgradeDialog(download: UpgradeDownload): void {
  const shown = invariantRef<boolean, true | undefined>(
    (isShown) => isShown || undefined,
    (value) => value ?? false,
    download.isShown,
  );
  dialogWhileJust(shown, (_, close) => {
    const error = download.error.read(); // a failure opens the dialog anew
    dialogSurface(() => {
      if (error !== undefined) dialogTitle(() => text(translateText("upgrade.message.updateFailed")));
      dialogContent(() => (error === undefined ? downloading(download) : text(error)));
      const label = translateText(error === undefined ? "generic.hide" : "generic.close");
      dialogClose(withFieldId("UpgradeDialog.close", close), label);
    });
  });
}
