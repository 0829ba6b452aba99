import { startTask } from "../../core/task.ts";
import { reloadIfReachable } from "../../device/reloadPage.ts";
import { translateText } from "../../i18n/texts.ts";
import type { Main } from "./main.ts";

/** For when a part of the program can't be fetched. */
export const tryAnew = ({ showMessage, timer }: Pick<Main, "showMessage" | "timer">): void =>
  startTask(async (signal) => {
    if (!(await reloadIfReachable(timer, signal))) showMessage(translateText("networkConnectionSnackbar.header"));
  });
