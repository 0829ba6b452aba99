/*
 * Works out what each promotional item is worth once it is known which are on and where they are
 * placed. Items are valued one after another in promotion order while a running total follows the
 * cart's remaining value. That total decides only whether a minimum cart value is met; the
 * discounts themselves are taken from the full subtotal or unit price. The result is in order of
 * item id again.
 */
import { add, additiveNegate, percentOfMoney, noMoney } from "../../../core/money.ts";
import type { Money } from "../../../core/money.ts";
import { SortedMap } from "../../../core/sortedMap.ts";
import type { ProductItemKey } from "../../../model/checkout/cartState.ts";
import { orderSubtotal } from "./distribution.ts";
import { freeProductNamed, promotionOrder } from "./enginePromotion.ts";
import { isEnabled, unitOrder } from "./promotionalItem.ts";
import type { EngineOrder, EnginePromotionalItem } from "./promotionalItem.ts";

/** What a prize takes from the amount that it applies to; a negative percentage adds. */
const percentageOff = (percentage: number, base: Money): Money =>
  percentOfMoney(-Math.min(Math.max(percentage, -100), 100), base);

function prizeValue({ input, promotion, value }: EnginePromotionalItem, base: Money | undefined): Money | undefined {
  const { prize } = promotion;
  switch (prize.tag) {
    case "Freeby":
      return input.tag === "FreeProductInput" ? freeProductNamed(input.selection, promotion)?.productValue : undefined;
    case "PercentageDiscount":
      // No base means that the item is placed nowhere, so it has no value. Otherwise 50 percent of
      // a base of 9 gives -4.5.
      return base === undefined ? undefined : percentageOff(prize.contents, base);
    case "PriceDiscount":
      // A discount never exceeds its base: 12 off a unit of 9 gives -9.
      return base === undefined ? undefined : additiveNegate(base <= prize.contents ? base : prize.contents);
    case "CouponValue":
      return value;
    case "TextInformation":
      return undefined;
  }
}

/**
 * Gives each item that is on its value: products first, so that a minimum cart value counts what the discounts before it
 * have left.
 */
export function evaluatePromotionalItems(
  order: EngineOrder,
  items: readonly EnginePromotionalItem[],
): readonly EnginePromotionalItem[] {
  const subtotal = orderSubtotal(order);
  // Of units with equal keys the first counts.
  const prices = new SortedMap<ProductItemKey, Money>(
    unitOrder,
    [...order.productItems].reverse().map(({ product, productItemKey }) => [productItemKey, product.productPrice]),
  );
  const baseOf = ({ assignment }: EnginePromotionalItem): Money | undefined => {
    if (assignment.tag === "AssignmentToCart") return subtotal;
    return assignment.tag === "AssignmentToProduct" ? prices.get(assignment.contents) : undefined;
  };
  // Changed inside the map below, so the sort must come before it.
  let total = subtotal;
  const byId = (a: EnginePromotionalItem, b: EnginePromotionalItem): number =>
    a.promotionalItemId - b.promotionalItemId;
  return [...items]
    .sort((a, b) => promotionOrder(a.promotion, b.promotion) || byId(a, b))
    .map((item) => {
      const { conditions } = item.promotion;
      const condition = conditions.tag === "CartPromotion" ? conditions.contents : undefined;
      // Reaching the minimum exactly is enough. With a subtotal of 22 and -4.5 from a product
      // promotion, 17.5 is left, and a minimum of 20 is not met.
      const active = condition?.tag !== "CartValue" || total >= condition.minCartValue;
      const value = active && isEnabled(item) ? prizeValue(item, baseOf(item)) : undefined;
      total = add(total, value ?? noMoney);
      // The selection stays as it was: an item below its minimum is still on, but has no value.
      return { ...item, active, value };
    })
    .sort(byId);
}
