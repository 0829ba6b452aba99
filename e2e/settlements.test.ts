import type { Page } from "playwright";
import { expect, test } from "vitest";
import { addDeliveryJob, changeTrip } from "../sim/deliveryJobs.ts";
import { addRule } from "../sim/rules.ts";
import { sampleRestaurantId } from "../sim/sampleIds.ts";
import type { World } from "../sim/world.ts";
import { moneyFromNumber } from "../src/core/money.ts";
import type { DeliveryJob, DriverInfo, Trip } from "../src/model/delivery/deliveryJob.ts";
import { openTerminal } from "./terminal.ts";

const zloty = moneyFromNumber;
const dialog = (page: Page) => page.locator("[role=dialog].mdc-dialog--open");
const field = (page: Page, id: string) => page.locator(`[data-field-id='${id}']`);
const go = (page: Page, hash: string) => page.evaluate((to) => (window.location.hash = to), hash);
const row = (page: Page, name: string) => page.getByRole("row", { name });
const syncNow = (page: Page) =>
  page.evaluate(() => (window as unknown as { VEK: { syncNow: () => unknown } }).VEK.syncNow());

/** Kasia at the start of her first shift: off duty, with nothing on her account. Her trips have been somebody else's. */
function newDriver(world: World): DriverInfo {
  const [kasia, other] = ["Kasia", "Jakub"].map((first) =>
    world.drivers.all().find(({ name }) => name.startsWith(first))!,
  );
  for (const { driverId, id } of world.trips.all()) {
    if (driverId === kasia!.staffId) changeTrip(world, id, { driverId: other!.staffId });
  }
  world.driverAccounts.delete(kasia!.staffId);
  return world.drivers.update(kasia!.staffId, () => ({ onDuty: false, updatedAt: world.now() }))!;
}

const job = (world: World, name: string, fields: Pick<DeliveryJob, "paymentDue" | "paymentMethod">): DeliveryJob =>
  addDeliveryJob(world, {
    deliveryRef: { tag: "ExternalDelivery", source: "Pyszne", externalId: name },
    deliveryTime: world.now(),
    restaurantId: sampleRestaurantId,
    value: fields.paymentDue,
    ...fields,
  });

test("a driver's shift: on duty, paid in cash and by card, reported and settled to the hundredth", async () => {
  const { world, openAs, errors, close } = await openTerminal("/simulator");
  try {
    const { name, staffId } = newDriver(world);
    const jobs = [
      job(world, "A1", { paymentDue: zloty(45.55), paymentMethod: { tag: "Cash" } }),
      job(world, "A2", {
        paymentDue: zloty(33.99),
        paymentMethod: { tag: "Mixed", cashAmount: zloty(13.9), cardAmount: zloty(20.09) },
      }),
    ];
    const dispatcher = await openAs("manager", { at: "Drivers" });
    const driver = await openAs("courier", { viewport: { width: 360, height: 740 } });
    const onDuty = dispatcher.locator(".drivers").first();
    await onDuty.waitFor();
    expect(await onDuty.getByText(name).count()).toBe(0);
    await driver.getByRole("button", { name: "Menu" }).click();
    await field(driver, "Navigation.DriverStatus.toggle").click();
    await onDuty.getByText(name).waitFor();

    await go(dispatcher, "DeliveryJobs?mode=UnassignedJobs");
    for (const { id } of jobs) await field(dispatcher, `DeliveryJobs.unassigned.${id}.select`).click();
    await field(dispatcher, "DeliveryJobs.openDriverDialog").click();
    await dialog(dispatcher).locator("li", { hasText: name }).click();
    await dialog(dispatcher).getByText("Assign", { exact: true }).click();
    await row(dispatcher, `Driver ${name}`).waitFor();
    const trip = (): Trip => world.trips.all().find(({ driverId }) => driverId === staffId)!;

    await field(driver, "Navigation.MyTrips").click();
    await syncNow(driver);
    await driver.getByText(`Trip ${trip().displayedId}`, { exact: true }).click();
    await driver.getByText("Start trip").click();
    for (const { id } of jobs) {
      await field(driver, `TripDetails.openJobDetails.${id}`).click();
      await driver.getByText("Mark as done").click();
      await dialog(driver).getByText("Confirm").click();
      await driver.waitForURL(/#TripDetails/);
    }
    await dialog(driver).getByText("Confirm").click();
    await driver.getByText("has been finished.").waitFor();

    await driver.getByRole("button", { name: "Menu" }).click();
    await field(driver, "Navigation.MyReports").click();
    for (const sum of ["Deliveries 2", "Cash 59,45 zł", "Card 20,09 zł", "Total 79,54 zł"]) {
      await row(driver, sum).waitFor();
    }

    await go(dispatcher, `DriverSettlements?driverId=${staffId}`);
    const account = dispatcher.locator("main .card");
    await account.getByText("Driver owes the restaurant").waitFor();
    await account.getByText("59,45 zł", { exact: true }).waitFor();
    await field(dispatcher, "DriverSettlements.add").click();
    await dialog(dispatcher).locator("li", { hasText: "Settlement" }).click();
    await dialog(dispatcher).getByText("Next").click();
    await dialog(dispatcher).getByText("Kierowca ma wpłacić 59,45 zł").waitFor();
    await dialog(dispatcher).getByLabel("Wpłacono").fill("59,45");
    addRule(world, { on: "createNewDriverTransaction", times: 1, fail: "answerLost" });
    await dialog(dispatcher).getByText("Add", { exact: true }).click();
    await account.getByText("0,00 zł", { exact: true }).waitFor();
    expect(world.driverAccounts.get(staffId)!.balance).toBe(0);
    expect(errors).toEqual([]);
  } finally {
    await close();
  }
});
