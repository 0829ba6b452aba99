/*
 * Checks assignProductItems against a slow but plain search on 600 small random cases. Each round
 * makes units of one line, promotions of which some can be combined, and items with random target
 * and required units. Sometimes the first item is placed beforehand, as if by the user. Both
 * searches must then put the same items on the same units, not just equally many.
 */
import { expect, test } from "vitest";
import { SortedSet } from "../../../core/sortedMap.ts";
import type { ProductItemKey } from "../../../model/checkout/cartState.ts";
import { maximalCliques } from "./cliques.ts";
import { line, ofProducts, percent, unitName } from "./engine.fixture.ts";
import { promotionsCompatible } from "./enginePromotion.ts";
import { assignProductItems } from "./productAssignment.ts";
import { newPromotionalItem, posAutoAssignment, sourceUnits, targetUnits, unitOrder } from "./promotionalItem.ts";
import type { EnginePromotionalItem } from "./promotionalItem.ts";

type Item = EnginePromotionalItem;

/** The placement by its definition: every way to place the prizes is listed, and the last of the largest is taken. */
function listed(fixed: readonly Item[], items: readonly Item[]): ReadonlyMap<number, string> {
  // Items whose promotions can't be combined must have no unit in common, whether it gets the
  // prize or is required.
  const canShare = (a: Item, b: Item, usedByA: readonly string[], usedByB: readonly string[]): boolean =>
    promotionsCompatible(a.promotion, b.promotion) || !usedByA.some((unit) => usedByB.includes(unit));
  const uses = (item: Item, unit: ProductItemKey) => [unit, ...sourceUnits(item)].map(unitName);
  const vertices = items
    .flatMap((item) => targetUnits(item).map((unit) => ({ item, unit: unitName(unit), used: uses(item, unit) })))
    .filter(({ item, used }) =>
      fixed.every(
        (other) =>
          other.assignment.tag !== "AssignmentToProduct" ||
          canShare(item, other, used, uses(other, other.assignment.contents)),
      ),
    );
  // Each vertex is one item on one unit, so a clique is a set of placements that all go together.
  // Two places of the same item are never joined, which keeps each item to one unit.
  const cliques = maximalCliques(vertices.length, (v, w) => {
    const [a, b] = [vertices[v]!, vertices[w]!];
    return a.item !== b.item && canShare(a.item, b.item, a.used, b.used);
  });
  const largest = Math.max(...cliques.map(({ length }) => length));
  // Several cliques may be equally large, so the tie rule matters: the last in the order of
  // maximalCliques counts.
  const clique = cliques.filter(({ length }) => length === largest).at(-1)!;
  return new Map(clique.map((v) => [vertices[v]!.item.promotionalItemId, vertices[v]!.unit]));
}

test("prizes go where the full listing of placements puts them", () => {
  // The fixed seed gives the same cases in every run. An added or removed call of random changes
  // all cases after it. The products stay far below 2^53, so the arithmetic is exact.
  let state = 11;
  const random = (): number => (state = (state * 48_271) % 2_147_483_647) / 2_147_483_647;
  const pick = <T>(things: readonly T[], chance: number): readonly T[] => things.filter(() => random() < chance);
  for (let round = 0; round < 600; round++) {
    // Up to 9 equal units for fewer than four candidates let the middle ones be dropped: a single
    // candidate with 9 units alike tries only the first and the last.
    const count = 1 + Math.floor(random() * 4);
    // Few candidates over many equal units, or more over few: the listing is long.
    const units = line("Cola", 9, count < 4 ? 1 + Math.floor(random() * 9) : 4).map((unit) => unit.productItemKey);
    const ids = Array.from({ length: count + 1 }, (_, i) => i + 1);
    const density = random();
    // Only pairs with the smaller id first are kept, such as "1 3"; the empty text matches no
    // lookup. Both promotions then find the same pair and list each other.
    const pairs = new Set(ids.flatMap((a) => pick(ids, density).map((b) => (a < b ? `${a} ${b}` : ""))));
    const items = ids.map((id): Item => {
      const beside = ids.filter((other) => pairs.has(`${Math.min(id, other)} ${Math.max(id, other)}`));
      // Required units come from the first three only, so that items often compete for them.
      const required = random() < 0.5 ? [] : pick(units.slice(0, 3), 0.5);
      const others = units.filter((unit) => !required.includes(unit));
      const prizes = random() < 0.5 ? others : pick(others, 0.6);
      return newPromotionalItem(posAutoAssignment, {
        promotionalItemId: id,
        promotion: ofProducts(id, percent(10), {}, { beside }),
        target: { tag: "TargetProductItems", contents: new SortedSet(unitOrder, prizes) },
        source: { tag: "SourceProductItems", contents: required },
      });
    });
    const [first, ...others] = items as [Item, ...Item[]];
    // If the first item has no target unit, nothing is fixed and that item is left out of the
    // round.
    const chosen = random() < 0.3 ? targetUnits(first)[0] : undefined;
    const fixed: readonly Item[] = chosen
      ? [{ ...first, assignment: { tag: "AssignmentToProduct", contents: chosen } }]
      : [];
    const placed = [...assignProductItems(fixed, others)].map(([id, unit]) => [id, unitName(unit)] as const);
    expect(new Map(placed)).toEqual(listed(fixed, others));
  }
});
