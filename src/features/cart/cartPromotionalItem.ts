import { noMoney } from "../../core/money.ts";
import type { Money } from "../../core/money.ts";
import type { PromotionId } from "../../model/ids.ts";
import type { LocalizedText } from "../../model/menu/localizedText.ts";
import type { Promotion } from "../../model/promotions/promotion.ts";
import { compatibleWithAll } from "./promotions/enginePromotion.ts";
import { isEnabled, promotionsOf } from "./promotions/promotionalItem.ts";
import type { EnginePromotionalItem } from "./promotions/promotionalItem.ts";

/** What staff can enter for a promotion. */
export type PromotionInputOptions =
  | { readonly tag: "FreeProductChoice"; readonly choices: readonly string[] }
  | { readonly tag: "CouponValueInput" }
  | { readonly tag: "NoPromotionInput" };

export interface PromotionData {
  readonly id: PromotionId;
  readonly name: LocalizedText;
  readonly description: LocalizedText;
  readonly inputOptions: PromotionInputOptions;
}

/** A promotion that the cart offers, once for each time it can be applied. */
export interface CartPromotionalItem {
  readonly promotion: Promotion;
  readonly engineItem: EnginePromotionalItem;
  readonly details: PromotionData;
}

export const isPromotionOn = ({ engineItem }: CartPromotionalItem): boolean => isEnabled(engineItem);

/** What the item adds to the cart's total; a discount is negative. */
export const cartPromotionalItemValue = (item: CartPromotionalItem): Money =>
  (isPromotionOn(item) ? item.engineItem.value : undefined) ?? noMoney;

/** The items that are on or can be combined with all that are on, and the others. */
export function splitSelectablePromotions(
  items: readonly CartPromotionalItem[],
): readonly [selectable: readonly CartPromotionalItem[], blocked: readonly CartPromotionalItem[]] {
  const enabled = promotionsOf(items.map(({ engineItem }) => engineItem).filter(isEnabled));
  const isSelectable = ({ engineItem }: CartPromotionalItem): boolean =>
    isEnabled(engineItem) || compatibleWithAll(engineItem.promotion, enabled);
  return [items.filter(isSelectable), items.filter((item) => !isSelectable(item))];
}
