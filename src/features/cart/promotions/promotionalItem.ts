import type { Money } from "../../../core/money.ts";
import { compareValues } from "../../../core/schema.ts";
import type { Order } from "../../../core/sortedMap.ts";
import type { MenuEntityId } from "../../../core/uuid.ts";
import type {
  ProductItemKey,
  PromotionalItemState,
  PromotionAssignment,
  PromotionSource,
} from "../../../model/checkout/cartState.ts";
import type { PromotionalItemInput } from "../../../model/checkout/promotionalItem.ts";
import { ProductKey } from "../../../model/menu/cartKeys.ts";
import type { CustomParameterValues, ItemId } from "../../../model/menu/vocabulary.ts";
import { firstFreeProductName, freeProductNamed } from "./enginePromotion.ts";
import type { AutoAssignKind, EnginePromotion } from "./enginePromotion.ts";

export type AssignmentMode =
  | { readonly tag: "AutoAssignment"; readonly contents: AutoAssignKind }
  | { readonly tag: "ManualAssignment" };
/** The till's own. */
export const posAutoAssignment: AssignmentMode = { tag: "AutoAssignment", contents: "PosAutoAssign" };

/** What promotions ask about a dish. */
export interface EngineProduct {
  readonly productPrice: Money;
  readonly productCategoryId: MenuEntityId | undefined;
  readonly itemId: ItemId | undefined;
  readonly customParameters: CustomParameterValues;
  readonly isCombo: boolean;
}
/** One unit of a cart line; all units of the line share the product. */
export interface EngineProductItem {
  readonly productItemKey: ProductItemKey;
  readonly product: EngineProduct;
}

/** A cart as the promotions see it. */
export interface EngineOrder {
  readonly productItems: readonly EngineProductItem[];
  readonly assignmentMode: AssignmentMode;
}

/** Where a prize may go: to the cart, or to one of these units. */
type PromotionTarget =
  | { readonly tag: "TargetCart" }
  | { readonly tag: "TargetProductItems"; readonly contents: ReadonlySet<ProductItemKey> };

/** One chance to apply a promotion. */
export interface EnginePromotionalItem {
  /** Counted from 1 in each run of the engine. */
  readonly promotionalItemId: number;
  readonly promotion: EnginePromotion;
  readonly target: PromotionTarget;
  readonly source: PromotionSource;
  readonly assignment: PromotionAssignment;
  readonly selection: PromotionalItemState;
  readonly input: PromotionalItemInput;
  readonly value: Money | undefined;
  /** False while the order is below the promotion's minimum value. */
  readonly active: boolean;
}

/** The schema's order of units. Those of one line share its key, which then needn't be compared. */
export const unitOrder: Order<ProductItemKey> = {
  compare: (a, b) =>
    (a.product === b.product ? 0 : ProductKey.compare(a.product, b.product)) ||
    compareValues(a.productSeq, b.productSeq),
};

export const isEnabled = ({ selection }: Pick<EnginePromotionalItem, "selection">): boolean =>
  selection.tag === "AutoEnabled" || selection.tag === "UserEnabled";
export const isUserEnabled = ({ selection }: EnginePromotionalItem): boolean => selection.tag === "UserEnabled";
export const isUserSet = ({ selection }: EnginePromotionalItem): boolean =>
  selection.tag === "UserEnabled" || selection.tag === "UserDisabled";
export const isOfCart = ({ target }: EnginePromotionalItem): boolean => target.tag === "TargetCart";

/** The promotions behind the items, each once. */
export const promotionsOf = (items: readonly EnginePromotionalItem[]): ReadonlySet<EnginePromotion> =>
  new Set(items.map(({ promotion }) => promotion));

const initialInput = (promotion: EnginePromotion): PromotionalItemInput =>
  promotion.prize.tag === "Freeby"
    ? { tag: "FreeProductInput", selection: firstFreeProductName(promotion) ?? "" }
    : { tag: "NoInput" };

type Distributed = Pick<EnginePromotionalItem, "promotionalItemId" | "promotion" | "target" | "source">;
/** An item that is off and placed nowhere. */
export const newPromotionalItem = (mode: AssignmentMode, item: Distributed): EnginePromotionalItem =>
  unassignItem({
    ...item,
    assignment: { tag: "UnassignmentToCart" },
    selection: { tag: mode.tag === "AutoAssignment" ? "AutoDisabled" : "UserDisabled" },
    input: initialInput(item.promotion),
    value: undefined,
    active: true,
  });

export function assignmentFitsTarget(target: PromotionTarget, assignment: PromotionAssignment): boolean {
  switch (assignment.tag) {
    case "AssignmentToCart":
    case "UnassignmentToCart":
      return target.tag === "TargetCart";
    case "AssignmentToProduct":
      return target.tag === "TargetProductItems" && target.contents.has(assignment.contents);
    case "UnassignmentToProduct":
      return target.tag === "TargetProductItems";
  }
}

/** The item placed there, or unchanged where it can't go. */
export const setAssignment = (assignment: PromotionAssignment, item: EnginePromotionalItem): EnginePromotionalItem =>
  assignmentFitsTarget(item.target, assignment) ? { ...item, assignment } : item;
export const unassignItem = (item: EnginePromotionalItem): EnginePromotionalItem => ({
  ...item,
  assignment: { tag: isOfCart(item) ? "UnassignmentToCart" : "UnassignmentToProduct" },
});
export const resetItem = (item: EnginePromotionalItem): EnginePromotionalItem => ({
  ...unassignItem(item),
  selection: { tag: isUserSet(item) ? "UserDisabled" : "AutoDisabled" },
});

/** Notes the choice of a free product, unless the promotion doesn't give it. */
export const setPromotionalItemInput = (
  item: EnginePromotionalItem,
  input: PromotionalItemInput,
): EnginePromotionalItem =>
  input.tag === "NoInput" || freeProductNamed(input.selection, item.promotion) ? { ...item, input } : item;

/** Counts one more switched on after each that the user has switched on. */
export const ageUserEnabled = (items: readonly EnginePromotionalItem[]): readonly EnginePromotionalItem[] =>
  items.map((item) =>
    item.selection.tag === "UserEnabled"
      ? { ...item, selection: { tag: "UserEnabled", contents: item.selection.contents + 1 } }
      : item,
  );

export const targetUnits = ({ target }: EnginePromotionalItem): readonly ProductItemKey[] =>
  target.tag === "TargetProductItems" ? [...target.contents] : [];
export const sourceUnits = ({ source }: EnginePromotionalItem): readonly ProductItemKey[] =>
  source.tag === "SourceProductItems" ? source.contents : [];
/** The unit that gets the prize, then those that the promotion requires; none before it is placed. */
export const usedProductItems = (item: EnginePromotionalItem): readonly ProductItemKey[] =>
  item.assignment.tag === "AssignmentToProduct" ? [item.assignment.contents, ...sourceUnits(item)] : [];

export const replaceById = (
  items: readonly EnginePromotionalItem[],
  item: EnginePromotionalItem,
): readonly EnginePromotionalItem[] =>
  items.map((other) => (other.promotionalItemId === item.promotionalItemId ? item : other));
