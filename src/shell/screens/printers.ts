import { comingLater, screens } from "./screenRows.ts";

export const rows = screens({
  AddPrinter: comingLater,
  PrinterDetails: comingLater,
  PrinterEditDishes: comingLater,
  AddBluetoothPrinter: comingLater,
  EditBluetoothPrinter: comingLater,
  AddSystemPrinter: comingLater,
  EditSystemPrinter: comingLater,
  AddFiscalPrinter: comingLater,
  AddNetworkPrinter: comingLater,
  EditPrintoutSettings: comingLater,
});
