import { comingLater, screens } from "./screenRows.ts";

export const rows = screens({
  EditInvoice: comingLater,
  SalesReport: comingLater,
  CategoryReport: comingLater,
  WaiterSettlements: comingLater,
});
