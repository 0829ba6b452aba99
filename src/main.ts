// In this order: each of the first four prepares the page for what is loaded after it.
import "./device/sessionId.ts";
import "./device/consoleLog.ts";
import "./device/pageConfig.ts";
import "./device/pageSnippets.ts";
import { startInBackground, startTask } from "./core/task.ts";
import { hostTimer, keepTrying } from "./core/timer.ts";
import { currentLocaleCode } from "./i18n/locale.ts";
import { loadTexts } from "./i18n/texts.ts";
import { loadPageSheet } from "./shell/pageSheet.ts";
import { openSocketEarly } from "./shell/start/earlySocket.ts";
import "./ui/styles.css";
import "./shell/shell.css";

void loadTexts(currentLocaleCode()); // on their way while the program is: it waits for both
startInBackground(openSocketEarly);
startTask(async (signal) => {
  await keepTrying(hostTimer, loadPageSheet, signal);
  // Else the page stays empty. The bundler fetches the program's sheets with it, again at each try.
  const { programEntry } = await keepTrying(hostTimer, () => import("./shell/programEntry.ts"), signal);
  programEntry();
});
