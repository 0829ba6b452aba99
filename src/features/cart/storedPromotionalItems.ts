import { SortedMap } from "../../core/sortedMap.ts";
import type { ProductItemKey, StoredPromotionalItem } from "../../model/checkout/cartState.ts";
import type { ProductReference, PromotionalItem } from "../../model/checkout/promotionalItem.ts";
import { ProductKey } from "../../model/menu/cartKeys.ts";
import type { Cart } from "./cart.ts";
import { assignmentFitsTarget, isEnabled, sourceUnits } from "./promotions/promotionalItem.ts";
import type { EnginePromotionalItem } from "./promotions/promotionalItem.ts";

export const toStoredPromotionalItem = (item: EnginePromotionalItem): StoredPromotionalItem => {
  const { assignment, input, promotion, selection, source } = item;
  return { assignment, input, promotionId: promotion.promotionId, selection, source };
};

/** The fresh items as they were stored; none when a single one doesn't fit any more. */
export function restorePromotionalItems(
  stored: readonly StoredPromotionalItem[],
  fresh: readonly EnginePromotionalItem[],
): readonly EnginePromotionalItem[] | undefined {
  const fits = ({ promotion, target }: EnginePromotionalItem, i: number): boolean =>
    stored[i]!.promotionId === promotion.promotionId && assignmentFitsTarget(target, stored[i]!.assignment);
  if (stored.length !== fresh.length || !fresh.every(fits)) return undefined;
  return fresh.map((item, i) => {
    const { assignment, input, selection, source } = stored[i]!;
    return { ...item, assignment, input, selection, source };
  });
}

/** What goes into the order: the items that are on and bring something. */
function toCheckoutPromotionalItem(
  lineOf: ReadonlyMap<ProductKey, number>,
  item: EnginePromotionalItem,
): readonly PromotionalItem[] {
  const { active, assignment, input, promotion, promotionalItemId, value } = item;
  const isPlaced = assignment.tag === "AssignmentToCart" || assignment.tag === "AssignmentToProduct";
  const isNothing = promotion.prize.tag === "PriceDiscount" && value === 0;
  if (!active || !isEnabled(item) || isNothing || !isPlaced) return [];
  const referenceTo = ({ product, productSeq }: ProductItemKey): ProductReference => ({
    productGroupIndex: lineOf.get(product) ?? 0,
    productSequenceNum: productSeq,
  });
  return [
    {
      active,
      assignment: assignment.tag === "AssignmentToProduct" ? referenceTo(assignment.contents) : undefined,
      input,
      promotionId: promotion.promotionId,
      promotionalItemId,
      source: sourceUnits(item).map(referenceTo),
      value,
    },
  ];
}

/** Units are named by their line; where lines differ only in their notes, by the last of them. */
export function checkoutPromotionalItems({ products, promotionalItems }: Cart): readonly PromotionalItem[] {
  const lineOf = new SortedMap(
    ProductKey,
    products.map(({ key }, line) => [key, line] as const),
  );
  return promotionalItems.flatMap(({ engineItem }) => toCheckoutPromotionalItem(lineOf, engineItem));
}
