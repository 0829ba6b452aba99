import type { PromotionId } from "../../../model/ids.ts";
import { comparePromotionConditions } from "../../../model/promotions/promotion.ts";
import type {
  FreeProduct,
  Prize,
  Promotion,
  PromotionConditions,
  PromotionType,
} from "../../../model/promotions/promotion.ts";

/** What the engine knows of a promotion. Where and when it is offered is settled before. */
export interface EnginePromotion {
  readonly promotionId: PromotionId;
  readonly promotionType: PromotionType;
  readonly conditions: PromotionConditions;
  readonly prize: Prize;
  /** The promotions with which this one may be combined; each must list the other. */
  readonly combineTo: readonly PromotionId[];
  /** Whether it is switched on by itself: on the restaurant's site, and at the till. */
  readonly autoAssignable: boolean;
  readonly posAutoAssignable: boolean;
}

export const toEnginePromotion = (promotion: Promotion): EnginePromotion => ({
  promotionId: promotion.id,
  promotionType: promotion.promotionType,
  conditions: promotion.conditions,
  prize: promotion.prize,
  combineTo: promotion.combineTo.contents,
  autoAssignable: promotion.enableAutoselect,
  posAutoAssignable: promotion.enableAutoselectPos ?? false,
});

export type AutoAssignKind = "OnlineAutoAssign" | "PosAutoAssign";
export const isAutoAssignable = (kind: AutoAssignKind, promotion: EnginePromotion): boolean =>
  kind === "PosAutoAssign" ? promotion.posAutoAssignable : promotion.autoAssignable;

type Giving = Pick<EnginePromotion, "prize">;
const freeProducts = ({ prize }: Giving): readonly FreeProduct[] => (prize.tag === "Freeby" ? prize.contents : []);
export const firstFreeProductName = (promotion: Giving): string | undefined => freeProducts(promotion)[0]?.productName;
export const freeProductNamed = (name: string, promotion: Giving): FreeProduct | undefined =>
  freeProducts(promotion).find(({ productName }) => productName === name);

const lists = (a: EnginePromotion, b: EnginePromotion): boolean => a.combineTo.includes(b.promotionId);
/** Whether both may apply to one order or unit. No promotion can be combined with itself. */
export const promotionsCompatible = (a: EnginePromotion, b: EnginePromotion): boolean =>
  a.promotionId !== b.promotionId && lists(a, b) && lists(b, a);

export const compatibleWithAll = (promotion: EnginePromotion, others: Iterable<EnginePromotion>): boolean =>
  [...others].every((other) => promotionsCompatible(other, promotion));
export const compatibleWithAllOthers = (promotion: EnginePromotion, all: Iterable<EnginePromotion>): boolean =>
  compatibleWithAll(
    promotion,
    [...all].filter(({ promotionId }) => promotionId !== promotion.promotionId),
  );

/** The first promotion, then each next one that can be combined with all taken so far. */
export const firstCompatibleSet = (promotions: Iterable<EnginePromotion>): readonly EnginePromotion[] =>
  [...promotions].reduce<readonly EnginePromotion[]>(
    (taken, promotion) => (compatibleWithAll(promotion, taken) ? [...taken, promotion] : taken),
    [],
  );

/** The order in which promotions are valued: products first, a minimum cart value last. */
export const promotionOrder = (a: EnginePromotion, b: EnginePromotion): number =>
  comparePromotionConditions(a.conditions, b.conditions) || a.promotionId - b.promotionId;
