/*
 * Turns the engine's promotional items into the form kept in a stored cart and the form sent with
 * an order. Storing keeps what was decided; restoring lays that over freshly distributed items by
 * position, or gives up as a whole so that the caller can decide anew. For the order, items that
 * are off, unplaced or worth nothing are dropped, and units numbered across the cart are
 * renumbered within their lines.
 */
import { equal } from "../../core/schema.ts";
import type { ProductItemKey, StoredPromotionalItem } from "../../model/checkout/cartState.ts";
import type { ProductReference, PromotionalItem } from "../../model/checkout/promotionalItem.ts";
import type { PromotionId } from "../../model/ids.ts";
import { ProductKey } from "../../model/menu/cartKeys.ts";
import type { Cart } from "./cart.ts";
import { countedLines } from "./cartPromotions.ts";
import { assignmentFitsTarget, isEnabled, sourceUnits } from "./promotions/promotionalItem.ts";
import type { EnginePromotionalItem } from "./promotions/promotionalItem.ts";

export const toStoredPromotionalItem = (item: EnginePromotionalItem): StoredPromotionalItem => {
  // Target, value and the promotion's terms aren't stored, so after restoring they come from the
  // current menu.
  const { assignment, input, promotion, selection, source } = item;
  return { assignment, input, promotionId: promotion.promotionId, selection, source };
};

/** The promotions that the guest has been given. */
export const promotionsGiven = (items: readonly StoredPromotionalItem[]): readonly PromotionId[] =>
  items.filter(isEnabled).map(({ promotionId }) => promotionId);

/** The fresh items as they were stored; none when a single one doesn't fit any more. */
export function restorePromotionalItems(
  stored: readonly StoredPromotionalItem[],
  fresh: readonly EnginePromotionalItem[],
): readonly EnginePromotionalItem[] | undefined {
  const fits = ({ promotion, target }: EnginePromotionalItem, i: number): boolean =>
    stored[i]!.promotionId === promotion.promotionId && assignmentFitsTarget(target, stored[i]!.assignment);
  // The lengths must be compared first, since `fits` reads `stored[i]` unchecked. Order counts
  // too: the same promotions in another order don't fit. Two empty lists do, and give an empty
  // list rather than undefined.
  if (stored.length !== fresh.length || !fresh.every(fits)) return undefined;
  return fresh.map((item, i) => {
    const { assignment, input, selection } = stored[i]!;
    // The stored fields come after the spread so that they win; everything else, the source
    // included, stays that of the fresh item.
    return { ...item, assignment, input, selection };
  });
}

/** What goes into the order: the items that are on and bring something. */
function toCheckoutPromotionalItem(
  referenceTo: (unit: ProductItemKey) => ProductReference,
  item: EnginePromotionalItem,
): readonly PromotionalItem[] {
  const { active, assignment, input, promotion, promotionalItemId, value } = item;
  const isPlaced = assignment.tag === "AssignmentToCart" || assignment.tag === "AssignmentToProduct";
  // Only a price discount is judged by its value; another kind of prize goes into the order even
  // at 0.
  const isNothing = promotion.prize.tag === "PriceDiscount" && value === 0;
  if (!active || !isEnabled(item) || isNothing || !isPlaced) return [];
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

/** The request names each unit by its own line and its number there. */
export function checkoutPromotionalItems(cart: Cart): readonly PromotionalItem[] {
  const lines = countedLines(cart);
  const referenceTo = ({ product, productSeq }: ProductItemKey): ProductReference => {
    // `productSeq` counts from 1 through all lines with the same key, and `before` is the count
    // reached ahead of a line. With lines of 3 and 1 units, `before` is 0 and 3: unit 4 fails 4 <=
    // 3, passes 3 < 4 <= 4, and becomes number 1 of the second line.
    const index = lines.findIndex(
      ({ before, key, line }) =>
        before < productSeq && productSeq <= before + line.quantity && equal(ProductKey, key, product),
    );
    // Each unit in use must belong to a line of this cart; otherwise the index is -1 and reading
    // `before` throws.
    return { productGroupIndex: index, productSequenceNum: productSeq - lines[index]!.before };
  };
  return cart.promotionalItems.flatMap(({ engineItem }) => toCheckoutPromotionalItem(referenceTo, engineItem));
}
