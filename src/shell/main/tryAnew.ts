import { startTask } from "../../core/task.ts";
import { translateText } from "../../i18n/texts.ts";
import type { Main } from "./main.ts";

/**
 * Loads the page anew when something of it can't be fetched, as after a newer version has taken its place. While the page's
 * server doesn't answer the program stays: it would be gone as long as the network.
 */
export function tryAnew({ showMessage }: Pick<Main, "showMessage">): void {
  startTask(async (signal) => {
    const answer = await fetch(window.location.href, { cache: "no-store", signal }).catch(() => undefined);
    if (answer?.ok) window.location.reload();
    else showMessage(translateText("networkConnectionSnackbar.header"));
  });
}
