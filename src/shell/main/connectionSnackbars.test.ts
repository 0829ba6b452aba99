import { expect, test } from "vitest";
import { runCleanupScope } from "../../core/environment.ts";
import { newRef } from "../../fennic/ref.ts";
import { connectionSnackbars } from "./connectionSnackbars.ts";

test("trouble with the data shows once, and its end only after it showed", () => {
  const hasError = newRef(false);
  const noInternet = newRef(false);
  const log: string[] = [];
  const add = (entry: string) => (): void => void log.push(entry);
  const [, end] = runCleanupScope(() =>
    connectionSnackbars({
      hasError: hasError.dynamic,
      noInternet: noInternet.dynamic,
      checkConnection: add("check"),
      showMessage: (message, action) => void log.push(action ? `${message} / ${action.actionText}` : message),
      closeMessage: add("close"),
      syncAll: add("sync"),
    }),
  );
  expect(log).toEqual([]);
  hasError.write(true);
  hasError.write(true); // another error
  hasError.write(false);
  expect(log.splice(0)).toEqual([
    "check",
    "Internet connection error / Try again",
    "close",
    "The connection has been restored",
  ]);
  noInternet.write(true); // the banner speaks
  hasError.write(true);
  expect(log.splice(0)).toEqual(["check"]);
  end();
  hasError.write(false);
  expect(log).toEqual([]);
});
