/*
 * Shows a loading stage first and then a notice with a way out, since a printer that is absent
 * from the list may just not have arrived yet.
 */
import { text } from "../../../fennic/dom/builder.ts";
import { translateText } from "../../../i18n/texts.ts";
import { emptyState } from "../../../ui/emptyState.ts";
import { loadingThen } from "../../../ui/loading.ts";
import type { Session } from "../../session.ts";

interface MissingPrinterEnv extends Pick<Session, "timer"> {
  /** To the settings. */
  readonly exit: () => void;
}

/** Stands in a page whose printer has been deleted. */
export const missingPrinter = ({ exit, timer }: MissingPrinterEnv): void =>
  loadingThen(timer, () =>
    emptyState({ text: translateText("views.settings.title"), action: exit }, () =>
      text(translateText("views.settings.printing.printerNotFound")),
    ),
  );
