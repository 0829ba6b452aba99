import type { Page } from "playwright";
import { expect, test } from "vitest";
import { addDeliveryJob, changeTrip } from "../sim/deliveryJobs.ts";
import { addRule } from "../sim/rules.ts";
import { sampleRestaurantId } from "../sim/sampleIds.ts";
import type { World } from "../sim/world.ts";
import { moneyFromNumber } from "../src/core/money.ts";
import type { DeliveryJob, DriverInfo, Trip } from "../src/model/delivery/deliveryJob.ts";
import { withTerminals } from "./terminal.ts";
import { byId, dialog, go, phone, runDebugAction } from "./page.ts";

const zloty = moneyFromNumber;
const row = (page: Page, name: string) => page.getByRole("row", { name });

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

test("a driver's shift: on duty, paid in cash and by card, reported and settled to the hundredth", () =>
  withTerminals(async ({ world, openAs }) => {
    const { name, staffId } = newDriver(world);
    const jobs = [
      job(world, "A1", { paymentDue: zloty(45.55), paymentMethod: { tag: "Cash" } }),
      job(world, "A2", {
        paymentDue: zloty(33.99),
        paymentMethod: { tag: "Mixed", cashAmount: zloty(13.9), cardAmount: zloty(20.09) },
      }),
    ];
    const dispatcher = await openAs("manager", { at: "Drivers" });
    const driver = await openAs("courier", phone);
    const onDuty = dispatcher.locator(".drivers").first();
    await onDuty.waitFor();
    await expect.poll(() => onDuty.getByText(name).count()).toBe(0);
    await driver.getByRole("button", { name: "Menu" }).click();
    await byId(driver, "Navigation.DriverStatus.toggle").click();
    await onDuty.getByText(name).waitFor();

    await go(dispatcher, "DeliveryJobs?mode=UnassignedJobs");
    for (const { id } of jobs) await byId(dispatcher, `DeliveryJobs.unassigned.${id}.select`).click();
    await byId(dispatcher, "DeliveryJobs.openDriverDialog").click();
    await dialog(dispatcher).locator("li", { hasText: name }).click();
    await dialog(dispatcher).getByText("Assign", { exact: true }).click();
    await row(dispatcher, `Driver ${name}`).waitFor();
    const trip = (): Trip => world.trips.all().find(({ driverId }) => driverId === staffId)!;

    await byId(driver, "Navigation.MyTrips").click();
    await runDebugAction(driver, "syncNow");
    await driver.getByText(`Trip ${trip().displayedId}`, { exact: true }).click();
    await driver.getByText("Start trip").click();
    for (const { id } of jobs) {
      await byId(driver, `TripDetails.openJobDetails.${id}`).click();
      await driver.getByText("Mark as done").click();
      await dialog(driver).getByText("Confirm").click();
      await driver.waitForURL(/#TripDetails/);
    }
    await dialog(driver).getByText("Confirm").click();
    await driver.getByText("has been finished.").waitFor();

    await driver.getByRole("button", { name: "Menu" }).click();
    await byId(driver, "Navigation.MyReports").click();
    for (const sum of ["Deliveries 2", "Cash 59,45 zł", "Card 20,09 zł", "Total 79,54 zł"]) {
      await row(driver, sum).waitFor();
    }

    await go(dispatcher, `DriverSettlements?driverId=${staffId}`);
    const account = dispatcher.locator("main .card");
    await account.getByText("Driver owes the restaurant").waitFor();
    await account.getByText("59,45 zł", { exact: true }).waitFor();
    await byId(dispatcher, "DriverSettlements.add").click();
    await dialog(dispatcher).locator("li", { hasText: "Settlement" }).click();
    await dialog(dispatcher).getByText("Next").click();
    await dialog(dispatcher).getByText("Kierowca ma wpłacić 59,45 zł").waitFor();
    await dialog(dispatcher).getByLabel("Wpłacono").fill("59,45");
    addRule(world, { on: "createNewDriverTransaction", times: 1, fail: "answerLost" });
    await dialog(dispatcher).getByText("Add", { exact: true }).click();
    await account.getByText("0,00 zł", { exact: true }).waitFor();
    expect(world.driverAccounts.get(staffId)!.balance).toBe(0);
  }));
