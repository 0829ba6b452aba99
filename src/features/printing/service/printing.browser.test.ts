import { expect, test, vi } from "vitest";
import { memoryStorage } from "../../../core/storage.ts";
import { hostTimer } from "../../../core/timer.ts";
import { idleDevice } from "../../../device/mobileDevice.ts";
import type { MobileDevice } from "../../../device/mobileDevice.ts";
import { newRootDynamic } from "../../../fennic/dynamic.ts";
import { defaultStyle, textLines } from "../../../model/printing/printCommand.ts";
import type { FailedPrintJob } from "../../../stores/printJobsStatusStore.ts";
import { build, find, texts } from "../../../ui/testPage.fixture.ts";
import { printWithLegacySettings } from "../dispatch/legacyPrinting.ts";
import { failedPrintJobsDialog } from "./failedJobsDialog.ts";
import { loadLegacyPrintSettings } from "./legacyPrintSettings.ts";

const { signal } = new AbortController();
/** A terminal in the desktop application that prints with a printer of the system. */
function desktop() {
  const printSettings = build(() =>
    loadLegacyPrintSettings([{ tag: "WebPrint" }, { tag: "ElectronPrint" }], memoryStorage()),
  );
  printSettings.printBackend.write({ tag: "ElectronPrint" });
  const printSilent = vi.fn<MobileDevice["printSilent"]>(async () => {});
  const events: unknown[] = [];
  const seen: unknown[] = [];
  const env = {
    device: { ...idleDevice, printSilent },
    printSettings,
    openMessageBox: (message: { readonly message: string }) => void seen.push(message.message),
    trackEvent: (...event: readonly unknown[]) => void events.push(event),
    fiscalConnection: () => undefined,
  };
  const document = textLines(defaultStyle, "<b>Soup</b>");
  const print = () => printWithLegacySettings(env, { document, copies: 2 }, signal);
  return { events, print, printSettings, printSilent, seen };
}

test("the desktop prints without a dialog, on the chosen printer, and says what went wrong", async () => {
  const { events, print, printSettings, printSilent, seen } = desktop();
  printSettings.selectedElectronPrinter.write({ name: "Office", systemName: "HP_1" });
  await print();
  const job = printSilent.mock.lastCall?.[0];
  expect(job).toMatchObject({ printerName: "HP_1", copies: 2 });
  expect(job?.html).toContain("&lt;b&gt;Soup");

  printSilent.mockRejectedValueOnce(new Error("No paper"));
  await expect(print()).rejects.toThrow("No paper");
  expect(seen).toEqual(["No paper"]);
  expect(events.at(-1)).toEqual(["vek:electron_print_error", [["error", "No paper"]]]);

  printSettings.printBackend.write({ tag: "FiscalPrinter" });
  await expect(print()).rejects.toThrow("No fiscal printer configured");
  printSettings.printBackend.write(undefined);
  await print();
  expect(seen.length).toBe(2);
});

test("failed jobs open their dialog, which follows the list", async () => {
  const failed = newRootDynamic<readonly FailedPrintJob[]>([]);
  build(() => failedPrintJobsDialog({ failed: failed.dynamic }));
  const dialog = find(".mdc-dialog");
  const isOpen = () => dialog.classList.contains("mdc-dialog--open");
  expect(isOpen()).toBe(false);
  failed.set([{ jobTitle: "Order number 7" }]);
  await expect.poll(isOpen).toBe(true);
  failed.set([{ jobTitle: "Order number 7" }, { jobTitle: "Order number 8" }]);
  expect(texts(".mdc-dialog li")).toEqual(["Order number 7", "Order number 8"]);
  find(".mdc-dialog button").click();
  await expect.poll(isOpen).toBe(false);
});

test("a print that the desktop never answers is told of, and keeps no later one waiting", async () => {
  const { setTimeout: inTime } = hostTimer;
  vi.spyOn(hostTimer, "setTimeout").mockImplementation((ms, task) => inTime(ms / 1000, task));
  const { print, printSilent, seen } = desktop();
  printSilent.mockReturnValueOnce(new Promise(() => {}));
  await expect(print()).rejects.toThrow("doesn't answer");
  await print();
  expect([seen, printSilent.mock.calls.length]).toEqual([["The printer doesn't answer"], 2]);
});
