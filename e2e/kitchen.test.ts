import type { Locator, Page } from "playwright";
import { expect, test } from "vitest";
import { addRule } from "../sim/rules.ts";
import { categories, dishes, drinks, pizzas, sampleRestaurantId } from "../sim/sampleIds.ts";
import { acceptedIn, decideOrder } from "../sim/subjects/orders.ts";
import { placeOrder } from "../sim/subjects/placeOrder.ts";
import type { World } from "../sim/world.ts";
import { SortedMap, SortedSet } from "../src/core/sortedMap.ts";
import { MenuEntityId } from "../src/core/uuid.ts";
import { RestaurantId } from "../src/model/ids.ts";
import type { OrderInfo } from "../src/model/orders/orderInfo.ts";
import { withTerminals } from "./terminal.ts";
import { byId } from "./page.ts";

const kitchen = { at: "Kitchen", viewport: { width: 1280, height: 800 } };
const cardOn = (page: Page, { shortId }: OrderInfo): Locator =>
  page.locator(".kitchen--card").filter({ hasText: `No. ${shortId}` });
const isTicked = (card: Locator, name: string): Promise<boolean> => card.getByRole("checkbox", { name }).isChecked();

test("what is accepted at the counter, ticked or finished on one kitchen screen is so on both", () =>
  withTerminals(async ({ world, openAs }) => {
    const [stove, pass] = [await openAs("cook", kitchen), await openAs("cook", kitchen)];
    const counter = await openAs("manager", { at: "IncomingOrderList" });
    const order = placeOrder(world, {
      fulfillment: "Takeaway",
      dishes: [{ dish: [pizzas.margherita] }, { dish: [dishes.tiramisu], quantity: 2 }],
    });
    await byId(counter, `OrderDetails.${order.id}`).click();
    expect(await cardOn(stove, order).count()).toBe(0);
    await counter.getByRole("button", { name: "Accept" }).click();
    await counter.locator("[role=dialog]").getByText("45 min.").first().click();
    const [atStove, atPass] = [cardOn(stove, order), cardOn(pass, order)];
    for (const card of [atStove, atPass]) await card.getByRole("button", { name: "Start" }).waitFor();

    await atStove.getByText("Margherita").click();
    await expect.poll(() => isTicked(atPass, "Margherita")).toBe(true);
    await expect.poll(() => isTicked(atPass, "Tiramisu")).toBe(false);

    await atPass.getByRole("button", { name: "Finish" }).press("Enter"); // a tap would have to wait until it stands still
    for (const card of [atStove, atPass]) await card.waitFor({ state: "detached" });
    await pass.locator(".mdc-snackbar").getByText("Undo").click();
    for (const card of [atStove, atPass]) {
      await card.waitFor();
      expect([await isTicked(card, "Margherita"), await isTicked(card, "Tiramisu")]).toEqual([true, false]);
    }
  }));

/** The kitchen display lists the drinks of the pizzeria, and knows all its other dishes. */
function showOnlyDrinks({ accountId, kdsSettings, menus }: World): void {
  const restaurant = sampleRestaurantId;
  const { categories: allCategories, products } = menus.get(restaurant)!.catalogue;
  const all = (ids: Iterable<MenuEntityId>) =>
    new SortedMap(RestaurantId, [[restaurant, new SortedSet(MenuEntityId, ids)]]);
  const chosen = { tag: "EveryProductFromCategory", category: categories.drinks, restaurant } as const;
  kdsSettings.set(accountId, {
    additionalProducts: undefined,
    displaySettings: undefined,
    includedCategories: all(allCategories.keys()),
    includedProducts: all(products.keys()),
    otherProducts: [],
    products: [{ ...chosen, fulfillmentMethod: undefined }],
  });
}

test("a screen that shows only drinks never shows a pizza, not even before its settings have come", () =>
  withTerminals(async ({ world, openAs }) => {
    showOnlyDrinks(world);
    addRule(world, { on: "KdsSettings", delay: 700 });
    const accept = (...wanted: readonly MenuEntityId[]): OrderInfo =>
      decideOrder(world, placeOrder(world, { dishes: wanted.map((dish) => ({ dish: [dish] })) }), {
        status: acceptedIn(world, 20),
        source: { tag: "PosBistro" },
      });
    const [mixed, onlyPizza] = [accept(pizzas.margherita, drinks.cola), accept(pizzas.margherita)];
    const bar = await openAs("cook", {
      ...kitchen,
      prepare: (page) =>
        page.addInitScript(() => {
          const seen: string[] = [];
          Object.assign(window, { seen });
          const look = (): void => {
            const board = document.querySelector(".kitchen")?.textContent ?? "";
            if (board.includes("Margherita")) seen.push(board);
          };
          new MutationObserver(look).observe(document, { childList: true, subtree: true });
        }),
    });
    await cardOn(bar, mixed).getByText("Cola 0,5 l").waitFor();
    const later = accept(drinks.lemonade, pizzas.margherita);
    await cardOn(bar, later).waitFor();
    expect(await cardOn(bar, onlyPizza).count()).toBe(0);
    expect(await bar.evaluate(() => (window as unknown as { readonly seen: readonly string[] }).seen)).toEqual([]);
  }));
