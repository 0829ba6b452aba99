import { editInvoicePage } from "../../features/invoices/editInvoicePage.ts";
import { comingLater, screens } from "./screenRows.ts";

export const rows = screens({
  EditInvoice: ({ mode, orderId, restaurantId }, main) =>
    editInvoicePage({ ...main, mode, orderId, restaurantId, exit: main.router.back }),
  SalesReport: comingLater,
  CategoryReport: comingLater,
  WaiterSettlements: comingLater,
});
