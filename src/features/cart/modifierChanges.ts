/*
 * Compares the default modifier items with the selected ones, count by count, and lists the
 * outcome in a given order.
 */
import { multiSetDifference, multiSetIntersection, multiSetOccurrencesInOrder } from "../../core/multiSet.ts";
import type { MultiSet } from "../../core/multiSet.ts";
import type { MenuEntityId } from "../../core/uuid.ts";

export type ItemCount = readonly [item: MenuEntityId, count: number];
interface ModifierChanges {
  readonly included: readonly ItemCount[];
  readonly removed: readonly ItemCount[];
  readonly added: readonly ItemCount[];
}

/** How a selection differs from the default items. Items that the order doesn't name come last. */
export function modifierChanges(
  defaults: MultiSet<MenuEntityId>,
  selection: MultiSet<MenuEntityId>,
  order: readonly MenuEntityId[],
): ModifierChanges {
  const inOrder = (items: MultiSet<MenuEntityId>): readonly ItemCount[] => multiSetOccurrencesInOrder(order, items);
  // With one garlic dip by default and a selection of one garlic and two hot dips, garlic is
  // included once, nothing is removed and hot is added twice.
  return {
    included: inOrder(multiSetIntersection(defaults, selection)),
    removed: inOrder(multiSetDifference(defaults, selection)),
    added: inOrder(multiSetDifference(selection, defaults)),
  };
}
