/*
 * Describes the layout of a printed order as data: an ordered array of tagged sections, each with
 * a text style and a flag for a separator above it. The schemas are built from the bottom up, from
 * size to text style to section to layout, and the types are derived from them, so a changed field
 * changes both. Two functions turn a section's text style into the font settings and line style
 * that print commands take. The default layout is put together from a few shared presets.
 */
import { array, bool, enumeration, record, sum } from "../../core/schema.ts";
import type { Schema, SumOf, TypeOf } from "../../core/schema.ts";
import type { FontSettings, Style } from "./printCommand.ts";

export const TextSize = enumeration(["Large", "Small"]);
export type TextSize = TypeOf<typeof TextSize>;

const textStyle = record({ bold: bool, size: TextSize });
export interface TextStyle extends TypeOf<typeof textStyle> {}
export const TextStyle: Schema<TextStyle> = textStyle;

/**
 * Each section has these two fields, so a field added here is added to all of them, and
 * `defaultOrderFormat` has to supply it too.
 */
const common = { separatorOnTop: bool, textStyle: TextStyle };
const orderFormatSection = sum({
  OrderPlacementDateTime: common,
  OrderNumber: common,
  OrderId: common,
  RestaurantName: common,
  ExternalOrderId: common,
  FulfillmentMethod: common,
  TableNumber: common,
  ServingPointDescription: common,
  ServingAreaName: common,
  UserAcceptingOrder: common,
  /** `textStyle` is for the accepted time, the others for what the customer asked for. */
  FulfillmentTime: { ...common, asapTextStyle: TextStyle, onHourTextStyle: TextStyle },
  UserBadge: common,
  CustomerPhoneNumber: common,
  DeliveryAddress: common,
  Items: { ...common, showItemCategory: bool, showItemPrice: bool, showSquareBeforeItem: bool },
  Discounts: common,
  DeliveryCost: common,
  TotalCost: common,
  Tip: common,
  GeneratedCoupons: common,
  PaymentMethod: common,
  VatId: common,
  UserNote: common,
  UserPreviousReview: common,
  CrmContent: common,
});
/** One piece of the order's printout. */
export type OrderFormatSection = SumOf<typeof orderFormatSection>;
export const OrderFormatSection: Schema<OrderFormatSection> = orderFormatSection;

/**
 * A sum with a single case, so a layout carries the tag "OrderFormat" beside its `sections`.
 */
const orderFormat = sum({ OrderFormat: { sections: array(OrderFormatSection) } });
/** The layout of the order's printout: its sections from top to bottom. */
export type OrderFormat = SumOf<typeof orderFormat>;
export const OrderFormat: Schema<OrderFormat> = orderFormat;

/**
 * `{ bold: true, size: "Large" }` becomes `{ fontSize: "Double", fontStyle: "Emphasis" }`. A
 * layout can't ask for "Italic" or "Underline", since bold is its one choice of font style.
 */
export const fontSettingsOfTextStyle = ({ bold, size }: TextStyle): FontSettings => ({
  fontSize: size === "Large" ? "Double" : "Normal",
  fontStyle: bold ? "Emphasis" : "Default",
});
/**
 * Font settings have no alignment, which `Style` requires, so it is added here: lines styled by a
 * layout start at the left.
 */
export const styleOfTextStyle = (style: TextStyle): Style => ({
  alignment: "AlignLeft",
  ...fontSettingsOfTextStyle(style),
});

const small: TextStyle = { bold: false, size: "Small" };
const large: TextStyle = { bold: false, size: "Large" };
/**
 * The presets hold just the fields of `common`. Sections with more fields, such as `Items`, add
 * them after the spread.
 */
const plain = { separatorOnTop: false, textStyle: small };
const prominent = { separatorOnTop: false, textStyle: large };
const separated = { separatorOnTop: true, textStyle: small };

/** The layout of printers that have none of their own. */
export const defaultOrderFormat: OrderFormat = {
  tag: "OrderFormat",
  sections: [
    { tag: "OrderPlacementDateTime", ...plain },
    { tag: "OrderNumber", ...plain },
    { tag: "OrderId", ...plain },
    { tag: "RestaurantName", ...plain },
    { tag: "ExternalOrderId", ...plain },
    { tag: "FulfillmentMethod", ...prominent },
    { tag: "TableNumber", ...prominent },
    { tag: "ServingPointDescription", ...plain },
    { tag: "ServingAreaName", ...plain },
    { tag: "UserAcceptingOrder", ...plain },
    { tag: "FulfillmentTime", ...prominent, asapTextStyle: small, onHourTextStyle: small },
    { tag: "UserBadge", separatorOnTop: false, textStyle: { bold: true, size: "Small" } },
    { tag: "CustomerPhoneNumber", separatorOnTop: true, textStyle: large },
    { tag: "DeliveryAddress", ...separated },
    { tag: "Items", ...separated, showItemCategory: true, showItemPrice: true, showSquareBeforeItem: true },
    { tag: "Discounts", ...plain },
    { tag: "DeliveryCost", ...plain },
    { tag: "Tip", ...plain },
    { tag: "TotalCost", ...prominent },
    { tag: "GeneratedCoupons", ...plain },
    { tag: "PaymentMethod", separatorOnTop: true, textStyle: large },
    { tag: "VatId", ...plain },
    { tag: "UserNote", ...separated },
    { tag: "UserPreviousReview", ...separated },
  ],
};
