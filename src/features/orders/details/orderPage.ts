import "./orderPage.css";
import { utcToLocalDateTime } from "../../../core/localDateTime.ts";
import { text } from "../../../fennic/dom/builder.ts";
import { dynWidgetResult, dynWidgetWith, refreshDynOn, whenDyn } from "../../../fennic/dom/dynWidget.ts";
import { withClass } from "../../../fennic/dom/props.ts";
import { combine, constDyn, forEachDyn, uniqDyn } from "../../../fennic/dynamic.ts";
import { tickEvery } from "../../../fennic/tickEvery.ts";
import { mdcIndeterminateProgress } from "../../../form/mdcProgress.ts";
import { translateText } from "../../../i18n/texts.ts";
import type { OrderCompoundId } from "../../../model/orders/orderInfo.ts";
import { isAwaitingConfirmation, isConfirmed, staffRestaurantOfOrder } from "../../../model/orders/orderQuestions.ts";
import { recordOrderStages } from "../../../stores/orderStages.ts";
import { actionMenu } from "../../../ui/actionMenu.ts";
import { testIdAttr } from "../../../ui/attributes.ts";
import { leadingIcon, mdcButton, mdcTextButton } from "../../../ui/buttons.ts";
import { loadingIndicator, mainContent, plainDiv } from "../../../ui/elements.ts";
import { fixedFooter } from "../../../ui/fixedFooter.ts";
import { iconCheck } from "../../../ui/icons.ts";
import { orderMapLocation, showMapDialog } from "../../../ui/mapDialog.ts";
import { defaultToolbar, pageWithToolbar } from "../../../ui/pageLayout.ts";
import type { PageLayout } from "../../../ui/pageLayout.ts";
import { showOrderStatus } from "../orderAttributes.ts";
import { orderDetailsView } from "../orderDetailsView.ts";
import type { OrderDetailsInput } from "../orderDetailsView.ts";
import { orderConfirmation } from "./confirmation.ts";
import type { ConfirmationActions } from "./confirmation.ts";
import { currentOrder } from "./currentOrder.ts";
import type { OrderPage, OrderPageEnv } from "./currentOrder.ts";
import { orderInvalidation } from "./invalidation.ts";

interface OrderContent {
  readonly body: () => void;
  readonly toolbarButtons: () => void;
}
/** Mounts the dialogs of everything that staff can do with the order, and returns what shows it. */
function orderContent(page: OrderPage): OrderContent {
  const { order, orderStore, staffInfo } = page;
  forEachDyn(({ id }) => recordOrderStages(orderStore.orderStageHistory, [id], "Opened"), order.dynamic);
  const showMap = showMapDialog(page);
  const confirmation = orderConfirmation({
    ...page,
    orderConfirmed(answered) {
      page.orderConfirmed(answered);
      showOrderStatus();
    },
  });
  const menuActions = [orderInvalidation(page)];

  const isAwaiting = order.dynamic.map(isAwaitingConfirmation);
  const details: Omit<OrderDetailsInput, "order" | "vekCourierMarketEnabled"> = {
    ...page,
    ...staffInfo,
    showMap() {
      const place = orderMapLocation(order.read());
      if (place !== undefined) showMap(place);
    },
    displayOrderId: true,
    canAddCouponsD: constDyn(false),
    withFooter: isAwaiting,
  };
  function body(): void {
    mainContent([withClass("background")], () =>
      dynWidgetWith(order.dynamic, (shown) => {
        const { vekCourierMarketEnabled = false } = staffRestaurantOfOrder(shown, staffInfo) ?? {};
        orderDetailsView({ ...details, order: shown, vekCourierMarketEnabled });
      }),
    );
    fixedFooter(isAwaiting, "SpaceBetween", () => whenDyn(isAwaiting, () => confirmationButtons(page, confirmation)));
  }
  const menuId = "Order.orderDetailsContextMenu";
  return { body, toolbarButtons: () => actionMenu(menuId, page.logAnalytics, menuActions) };
}

function confirmationButtons({ order }: OrderPage, { accept, reject, isRunning }: ConfirmationActions): void {
  const canBeRejected = order.dynamic.map((shown) => shown.canBeRejected);
  plainDiv([withClass("order-answer")], () => {
    whenDyn(isRunning, mdcIndeterminateProgress);
    whenDyn(canBeRejected, () =>
      mdcTextButton(reject, [testIdAttr("reject")], () => text(translateText("order.actions.reject"))),
    );
    const props = [withClass("mdc-button--raised order-answer__accept"), testIdAttr("accept")];
    mdcButton(accept, { icons: leadingIcon(iconCheck), props }, () => text(translateText("order.actions.accept")));
  });
}

/** One order, with all that staff can do with it. */
export function incomingOrderDetailsPage(env: OrderPageEnv, ids: OrderCompoundId): PageLayout {
  const { globalInfo, now, staffInfo, timer } = env;
  const clock = refreshDynOn(now, tickEvery(timer, 60_000));
  const today = uniqDyn(clock.map((time) => utcToLocalDateTime(time, staffInfo.timezone).date));
  const { order, reload } = currentOrder(env, ids);
  const content = dynWidgetResult(
    order.map((found) => () => found && orderContent({ ...env, order: found, clock, today, reload })),
  );
  // Whoever is about to answer an order needs no notice of it.
  const isAnswered = order.bind((found) => found?.dynamic.map(isConfirmed) ?? constDyn(true));
  const incomingOrdersNotification = combine(
    globalInfo.incomingOrdersNotification,
    isAnswered,
    (isWanted, answered) => isWanted && answered,
  );
  return pageWithToolbar({
    toolbar: {
      ...defaultToolbar({ ...globalInfo, incomingOrdersNotification }),
      title: order.map((found) => (found ? translateText("order.title") : "")),
      extraButtons: () => dynWidgetWith(content, (shown) => shown?.toolbarButtons()),
    },
    body: () => dynWidgetWith(content, (shown) => (shown ? shown.body() : mainContent(() => loadingIndicator("")))),
  });
}
