import { text } from "../../fennic/dom/builder.ts";
import { constDyn } from "../../fennic/dynamic.ts";
import type { OrderInfo } from "../../model/orders/orderInfo.ts";
import { mainContent } from "../../ui/elements.ts";
import { emptyState } from "../../ui/emptyState.ts";
import { defaultToolbar, pageWithToolbar } from "../../ui/pageLayout.ts";
import type { PageLayout } from "../../ui/pageLayout.ts";
import type { Main } from "../main/main.ts";
import type { Route, RouteName, RouteOf } from "../routes/route.ts";

/** What each of these routes shows. A screen gets its part of the session; its row adds where it leads. */
export type Screens<N extends RouteName> = {
  readonly [Name in N]: (route: RouteOf<Name>, main: Main) => PageLayout;
};
/** Types the rows of a group by their names. */
export const screens = <N extends RouteName>(rows: Screens<N>): Screens<N> => rows;

export const viewOrder =
  ({ router }: Main) =>
  ({ id: orderId, restaurantId }: OrderInfo): void =>
    router.navigateForward({ tag: "IncomingOrderDetails", orderId, restaurantId });

/** Stands for a screen that doesn't exist yet. */
export const comingLater = ({ tag }: Route, { globalInfo }: Main): PageLayout =>
  pageWithToolbar({
    toolbar: { ...defaultToolbar(globalInfo), title: constDyn(tag.replaceAll(/\B[A-Z]/g, " $&")) },
    body: () => mainContent(() => emptyState(undefined, () => text("This screen isn't built yet."))),
  });
