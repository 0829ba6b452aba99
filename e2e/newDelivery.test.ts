import type { Page } from "playwright";
import { expect, test } from "vitest";
import { addTrip } from "../sim/deliveryJobs.ts";
import { addRule, hold } from "../sim/rules.ts";
import { deliveries } from "../sim/subjects/deliveries.ts";
import type { World } from "../sim/world.ts";
import type { DeliveryJob } from "../src/model/delivery/deliveryJob.ts";
import { withTerminals } from "./terminal.ts";
import { byId, dialog, phone, runDebugAction } from "./page.ts";

const jobsFor = (world: World, name: string) =>
  world.deliveryJobs.all().flatMap(({ deliveryJob }) => (deliveryJob.destination.name === name ? deliveryJob : []));
const add = (page: Page) => page.getByRole("button", { name: "Add", exact: true }).click();

test("deliveries are entered by hand and brought by a driver, though some answers get lost", () =>
  withTerminals(async ({ world, openAs }) => {
    const dispatcher = await openAs("dispatcher", { at: "NewDelivery" });
    const form = dispatcher.locator(".new-delivery");
    await form.getByLabel("Name").fill("Pani z parteru");
    await form.getByLabel("Street").fill("Karmelicka");
    await form.getByText("Centrum").waitFor();
    await dispatcher.locator("nav").getByText("Unassigned").first().click();
    await dispatcher.locator("nav").getByText("New delivery").click();
    await form.getByText("Centrum").waitFor();
    await expect.poll(() => form.getByLabel("Name").inputValue()).toBe("Pani z parteru");
    await form.getByLabel("Value").fill("45,50");
    await add(dispatcher);
    await dispatcher.waitForURL(/#DeliveryJobs\?mode=UnassignedJobs$/);
    const [first] = jobsFor(world, "Pani z parteru");
    expect(first).toMatchObject({ destination: { deliveryZoneName: "Centrum" }, paymentDue: 4550 });

    await dispatcher.locator("nav").getByText("New delivery").click();
    await expect.poll(() => form.getByLabel("Name").inputValue()).toBe("");
    await form.getByLabel("Name").fill("Pan z daleka");
    await form.getByLabel("Street").fill("Zakopiańska");
    await form.getByText("Address is outside of delivery zone").waitFor();
    addRule(world, { on: "createDeliveryJob", times: 1, fail: "answerLost" });
    await add(dispatcher);
    await dispatcher.waitForURL(/#DeliveryJobs\?mode=UnassignedJobs$/);
    const [second, ...others] = jobsFor(world, "Pan z daleka");
    expect(others).toEqual([]);

    const kasia = world.drivers.all().find(({ name }) => name.startsWith("Kasia"))!;
    const trip = addTrip(world, [first!.id, second!.id], { driverId: kasia.staffId });
    deliveries.commands!["driveTrip"]!.run(world, { trip: trip.id });
    const driver = await openAs("courier", { ...phone, at: `TripDetails?id=${trip.id}` });
    await driver.getByText("Karmelicka").click();
    await byId(driver, "DeliveryJobDetails.changePaymentMethod").click();
    await dialog(driver).locator("li", { hasText: "Card" }).click();
    await dialog(driver).getByText("Confirm").click();
    await driver.getByRole("row", { name: "Payment Card" }).waitFor();
    addRule(world, { on: "changeDeliveryJobStatus", times: 1, fail: "answerLost" });
    await driver.getByText("Mark as done").click();
    await dialog(driver).getByText("Confirm").click();
    await driver.waitForURL(/#TripDetails/);
    await driver.getByText("has been completed.").waitFor();
    const status = ({ id }: DeliveryJob) => world.deliveryJobs.get(id)!.deliveryJob.status;
    expect(status(first!)).toMatchObject({ tag: "Delivered", paidByCard: 4550, paidInCash: 0 });

    await driver.getByText("Zakopiańska").click();
    await driver.getByText("Mark as done").click();
    await dialog(driver).locator("li", { hasText: "Delivery failed" }).click();
    const { vekNotDeliveredReasons: reasons } = world.staff.all()[0]!.info;
    await dialog(driver).getByLabel("Reason").selectOption(reasons[0]!.reason!);
    await dialog(driver).getByText("Confirm").click();
    await driver.waitForURL(/#TripDetails/);
    expect(status(second!)).toEqual({ tag: "NotDelivered", failureReason: reasons[0] });
  }));

test("a delivery is made once, though the page is reloaded while it is being sent", () =>
  withTerminals(async ({ world, openAs }) => {
    const page = await openAs("dispatcher", { at: "NewDelivery" });
    const name = page.locator(".new-delivery").getByLabel("Name");
    await name.fill("Pan z przodu");
    const letGo = hold(world, { on: "createDeliveryJob", times: 1 });
    await add(page);
    await expect.poll(() => world.calls.some((call) => call.name === "createDeliveryJob")).toBe(true);
    await page.reload();
    await expect.poll(() => name.inputValue()).toBe("Pan z przodu");
    letGo();
    await expect.poll(() => jobsFor(world, "Pan z przodu")).toHaveLength(1);
    await runDebugAction(page, "syncNow");
    await page.waitForURL(/#DeliveryJobs\?mode=UnassignedJobs$/);
    await page.locator("nav").getByText("New delivery").click();
    await expect.poll(() => name.inputValue()).toBe("");
  }));
