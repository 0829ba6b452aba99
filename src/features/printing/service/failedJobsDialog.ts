import { el, dynText, text } from "../../../fennic/dom/builder.ts";
import { dynList } from "../../../fennic/dom/dynList.ts";
import { mountInBody } from "../../../fennic/dom/mount.ts";
import { forEachDyn } from "../../../fennic/dynamic.ts";
import { newRootEvent } from "../../../fennic/event.ts";
import { translateText, translateWith } from "../../../i18n/texts.ts";
import type { PrintJobsStatusStore } from "../../../stores/printJobsStatusStore.ts";
import { withFieldId } from "../../../ui/action.ts";
import { dialogButton } from "../../../ui/buttons.ts";
import { dialogActions, dialogContent, dialogShell, dialogSurface } from "../../../ui/dialog.ts";

/** A dialog that opens whenever print jobs have failed, and lists them. */
export function failedPrintJobsDialog({ failed }: Pick<PrintJobsStatusStore, "failed">): void {
  const opening = newRootEvent<void>();
  const closing = newRootEvent<void>();
  const config = {
    openDialogEvent: opening.event,
    closeDialogEvent: closing.event,
    dialogStatusCb() {},
    dismissCb() {},
  };
  mountInBody(() =>
    dialogShell("", config, () =>
      dialogSurface(() => {
        dialogContent(() => {
          text(translateWith("print.errors.printingFailed", { details: "" }));
          el("ul", [], () =>
            dynList(failed, (job) => el("li", [], () => dynText(job.map(({ jobTitle }) => jobTitle)))),
          );
        });
        dialogActions(() => {
          const close = withFieldId("FailedPrintJobs.close", () => closing.fire());
          dialogButton(close, [], () => text(translateText("generic.close")));
        });
      }),
    ),
  );
  forEachDyn((jobs) => {
    if (jobs.length > 0) opening.fire();
  }, failed);
}
