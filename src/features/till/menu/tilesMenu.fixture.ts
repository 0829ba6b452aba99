import { entities, entityId, section, words } from "../../../../sim/menuParts.ts";
import { newRef } from "../../../fennic/ref.ts";
import type { ProductKey } from "../../../model/menu/cartKeys.ts";
import { menuWith, usualMenu } from "../../cart/cart.fixture.ts";
import type { OrderedItem } from "../../cart/cart.ts";
import { openOrder } from "../cartPanel/openOrder.fixture.ts";
import { storedMenuProductsOrder, storedTileLayout } from "./menuSettings.ts";
import type { MenuPanelChoice } from "./sections.ts";
import type { TilesMenuEnv } from "./tilesMenu.ts";

const { catalogue } = usualMenu;
const usual = [...catalogue.products.values()].filter(({ availabilitySchedule }) => !availabilitySchedule);
const dishIds = Array.from({ length: 1500 }, (_, i) => entityId(1000, i));
const sections = Array.from({ length: 20 }, (_, i) =>
  section(i + 1, words(`Section ${i + 1}`), dishIds.slice(75 * i, 75 * (i + 1))),
);
/** As much as a restaurant may have: 1,500 dishes in 20 sections. */
export const largeMenu = menuWith([...usualMenu.promotions.values()], {
  ...catalogue,
  products: entities(
    dishIds.map((id, i) => {
      const dish = usual[i % usual.length]!;
      return [id, { ...dish, name: words(`${dish.name.get("PL")} ${i}`) }];
    }),
  ),
  sections: entities(sections),
  menus: entities([...catalogue.menus].map(([id, menu]) => [id, { ...menu, sections: sections.map(([own]) => own) }])),
});

/** For tests: an order with what its tiles need. `opened` has the dishes that would open the item creator. */
export function openTiles({
  menu,
  ...caller
}: Partial<Pick<TilesMenuEnv, "lastOrderSummary" | "menu" | "recentlyOrderedItems">> = {}) {
  const order = openOrder({ menu });
  const { storage } = order.draft;
  const events: string[] = [];
  const logAnalytics = (event: string): void => void events.push(event);
  const opened: ProductKey[] = [];
  const isTablet = newRef(true);
  const tileLayout = storedTileLayout(logAnalytics, storage);
  const menuProductsOrder = storedMenuProductsOrder(storage);
  const selectedSection = newRef<MenuPanelChoice | undefined>({ tag: "ShowAllProducts" });
  const single = (key: ProductKey): OrderedItem => ({ product: { key, note: undefined }, quantity: 1 });
  const env: TilesMenuEnv = {
    lastOrderSummary: undefined,
    recentlyOrderedItems: undefined,
    ...caller,
    currency: "PLN",
    menu: order.menu,
    menuEnv: order.menuEnv,
    fulfillmentMethod: order.method.dynamic,
    now: order.time.dynamic,
    cartActions: order.cartActions,
    addNewItem: (key) => order.cartActions.addItem({ productKeyWithQuantity: single(key), itemList: { tag: "Menu" } }),
    editNewItem: (key) => opened.push(key),
    selectedSection,
    tileLayout,
    menuProductsOrder: menuProductsOrder.dynamic,
    isTablet: isTablet.dynamic,
    draftOrderStorage: storage,
    logAnalytics,
  };
  return { ...order, env, events, isTablet, menuProductsOrder, opened, selectedSection, tileLayout };
}
