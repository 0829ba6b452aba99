/*
 * Defines a promotion: when and where it applies, the conditions that it sets, and the prize that
 * it gives. Conditions are about either the cart or the products in it, and each side has its own
 * sum of cases. `comparePromotionConditions` ranks promotions by these conditions, using the
 * schemas' `compare` within a group and its own rules between groups. The order of cases in the
 * sums is therefore part of the behaviour, not just of the notation.
 */
import { tuple } from "../../core/containers.ts";
import { Money } from "../../core/money.ts";
import { array, bool, enumeration, int, optional, record, sum, string } from "../../core/schema.ts";
import type { Schema, SumOf, TypeOf } from "../../core/schema.ts";
import { set } from "../../core/sortedMap.ts";
import { MenuEntityId } from "../../core/uuid.ts";
import { PromotionId, RestaurantId, RestaurantLocalDay } from "../ids.ts";
import { LocalizedText } from "../menu/localizedText.ts";
import { ItemId, MenuConsumer, VatRate } from "../menu/vocabulary.ts";
import { WeeklyAvailability } from "../menu/weeklyAvailability.ts";

export const PromotionType = enumeration(["Standard", "InformationOnly", "RequiresCoupon"]);
export type PromotionType = TypeOf<typeof PromotionType>;

/** The fulfilment methods at which a promotion applies; "Restaurant" is dining in. */
export const AvailableAt = enumeration([
  "Everywhere",
  "DeliveryOnly",
  "RestaurantOnly",
  "TakeawayOnly",
  "DeliveryAndTakeaway",
  "RestaurantAndTakeaway",
]);
export type AvailableAt = TypeOf<typeof AvailableAt>;

/**
 * A sum with a single case, so the ids are wrapped as `{ tag: "PromotionIdFilter", contents: [8]
 * }`; a bare array is refused.
 */
const promotionIdFilter = sum({ PromotionIdFilter: [array(PromotionId)] });
/** The promotions with which this one may be combined; each must list the other. */
export type PromotionIdFilter = SumOf<typeof promotionIdFilter>;
export const PromotionIdFilter: Schema<PromotionIdFilter> = promotionIdFilter;

/**
 * `compare` ranks the cases as they are listed, so moving one changes which promotion is taken
 * first. "CartValue" is the exception: it is listed first, but `compareCartConditions` puts it
 * last.
 */
const cartCondition = sum({
  CartValue: { minCartValue: Money },
  FirstOrder: [],
  Loyalty: [],
  HasCoupon: [],
  Always: [],
  Never: [],
});
export type CartCondition = SumOf<typeof cartCondition>;
export const CartCondition: Schema<CartCondition> = cartCondition;

/**
 * The listed order counts here too: filters by item rank before those by category, then by
 * parameter, then "AnyComboFilter".
 */
const productFilter = sum({
  ItemIdFilter: [array(ItemId)],
  ProductCategoryIdFilter: [array(MenuEntityId)],
  /** A custom parameter and the choices of it that match. */
  ParameterValueFilter: [tuple(MenuEntityId, array(MenuEntityId))],
  AnyComboFilter: [],
});
export type ProductFilter = SumOf<typeof productFilter>;
export const ProductFilter: Schema<ProductFilter> = productFilter;

/**
 * Only `productFilter` takes part in `comparePromotionConditions`. Promotions that differ in the
 * other two fields alone rank as equal.
 */
const productPromotionRequirements = record({
  /** How many matching items one use of the promotion takes. */
  numRequiredItems: int,
  productFilter: array(ProductFilter),
  repeatable: bool,
});
export interface ProductPromotionRequirements extends TypeOf<typeof productPromotionRequirements> {}
export const ProductPromotionRequirements: Schema<ProductPromotionRequirements> = productPromotionRequirements;

const promotionConditions = sum({ CartPromotion: [CartCondition], ProductPromotion: [ProductPromotionRequirements] });
export type PromotionConditions = SumOf<typeof promotionConditions>;
export const PromotionConditions: Schema<PromotionConditions> = promotionConditions;

/** What a promotion's conditions are about. */
export type PromotionKind = "CartPromotionKind" | "ProductPromotionKind";

const freeProduct = record({ productName: string, productValue: Money, vatRate: optional(VatRate) });
export interface FreeProduct extends TypeOf<typeof freeProduct> {}
export const FreeProduct: Schema<FreeProduct> = freeProduct;

/**
 * "CouponValue" and "TextInformation" carry no data of their own, so code that reads `contents`
 * has to check the tag first.
 */
const prize = sum({
  Freeby: [array(FreeProduct)],
  PercentageDiscount: [int],
  PriceDiscount: [Money],
  CouponValue: [],
  TextInformation: [],
});
export type Prize = SumOf<typeof prize>;
export const Prize: Schema<Prize> = prize;

/**
 * `enabledMenuConsumers` is a set, so a repeated consumer makes no difference to `equal`. The
 * other optional fields have no default here: an absent `imageUrl` is distinct from any given one.
 */
const promotion = record({
  allowVekCouponsGeneration: bool,
  archived: bool,
  availability: WeeklyAvailability,
  availableAt: AvailableAt,
  combineTo: PromotionIdFilter,
  conditions: PromotionConditions,
  description: LocalizedText,
  enableAutoselect: bool,
  /** Absent counts as false. */
  enableAutoselectPos: optional(bool),
  enabledMenuConsumers: set(MenuConsumer),
  finish: RestaurantLocalDay,
  groupId: optional(string),
  id: PromotionId,
  imageUrl: optional(string),
  name: LocalizedText,
  prize: Prize,
  promotionType: PromotionType,
  requireSmsVerification: optional(bool),
  requiresMarketing: bool,
  restaurantId: RestaurantId,
  start: RestaurantLocalDay,
  visible: bool,
});
export interface Promotion extends TypeOf<typeof promotion> {}
export const Promotion: Schema<Promotion> = promotion;

/**
 * "Never" against a `CartValue` of 20 gives -1, although the schema lists "CartValue" first.
 */
function compareCartConditions(a: CartCondition, b: CartCondition): number {
  if (a.tag !== "CartValue" && b.tag === "CartValue") return -1;
  if (a.tag === "CartValue" && b.tag !== "CartValue") return 1;
  // Here both are cart values, so that 20 comes before 30, or neither is, and the listed order of
  // the cases decides.
  return CartCondition.compare(a, b);
}
/**
 * Compares lists filter by filter, and a list that is the beginning of another comes first: `[]`,
 * then `[items]`, then `[items, combo]`.
 */
const filters = array(ProductFilter);
/**
 * The order in which the promotions engine takes promotions: products before the cart, a minimum cart value last. It isn't
 * the schema's own order, which must tell apart whatever differs.
 */
export function comparePromotionConditions(a: PromotionConditions, b: PromotionConditions): number {
  // A result of 0 means the same rank, not the same conditions, so don't use this function to find
  // duplicates; `equal` on the schema does that.
  if (a.tag === "ProductPromotion") {
    return b.tag === "ProductPromotion" ? filters.compare(a.contents.productFilter, b.contents.productFilter) : -1;
  }
  // At this point `a` is about the cart. If `b` is too, both `contents` are cart conditions and
  // can be compared as such.
  return b.tag === "ProductPromotion" ? 1 : compareCartConditions(a.contents, b.contents);
}
