import { fiscalPrinterTrials } from "../../features/fiscal/fiscalPrinterTrials.ts";
import { addPrinterPage } from "../../features/printing/screens/addPrinterPage.ts";
import { printerDetailsPage } from "../../features/printing/screens/printerDetailsPage.ts";
import { printerDishesPage } from "../../features/printing/screens/printerDishesPage.ts";
import { printoutSettingsPage } from "../../features/printing/screens/printoutSettingsPage.ts";
import {
  newBluetoothPrinter,
  newFiscalPrinter,
  newNetworkPrinter,
  newSystemPrinter,
} from "../../features/printing/screens/printerForm.ts";
import type { PrinterFields } from "../../features/printing/screens/printerForm.ts";
import { printerFormPage } from "../../features/printing/screens/printerFormPage.ts";
import type { PrinterId } from "../../model/ids.ts";
import type { PageLayout } from "../../ui/pageLayout.ts";
import type { Main } from "../main/main.ts";
import { screens } from "./screenRows.ts";

const forms = {
  FiscalNetwork: "AddFiscalPrinter",
  VoucherNetwork: "AddNetworkPrinter",
  System: "EditSystemPrinter",
  Bluetooth: "EditBluetoothPrinter",
} as const;

interface FormOf {
  readonly printerId?: PrinterId | undefined;
  readonly initial?: PrinterFields;
}
const printerForm = (main: Main, { printerId, initial }: FormOf): PageLayout =>
  printerFormPage({
    ...main,
    printerId,
    initial,
    fiscalPrinters: fiscalPrinterTrials(main),
    saved: (id) => main.router.navigateReplace({ tag: "PrinterDetails", printerId: id }),
    exit: () => main.router.navigateLateral({ tag: "Settings" }),
  });

export const rows = screens({
  AddPrinter: ({ printerType }, main) =>
    addPrinterPage({
      ...main,
      printerType,
      addPrinter(type) {
        const isInNetwork = type === "FiscalNetwork" || type === "VoucherNetwork";
        main.router.navigateForward(
          isInNetwork ? { tag: forms[type], printerId: undefined } : { tag: "AddPrinter", printerType: type },
        );
      },
      addBluetoothPrinter: (printer) => main.router.navigateForward({ tag: "AddBluetoothPrinter", printer }),
      addSystemPrinter: (printer) => main.router.navigateForward({ tag: "AddSystemPrinter", printer }),
    }),
  PrinterDetails: ({ printerId }, main) =>
    printerDetailsPage({
      ...main,
      printerId,
      exit: () => main.router.navigateLateral({ tag: "Settings" }),
      editConnection: (type) => main.router.navigateForward({ tag: forms[type], printerId }),
      editDishes: (restaurantId) => main.router.navigateForward({ tag: "PrinterEditDishes", printerId, restaurantId }),
      editPrintoutSettings: (restaurantId) =>
        main.router.navigateForward({ tag: "EditPrintoutSettings", printerId, restaurantId }),
    }),
  PrinterEditDishes: ({ printerId, restaurantId }, main) =>
    printerDishesPage({ ...main, printerId, restaurantId, exit: main.router.back }),
  AddBluetoothPrinter: ({ printer }, main) => printerForm(main, { initial: newBluetoothPrinter(printer) }),
  EditBluetoothPrinter: ({ printerId }, main) => printerForm(main, { printerId }),
  AddSystemPrinter: ({ printer }, main) => printerForm(main, { initial: newSystemPrinter(printer) }),
  EditSystemPrinter: ({ printerId }, main) => printerForm(main, { printerId }),
  AddFiscalPrinter: ({ printerId }, main) =>
    printerForm(
      main,
      printerId === undefined
        ? { initial: newFiscalPrinter(main.fiscalizationSettings.connection.read()) }
        : { printerId },
    ),
  AddNetworkPrinter: ({ printerId }, main) =>
    printerForm(main, printerId === undefined ? { initial: newNetworkPrinter } : { printerId }),
  EditPrintoutSettings: ({ printerId, restaurantId }, main) =>
    printoutSettingsPage({ ...main, printerId, restaurantId, exit: main.router.back }),
});
