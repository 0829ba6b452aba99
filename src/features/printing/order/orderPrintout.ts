import {
  formatDateDMY,
  formatDateTimeDMY,
  formatDateTimeDMYHM,
  formatTimeHM,
  utcToLocalDateTime,
} from "../../../core/localDateTime.ts";
import type { TZLabel } from "../../../core/localDateTime.ts";
import { formatMoney } from "../../../i18n/currency.ts";
import { translateText, translateWith } from "../../../i18n/texts.ts";
import type { CatalogueQueryArgs } from "../../../model/kitchen/selectItems.ts";
import type { OrderInfo, OrderInfoFulfillment } from "../../../model/orders/orderInfo.ts";
import { orderDeliveryPrice } from "../../../model/orders/orderQuestions.ts";
import { addressDisplayLines, externalOrderNumberText, orderSourceName } from "../../../model/orders/orderTexts.ts";
import type { OrderOrigin } from "../../../model/orders/origin.ts";
import type { PaymentMethod } from "../../../model/orders/payment.ts";
import { formatPhoneNumber } from "../../../model/orders/phoneNumber.ts";
import type { ServingArea } from "../../../model/orders/servingArea.ts";
import type { Badge, CouponInfo } from "../../../model/orders/sideRecords.ts";
import type { OrderChange } from "../../../model/owedKinds.ts";
import type { Country, DineInLocation } from "../../../model/places.ts";
import { fontSettingsOfTextStyle, styleOfTextStyle } from "../../../model/printing/orderFormat.ts";
import type { OrderFormat, OrderFormatSection, TextStyle } from "../../../model/printing/orderFormat.ts";
import {
  defaultStyle,
  emptyLine,
  qrCodeCommand,
  separatorLine,
  sideBySideText,
  textLines,
  wrappedTextLines,
} from "../../../model/printing/printCommand.ts";
import type { PrintCommand, Style } from "../../../model/printing/printCommand.ts";
import type { Printables } from "../../../model/printing/printer.ts";
import { bigHeading, orderItemsSection, printerItemsSection } from "./changedItems.ts";
import type { ItemsRenderer } from "./changedItems.ts";
import { discountLines } from "./orderItemLines.ts";

type Document = readonly PrintCommand[];

/** What a printer's printout needs besides the order; restaurant, locale and catalogue choose the printer's dishes. */
export interface OrderPrintoutConfig extends CatalogueQueryArgs {
  readonly orderFormat: OrderFormat;
  readonly country: Country;
  readonly timezone: TZLabel;
  readonly servingAreas: readonly ServingArea[];
  readonly siteUrl: string | undefined;
}

// Line shapes

const centredStyle = (style: TextStyle): Style => ({ ...styleOfTextStyle(style), alignment: "AlignCenter" });
const centred = (style: TextStyle, text: string): Document => textLines(centredStyle(style), text);
const left = (style: TextStyle, text: string): Document => textLines(styleOfTextStyle(style), text);
const pair = (style: TextStyle, leftText: string, rightText: string): Document =>
  sideBySideText(fontSettingsOfTextStyle(style), leftText, rightText);
const label = (style: TextStyle, text: string): Document =>
  textLines({ ...styleOfTextStyle(style), fontStyle: "Emphasis" }, `${text}:`);
const plainCentred: Style = { ...defaultStyle, alignment: "AlignCenter" };
/** Nothing without a value. */
const given = <T extends {}>(value: T | undefined, print: (value: T) => Document): Document =>
  value === undefined ? [] : print(value);

// Texts

function orderOriginLetter(origin: OrderOrigin): string {
  switch (origin.tag) {
    case "Online":
    case "AndroidApp":
    case "IosApp":
      return "@";
    case "Phone":
      return "T";
    case "Bar":
    case "QrWaiter":
      return "B";
    case "Portal":
    case "Pyszne":
    case "PizzaPortal":
      return "P";
    case "Custom":
      return "C";
    case "ExternalIntegration":
      return "X";
    case "Quillmar":
      return "Q";
    case "Other":
      return "";
  }
}

const fulfillmentKeys = {
  Delivery: "orderPrintout.fulfillmentMethod.delivery",
  Takeaway: "orderPrintout.fulfillmentMethod.takeaway",
  DineIn: "orderPrintout.fulfillmentMethod.dineIn",
  CourierPickup: "orderPrintout.fulfillmentMethod.courierPickup",
} as const;
const fulfillmentMethodPrintText = ({ tag }: Pick<OrderInfoFulfillment, "tag">): string =>
  translateText(fulfillmentKeys[tag]);

const paymentKeys = {
  Cash: "orderPrintout.paymentMethod.cash",
  Online: "orderPrintout.paymentMethod.online",
  Card: "orderPrintout.paymentMethod.card",
  Prepaid: "orderPrintout.paymentMethod.prepaid",
  CashAndCard: "orderPrintout.paymentMethod.cashAndCard",
  BankTransfer: "orderPrintout.paymentMethod.bankTransfer",
} as const;
const paymentMethodPrintText = (method: PaymentMethod): string | undefined =>
  method === "Offline" ? undefined : translateText(paymentKeys[method]);

const badgeSigns: { readonly [B in Badge]: string } = { Percent: "%", Dollar: "$", Hash: "#", Bang: "!" };

const pickupCodeText = (code: string): string => `${translateText("order.attributes.pickupCode")}: ${code}`;

const tableText = (location: DineInLocation): string =>
  translateWith("orderPrintout.fulfillmentMethod.dineInLocationTable", {
    number: location.tag === "Table" ? String(location.number) : location.pointName,
  });

/** What the restaurant has written about a table. */
function servingPointDescriptionText(areas: readonly ServingArea[], location: DineInLocation): string | undefined {
  if (location.tag === "Table") return undefined;
  const area = areas.find(({ id }) => id === location.areaId);
  const description = area?.points.find(({ name }) => name === location.pointName)?.description;
  return description?.trim() === "" ? undefined : description;
}

const servingAreaNameText = (location: DineInLocation): string | undefined =>
  location.tag === "Table" ? undefined : location.areaName;

/** The restaurant's address in a message to its customers; without an address there is no message. */
const siteDomainText = (siteUrl: string | undefined, text: string): string =>
  siteUrl === undefined ? "" : text.replace("[SITE_DOMAIN]", () => siteUrl.replace(/^https?:\/\//, ""));

// Sections

const locationOf = ({ fulfillmentMethod }: OrderInfo): DineInLocation | undefined =>
  fulfillmentMethod.tag === "DineIn" ? fulfillmentMethod.location : undefined;

function pickupCode({ fulfillmentMethod }: OrderInfo): string | undefined {
  const { tag } = fulfillmentMethod;
  return tag === "Takeaway" || tag === "CourierPickup" ? fulfillmentMethod.pickupCode : undefined;
}

/** The accepted time; the time alone when it is on the day of the order. */
function deliveryTimeText({ confirmation, orderedAt }: OrderInfo, zone: TZLabel): string | undefined {
  if (confirmation?.status.tag !== "Accepted") return undefined;
  const delivery = utcToLocalDateTime(confirmation.status.deliveryTime, zone);
  const isSameDay = orderedAt !== undefined && utcToLocalDateTime(orderedAt, zone).date === delivery.date;
  return isSameDay ? formatTimeHM(delivery) : formatDateTimeDMYHM(delivery);
}

function deliveryAddressLines(style: TextStyle, { fulfillmentMethod }: OrderInfo): Document {
  if (fulfillmentMethod.tag !== "Delivery") return [];
  const { deliveryAddress, deliveryZoneName } = fulfillmentMethod;
  const zoneStyle: Style = { ...centredStyle(style), fontStyle: "Emphasis" };
  return [
    ...addressDisplayLines(deliveryAddress).flatMap((line) => wrappedTextLines(centredStyle(style), line)),
    ...given(deliveryZoneName, (zoneName) =>
      wrappedTextLines(zoneStyle, translateWith("orderPrintout.deliveryZone", { zoneName })),
    ),
  ];
}

const couponText = ({ code, expiresOn }: CouponInfo): string =>
  expiresOn === undefined
    ? code
    : `${code} (${translateText("views.incomingOrderDetails.coupons.validUntil")} ${formatDateDMY(expiresOn)}) `;
const couponLines = (style: TextStyle, coupons: readonly CouponInfo[]): Document =>
  coupons.length === 0
    ? []
    : [
        ...label(style, translateText("orderPrintout.coupons.label")),
        ...emptyLine,
        ...coupons.flatMap((coupon) => [
          ...left(style, couponText(coupon)),
          ...emptyLine,
          ...left(style, `${translateText("generic.promotion")}: ${coupon.promotionName}`),
        ]),
      ];

type SectionOf<S> = Extract<OrderFormatSection, { readonly tag: S }>;
interface Source {
  readonly order: OrderInfo;
  readonly config: OrderPrintoutConfig;
  readonly items: ItemsRenderer;
}
type Sections = { readonly [S in OrderFormatSection["tag"]]: (section: SectionOf<S>, source: Source) => Document };

const sections: Sections = {
  OrderPlacementDateTime: ({ textStyle }, { order, config }) =>
    given(order.orderedAt, (orderedAt) => {
      const reading = utcToLocalDateTime(orderedAt, config.timezone);
      return pair(textStyle, formatDateTimeDMY(reading), formatTimeHM(reading));
    }),
  OrderNumber: ({ textStyle }, { order }) => {
    const number = translateWith("orderPrintout.orderNumber", { id: order.shortId ?? "" });
    return centred(textStyle, `${number} ${orderOriginLetter(order.originV2)}`);
  },
  OrderId: ({ textStyle }, { order }) =>
    centred(textStyle, translateWith("orderPrintout.orderId", { id: String(order.id) })),
  RestaurantName: ({ textStyle }, { order }) => centred(textStyle, order.restaurantName),
  ExternalOrderId: ({ textStyle }, { order: { externalId, externalSourceName, originV2: origin } }) =>
    given(externalId, (id) => {
      const source = orderSourceName({ origin, externalId, externalSourceName });
      return [
        ...centred(textStyle, `${translateText("order.attributes.origin")}: ${source}`),
        ...centred(textStyle, `${translateText("order.attributes.orderNumber")}: ${externalOrderNumberText(id)}`),
      ];
    }),
  FulfillmentMethod: ({ textStyle }, { order }) => [
    ...centred(textStyle, fulfillmentMethodPrintText(order.fulfillmentMethod)),
    ...given(pickupCode(order), (code) => bigHeading(pickupCodeText(code))),
  ],
  TableNumber: ({ textStyle }, { order }) =>
    given(locationOf(order), (location) => centred(textStyle, tableText(location))),
  ServingPointDescription: ({ textStyle }, { order, config }) =>
    given(locationOf(order), (location) =>
      given(servingPointDescriptionText(config.servingAreas, location), (text) => centred(textStyle, text)),
    ),
  ServingAreaName: ({ textStyle }, { order }) =>
    given(locationOf(order), (location) => given(servingAreaNameText(location), (name) => centred(textStyle, name))),
  UserAcceptingOrder: ({ textStyle }, { order }) =>
    given(order.waiterName, (userName) => centred(textStyle, translateWith("orderPrintout.user", { userName }))),
  FulfillmentTime: ({ textStyle, asapTextStyle, onHourTextStyle }, { order, config }) => [
    ...(order.requestedFulfillmentTime === undefined
      ? centred(asapTextStyle, translateText("order.requestedFulfillmentTime.asap"))
      : centred(onHourTextStyle, `${translateText("order.requestedFulfillmentTime.specific2")}: `)),
    ...given(deliveryTimeText(order, config.timezone), (time) => centred(textStyle, time)),
  ],
  UserBadge: ({ textStyle }, { order }) =>
    given(order.userBadge, (badge) => centred(textStyle, `[${badgeSigns[badge]}]`)),
  CustomerPhoneNumber: ({ textStyle }, { order, config }) =>
    given(order.customer.phone, (phone) => [
      ...textLines(plainCentred, translateText("orderPrintout.phone")),
      ...centred(textStyle, formatPhoneNumber(config.country, phone)),
    ]),
  DeliveryAddress: ({ textStyle }, { order }) => [
    ...given(order.customer.name, (name) => centred(textStyle, name)),
    ...deliveryAddressLines(textStyle, order),
  ],
  Items: (options, { items }) => items(options),
  Discounts: ({ textStyle }, { order }) =>
    order.discounts.flatMap((discount) => discountLines(order.currency, textStyle, discount)),
  DeliveryCost: ({ textStyle }, { order }) =>
    given(orderDeliveryPrice(order), (price) => [
      ...emptyLine,
      ...pair(textStyle, `${translateText("orderPrintout.delivery")}:`, formatMoney(order.currency, price)),
    ]),
  TotalCost: ({ textStyle }, { order }) =>
    pair(textStyle, `${translateText("orderPrintout.total")}:`, formatMoney(order.currency, order.total)),
  Tip: ({ textStyle }, { order }) =>
    given(order.tip, ({ contents }) =>
      pair(textStyle, `${translateText("orderPrintout.tip")}:`, formatMoney(order.currency, contents)),
    ),
  GeneratedCoupons: ({ textStyle }, { order }) => couponLines(textStyle, order.generatedCoupons),
  PaymentMethod: ({ textStyle }, { order }) =>
    given(paymentMethodPrintText(order.paymentMethod), (method) => centred(textStyle, method)),
  VatId: ({ textStyle }, { order }) =>
    given(order.vatId, (vatId) => left(textStyle, `${translateText("order.attributes.vatId")}: ${vatId}`)),
  UserNote: ({ textStyle }, { order }) =>
    given(order.userNote || undefined, (note) => [
      ...label(textStyle, translateText("order.attributes.customerNote")),
      ...wrappedTextLines(styleOfTextStyle(textStyle), note),
    ]),
  UserPreviousReview: ({ textStyle }, { order }) =>
    given(order.previousReview, ({ content }) => [
      ...label(textStyle, translateText("order.attributes.lastReview")),
      ...wrappedTextLines(styleOfTextStyle(textStyle), content),
    ]),
  CrmContent: ({ textStyle }, { order, config }) =>
    given(order.crmContent, ({ text, actionUrl }) => [
      ...wrappedTextLines(centredStyle(textStyle), siteDomainText(config.siteUrl, text)),
      ...given(actionUrl, (url) => qrCodeCommand(`${url}&utm_medium=ticket`)),
    ]),
};

const sectionLines = <S extends OrderFormatSection["tag"]>(section: SectionOf<S>, source: Source): Document =>
  sections[section.tag as S](section, source);

/** The layout's sections; Croatian law wants a remark under them. */
function orderPrintout(config: OrderPrintoutConfig, items: ItemsRenderer, order: OrderInfo): Document {
  const source = { order, config, items };
  const body = config.orderFormat.sections.flatMap((section) => {
    const lines = sectionLines(section, source);
    return section.separatorOnTop && lines.length > 0 ? [...separatorLine, ...lines] : lines;
  });
  if (config.country !== "HR") return body;
  return [...body, ...separatorLine, ...textLines(plainCentred, translateText("orderPrintout.notAFiscalDocument"))];
}

/** With all lines of the order, or all that have changed. */
export const orderPrintoutDocument = (config: OrderPrintoutConfig, change: OrderChange): Document =>
  orderPrintout(config, orderItemsSection(change), change.order);

/** With the lines that the printer is there for. */
export const orderPrintoutForPrinter = (
  config: OrderPrintoutConfig,
  printables: Printables,
  change: OrderChange,
): Document => orderPrintout(config, printerItemsSection(config, printables, change), change.order);
