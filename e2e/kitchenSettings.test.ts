import type { Page } from "playwright";
import { expect, test } from "vitest";
import { addRule, removeRule } from "../sim/rules.ts";
import { withTerminals } from "./terminal.ts";
import { go } from "./page.ts";

const save = (page: Page) => page.getByRole("button", { name: "Save" });

test("kitchen settings saved at one terminal reach the others, and neither undoes the other's", () =>
  withTerminals(async ({ world, openAs }) => {
    const at = "KdsSettings";
    const [manager, cook] = [await openAs("manager", { at }), await openAs("cook", { at })];
    await manager.getByText("Pizzeria Pod Platanem").click();
    await manager.getByText("Unselect all").click();
    await manager.getByText("Takeaway and delivery").click();
    await manager.getByText("Unselect all").click();
    await manager.getByText("Other product").click();
    await save(manager).click();
    await manager.getByText("Selected 1", { exact: true }).waitFor();
    await cook.getByText("Selected 1", { exact: true }).waitFor();

    await cook.getByText("Display settings").click();
    await cook.getByTitle("Remove").first().click();
    await save(cook).click();
    await cook.getByText("Pizzeria Pod Platanem").waitFor();
    const config = () => world.kdsSettings.get(world.accountId)!;
    expect(config()).toMatchObject({ products: [], otherProducts: [{ fulfillmentMethod: "TakeawayAndDelivery" }] });
    expect(config().displaySettings?.settings).toHaveLength(4);

    const { number } = addRule(world, { on: "KdsSettings", delay: 100, fail: 503 });
    await go(manager, "KdsDisplaySettings");
    await manager.reload();
    await save(manager).waitFor();
    await expect.poll(() => save(manager).isDisabled()).toBe(true);
    removeRule(world, number);
    await expect.poll(() => save(manager).isEnabled()).toBe(true);
    await manager.getByRole("tab", { name: "Removed" }).click();
    await manager.getByText("Delivery address").waitFor();
  }));
