import type { PromotionAssignment } from "../../../model/checkout/cartState.ts";
import type { PromotionId } from "../../../model/ids.ts";
import { assignPromotionalItems } from "./assignment.ts";
import { compatibleWithAll, compatibleWithAllOthers } from "./enginePromotion.ts";
import type { EnginePromotion } from "./enginePromotion.ts";
import {
  ageUserEnabled,
  assignmentFitsTarget,
  isOfCart,
  isUserEnabled,
  isUserSet,
  posAutoAssignment,
  promotionsOf,
  replaceById,
  setAssignment,
  sourceUnits,
  targetUnits,
  unassignItem,
} from "./promotionalItem.ts";
import type { AssignmentMode, EnginePromotionalItem } from "./promotionalItem.ts";
import { UsedUnits } from "./usedUnits.ts";

type Item = EnginePromotionalItem;
type Items = readonly Item[];

/** The item switched on: a product's prize goes to the first unit that the others leave. */
function switchedOn(item: Item, used: UsedUnits): Item | undefined {
  const unit = targetUnits(item).find((target) => used.offers(target, item.promotion));
  if (!unit && !isOfCart(item)) return undefined;
  const assignment: PromotionAssignment = unit
    ? { tag: "AssignmentToProduct", contents: unit }
    : { tag: "AssignmentToCart" };
  return { ...setAssignment(assignment, item), selection: { tag: "UserEnabled", contents: 0 } };
}
const switchedOff = (item: Item): Item => ({ ...unassignItem(item), selection: { tag: "UserDisabled" } });

/** Takes back the user's oldest choice of a group, of equally old ones the last. */
function displaceOldestEnabled(group: Items, mode: AssignmentMode, items: Items): Items {
  const age = ({ selection }: Item): number => (selection.tag === "UserEnabled" ? selection.contents : 0);
  const oldest = group.reduce((old, item) => (age(item) >= age(old) ? item : old));
  const tag = mode.tag === "AutoAssignment" ? "AutoDisabled" : "UserDisabled";
  return replaceById(items, { ...oldest, selection: { tag } });
}

/** Those of the user's choices of which the oldest must give way to the item; none when it can be switched on beside them. */
function groupInTheWay(enabled: Items, item: Item, used: UsedUnits): Items {
  const { promotion } = item;
  if (isOfCart(item)) return compatibleWithAllOthers(promotion, promotionsOf(enabled)) ? [] : enabled;
  const ofCart = enabled.filter(isOfCart);
  if (!compatibleWithAll(promotion, promotionsOf(ofCart))) return ofCart;
  const fits = switchedOn(item, used) && sourceUnits(item).every((unit) => used.offers(unit, promotion));
  return fits ? [] : enabled.filter((other) => !isOfCart(other));
}

/** The user switches an item on. Choices give way to it from the oldest on, whether or not they are the ones in the way. */
export function enablePromotionalItem(mode: AssignmentMode, items: Items, item: Item): Items {
  if (isUserEnabled(item)) return items;
  let others = ageUserEnabled(items);
  for (;;) {
    const enabled = others.filter(isUserEnabled);
    const used = new UsedUnits(enabled);
    const group = groupInTheWay(enabled, item, used);
    if (group.length === 0) {
      return assignPromotionalItems(mode, replaceById(others, switchedOn(item, used) ?? item));
    }
    others = displaceOldestEnabled(group, mode, others);
  }
}

/** The user switches an item off. */
export const disablePromotionalItem = (mode: AssignmentMode, items: Items, item: Item): Items =>
  assignPromotionalItems(mode, replaceById(items, switchedOff(item)));

/** What was decided about an item of an earlier run, or of a stored cart. */
interface Decision extends Pick<Item, "assignment" | "input" | "selection"> {
  readonly promotion: Pick<EnginePromotion, "promotionId">;
}

/**
 * What was on by itself stays so when its hours are over: the customer has been told the price, or has ordered at it. It
 * stays on its own unit, else a dearer dish that is added later would get the discount.
 */
function keepGiven(previous: readonly Decision[], items: Items): Items {
  const closed = items.filter((item) => !item.promotion.posAutoAssignable && !isUserSet(item));
  if (closed.length === 0) return items;
  const kept = new Set<Item>();
  const keep = ({ promotion }: Decision, fits: (item: Item) => boolean): boolean => {
    const isSame = (item: Item): boolean => item.promotion.promotionId === promotion.promotionId;
    const found = closed.find((item) => !kept.has(item) && isSame(item) && fits(item));
    if (found) kept.add(found);
    return found !== undefined;
  };
  const given = previous.filter(({ selection }) => selection.tag === "AutoEnabled");
  const moved = given.filter((one) => !keep(one, ({ target }) => assignmentFitsTarget(target, one.assignment)));
  for (const one of moved) keep(one, () => true);
  return items.map((item) => (kept.has(item) ? { ...item, selection: { tag: "AutoEnabled" } } : item));
}

/**
 * Takes the user's decisions over to newly distributed items: the first of a promotion follows the first that there was of
 * it, and so on. What a coupon brings is switched on when it first appears.
 */
export function carryOverDecisions(previous: readonly Decision[], items: Items): Items {
  const known = new Map<PromotionId, Decision[]>();
  for (const item of previous) {
    const { promotionId } = item.promotion;
    const same = known.get(promotionId);
    if (same) same.push(item);
    else known.set(promotionId, [item]);
  }
  const used = new UsedUnits();
  const enabled = new Set<EnginePromotion>();
  const decided = items.map((fresh) => {
    const { promotion } = fresh;
    const before = known.get(promotion.promotionId)?.shift();
    const item = before ? { ...fresh, input: before.input } : fresh;
    if (before?.selection.tag === "UserDisabled") return switchedOff(item);
    const isWanted = before ? before.selection.tag === "UserEnabled" : promotion.promotionType === "RequiresCoupon";
    const fits = !isOfCart(item) || compatibleWithAllOthers(promotion, enabled);
    const on = isWanted && fits ? switchedOn(item, used) : undefined;
    if (on) {
      enabled.add(promotion);
      used.add(on);
    }
    return on ?? item;
  });
  return keepGiven(previous, decided);
}

/** The till's promotions for newly distributed items. */
export const decideAnew = (previous: readonly Decision[], items: Items): Items =>
  assignPromotionalItems(posAutoAssignment, carryOverDecisions(previous, items));
