import { exportLogs } from "../../device/consoleLog.ts";
import { captureUserReportedErrorMessage } from "../../device/crashReports.ts";
import { fiscalSettings } from "../../features/fiscal/settingsSections.ts";
import { helpPage } from "../../features/help/helpPage.ts";
import { licensesPage } from "../../features/help/licensesPage.ts";
import { reportErrorPage } from "../../features/help/reportErrorPage.ts";
import { legacyPrintingSection } from "../../features/printing/settings/legacyPrintingSection.ts";
import { managedPrintersSection } from "../../features/printing/settings/managedPrintersSection.ts";
import { settingsPage } from "../../features/settings/settingsPage.ts";
import { takeawaySettings } from "../../features/takeaway/settingsSection.ts";
import type { Main } from "../main/main.ts";
import { sandboxPage } from "../sandboxPage.ts";
import { screens } from "./screenRows.ts";

/** The account's printers, or this device's own way to print. */
function printingSettings(main: Main): void {
  const { print, router } = main;
  if (print.hasPrinterManagementFeature) {
    return managedPrintersSection({
      ...main,
      addPrinter: () => router.navigateForward({ tag: "AddPrinter", printerType: undefined }),
      editPrinter: (printerId) => router.navigateForward({ tag: "PrinterDetails", printerId }),
    });
  }
  if (print.legacyPrintSettings.printBackend.read() === undefined) return;
  legacyPrintingSection({ ...main, navigateToHelp: () => router.navigateForward({ tag: "Help" }) });
}

export const rows = screens({
  Help: (_, main) =>
    helpPage({
      ...main,
      goLicenses: () => main.router.navigateForward({ tag: "Licenses" }),
      goReportError: () => main.router.navigateForward({ tag: "ReportError" }),
    }),
  Licenses: (_, main) => licensesPage(main),
  Settings: (_, main) =>
    settingsPage({
      ...main,
      editKdsSettings: () => main.router.navigateForward({ tag: "KdsSettings" }),
      deviceSections({ updateConnection }) {
        printingSettings(main);
        fiscalSettings({ ...main, updateConnection });
        takeawaySettings(main.takeaway);
      },
    }),
  ReportError: (_, main) =>
    reportErrorPage({ ...main, exit: main.router.back, exportLogs, report: captureUserReportedErrorMessage }),
  Sandbox: ({ contents }, main) =>
    sandboxPage(
      { ...main, changeScreen: (page) => main.router.navigateForward({ tag: "Sandbox", contents: page }) },
      contents,
    ),
});
