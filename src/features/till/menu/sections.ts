/*
 * Works out what the catalogue offers to staff: the sections open at a given time, and the
 * products and combos within a section. Both functions join ids to the catalogue's maps, pass over
 * ids that lead nowhere, and keep no state. The schema for the panel's choice stands here too, and
 * its type is derived from it.
 */
import type { LocalDateTime } from "../../../core/localDateTime.ts";
import { array, compareValues, string, sum } from "../../../core/schema.ts";
import type { Schema, SumOf } from "../../../core/schema.ts";
import { sortedEntries, SortedMap } from "../../../core/sortedMap.ts";
import { MenuEntityId } from "../../../core/uuid.ts";
import type { Catalogue } from "../../../model/menu/catalogue.ts";
import type { CatalogueCombo } from "../../../model/menu/combo.ts";
import type { CatalogueProduct } from "../../../model/menu/product.ts";
import { inLocale } from "../../../model/menu/localizedText.ts";
import { MenuSection } from "../../../model/menu/section.ts";
import type { CustomParameterValues } from "../../../model/menu/vocabulary.ts";
import { isAvailableAt } from "../../../model/menu/weeklyAvailability.ts";
import { OrderSummary } from "../../../model/orders/phoneCall.ts";

/**
 * A choice carries its data whole, be it the section or the last order's summary, so reading it
 * takes no lookup in the catalogue.
 */
const menuPanelChoice = sum({
  ShowSection: [MenuSection],
  ShowRecentlyOrdered: { recentlyOrderedItems: array(string), lastOrderSummary: OrderSummary },
  ShowAllProducts: [],
});
/** What stands beside the sections, or in their place. */
export type MenuPanelChoice = SumOf<typeof menuPanelChoice>;
/**
 * Type and schema share one name, so a single import serves for both.
 */
export const MenuPanelChoice: Schema<MenuPanelChoice> = menuPanelChoice;

export const sectionName = ({ name }: MenuSection): string => inLocale(name);

/** The sections that staff can order from now, menu by menu. One whose schedule is missing is open. */
export function visibleSections(
  { availabilitySchedules, menus, sections }: Catalogue,
  now: LocalDateTime,
): readonly MenuSection[] {
  const isShown = ({ visibilitySchedule, visible, visibleIn }: MenuSection): boolean => {
    // Stays empty both for a section without a schedule and for one whose schedule id isn't in the
    // catalogue.
    const schedule = visibilitySchedule && availabilitySchedules.get(visibilitySchedule);
    return visible && visibleIn.has("VEK") && (!schedule || isAvailableAt(schedule.availability, now));
  };
  // Menus are put in order of id first; as sort is stable, those with equal names keep that order.
  // Within a menu the sections keep the menu's own order, and one that stands in two menus comes
  // twice.
  return sortedEntries(MenuEntityId, menus)
    .map(([, menu]) => menu)
    .sort((a, b) => compareValues(a.name, b.name))
    .flatMap((menu) => menu.sections.flatMap((id) => sections.get(id) ?? []))
    .filter(isShown);
}

interface OfSection {
  readonly id: MenuEntityId;
  /** Preset by the section. */
  readonly customParameterValues: CustomParameterValues;
}
/** Something of a section that can be put into the cart. */
export type MenuEntry =
  | (OfSection & { readonly tag: "ProductEntry"; readonly product: CatalogueProduct })
  | (OfSection & { readonly tag: "ComboEntry"; readonly combo: CatalogueCombo });

export function sectionEntries({ combos, products }: Catalogue, section: MenuSection): readonly MenuEntry[] {
  const { content, customParameterValues: ofSection } = section;
  if (content.tag !== "Products") return [];
  return content.items.entries.flatMap(([, item]): MenuEntry | readonly [] => {
    switch (item.tag) {
      case "SingleProduct": {
        const { customParameterValues: own, itemProduct: id } = item;
        const product = products.get(id);
        if (!product) return [];
        // Later pairs win, so the dish's value replaces the section's for the same parameter and
        // the others stay: section A 1, B 2 with own A 3 gives A 3, B 2. With nothing of its own
        // the dish shares the section's map, which saves building one.
        const customParameterValues = own.size === 0 ? ofSection : new SortedMap(MenuEntityId, [...ofSection, ...own]);
        return { tag: "ProductEntry", id, product, customParameterValues };
      }
      case "ProductCombo": {
        const combo = combos.get(item.combo);
        return combo ? { tag: "ComboEntry", id: item.combo, combo, customParameterValues: ofSection } : [];
      }
      // Written out so that the switch covers each tag; an uncovered one would make the callback
      // return undefined, which its return type doesn't admit.
      case "ProductCreator":
        return [];
    }
  });
}
