/*
 * Builds small orders and promotions from a few values and turns the engine's results into short
 * texts that are easy to compare. Units from line go into order, promotions come from ofCart or
 * ofProducts, and run takes both through distribution, carried-over decisions, assignment and
 * evaluation. No state is kept between calls: to play a changing cart, pass the items of one run
 * to the next as previous.
 */
import { categories } from "../../../../sim/sampleIds.ts";
import { moneyFromNumber, moneyToNumber } from "../../../core/money.ts";
import { SortedMap } from "../../../core/sortedMap.ts";
import { MenuEntityId } from "../../../core/uuid.ts";
import type { ProductItemKey } from "../../../model/checkout/cartState.ts";
import { PromotionId } from "../../../model/ids.ts";
import type { CartCondition, Prize, ProductPromotionRequirements } from "../../../model/promotions/promotion.ts";
import { assignPromotionalItems } from "./assignment.ts";
import { applicablePromotions, distributePromotions } from "./distribution.ts";
import type { EnginePromotion } from "./enginePromotion.ts";
import { evaluatePromotionalItems } from "./evaluation.ts";
import { posAutoAssignment } from "./promotionalItem.ts";
import type { EngineOrder, EngineProduct, EngineProductItem, EnginePromotionalItem } from "./promotionalItem.ts";
import { carryOverDecisions } from "./userActions.ts";

// For tests: orders and promotions told by what matters to the engine, and what it makes of them as texts.

export const line = (
  name: string,
  price: number,
  quantity = 1,
  fields: Partial<EngineProduct> = {},
): readonly EngineProductItem[] => {
  const productPrice = moneyFromNumber(price);
  // The key keeps the price given as argument, even when fields overrides productPrice below.
  const key = { tag: "CustomProduct", contents: { name, price: productPrice, vatRate: undefined } } as const;
  const product: EngineProduct = {
    productPrice,
    productCategoryId: categories.pizza,
    itemId: undefined,
    customParameters: new SortedMap(MenuEntityId),
    isCombo: false,
    ...fields,
  };
  // All units share one product and one key object, so unitOrder compares only their productSeq.
  // That counts from 1: a quantity of 3 gives 1, 2 and 3.
  return Array.from({ length: quantity }, (_, i) => ({ product, productItemKey: { product: key, productSeq: i + 1 } }));
};
/**
 * The till's mode goes with posAutoAssignable being true in promotion below: isAutoAssignable
 * reads that flag for this mode.
 */
export const order = (...lines: readonly (readonly EngineProductItem[])[]): EngineOrder => ({
  assignmentMode: posAutoAssignment,
  productItems: lines.flat(),
});

export const percent = (contents: number): Prize => ({ tag: "PercentageDiscount", contents });
export const off = (amount: number): Prize => ({ tag: "PriceDiscount", contents: moneyFromNumber(amount) });

interface Given extends Partial<Omit<EnginePromotion, "combineTo">> {
  /** The promotions with which it may be combined. */
  readonly beside?: readonly number[];
}
/**
 * Takes beside out of the given fields, so that only combineTo carries it. The other fields are
 * spread last and win over the defaults. Combining needs both sides: promotion 1 with beside [2]
 * still excludes 2 until 2 lists 1.
 */
const promotion = (
  id: number,
  prize: Prize,
  conditions: EnginePromotion["conditions"],
  { beside = [], ...fields }: Given,
): EnginePromotion => ({
  promotionId: PromotionId(id),
  promotionType: "Standard",
  conditions,
  prize,
  combineTo: beside.map(PromotionId),
  autoAssignable: false,
  posAutoAssignable: true,
  ...fields,
});
export const ofCart = (id: number, prize: Prize, condition: CartCondition, given: Given = {}): EnginePromotion =>
  promotion(id, prize, { tag: "CartPromotion", contents: condition }, given);
/** For pizzas, unless other filters are given. */
export const ofProducts = (
  id: number,
  prize: Prize,
  requirements: Partial<ProductPromotionRequirements> = {},
  given: Given = {},
): EnginePromotion => {
  const productFilter = [{ tag: "ProductCategoryIdFilter", contents: [categories.pizza] }] as const;
  // A given filter replaces the one for pizzas and isn't added to it.
  const contents = { numRequiredItems: 1, productFilter, repeatable: false, ...requirements };
  return promotion(id, prize, { tag: "ProductPromotion", contents }, given);
};

type Items = readonly EnginePromotionalItem[];

/** One run of the engine, as after each change of the cart. */
export function run(of: EngineOrder, promotions: readonly EnginePromotion[], previous: Items = []): Items {
  const fresh = distributePromotions(of, applicablePromotions(of, promotions));
  // Decisions are carried over before assignment, which has to work around what the user has
  // placed. Evaluation comes last, for it reads the price of the unit that each item was assigned
  // to.
  return evaluatePromotionalItems(of, assignPromotionalItems(of.assignmentMode, carryOverDecisions(previous, fresh)));
}

/**
 * Only custom products have a readable name here; units of other products all become "?" and can't
 * be told apart.
 */
export const unitName = ({ product, productSeq }: ProductItemKey): string =>
  product.tag === "CustomProduct" ? `${product.contents.name} ${productSeq}` : "?";
const placeName = ({ assignment }: EnginePromotionalItem): string =>
  assignment.tag === "AssignmentToProduct" ? ` on ${unitName(assignment.contents)}` : "";

/** What the promotions that are on bring: "2 on Cola 1: -4.5". */
export const applied = (items: Items): readonly string[] =>
  items.flatMap((item) =>
    item.selection.tag === "AutoEnabled" || item.selection.tag === "UserEnabled"
      ? `${item.promotion.promotionId}${placeName(item)}: ${item.value === undefined ? "-" : moneyToNumber(item.value)}`
      : [],
  );
