import type { ProductItemKey } from "../../../model/checkout/cartState.ts";
import { lastLargestClique } from "./cliques.ts";
import { promotionsCompatible } from "./enginePromotion.ts";
import { sourceUnits, targetUnits } from "./promotionalItem.ts";
import type { EnginePromotionalItem } from "./promotionalItem.ts";
import { has, only, roomFinder } from "./roomFinder.ts";
import type { Candidate, Place, Some } from "./roomFinder.ts";
import { unitNumbers, UsedUnits } from "./usedUnits.ts";

type Items = readonly EnginePromotionalItem[];

/** More would be too many to try. */
const mostCandidates = 10;

/**
 * Units that the same candidates may get and require are as good as each other. The search takes them from both ends, one
 * of each at a step, and never gets to the middle of 1,000 equal dishes.
 */
function withoutMiddles<P extends Place>(places: readonly P[], steps: number): readonly P[] {
  const kinds = new Map<number, number>();
  for (const { candidate, requiredBy, unit } of places) {
    kinds.set(unit, (kinds.get(unit) ?? requiredBy) | (only(candidate) << mostCandidates));
  }
  const alike = new Map<number, number[]>();
  for (const [unit, kind] of kinds) {
    const units = alike.get(kind) ?? [];
    units.push(unit);
    alike.set(kind, units);
  }
  const ends = [...alike.values()].flatMap((units) => units.filter((_, i) => i < steps || i >= units.length - steps));
  const kept = new Set(ends);
  return places.filter(({ unit }) => kept.has(unit));
}

/**
 * Places as many of the first candidates as can stand beside each other and beside what the user has placed, by item id.
 * Two items use the same unit only when their promotions can be combined.
 */
export function assignProductItems(fixed: Items, automatic: Items): ReadonlyMap<number, ProductItemKey> {
  const items = automatic.slice(0, mostCandidates);
  const numberOf = unitNumbers();
  const requiring = new Map<number, Some>();
  items.forEach((item, i) => {
    for (const unit of sourceUnits(item).map(numberOf)) requiring.set(unit, (requiring.get(unit) ?? 0) | only(i));
  });
  const candidates = items.map((item, i): Candidate => {
    const isRival = (other: EnginePromotionalItem): boolean =>
      other !== item && !promotionsCompatible(item.promotion, other.promotion);
    const rivals = items.reduce((all, other, at) => (isRival(other) ? all | only(at) : all), 0);
    const beside = [...requiring.values()].reduce((all, some) => (has(some, i) ? all | some : all), 0);
    return { rivals, clashing: rivals & beside, requiresUnits: sourceUnits(item).length > 0 };
  });

  const used = new UsedUnits(fixed);
  const allPlaces = items.flatMap((item, candidate) => {
    const isFree = (unit: ProductItemKey): boolean => used.offers(unit, item.promotion);
    const free = sourceUnits(item).every(isFree) ? targetUnits(item).filter(isFree) : [];
    return free.map((key) => {
      const unit = numberOf(key);
      return { candidate, key, unit, requiredBy: requiring.get(unit) ?? 0 };
    });
  });
  const places = withoutMiddles(allPlaces, items.length);
  const adjacent = (v: number, w: number): boolean => {
    const [a, b] = [places[v]!, places[w]!];
    const { clashing, rivals } = candidates[a.candidate]!;
    if (a.candidate === b.candidate) return false;
    if (!has(rivals, b.candidate)) return true;
    if (a.unit === b.unit || has(clashing, b.candidate)) return false;
    return !has(a.requiredBy, b.candidate) && !has(b.requiredBy, a.candidate);
  };
  const haveRoom = roomFinder(candidates);
  const fits = (size: number, among: readonly number[]): boolean =>
    haveRoom(
      size,
      among.map((v) => places[v]!),
    );
  const clique = lastLargestClique(places.length, adjacent, fits).map((v) => places[v]!);
  return new Map(clique.map(({ candidate, key }) => [items[candidate]!.promotionalItemId, key]));
}
