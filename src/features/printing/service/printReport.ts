import { translateText } from "../../../i18n/texts.ts";
import { simpleMessage } from "../../../ui/messageBox.ts";
import { printOnManagedPrinters } from "../dispatch/managedPrinters.ts";
import type { ManagedPrintEnv } from "../dispatch/managedPrinters.ts";
import type { Report } from "../printService.ts";
import { filterPrintersForRestaurants } from "../printers/printerStore.ts";
import type { PrinterStore } from "../printers/printerStore.ts";

/** Which printers print a kind of report: those with this switch on. */
const switches = {
  DriverAndTripReports: "printsReports",
  SalesReports: "printsSalesReports",
  CategoryReports: "printsCategoryReports",
} as const;

interface ReportPrintEnv extends ManagedPrintEnv {
  readonly printerStore: Pick<PrinterStore, "printers" | "whenLoaded">;
}

/** One copy on each printer that prints such reports. */
export async function printReportOnManagedPrinters(
  env: ReportPrintEnv,
  { kind, restaurants, ...titledDocument }: Report,
  signal: AbortSignal,
): Promise<void> {
  const { printerStore, openMessageBox } = env;
  await printerStore.whenLoaded(signal);
  const all = printerStore.printers.read();
  const serving = restaurants ? filterPrintersForRestaurants(restaurants, all) : all;
  const printers = serving.filter(({ printer }) => printer.printables[switches[kind]]);
  if (printers.length === 0) {
    const title = translateText("views.settings.printing.reports.noPrinterConfigured");
    const message = translateText("views.settings.printing.reports.noPrinterConfiguredDescription");
    return openMessageBox(simpleMessage({ title, message }));
  }
  const items = printers.map((printerForAccount) => ({ printerForAccount, copies: 1, titledDocument }));
  await printOnManagedPrinters(env, items, signal);
}
