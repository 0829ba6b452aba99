import { incomingOrdersPage } from "../../features/orders/incomingOrdersPage.ts";
import { orderListPage } from "../../features/orders/orderListPage.ts";
import type { OrderListMode } from "../../features/orders/orderListPage.ts";
import type { PageLayout } from "../../ui/pageLayout.ts";
import type { Main } from "../main/main.ts";
import { screens, viewOrder } from "./screenRows.ts";

function orderList(mode: OrderListMode, main: Main): PageLayout {
  const { router } = main;
  const isSearch = mode.tag === "SearchOrdersMode";
  return orderListPage({
    ...main,
    mode,
    viewOrder: viewOrder(main),
    enterSearchMode: (vatId) => router.navigate(isSearch ? "Replace" : "Forward", { tag: "SearchOrders", vatId }),
    exitSearchMode: isSearch ? router.back : () => router.navigateForward({ tag: "ArchivedOrders" }),
  });
}

export const rows = screens({
  IncomingOrderList: (_, main) => incomingOrdersPage({ ...main, viewOrder: viewOrder(main) }),
  CurrentOrders: (_, main) => orderList({ tag: "CurrentOrdersMode" }, main),
  PlannedOrders: (_, main) => orderList({ tag: "PlannedOrdersMode" }, main),
  ArchivedOrders: (_, main) => orderList({ tag: "ArchivedOrdersMode" }, main),
  CancelledOrders: (_, main) => orderList({ tag: "CancelledOrdersMode" }, main),
  SearchOrders: ({ vatId }, main) => orderList({ tag: "SearchOrdersMode", vatId }, main),
});
