import { onCleanup } from "../../core/environment.ts";
import { manualReceiptPage } from "../../features/fiscal/manualReceiptPage.ts";
import { moveStoredDraft } from "../../features/till/drafts/orderDraft.ts";
import { newOrderInitFlow } from "../../features/till/start/startFlow.ts";
import type { NewOrderInitMode } from "../../features/till/start/startFlow.ts";
import { splitOrderPage } from "../../features/till/split/splitPage.ts";
import { servingLocationsPage } from "../../features/till/tables/floorPlanPage.ts";
import { pageWithoutToolbar } from "../../ui/pageLayout.ts";
import type { PageLayout } from "../../ui/pageLayout.ts";
import type { Main } from "../main/main.ts";
import { openTill, screens, viewOrder } from "./screenRows.ts";

/** The till; its pages have toolbars of their own. */
function newOrder(mode: NewOrderInitMode, main: Main): PageLayout {
  const { currentRoute, navigateForward, navigateLateral, navigateOnFrom } = main.router;
  const own = currentRoute.read();
  const flow = newOrderInitFlow({
    ...main,
    mode,
    isLeft: () => currentRoute.read() !== own,
    openTill: openTill(main),
    exit: () => navigateLateral({ tag: "IncomingOrderList" }),
    newOrderWithRestaurantId(mRestaurantId) {
      if (mode.tag !== "InitNewOrder") return;
      navigateForward({ tag: "NewOrder", fulfillmentMethod: mode.fulfillmentMethod, mRestaurantId });
    },
    orderSubmitted: ({ id: orderId, restaurantId }) =>
      navigateOnFrom({ tag: "IncomingOrderDetails", orderId, restaurantId }),
    changeDineInLocation: (restaurantId) =>
      navigateForward({
        tag: "ServingLocations",
        mode:
          "orderId" in mode ? { tag: "Change", orderId: mode.orderId, restaurantId } : { tag: "Select", restaurantId },
      }),
  });
  return pageWithoutToolbar(flow);
}

export const rows = screens({
  ServingLocations({ mode }, main) {
    const { outbox, router, userStorage } = main;
    const { navigateForward, navigateLateral, navigateReplace } = router;
    const moved = outbox.opened.read();
    let isChosen = false;
    onCleanup(() => {
      const isLeft = mode.tag !== "Preview" && !isChosen;
      if (isLeft && outbox.opened.read() === moved) outbox.opened.write(undefined); // it keeps its table
    });
    return servingLocationsPage({
      ...main,
      mode,
      viewOrder: viewOrder(main),
      newDineInOrder(place) {
        if (mode.tag === "Preview") return navigateForward({ tag: "NewDineInOrder", ...place });
        isChosen = true;
        // Whoever comes back here wants to see the tables, not to move this order once more.
        navigateReplace({ tag: "ServingLocations", mode: { tag: "Preview", mServingAreaId: undefined } });
        if (mode.tag === "Change") return navigateLateral({ tag: "EditDineInOrder", orderId: mode.orderId, ...place });
        if (moved === undefined) moveStoredDraft(userStorage, place.dineInLocation);
        navigateLateral({ tag: "NewDineInOrder", ...place });
      },
    });
  },
  NewOrder: (route, main) => newOrder({ ...route, tag: "InitNewOrder" }, main),
  NewPhoneOrder: ({ mode: fulfillmentMethod, restaurantId }, main) =>
    newOrder({ tag: "InitNewPhoneOrder", fulfillmentMethod, restaurantId }, main),
  NewDineInOrder: (route, main) => newOrder({ ...route, tag: "InitNewDineInOrder" }, main),
  EditDineInOrder: (route, main) => newOrder({ ...route, tag: "InitEditDineInOrder" }, main),
  EditOrder: (route, main) => newOrder({ ...route, tag: "InitEditOrder" }, main),
  SplitOrder({ orderId, restaurantId, returnToServingLocations }, main) {
    const { back, navigateLateral } = main.router;
    return splitOrderPage({
      ...main,
      orderCompoundId: { orderId, restaurantId },
      cancel: back,
      exit: (mServingAreaId) =>
        navigateLateral(
          returnToServingLocations
            ? { tag: "ServingLocations", mode: { tag: "Preview", mServingAreaId } }
            : { tag: "CurrentOrders" },
        ),
    });
  },
  ManualReceipt: (_, main) => manualReceiptPage(main),
});
