import { editInvoicePage } from "../../features/invoices/editInvoicePage.ts";
import { categoryReportPage } from "../../features/reports/categoryReportPage.ts";
import { salesReportPage } from "../../features/reports/salesReportPage.ts";
import { settlementsSummaryPage } from "../../features/settlements/waiters/settlementsSummaryPage.ts";
import { staffSettlementsPage } from "../../features/settlements/waiters/staffSettlementsPage.ts";
import type { PageLayout } from "../../ui/pageLayout.ts";
import type { Main } from "../main/main.ts";
import type { RouteOf } from "../routes/route.ts";
import { screens } from "./screenRows.ts";

/** Of one person, or of everybody. */
function settlements(route: RouteOf<"WaiterSettlements">, main: Main): PageLayout {
  const { router } = main;
  const { staffId } = route;
  const env = {
    ...main,
    changeDate: (changed: Partial<typeof route>) => router.navigateReplace({ ...route, ...changed }),
  };
  if (staffId === undefined) {
    return settlementsSummaryPage(
      { ...env, gotoDetails: (id) => router.navigateForward({ ...route, staffId: id }) },
      route,
    );
  }
  return staffSettlementsPage(
    {
      ...env,
      staffId,
      goToOrderDetails: (order) => router.navigateForward({ tag: "IncomingOrderDetails", ...order }),
      goToDeliveryJobDetails: (id) => router.navigateForward({ tag: "DeliveryJobDetails", id }),
    },
    route,
  );
}

export const rows = screens({
  EditInvoice: ({ mode, orderId, restaurantId }, main) =>
    editInvoicePage({ ...main, mode, orderId, restaurantId, exit: main.router.back }),
  SalesReport: (route, main) =>
    salesReportPage({ ...main, changeDate: (changed) => main.router.navigateReplace({ ...route, ...changed }) }, route),
  CategoryReport: (route, main) =>
    categoryReportPage(
      { ...main, changeDate: (changed) => main.router.navigateReplace({ ...route, ...changed }) },
      route,
    ),
  WaiterSettlements: settlements,
});
