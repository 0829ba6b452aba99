import { expect, test } from "vitest";
import { startEscPosPrinter } from "../sim/printers/escPosPrinters.ts";
import { addRule } from "../sim/rules.ts";
import { sampleRestaurantId } from "../sim/sampleIds.ts";
import { isCurrent } from "../src/model/orders/orderQuestions.ts";
import { withTerminals } from "./terminal.ts";
import { dialog } from "./page.ts";
import { isStatusInSight } from "./steps.ts";

test("an order cancelled at one terminal is cancelled at all, and once in the kitchen, though the first answer was lost", () =>
  withTerminals(async ({ world, openAs, plugIn }) => {
    plugIn(await startEscPosPrinter(world, "kitchen"));
    const order = world.orders.all().find((one) => isCurrent(one) && one.restaurantId === sampleRestaurantId)!;
    const at = `IncomingOrderDetails?orderId=${order.id}&restaurantId=${order.restaurantId}`;
    const [manager, waiter] = [await openAs("manager", { at }), await openAs("waiter", { at })];
    addRule(world, { on: "invalidateOrder", times: 1, fail: "answerLost" });
    await manager.getByText("More").click();
    await manager.getByText("Cancel order").click();
    await dialog(manager).getByLabel("Reason").fill("Gość zrezygnował");
    await dialog(manager).getByText("Confirm").click();
    for (const page of [manager, waiter]) {
      await page.getByRole("row", { name: "Cancelled: by staff. Gość zrezygnował" }).waitFor();
    }
    await dialog(manager).waitFor({ state: "detached" });
    expect(await isStatusInSight(manager)).toBe(true);
    const strips = () => world.paper.kitchen.filter(({ isCut, text }) => isCut && text.includes("Order cancelled"));
    await expect.poll(strips).toHaveLength(1);
  }));
