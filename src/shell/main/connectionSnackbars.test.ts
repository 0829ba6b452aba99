import { expect, test } from "vitest";
import { showJsonRpcCallError } from "../../backend/jsonRpc.ts";
import type { JsonRpcCallError } from "../../backend/jsonRpc.ts";
import { runCleanupScope } from "../../core/environment.ts";
import { newRef } from "../../fennic/ref.ts";
import { connectionSnackbars, networkErrorText } from "./connectionSnackbars.ts";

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

test.each<readonly [what: string, failure: JsonRpcCallError | string, isConnection: boolean]>([
  ["an unreachable backend", { tag: "NetworkError", contents: "Failed to fetch" }, true],
  ["a gateway without a backend", { tag: "UnexpectedStatus", contents: 502 }, true],
  ["a refusal", { tag: "RPCError", contents: { code: 3, message: "Printer not found" } }, false],
  ["an answer that doesn't read", { tag: "DecodingError", contents: "Expected Object" }, false],
  ["what a screen says itself", "Failed to change selection.", false],
])("%s", (_, failure, isConnection) => {
  const text = typeof failure === "string" ? failure : showJsonRpcCallError(failure);
  expect(networkErrorText(text)).toBe(isConnection ? `Internet connection error: ${text}` : text);
});
