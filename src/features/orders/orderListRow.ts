import type { Day } from "../../core/day.ts";
import { formatDateTimeDMYHM, formatTimeHM, utcToLocalDateTime } from "../../core/localDateTime.ts";
import type { UTCTime } from "../../core/utcTime.ts";
import { dynText, el, text } from "../../fennic/dom/builder.ts";
import { dynWidgetWith } from "../../fennic/dom/dynWidget.ts";
import { attrs, dynClassUnless, withClass } from "../../fennic/dom/props.ts";
import { uniqDyn } from "../../fennic/dynamic.ts";
import type { Dynamic } from "../../fennic/dynamic.ts";
import { formatMoney } from "../../i18n/currency.ts";
import { shortDurationText } from "../../i18n/durationText.ts";
import { translateText, translateWith } from "../../i18n/texts.ts";
import type { ExternalCourierInfo, ExternalCourierJob } from "../../model/delivery/externalCourier.ts";
import { orderLines } from "../../model/orders/orderInfo.ts";
import type { OrderInfo } from "../../model/orders/orderInfo.ts";
import { isFiscalized } from "../../model/orders/orderQuestions.ts";
import {
  customerDisplayName,
  fulfillmentMethodLabel,
  orderOriginLabel,
  paymentMethodShortLabel,
  tableName,
} from "../../model/orders/orderTexts.ts";
import { shortDeliveryAddress } from "../../model/orders/shortDeliveryAddress.ts";
import { lineBreak } from "../../ui/elements.ts";
import { titledIcon } from "../../ui/icon.ts";
import { iconCheckCircle, iconClose, iconNote, iconReceiptLong, iconSoupKitchen, iconWarning } from "../../ui/icons.ts";
import type { Icon } from "../../ui/icons.ts";
import { isolated } from "../../ui/textLines.ts";
import { isPastEstimate } from "../delivery/courierRules.ts";
import type { Session } from "../session.ts";
import { courierTroubleText } from "./courierTrouble.ts";
import { lineIcon } from "./itemDetails.ts";
import { orderOriginIcon, orderOriginName } from "./orderOrigin.ts";
import { orderRowCell } from "./orderRowCell.ts";
import { orderPreparationStatus, preparationStatusIcon, preparationStatusText } from "./preparationStatus.ts";
import type { PreparationStatus } from "./preparationStatus.ts";

interface OrderRowInput extends Pick<Session, "currentTime" | "tz" | "isTablet" | "externalCourierJobsStore"> {
  readonly order: OrderInfo;
  /** Which times have their date with them. None has where the list itself says of which day it is. */
  readonly dates: "All" | "OtherDays" | "None";
  /** Whether the row says how far the kitchen is, rather than only that all is ready. */
  readonly withKdsIndicators: boolean;
}

const joinGiven = (parts: readonly (string | undefined)[]): string => parts.filter((part) => part).join(", ");
const brackets = (inside: string): string => (inside === "" ? "" : ` (${inside})`);

// What both forms of a row have

/** "3x Margherita, Tiramisu"; at most two lines of it on a narrow window. */
export function orderItemsCell(order: OrderInfo, isTablet: Dynamic<boolean>): void {
  const items = orderLines(order).map(({ name, quantity }) => (quantity > 1 ? `${quantity}x ` : "") + isolated(name));
  const cut = dynClassUnless(isTablet, "u-row-text-truncate-2-lines");
  orderRowCell("items", () => text(items.join(", ")), [cut]);
}

export const orderOriginCell = (order: OrderInfo, below = (): void => {}): void =>
  orderRowCell("origin", () => {
    const name = orderOriginLabel(order.originV2);
    el("img", [attrs({ src: orderOriginIcon(order), alt: name, title: name })]);
    below();
  });

/** Whom the courier of an outside platform asks for. */
export const pickupText = (order: OrderInfo, pickupCode: string | undefined): string =>
  joinGiven([orderOriginName(order), pickupCode]);

// The row of an order that is under way or done

function customerText(order: OrderInfo): string {
  const { customer, fulfillmentMethod: method } = order;
  const name = isolated(customerDisplayName(customer));
  if (method.tag === "CourierPickup") return pickupText(order, method.pickupCode);
  return method.tag === "DineIn" && method.location ? tableName(method.location) + brackets(name) : name;
}

function customerCell(order: OrderInfo, isReady: boolean): void {
  const shown = customerText(order);
  orderRowCell("name", () => {
    text(shown);
    if (!isReady) return;
    if (shown !== "") text("\u{a0}");
    titledIcon(iconCheckCircle, preparationStatusText("PreparationDone"), "u-color-success");
  });
}

function pickupEstimate({ etaUTC, providerName: courierName }: ExternalCourierInfo, now: UTCTime): string {
  if (etaUTC === undefined) return translateWith("order.externalCourier.pickupNoEstimate", { courierName });
  const minutes = (etaUTC - now) / 60_000;
  if (minutes <= 0) return translateWith("order.externalCourier.pickupInThePast", { courierName });
  return translateWith("order.externalCourier.pickupEstimate2", { courierName, time: shortDurationText(minutes) });
}
function courierCell(job: ExternalCourierJob | undefined, currentTime: Dynamic<UTCTime>): void {
  if (!job || !isPastEstimate(job)) return;
  const { info } = job.courier;
  const trouble = courierTroubleText(info);
  if (trouble === undefined) {
    return orderRowCell("delivery", () => dynWidgetWith(currentTime, (now) => text(pickupEstimate(info, now))));
  }
  const failed = info.state.tag === "CancellationFailed" ? [withClass("u-color-error")] : [];
  orderRowCell("delivery", () => text(trouble), failed);
}

function stateCell({ confirmation, invalidation }: OrderInfo): void {
  const cell = (shown: Icon, state: string): void =>
    orderRowCell("state", () => {
      lineIcon(shown, "u-color-danger");
      text(state);
    });
  if (invalidation) cell(iconWarning, translateText("order.invalidation.invalidatedShort"));
  else if (confirmation?.status.tag === "Rejected") cell(iconClose, translateText("order.status.rejected"));
}

function timeText({ order, dates, tz }: OrderRowInput, today: Day): string {
  const { orderedAt, requestedFulfillmentTime: requested } = order;
  const time = requested ?? orderedAt;
  if (time === undefined) return "";
  const local = utcToLocalDateTime(time, tz);
  const hasDate = dates === "All" || (dates === "OtherDays" && local.date !== today);
  const shown = (hasDate ? formatDateTimeDMYHM : formatTimeHM)(local);
  return requested === undefined ? shown : `${translateText("order.for")} ${shown}`;
}

function timeCell(input: OrderRowInput, status: PreparationStatus | undefined): void {
  orderRowCell("time", () => {
    if (status) {
      el("span", [withClass("order-row__preparation")], () => {
        lineIcon(iconSoupKitchen);
        text(`${preparationStatusText(status)}, `);
      });
    }
    const { currentTime, tz } = input;
    dynText(uniqDyn(currentTime.map((now) => timeText(input, utcToLocalDateTime(now, tz).date))));
  });
}

function paymentCell(order: OrderInfo): void {
  const { invoiceInfo, currency, total, paymentMethod } = order;
  orderRowCell("payment", () => {
    if (invoiceInfo) {
      titledIcon(iconNote, invoiceInfo.number);
      text("\u{a0}");
    }
    if (isFiscalized(order)) {
      titledIcon(iconReceiptLong, translateText("order.attributes.fiscalized"));
      text("\u{a0}");
    }
    text(formatMoney(currency, total));
    lineBreak();
    text(paymentMethodShortLabel(paymentMethod));
  });
}

/** What a row shows of an order that has been decided, or that a waiter has taken. */
export function orderListRow(input: OrderRowInput): void {
  const { order, withKdsIndicators, currentTime, isTablet, externalCourierJobsStore } = input;
  const method = order.fulfillmentMethod;
  const lifecycles = orderLines(order).map(({ itemLifecycle }) => itemLifecycle);
  const status = orderPreparationStatus(lifecycles);
  if (withKdsIndicators) {
    orderRowCell("kitchen", () => {
      if (status) preparationStatusIcon(status);
      else el("span", [withClass("icon-status")]); // keeps the columns of all rows in line
    });
  }
  orderOriginCell(order, () => {
    if (order.shortId !== undefined) el("div", [withClass("order-row__number")], () => text(order.shortId!));
  });
  customerCell(order, !withKdsIndicators && status === "PreparationDone");
  orderRowCell("address", () =>
    text(method.tag === "Delivery" ? shortDeliveryAddress(method.deliveryAddress) : fulfillmentMethodLabel(method)),
  );
  orderItemsCell(order, isTablet);
  dynWidgetWith(externalCourierJobsStore.findJobByOrderId(order.id), (job) => courierCell(job, currentTime));
  stateCell(order);
  timeCell(input, withKdsIndicators ? status : undefined);
  paymentCell(order);
}
