/*
 * Turns menu sections into grids of tiles and settles what a touch does. productTiles makes a
 * section's tiles once; productGrid then filters and sorts them anew as the fulfilment method or
 * the chosen order changes, passing the same tile items on. A touch comes back as a write to a Ref
 * that runs the tile's action, which leads to choose. productsOfSections puts such grids one after
 * another and spreads the later ones over time.
 */
import { sameItems } from "../../../core/arrays.ts";
import { naturalCompare } from "../../../core/naturalSort.ts";
import { scopedTasks } from "../../../core/task.ts";
import { delay, hostTimer } from "../../../core/timer.ts";
import { text } from "../../../fennic/dom/builder.ts";
import { dynList } from "../../../fennic/dom/dynList.ts";
import { combine, constDyn, uniqDynBy } from "../../../fennic/dynamic.ts";
import type { Dynamic } from "../../../fennic/dynamic.ts";
import { newRef, Ref } from "../../../fennic/ref.ts";
import type { ProductKey } from "../../../model/menu/cartKeys.ts";
import { inLocale } from "../../../model/menu/localizedText.ts";
import type { MenuDocument } from "../../../model/menu/menuDocument.ts";
import type { MenuSection } from "../../../model/menu/section.ts";
import type { MenuProductsOrder } from "../../../model/menu/tileSettings.ts";
import type { MenuFulfillmentMethod } from "../../../model/menu/vocabulary.ts";
import { makeTile, tilesGrid, tilesHeading } from "../../../ui/tiles.ts";
import type { TilesGridItem } from "../../../ui/tiles.ts";
import { defaultComboKey, defaultProductKey } from "../../cart/defaultKeys.ts";
import { productAvailableForFulfillment } from "../../cart/menuLookup.ts";
import type { Session } from "../../session.ts";
import { sectionEntries, sectionName } from "./sections.ts";
import type { MenuEntry, MenuPanelChoice } from "./sections.ts";

type Action = () => void;
type Item = TilesGridItem<Action>;

/**
 * Name and availability stand beside the finished item because sorting and filtering need them
 * after the tile has been made.
 */
interface ProductTile {
  readonly name: string;
  readonly isAvailable: (method: MenuFulfillmentMethod) => boolean;
  readonly item: Item;
}

export interface ProductTilesEnv extends Pick<Session, "logAnalytics"> {
  readonly menu: MenuDocument;
  readonly fulfillmentMethod: Dynamic<MenuFulfillmentMethod>;
  readonly menuProductsOrder: Dynamic<MenuProductsOrder>;
  readonly selectedSection: Ref<MenuPanelChoice | undefined>;
  /** Puts one into the cart. */
  readonly addNewItem: (key: ProductKey) => void;
  /** Opens the item creator. */
  readonly editNewItem: (key: ProductKey) => void;
}

/** Puts the dish into the cart, or opens the item creator where there is something to choose. */
function choose(env: ProductTilesEnv, entry: MenuEntry): void {
  const { addNewItem, editNewItem, logAnalytics, menu, selectedSection } = env;
  const { customParameterValues, id } = entry;
  // A combo goes to the item creator in every case, with its default contents already filled in.
  if (entry.tag === "ComboEntry") {
    const contents = defaultComboKey(menu.catalogue, [id, entry.combo], customParameterValues);
    return editNewItem({ tag: "MenuCombo", contents });
  }
  // Combos have returned by now, so this event counts products alone, and just those touched in
  // the view of all products.
  if (selectedSection.read()?.tag === "ShowAllProducts") logAnalytics("new_order_all_sections_product_chosen");
  const { productKey, requiresCreator } = defaultProductKey(menu.catalogue, [id, entry.product], customParameterValues);
  // Both functions get the same key, so the creator opens with the very defaults that would
  // otherwise go straight into the cart.
  (requiresCreator ? editNewItem : addNewItem)({ tag: "MenuProduct", contents: productKey });
}

/** The section's dishes that staff can order in some way. */
export const productTiles = (env: ProductTilesEnv, section: MenuSection): readonly ProductTile[] =>
  sectionEntries(env.menu.catalogue, section).flatMap((entry): ProductTile | readonly [] => {
    const isProduct = entry.tag === "ProductEntry";
    const { availability, visibleIn, ...named } = isProduct ? entry.product : entry.combo;
    // Of the availabilities just "Hidden" is left out here; a dish with another one still gets its
    // tile.
    if (availability === "Hidden" || !visibleIn.has("VEK")) return [];
    const name = inLocale(named.name);
    // Made here and not inside the grid's Dynamic, so that each new list holds the same item
    // objects and can be compared with the one before.
    const item = makeTile({
      widget: () => text(name),
      value: () => choose(env, entry), // what the dish holds by default is looked up then: for all tiles it would take too long
      tooltip: name,
      testId: isProduct ? `NewOrder.menu.products.${entry.id}` : undefined,
    });
    // Combos pass for every fulfilment method; products are asked each time the method changes.
    return { name, isAvailable: (method) => !isProduct || productAvailableForFulfillment(method, entry.product), item };
  });

/**
 * Names are upper-cased once per tile instead of in each comparison. The first map also yields a
 * fresh array, so the in-place sort leaves the caller's tiles in their original order.
 */
const inOrder = (tiles: readonly ProductTile[], { tag }: MenuProductsOrder): readonly ProductTile[] =>
  tag === "Original"
    ? tiles
    : tiles
        .map((tile) => ({ tile, upperCased: tile.name.toUpperCase() }))
        .sort((a, b) => naturalCompare(a.upperCased, b.upperCased))
        .map(({ tile }) => tile);

interface ProductGrid {
  readonly tiles: readonly ProductTile[];
  readonly heading?: string;
  readonly atMost?: number;
}
/** The tiles that go with the order's fulfilment method, in the order that staff have chosen. */
export function productGrid(env: ProductTilesEnv, { atMost, heading, tiles }: ProductGrid): void {
  // Made outside the Dynamic, so the heading too is the same object in each list.
  const head = heading === undefined ? [] : [tilesHeading(() => text(heading))];
  const items = combine(env.menuProductsOrder, env.fulfillmentMethod, (order, method): readonly Item[] => {
    const available = tiles.filter(({ isAvailable }) => isAvailable(method));
    // The limit applies after filtering and sorting: with atMost 3 and five tiles, two of them
    // unavailable, all three others appear. Without atMost, slice takes everything. The heading
    // doesn't count towards the limit and stays even when no tile is left.
    return [
      ...head,
      ...inOrder(available, order)
        .slice(0, atMost)
        .map(({ item }) => item),
    ];
  });
  // The grid writes the touched tile's action into it.
  const touched = new Ref<Action | undefined>(constDyn(undefined), (f) => f(undefined)?.());
  // combine builds a new array each time, so equal lists are held back here before they reach the
  // grid.
  tilesGrid(uniqDynBy(sameItems, items), touched);
}

const filledScreen = 100;
/** All dishes under the names of their sections. Those that nobody sees yet follow bit by bit, so that no tap has to wait. */
export function productsOfSections(env: ProductTilesEnv, sections: readonly MenuSection[]): void {
  const grids = sections.map((section) => ({ heading: sectionName(section), tiles: productTiles(env, section) }));
  let count = 0;
  // Finds the section that brings the running total to 100 tiles and turns its index into a
  // length. Sections of 40, 50, 30 and 20 tiles reach 120 at index 2, so three grids are built at
  // once. If the total stays below 100, findIndex gives -1, the sum is 0, and all grids are taken.
  const atOnce = grids.findIndex(({ tiles }) => (count += tiles.length) >= filledScreen) + 1 || grids.length;
  const built = newRef(atOnce);
  dynList(
    built.dynamic.map((length) => grids.slice(0, length)),
    (grid) => productGrid(env, grid.read()),
  );
  scopedTasks()(async (signal) => {
    // One more grid per turn of the timer: even a delay of 0 hands control back between grids, so
    // waiting input can be handled.
    while (built.read() < grids.length) {
      await delay(hostTimer, 0, signal);
      built.modify((length) => length + 1);
    }
  });
}
