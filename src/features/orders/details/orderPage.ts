import "./orderPage.css";
import { onCleanup } from "../../../core/environment.ts";
import { utcToLocalDateTime } from "../../../core/localDateTime.ts";
import { dynWidgetResult, dynWidgetWith, refreshDynOn, whenDyn } from "../../../fennic/dom/dynWidget.ts";
import { withClass } from "../../../fennic/dom/props.ts";
import { combine, forEachDyn, uniqDyn } from "../../../fennic/dynamic.ts";
import { tickEvery } from "../../../fennic/tickEvery.ts";
import { mdcIndeterminateProgress } from "../../../form/mdcProgress.ts";
import { translateText } from "../../../i18n/texts.ts";
import type { OrderCompoundId } from "../../../model/orders/orderInfo.ts";
import { isAwaitingConfirmation, staffRestaurantOfOrder } from "../../../model/orders/orderQuestions.ts";
import { orderWithFallback } from "../../../stores/orderById.ts";
import { recordOrderStages } from "../../../stores/orderStages.ts";
import { actionFooter, actionToolbar, hasFooterAction } from "../../../ui/actionMenu.ts";
import { mainContent, plainDiv } from "../../../ui/elements.ts";
import { fixedFooter } from "../../../ui/fixedFooter.ts";
import { whenLoaded } from "../../../ui/loading.ts";
import { defaultToolbar, pageWithToolbar } from "../../../ui/pageLayout.ts";
import type { PageLayout } from "../../../ui/pageLayout.ts";
import { orderDetailsView } from "../orderDetailsView.ts";
import type { OrderDetailsInput } from "../orderDetailsView.ts";
import { orderActions } from "./orderActions.ts";
import type { OrderPage, OrderPageEnv } from "./orderPageEnv.ts";

interface OrderContent {
  readonly body: () => void;
  readonly toolbarButtons: () => void;
}
function orderContent(page: OrderPage): OrderContent {
  const { isTablet, logAnalytics, order, staffInfo } = page;
  forEachDyn((shown) => recordOrderStages(page, [shown], "Opened"), order.dynamic);
  const { inDetails, isRunning, table } = orderActions(page);
  const withFooter = hasFooterAction(table);
  const details: Omit<OrderDetailsInput, "order" | "vekCourierMarketEnabled"> = {
    ...page,
    ...staffInfo,
    ...inDetails,
    displayOrderId: true,
    withFooter,
  };
  function body(): void {
    mainContent([withClass("background")], () => {
      dynWidgetWith(order.dynamic, (shown) => {
        const { vekCourierMarketEnabled = false } = staffRestaurantOfOrder(shown, staffInfo) ?? {};
        orderDetailsView({ ...details, order: shown, vekCourierMarketEnabled });
      });
      whenDyn(isRunning, () => plainDiv([withClass("order-progress")], mdcIndeterminateProgress));
    });
    fixedFooter(withFooter, "SpaceBetween", () => actionFooter(logAnalytics, table));
  }
  const menuId = "Order.orderDetailsContextMenu";
  return { body, toolbarButtons: () => actionToolbar({ menuId, isTablet, logAnalytics }, table) };
}

/** One order, with all that staff can do with it. */
export function incomingOrderDetailsPage(env: OrderPageEnv, ids: OrderCompoundId): PageLayout {
  const { globalInfo, now, staffInfo, timer } = env;
  const clock = refreshDynOn(now, tickEvery(timer, 60_000));
  const today = uniqDyn(clock.map((time) => utcToLocalDateTime(time, staffInfo.timezone).date));
  const { answer, loadAgain, order } = orderWithFallback(env, ids);
  let isLeft = false;
  onCleanup(() => (isLeft = true));
  const page = { ...env, clock, today, reload: loadAgain, isOpen: () => !isLeft };
  const content = dynWidgetResult(
    answer.map(
      (found) => () =>
        found?.ok ? ({ ok: true, value: orderContent({ ...page, order: found.value }) } as const) : found,
    ),
  );
  // Whoever is about to answer an order needs no notice of it.
  const isAnswered = order.map((found) => !found || !isAwaitingConfirmation(found));
  const incomingOrdersNotification = combine(
    globalInfo.incomingOrdersNotification,
    isAnswered,
    (isWanted, answered) => isWanted && answered,
  );
  return pageWithToolbar({
    toolbar: {
      ...defaultToolbar({ ...globalInfo, incomingOrdersNotification }),
      title: answer.map((found) => (found?.ok === false ? "" : translateText("order.title"))),
      extraButtons: () => dynWidgetWith(content, (shown) => shown?.ok && shown.value.toolbarButtons()),
    },
    body: () => whenLoaded({ answer: content, loadAgain }, ({ body }) => body(), mainContent),
  });
}
