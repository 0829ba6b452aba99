import type { Day } from "../../core/day.ts";
import { weekdayOf } from "../../core/day.ts";
import { formatDateTimeDMY, formatDateTimeDMYHM, formatTimeHM } from "../../core/localDateTime.ts";
import type { LocalDateTime } from "../../core/localDateTime.ts";
import { translateText, translateWith } from "../../i18n/texts.ts";
import type { DeliveryAddress, DineInLocation } from "../places.ts";
import type { ModifierItemDescription } from "./item.ts";
import type { OrderInfo, OrderInfoFulfillment } from "./orderInfo.ts";
import type { ExternalOrderOrigin, OrderOrigin } from "./origin.ts";
import type { PaymentMethod } from "./payment.ts";
import type { ExternalId, OrderCustomer } from "./sideRecords.ts";

/** What staff call an order by. */
export const orderTitle = ({ id, shortId }: Pick<OrderInfo, "id" | "shortId">): string =>
  translateWith("orderPrintout.orderNumber", { id: shortId ?? `${id}` });

// Origins

const portalName = (number: number): string => `${translateText("_core_types.order.origin.portal")} ${number}`;

export function externalOrderOriginLabel(origin: ExternalOrderOrigin): string {
  switch (origin) {
    case "Takeaway":
      return portalName(1);
    case "Uber":
      return "UberEats";
    case "Glovo":
    case "Wolt":
      return origin;
  }
}

export function orderOriginLabel(origin: OrderOrigin): string {
  switch (origin.tag) {
    case "Online":
      return translateText("_core_types.order.origin.online");
    case "AndroidApp":
      return translateText("_core_types.order.origin.android_app");
    case "IosApp":
      return translateText("_core_types.order.origin.ios_app");
    case "Phone":
      return translateText("_core_types.order.origin.phone");
    case "Bar":
      return translateText("_core_types.order.origin.bar");
    case "QrWaiter":
      return translateText("_core_types.order.origin.qr_waiter");
    case "Other":
      return translateText("_core_types.order.origin.other_");
    case "Portal":
      return translateText("_core_types.order.origin.portal");
    case "Pyszne":
      return portalName(1);
    case "PizzaPortal":
      return portalName(2);
    case "Custom":
      return origin.contents;
    case "ExternalIntegration":
      return externalOrderOriginLabel(origin.externalOrderOrigin);
    case "Quillmar":
      return translateText("_core_types.order.origin.quillmar");
  }
}

/** Where an order came from, as precisely as is known. */
export const orderSourceName = (order: {
  readonly origin: OrderOrigin;
  readonly externalId: ExternalId | undefined;
  readonly externalSourceName: string | undefined;
}): string => order.externalSourceName ?? order.externalId?.source ?? orderOriginLabel(order.origin);

export const externalOrderNumberText = ({ displayId, externalId }: ExternalId): string => displayId ?? externalId;

// Addresses

const joinGiven = (separator: string, parts: readonly (string | undefined)[]): string =>
  parts.filter((part) => part !== undefined && part !== "").join(separator);

/** Up to three lines: place, street, apartment with floor. */
export function addressDisplayLines(address: DeliveryAddress): readonly string[] {
  const { apartmentNumber, city, floor, formattedAddress, postCode, street, streetNumber } = address;
  if (formattedAddress !== undefined) return [formattedAddress];
  const apartment = apartmentNumber && `${translateText("_core_types.address.aptNumberShortcut")} ${apartmentNumber}`;
  const onFloor = floor && `${translateText("_core_types.address.floorShortcut")} ${floor}`;
  const lines = [
    joinGiven(" ", [postCode, city]),
    joinGiven(" ", [street, streetNumber]),
    joinGiven(", ", [apartment, onFloor]),
  ];
  return lines.filter((line) => line !== "");
}

/** Place and street, also when parts are empty. Outside platforms may give a formatted address alone. */
export function deliveryAddressLines(address: DeliveryAddress): readonly string[] {
  const { formattedAddress, postCode, city, street, streetNumber } = address;
  if (formattedAddress !== undefined && (street === "" || streetNumber === "")) return [formattedAddress];
  return [(postCode ? `${postCode} ` : "") + city, `${street} ${streetNumber}`];
}

/** "1.3 km" */
export const distanceText = (metres: number): string => `${Math.round(metres / 100) / 10} km`;

// Dates and times

const weekdays = ["mon", "tue", "wed", "thu", "fri", "sat", "sun"] as const;

/** "Wednesday, 05.03.2025" */
export const formatWeekdayDate = (reading: LocalDateTime): string =>
  `${translateText(`_core_types.date.weekdays.${weekdays[weekdayOf(reading.date)]!}`)}, ${formatDateTimeDMY(reading)}`;

/** The time alone when it is today's. */
export const timeOrDateTimeText = (today: Day, reading: LocalDateTime): string =>
  reading.date === today ? formatTimeHM(reading) : formatDateTimeDMYHM(reading);

export const requestedFulfillmentTimeText = (today: Day, requested: LocalDateTime | undefined): string =>
  requested === undefined ? translateText("order.requestedFulfillmentTime.asap") : timeOrDateTimeText(today, requested);

export const minutesText = (minutes: number): string =>
  translateWith("generic.duration.minutes.show", { count: String(Math.floor(minutes)) });
export const roundedUpMinutesText = (minutes: number): string => minutesText(Math.ceil(minutes));

// Labels

const paymentMethodKeys = {
  Cash: "cash",
  Card: "card",
  Online: "online",
  Prepaid: "prepaid",
  Offline: "offline",
  CashAndCard: "cashAndCard",
  BankTransfer: "bankTransfer",
} as const satisfies { readonly [M in PaymentMethod]: string };

export const paymentMethodLabel = (method: PaymentMethod): string =>
  translateText(`order.paymentMethod.${paymentMethodKeys[method]}`);
export const paymentMethodShortLabel = (method: PaymentMethod): string =>
  translateText(`order.paymentMethodShort.${paymentMethodKeys[method]}`);

const fulfillmentMethodKeys = {
  Delivery: "delivery",
  Takeaway: "takeaway",
  DineIn: "dineIn",
  CourierPickup: "courierPickup",
} as const satisfies { readonly [M in OrderInfoFulfillment["tag"]]: string };

export const fulfillmentMethodLabel = ({ tag }: { readonly tag: OrderInfoFulfillment["tag"] }): string =>
  translateText(`_core_types.order.fulfillmentMethod.${fulfillmentMethodKeys[tag]}`);

export function tableName(location: DineInLocation): string {
  const number = location.tag === "Table" ? `${location.number}` : `${location.pointName}, ${location.areaName}`;
  return translateWith("order.attributes.tableNumber", { number });
}

/** "3 pcs." */
export const itemQuantityText = (count: number): string =>
  translateWith("order.item.quantity", { count: String(count) });

/** "2 × olives" */
export const modifierItemText = ({ modifierItem, quantity }: ModifierItemDescription): string =>
  quantity === 1 ? modifierItem : `${quantity} × ${modifierItem}`;

export const customerNameIfGiven = ({ name }: OrderCustomer): string | undefined => name || undefined;
export const customerDisplayName = (customer: OrderCustomer): string =>
  customerNameIfGiven(customer) ?? customer.phone ?? "";
