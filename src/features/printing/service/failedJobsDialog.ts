import { el, dynText, text } from "../../../fennic/dom/builder.ts";
import { dynList } from "../../../fennic/dom/dynList.ts";
import { forEachDyn } from "../../../fennic/dynamic.ts";
import { translateWith } from "../../../i18n/texts.ts";
import type { PrintJobsStatusStore } from "../../../stores/printJobsStatusStore.ts";
import { withFieldId } from "../../../ui/action.ts";
import { dialogClose, dialogContent, dialogSurface, standingDialog } from "../../../ui/dialog.ts";

/** A dialog that opens whenever print jobs have failed, and lists them. */
export function failedPrintJobsDialog({ failed }: Pick<PrintJobsStatusStore, "failed">): void {
  const { open } = standingDialog("", (close) =>
    dialogSurface(() => {
      dialogContent(() => {
        text(translateWith("print.errors.printingFailed", { details: "" }));
        el("ul", [], () => dynList(failed, (job) => el("li", [], () => dynText(job.map(({ jobTitle }) => jobTitle)))));
      });
      dialogClose(withFieldId("FailedPrintJobs.close", close));
    }),
  );
  forEachDyn((jobs) => {
    if (jobs.length > 0) open();
  }, failed);
}
