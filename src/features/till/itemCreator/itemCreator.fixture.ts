import { cartKeyOf } from "../../../../sim/orderLines.ts";
import type { Wish } from "../../../../sim/orderLines.ts";
import { Day } from "../../../core/day.ts";
import { constDyn } from "../../../fennic/dynamic.ts";
import type { ProductKey } from "../../../model/menu/cartKeys.ts";
import { contentWrapper } from "../../../ui/elements.ts";
import { emptyGlobalInfo } from "../../../ui/globalInfo.ts";
import { build } from "../../../ui/testPage.fixture.ts";
import { usualMenu } from "../../cart/cart.fixture.ts";
import type { OrderedItem } from "../../cart/cart.ts";
import { menuEnvAt } from "../../cart/menuEnv.ts";
import { itemCreatorScreen } from "./itemCreatorScreen.ts";
import type { ItemCreatorSettings } from "./itemCreatorScreen.ts";

// For tests: the item creator over the sample menu, on a page of its own.

export const envFor = (fulfillmentMethod: "Delivery" | "Takeaway") =>
  menuEnvAt(usualMenu.catalogue, {
    locale: "EN",
    time: { date: Day("2025-03-05"), time: 0 },
    origin: "Phone",
    fulfillmentMethod,
  });
export const dish = (wish: Wish): ProductKey => ({
  tag: "MenuProduct",
  contents: cartKeyOf(usualMenu.catalogue, wish),
});

/** Opens it; returns what has been saved, one entry for each time. */
export function openCreator(
  key: ProductKey,
  { note, quantity = 1, ...settings }: Partial<ItemCreatorSettings> & { note?: string; quantity?: number } = {},
): readonly (readonly OrderedItem[])[] {
  const saved: (readonly OrderedItem[])[] = [];
  const all: ItemCreatorSettings = {
    globalInfo: emptyGlobalInfo,
    fiscalizationEnabled: true,
    currency: "PLN",
    menu: usualMenu,
    menuEnv: constDyn(envFor("Delivery")),
    saveItems: (items) => saved.push(items),
    cancel: () => saved.push([]),
    isEditing: false,
    orderOrigin: constDyn("Phone"),
    automaticCrossSellingEnabled: false,
    manualCrossSellingEnabled: false,
    autoCrossSellingWeights: constDyn(new Map()),
    ...settings,
  };
  build(() => contentWrapper(() => itemCreatorScreen(all, { product: { key, note }, quantity })));
  return saved;
}
