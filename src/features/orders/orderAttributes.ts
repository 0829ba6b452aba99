import type { Day } from "../../core/day.ts";
import { formatDateTimeDMYHM, formatTimeHM, utcToLocalDateTime } from "../../core/localDateTime.ts";
import type { LocalDateTime, TZLabel } from "../../core/localDateTime.ts";
import { equal, optional } from "../../core/schema.ts";
import type { UTCTime } from "../../core/utcTime.ts";
import { dynText, el, text } from "../../fennic/dom/builder.ts";
import type { Prop } from "../../fennic/dom/builder.ts";
import { dynWidgetWithUniq, whenDyn } from "../../fennic/dom/dynWidget.ts";
import { attr, attrWhen, withClass } from "../../fennic/dom/props.ts";
import { combine } from "../../fennic/dynamic.ts";
import type { Dynamic } from "../../fennic/dynamic.ts";
import { formatMoney } from "../../i18n/currency.ts";
import { translateText, translateWith } from "../../i18n/texts.ts";
import { ExternalCourierJob } from "../../model/delivery/externalCourier.ts";
import type { DeliveryJobId } from "../../model/ids.ts";
import type { Invalidation } from "../../model/orders/confirmation.ts";
import type { OrderInfo } from "../../model/orders/orderInfo.ts";
import { isFiscalized } from "../../model/orders/orderQuestions.ts";
import {
  addressDisplayLines,
  customerNameIfGiven,
  externalOrderNumberText,
  fulfillmentMethodLabel,
  orderSourceName,
  paymentMethodLabel,
  requestedFulfillmentTimeText,
  timeOrDateTimeText,
} from "../../model/orders/orderTexts.ts";
import { formatPhoneNumber } from "../../model/orders/phoneNumber.ts";
import type { CouponInfo } from "../../model/orders/sideRecords.ts";
import type { Country } from "../../model/places.ts";
import { withFieldId } from "../../ui/action.ts";
import { iconButton, mdcButton } from "../../ui/buttons.ts";
import { distanceMapButton } from "../../ui/distanceMapButton.ts";
import { plainDiv, plainSpan } from "../../ui/elements.ts";
import { icon } from "../../ui/icon.ts";
import {
  iconAdd,
  iconClose,
  iconDelete,
  iconDone,
  iconEdit,
  iconExternalCourier,
  iconLocationOn,
  iconWarning,
} from "../../ui/icons.ts";
import { linkElement, telLink } from "../../ui/link.ts";
import { staticStatusIcon } from "../../ui/status.ts";
import { warningLine } from "../../ui/textLines.ts";
import { userBadgeLink } from "../../ui/userBadge.ts";
import type { UserBadge } from "../../ui/userBadge.ts";
import { canChangeExternalCourier, isPastEstimate } from "../delivery/courierRules.ts";
import { deliveryStatusKind, deliveryStatusLabel } from "../delivery/deliveryStatus.ts";
import { courierTroubleText } from "./courierTrouble.ts";
import { canChangePaymentMethod, canChangeVatId } from "./details/orderRules.ts";
import { lineIcon } from "./itemDetails.ts";
import type { OrderCourier, OrderDeliveryStatus } from "./orderDelivery.ts";

/** An action that is absent has no button. */
export interface OrderAttributesInput {
  readonly order: OrderInfo;
  readonly showMap: () => void;
  readonly timezone: TZLabel;
  /** Phone numbers of this country are written in its own form. */
  readonly country: Country;
  readonly userBadgeView?: UserBadge | undefined;
  /** Whether the order's id and number are shown. */
  readonly displayOrderId: boolean;
  readonly deliveryStatuses: Dynamic<readonly OrderDeliveryStatus[]>;
  readonly vekCourierMarketEnabled: boolean;
  readonly externalCourierJobInfoD: Dynamic<OrderCourier>;
  readonly canAddCouponsD: Dynamic<boolean>;
  readonly addCoupon?: (() => void) | undefined;
  readonly deleteCoupon?: ((coupon: CouponInfo) => void) | undefined;
  readonly changePaymentMethodDialog?: (() => void) | undefined;
  readonly openExternalCourierDialog?: ((job: DeliveryJobId) => void) | undefined;
  readonly editVatIdDialog?: (() => void) | undefined;
  /** The date in `timezone`. */
  readonly today: Dynamic<Day>;
}

/** What is known of the order as a whole: a row for each attribute, the label before the value. */
export const orderAttributes = (input: OrderAttributesInput): void =>
  el("div", [withClass("table order-attributes")], () =>
    el("table", [], () =>
      el("tbody", [], () => {
        originRows(input);
        customerRows(input);
        addressRows(input);
        timeRows(input);
        fulfillmentRows(input);
        staffRows(input);
        paymentRows(input);
      }),
    ),
  );

function row(label: string, value: () => void, props: readonly Prop[] = []): void {
  el("tr", props, () => {
    el("th", [attr("scope", "row")], () => text(label));
    el("td", [], value);
  });
}
function textRow(label: string, value: string | undefined): void {
  if (value !== undefined) row(label, () => text(value));
}
/** What somebody at the stove or at the door looks for. */
const figureRow = (label: string, value: () => void, props: readonly Prop[] = []): void =>
  row(label, value, [withClass("order-attributes__figure"), ...props]);

const verbs = {
  add: { icon: iconAdd, name: "generic.add" },
  edit: { icon: iconEdit, name: "generic.edit" },
  remove: { icon: iconDelete, name: "generic.remove" },
} as const;

interface CellButton {
  readonly fieldId: string;
  readonly verb: keyof typeof verbs;
  /** What the button changes. */
  readonly label: string;
  readonly props?: readonly Prop[];
}
function cellButton(action: (() => void) | undefined, { fieldId, verb, label, props = [] }: CellButton): void {
  if (!action) return;
  const { icon: shown, name } = verbs[verb];
  iconButton(withFieldId(`OrderDetails.${fieldId}`, action), {
    icon: shown,
    name: `${label}: ${translateText(name)}`,
    props,
  });
}

/** Texts with buttons beside them; as high as a touch needs, yet in line with its row. */
const touchLine = (body: () => void): void => el("div", [withClass("touch-line")], body);
const touchRow = (label: string, value: () => void): void => row(label, () => touchLine(value));

const localTime = ({ timezone }: OrderAttributesInput, time: UTCTime): LocalDateTime =>
  utcToLocalDateTime(time, timezone);

function originRows(input: OrderAttributesInput): void {
  const { displayOrderId, order } = input;
  const { confirmation, externalId, orderedAt, shortId } = order;
  if (displayOrderId) {
    textRow(translateText("order.attributes.orderId"), String(order.id));
    if (shortId !== undefined) figureRow(translateText("order.attributes.orderNumber"), () => text(shortId));
  }
  if (orderedAt !== undefined) {
    const format = confirmation ? formatDateTimeDMYHM : formatTimeHM;
    textRow(translateText("order.attributes.orderedAt"), format(localTime(input, orderedAt)));
  }
  textRow(translateText("order.attributes.restaurant"), order.restaurantName);
  row(translateText("order.attributes.origin"), () => {
    text(orderSourceName({ ...order, origin: order.originV2 }));
    if (externalId) text(`, ${externalOrderNumberText(externalId)}`);
    if (order.hasPortalParseWarning) warningLine(() => text(translateText("order.portalParseWarning")));
  });
  const { fulfillmentMethod: method } = order;
  const { pickupCode } = "pickupCode" in method ? method : { pickupCode: undefined };
  if (pickupCode !== undefined) figureRow(translateText("order.attributes.pickupCode"), () => text(pickupCode));
}

function customerRows({ country, editVatIdDialog, order, userBadgeView }: OrderAttributesInput): void {
  const { customer, vatId } = order;
  const { phone } = customer;
  row(translateText("order.attributes.customer"), () => {
    const name = customerNameIfGiven(customer);
    if (name !== undefined) plainDiv(() => text(name));
    if (!phone) return;
    const shown = formatPhoneNumber(country, phone);
    touchLine(() => linkElement(telLink(phone), [withClass("touch-link")], () => text(shown)));
  });
  const vatLabel = translateText("generic.vatId");
  touchRow(vatLabel, () => {
    if (vatId !== undefined) plainSpan(() => text(vatId));
    if (!canChangeVatId(order)) return;
    if (vatId === undefined) cellButton(editVatIdDialog, { fieldId: "addVatId", verb: "add", label: vatLabel });
    else cellButton(editVatIdDialog, { fieldId: "editVatId", verb: "edit", label: vatLabel });
  });
  if (userBadgeView) {
    touchRow(translateText("views.incomingOrderDetails.userBadge.fieldName"), () => userBadgeLink(userBadgeView));
  }
}

function addressRows({ order, showMap }: OrderAttributesInput): void {
  const { customerCompletedOrders: completed, fulfillmentMethod: method } = order;
  if (method.tag === "Delivery") {
    const { deliveryAddress, deliveryZoneName, distanceFromRestaurant } = method;
    touchRow(translateText("order.attributes.zoneName"), () => {
      if (deliveryZoneName !== undefined) {
        plainSpan(() => {
          lineIcon(iconLocationOn);
          text(deliveryZoneName);
        });
      }
      if (distanceFromRestaurant !== undefined) distanceMapButton(distanceFromRestaurant, showMap);
    });
    row(translateText("order.attributes.deliveryAddress"), () =>
      addressDisplayLines(deliveryAddress).forEach((line) => plainDiv(() => text(line))),
    );
  }
  if (completed !== undefined) textRow(translateText("order.attributes.customerCompletedOrders"), String(completed));
}

function timeRows(input: OrderAttributesInput): void {
  const { order, today } = input;
  const { confirmation, invalidation, requestedFulfillmentTime: time } = order;
  const requested = time === undefined ? undefined : localTime(input, time);
  figureRow(translateText("order.attributes.requestedFulfillmentTime2"), () =>
    dynText(today.map((date) => requestedFulfillmentTimeText(date, requested))),
  );
  const statusLabel = translateText("order.attributes.status");
  const props = [withClass(statusClass)];
  if (invalidation) row(statusLabel, () => invalidationText(invalidation), props);
  else if (confirmation?.status.tag === "Accepted") {
    const { deliveryTime } = confirmation.status;
    const accepted = (): void => {
      lineIcon(iconDone, "u-color-success");
      text(formatTimeHM(localTime(input, deliveryTime)));
    };
    figureRow(statusLabel, accepted, props);
  } else if (confirmation) {
    const rejected = (): void => {
      lineIcon(iconClose, "u-color-danger");
      const { message: reason } = confirmation;
      if (reason === undefined) text(translateText("order.status.rejectedByStaff"));
      else text(translateWith("order.status.rejectedByStaffWithReason", { reason }));
    };
    row(statusLabel, rejected, props);
  }
}

const statusClass = "order-attributes__status";
/** Scrolls to what has become of the order, where that isn't in sight. */
export const showOrderStatus = (): void =>
  document.querySelector(`.${statusClass}`)?.scrollIntoView({ block: "nearest" });

function invalidatedBy({ message: reason = "", originator }: Invalidation): string {
  const byIntegration = (integrationName: string): string =>
    translateWith("order.invalidation.invalidatedByIntegrationWithReason", { integrationName, reason });
  switch (originator.tag) {
    case "RestaurantStaff":
      return translateWith("order.invalidation.invalidatedByStaffWithReason", { reason });
    case "KorvaneAdmin":
      return translateWith("order.invalidation.invalidatedByKorvaneWithReason", { reason });
    case "CancelledByExternalIntegration":
      return byIntegration(originator.contents.externalOrderOrigin);
    case "CancelledByAPIIntegration":
      return byIntegration(`#${originator.contents}`);
  }
}
function invalidationText(invalidation: Invalidation): void {
  const { refunded } = invalidation;
  plainDiv(() => {
    lineIcon(iconWarning, "u-color-danger");
    text(invalidatedBy(invalidation));
  });
  if (refunded === undefined) return;
  const key = refunded ? "_core_types.order.invalidation.refunded" : "_core_types.order.invalidation.notRefunded";
  plainDiv(() => text(translateText(key)));
}

function fulfillmentRows(input: OrderAttributesInput): void {
  const { deliveryStatuses, externalCourierJobInfoD: courier, order, vekCourierMarketEnabled } = input;
  const { fulfillmentMethod: method } = order;
  row(translateText("order.attributes.fulfillmentMethod"), () => {
    const isOutside = courier.map(({ mExternalCourierJob: job }) => job?.isAccepted === true);
    // The stores change with every position of a driver: without the comparison a button would go under the finger.
    dynWidgetWithUniq(
      (a, b) => a.isOutside === b.isOutside && sameDeliveries(a.deliveries, b.deliveries),
      combine(deliveryStatuses, isOutside, (deliveries, outside) => ({ deliveries, isOutside: outside })),
      ({ deliveries, isOutside }) => {
        if (deliveries.length === 0) text(fulfillmentMethodLabel(method));
        for (const delivery of deliveries) deliveryEntry(delivery, isOutside);
      },
    );
  });
  if (method.tag === "DineIn" && method.location) {
    const { location } = method;
    const isTable = location.tag === "Table";
    figureRow(translateText("order.attributes.table"), () => text(isTable ? `${location.number}` : location.pointName));
    if (!isTable) textRow(translateText("order.attributes.room"), location.areaName);
  }
  if (method.tag === "Delivery" && vekCourierMarketEnabled) courierRow(input);
}

const sameDeliveries = (a: readonly OrderDeliveryStatus[], b: readonly OrderDeliveryStatus[]): boolean =>
  a.length === b.length &&
  a.every(
    (one, i) => one.deliveryJobId === b[i]!.deliveryJobId && one.deliveryJobStatus.tag === b[i]!.deliveryJobStatus.tag,
  );

function deliveryEntry({ deliveryJobStatus: status, openDeliveryJob }: OrderDeliveryStatus, isOutside: boolean): void {
  const label = translateText("delivery.deliveryJobs.deliveryJob");
  if (isOutside) return plainDiv(() => text(label));
  touchLine(() => {
    staticStatusIcon(deliveryStatusKind(status), deliveryStatusLabel(status));
    mdcButton(withFieldId("OrderDetails.openDeliveryJob", openDeliveryJob), {}, () => text(label));
  });
}

const sameCourier = (a: OrderCourier, b: OrderCourier): boolean =>
  a.mDeliveryJobId === b.mDeliveryJobId &&
  a.mExternalCourierJobId === b.mExternalCourierJobId &&
  equal(optional(ExternalCourierJob), a.mExternalCourierJob, b.mExternalCourierJob);

const courierRow = (input: OrderAttributesInput): void =>
  dynWidgetWithUniq(sameCourier, input.externalCourierJobInfoD, (courier) => {
    const content = courierContent(input, courier);
    if (content) touchRow(translateText("order.attributes.externalCourier"), content);
  });

/** A booked courier, or the button to book one. Only a job that no driver has taken can go to a courier. */
function courierContent(input: OrderAttributesInput, courier: OrderCourier): (() => void) | undefined {
  const { openExternalCourierDialog } = input;
  const { mDeliveryJobId: deliveryJob, mExternalCourierJob: job, mExternalCourierJobId: jobId } = courier;
  const info = job?.courier.info;
  const trouble = info && courierTroubleText(info);
  if (info?.state.tag === "CancellationFailed") {
    return () => el("span", [withClass("u-color-error")], () => text(trouble ?? ""));
  }
  if (deliveryJob === undefined) return undefined;
  const label = translateText("order.attributes.externalCourier");
  const open = openExternalCourierDialog && (() => openExternalCourierDialog(deliveryJob));
  const button = (verb: "add" | "edit", props: readonly Prop[] = []): void =>
    cellButton(open, { fieldId: "openExternalCourierDialog", verb, label, props });
  if (!job || !info || !isPastEstimate(job)) {
    if (jobId === undefined) return () => button("add");
    return () => el("span", [attr("role", "img"), attr("title", label)], () => icon(iconExternalCourier));
  }
  return () => {
    plainSpan(() => {
      text(trouble ?? info.providerName);
      const { etaUTC } = info;
      if (trouble !== undefined || etaUTC === undefined) return;
      dynText(input.today.map((date) => ` (${timeOrDateTimeText(date, localTime(input, etaUTC))})`));
    });
    button("edit", [attrWhen(!canChangeExternalCourier(job), "disabled", "true")]);
  };
}

function staffRows({ order: { archivization, waiterName } }: OrderAttributesInput): void {
  textRow(translateText("order.attributes.acceptedBy"), waiterName);
  textRow(translateText("order.attributes.closedBy"), archivization?.staffName);
}

function paymentRows(input: OrderAttributesInput): void {
  const { changePaymentMethodDialog, order } = input;
  const { currency, paymentMethod, receiptInfo, total } = order;
  const label = translateText("order.attributes.paymentMethod");
  touchRow(label, () => {
    const isOpen = paymentMethod === "Offline";
    if (!isOpen) plainSpan(() => text(paymentMethodLabel(paymentMethod)));
    if (!canChangePaymentMethod(paymentMethod)) return;
    cellButton(changePaymentMethodDialog, { fieldId: "changePaymentMethod", verb: isOpen ? "add" : "edit", label });
  });
  couponsRow(input);
  const totalLabel = translateText("_core_types.order.attributes.total");
  row(totalLabel, () => text(formatMoney(currency, total)), [withClass("order-attributes__total")]);
  if (receiptInfo && isFiscalized(order)) {
    const { number, printedAt } = receiptInfo;
    const time = formatTimeHM(localTime(input, printedAt));
    textRow(translateText("order.attributes.fiscalized"), number === undefined ? time : `${time} (${number})`);
  }
}

function couponsRow({ addCoupon, canAddCouponsD, deleteCoupon, order }: OrderAttributesInput): void {
  const { generatedCoupons: coupons } = order;
  const label = translateText("order.attributes.coupons2");
  whenDyn(
    canAddCouponsD.map((canAdd) => canAdd || coupons.length > 0),
    () =>
      row(label, () => {
        if (coupons.length === 0) touchLine(() => cellButton(addCoupon, { fieldId: "addCoupon", verb: "add", label }));
        for (const coupon of coupons) {
          plainDiv(() => text(coupon.code));
          plainDiv(() => text(coupon.promotionName));
          const remove = deleteCoupon && (() => deleteCoupon(coupon));
          touchLine(() => cellButton(remove, { fieldId: "deleteCoupon", verb: "remove", label: coupon.code }));
        }
      }),
  );
}
