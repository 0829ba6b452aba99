import { equal } from "../../core/schema.ts";
import type { OutgoingOrder } from "../../model/checkout/outgoingOrder.ts";
import type { OrderInfo } from "../../model/orders/orderInfo.ts";
import type { PageLayout } from "../../ui/pageLayout.ts";
import type { Main } from "../main/main.ts";
import { Route } from "../routes/route.ts";
import type { RouteName, RouteOf } from "../routes/route.ts";

/** What each of these routes shows. A screen gets its part of the session; its row adds where it leads. */
export type Screens<N extends RouteName> = {
  readonly [Name in N]: (route: RouteOf<Name>, main: Main) => PageLayout;
};
/** Types the rows of a group by their names. */
export const screens = <N extends RouteName>(rows: Screens<N>): Screens<N> => rows;

export const viewOrder =
  ({ router }: Main) =>
  ({ id: orderId, restaurantId }: OrderInfo): void => {
    const route = { tag: "IncomingOrderDetails", orderId, restaurantId } as const;
    // Once it has its answer it opens anew, and back still leads to the list.
    if (equal(Route, route, router.currentRoute.read())) router.navigateReplace(route);
    else router.navigateForward(route);
  };

/** Leads back to an accepted order that hasn't been placed. */
export const openTill =
  ({ ledAway, router }: Pick<Main, "ledAway" | "router">) =>
  ({ edited, request }: OutgoingOrder): void => {
    ledAway.fire(); // from another order perhaps
    const { fulfillmentMethod: method, restaurantId } = request.checkoutRequest;
    if (edited) return router.navigateForward({ tag: "EditOrder", orderId: edited.orderInfo.id, restaurantId });
    const dineInLocation = method.tag === "DineIn" ? method.location : undefined;
    if (dineInLocation) return router.navigateForward({ tag: "NewDineInOrder", dineInLocation, restaurantId });
    const fulfillmentMethod = method.tag === "NoContactDelivery" ? "Delivery" : method.tag;
    router.navigateForward({ tag: "NewOrder", fulfillmentMethod, mRestaurantId: restaurantId });
  };
