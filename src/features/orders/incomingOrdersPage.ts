import type { UTCTime } from "../../core/utcTime.ts";
import { dynText, text } from "../../fennic/dom/builder.ts";
import { dynWidgetWith } from "../../fennic/dom/dynWidget.ts";
import { withClass } from "../../fennic/dom/props.ts";
import { constDyn, forEachDyn, holdUniqDyn } from "../../fennic/dynamic.ts";
import { formatMoney } from "../../i18n/currency.ts";
import { translateText } from "../../i18n/texts.ts";
import type { OrderInfo } from "../../model/orders/orderInfo.ts";
import {
  customerDisplayName,
  deliveryAddressLines,
  fulfillmentMethodLabel,
  roundedUpMinutesText,
} from "../../model/orders/orderTexts.ts";
import { recordOrderStages } from "../../stores/orderStages.ts";
import type { OrderStore } from "../../stores/orderStore.ts";
import { lineBreak } from "../../ui/elements.ts";
import { iconLocationOn } from "../../ui/icons.ts";
import { defaultToolbar, pageWithToolbar } from "../../ui/pageLayout.ts";
import type { PageLayout } from "../../ui/pageLayout.ts";
import type { Session } from "../session.ts";
import { lineIcon } from "./itemDetails.ts";
import { noOrders, orderListContent } from "./listParts.ts";
import { orderItemsCell, orderListRow, orderOriginCell, pickupText } from "./orderListRow.ts";
import { orderRowCell } from "./orderRowCell.ts";
import { orderRows } from "./orderRows.ts";

type OfSession =
  | "addNewOrder"
  | "currentTime"
  | "externalCourierJobsStore"
  | "globalInfo"
  | "isDashboardAvailable"
  | "isTablet"
  | "now"
  | "tz";
export interface IncomingOrdersEnv extends Pick<Session, OfSession> {
  readonly orderStore: Pick<OrderStore, "incomingOrders" | "initialized" | "orderStageHistory">;
  readonly viewOrder: (order: OrderInfo) => void;
}

/** The minute that has begun since the order came; a clock behind the backend's still shows the first. */
const ageText = (now: UTCTime, orderedAt: UTCTime): string =>
  roundedUpMinutesText(Math.max(0, now - orderedAt) / 60_000 + 1);

function addressCell({ fulfillmentMethod: method }: OrderInfo): void {
  orderRowCell("address", () => {
    if (method.tag !== "Delivery") return text(fulfillmentMethodLabel(method));
    deliveryAddressLines(method.deliveryAddress).forEach((line, i) => {
      if (i > 0) lineBreak();
      text(line);
    });
    if (method.deliveryZoneName === undefined) return;
    lineBreak();
    lineIcon(iconLocationOn);
    text(method.deliveryZoneName);
  });
}

/** What a row shows of an order that waits for the restaurant's answer. */
function incomingOrderRow(order: OrderInfo, { currentTime, isTablet }: IncomingOrdersEnv): void {
  const { fulfillmentMethod: method, orderedAt } = order;
  orderOriginCell(order);
  const name =
    method.tag === "CourierPickup" ? pickupText(order, method.pickupCode) : customerDisplayName(order.customer);
  orderRowCell("name", () => text(name));
  addressCell(order);
  orderItemsCell(order, isTablet);
  orderRowCell("time", () => {
    if (orderedAt !== undefined) dynText(currentTime.map((now) => ageText(now, orderedAt)));
  });
  orderRowCell("payment", () => text(formatMoney(order.currency, order.total)));
}

/** The online orders that wait for the restaurant's answer. */
export function incomingOrdersPage(env: IncomingOrdersEnv): PageLayout {
  const { orderStore, viewOrder, globalInfo, addNewOrder } = env;
  const orders = orderStore.incomingOrders.map((incoming) =>
    incoming.filter(({ orderedAt }) => orderedAt !== undefined),
  );
  forEachDyn((shown) => recordOrderStages(env, shown, "Displayed"), orders);
  const isEmpty = holdUniqDyn(orders.map(({ length }) => length === 0));
  const row = (order: OrderInfo): void =>
    order.fulfillmentMethod.tag === "DineIn"
      ? orderListRow({ ...env, order, dates: "OtherDays", withKdsIndicators: false })
      : incomingOrderRow(order, env);
  return pageWithToolbar({
    toolbar: {
      ...defaultToolbar({ ...globalInfo, incomingOrdersNotification: constDyn(false) }),
      title: constDyn(translateText("views.incomingOrders.title2")),
    },
    body: () =>
      orderListContent({
        isKnown: orderStore.initialized,
        list: () =>
          dynWidgetWith(isEmpty, (none) => (none ? noOrders(env) : orderRows({ entries: orders, viewOrder, row }))),
        fieldId: "order/add",
        addNewOrder,
        props: [withClass("background")],
      }),
  });
}
