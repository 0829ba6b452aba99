/*
 * Chooses which promotional items are switched on automatically, leaving the user's own settings
 * as they are. Control runs in two stages: promotions of the cart are settled first, then those of
 * products are filtered against them and handed to `assignProductItems` for units. The final pass
 * returns every item in its old place, either assigned or reset.
 */
import { compatibleWithAll, firstCompatibleSet, isAutoAssignable } from "./enginePromotion.ts";
import { assignProductItems } from "./productAssignment.ts";
import {
  isEnabled,
  isOfCart,
  isUserEnabled,
  isUserSet,
  promotionsOf,
  resetItem,
  setAssignment,
} from "./promotionalItem.ts";
import type { AssignmentMode, EnginePromotionalItem } from "./promotionalItem.ts";

type Items = readonly EnginePromotionalItem[];

/**
 * Decides the items that the user hasn't: on is what may be on by itself beside the user's choices, promotions of the cart
 * before those of products. What is on by itself may stay so.
 */
export function assignPromotionalItems(mode: AssignmentMode, items: Items): Items {
  const kind = mode.tag === "AutoAssignment" ? mode.contents : "OnlineAutoAssign";
  const chosen = items.filter(isUserEnabled);
  // An item that is on already stays a candidate even if its promotion can't switch itself on in
  // this mode.
  const automatic = items.filter(
    (item) => !isUserSet(item) && (isAutoAssignable(kind, item.promotion) || isEnabled(item)),
  );
  const besideAll = (others: Items) => {
    const promotions = promotionsOf(others);
    return ({ promotion }: EnginePromotionalItem): boolean => compatibleWithAll(promotion, promotions);
  };
  const candidates = automatic.filter(isOfCart).filter(besideAll(chosen));
  const combined = firstCompatibleSet(promotionsOf(candidates));
  const ofCart = candidates.filter(({ promotion }) => combined.includes(promotion));
  // Compares with cart promotions alone; the user's chosen product items go to
  // `assignProductItems` instead, which gets them as `chosen`.
  const ofProducts = automatic
    .filter((item) => !isOfCart(item))
    .filter(besideAll([...ofCart, ...chosen.filter(isOfCart)]));
  const placed = assignProductItems(chosen, ofProducts);
  return items.map((item) => {
    if (isUserSet(item)) return item;
    const unit = placed.get(item.promotionalItemId);
    // Resetting clears an earlier automatic assignment that no longer wins a place.
    if (unit === undefined && !ofCart.includes(item)) return resetItem(item);
    const assignment = unit
      ? ({ tag: "AssignmentToProduct", contents: unit } as const)
      : ({ tag: "AssignmentToCart" } as const);
    return { ...setAssignment(assignment, item), selection: { tag: "AutoEnabled" } };
  });
}
