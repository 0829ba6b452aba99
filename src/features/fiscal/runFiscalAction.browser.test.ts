import { beforeEach, expect, test, vi } from "vitest";
import { text } from "../../fennic/dom/builder.ts";
import { newRef } from "../../fennic/ref.ts";
import { Refusal } from "../../printers/outcome.ts";
import type { FiscalTaskResult } from "../../printers/outcome.ts";
import { newPrinterLock } from "../../printers/printerLock.ts";
import { build, dialogOpened, find, noDialog, pressId, texts } from "../../ui/testPage.fixture.ts";
import type { FiscalAction } from "./fiscalActions.ts";
import { runFiscalAction } from "./runFiscalAction.ts";
import type { FiscalRunner } from "./runFiscalAction.ts";

beforeEach(() => void vi.spyOn(console, "log").mockReturnValue());

/** The action's present run: what it reports, and how it ends. */
interface Run {
  readonly report: (text: string) => void;
  readonly end: (result: FiscalTaskResult) => void;
  readonly fail: (error: Error) => void;
}
function start() {
  const runs: Run[] = [];
  const runner = newRef<FiscalRunner | undefined>(
    (_, report) => new Promise((end, fail) => void runs.push({ report, end, fail })),
  );
  const openMessageBox = vi.fn<Parameters<typeof runFiscalAction>[0]["openMessageBox"]>();
  const run = build(() => runFiscalAction({ openMessageBox, runner: runner.dynamic, printerLock: newPrinterLock() }));
  const ask = (title: string, showStatusModalDialog = true): void =>
    run.read()!({ title, showStatusModalDialog, tasks: () => Promise.reject(new Error()) } satisfies FiscalAction);
  return { runs, runner, run, ask, openMessageBox };
}
const buttons = (): readonly string[] =>
  Array.from(document.querySelectorAll<HTMLButtonElement>(".mdc-dialog__actions button"), (button) =>
    button.disabled ? `(${button.innerText})` : button.innerText,
  );
const tryAgain = (): void => pressId("Fiscalization.runAction");
const none = { tag: "ResultNone" } as const;
const offline = new Error("connect ECONNREFUSED");

test("staff see what the device does, why it failed, and can try again until it works", async () => {
  const { runs, ask } = start();
  ask("Daily report");
  const dialog = await dialogOpened();
  runs[0]!.report("Connecting");
  expect(dialog.innerText).toMatch(/^Daily report\s+Connecting/);
  expect(buttons()).toEqual(["(Close)"]);
  runs[0]!.fail(offline);
  await expect.poll(buttons).toEqual(["Try again", "Close"]);
  expect(texts(".mdc-dialog__title")).toEqual(["Connection error"]);
  expect(texts(".fiscal-outcome")[0]).toMatch(/check if device is on[^]*connect ECONNREFUSED$/);
  tryAgain();
  tryAgain();
  expect([runs.length, buttons()]).toEqual([2, ["(Try again)", "Close"]]);
  runs[1]!.end(none);
  await noDialog();
});

test("a result stays to be read; only a person can answer some failures", async () => {
  const { runs, ask } = start();
  ask("Receipt");
  await dialogOpened();
  const choose = vi.fn<() => void>();
  const otherwise = { label: "It has been printed", testId: "printed", choose };
  runs[0]!.fail(new Refusal({ title: "Perhaps", message: "Look", error: "", otherwise }));
  await expect.poll(buttons).toEqual(["It has been printed", "Try again", "Close"]);
  find("[data-field-id=printed]").click();
  expect([choose.mock.calls.length, runs.length]).toEqual([1, 2]);
  runs[1]!.end({ tag: "ResultContent", content: () => text("Paragon 1") });
  await expect.poll(() => texts(".fiscal-status")).toEqual(["Paragon 1"]);
  expect(buttons()).toEqual(["Close"]);
});

test("a run whose dialog was left goes on alone, and comes back when it fails", async () => {
  const { runs, runner, run, ask } = start();
  ask("Receipt");
  const dialog = await dialogOpened();
  dialog.dispatchEvent(new KeyboardEvent("keydown", { key: "Escape", bubbles: true }));
  await noDialog();
  runner.write(undefined);
  expect(run.read()).toBeUndefined();
  runs[0]!.fail(offline);
  await dialogOpened();
  tryAgain();
  expect(runs).toHaveLength(2);
});

test("a failed run takes the place of what is shown, and its dialog ends with it", async () => {
  const { runs, ask } = start();
  ask("Receipt");
  const dialog = await dialogOpened();
  dialog.dispatchEvent(new KeyboardEvent("keydown", { key: "Escape", bubbles: true }));
  await noDialog();
  ask("Daily report"); // the device is printing
  await dialogOpened();
  runs[0]!.fail(offline);
  await expect.poll(buttons).toEqual(["Try again", "Close"]);
  tryAgain();
  runs[1]!.end(none);
  await noDialog();
});

test("one thing at a time; the drawer needs no dialog", async () => {
  const { runs, ask, openMessageBox } = start();
  ask("Receipt");
  ask("Daily report");
  await expect.poll(() => texts(".fiscal-status")).toEqual(["The device is printing"]);
  ask("Open cash drawer", false);
  expect(runs).toHaveLength(2);
  runs[1]!.fail(offline);
  await expect.poll(() => openMessageBox).toHaveBeenCalledOnce();
  expect(openMessageBox.mock.calls[0]![0]).toMatchObject({
    title: "Open cash drawer",
    message: expect.stringMatching(/^error: Connection error\nPlease check/),
  });
});
