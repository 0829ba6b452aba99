import type { Page } from "playwright";
import { expect, test } from "vitest";
import { addTrip, changeJob, changeTrip } from "../sim/deliveryJobs.ts";
import { addRule, hold, removeRule } from "../sim/rules.ts";
import { acceptedIn, decideOrder } from "../sim/subjects/orders.ts";
import { placeOrder } from "../sim/subjects/placeOrder.ts";
import type { World } from "../sim/world.ts";
import type { DeliveryJob } from "../src/model/delivery/deliveryJob.ts";
import type { OrderInfo } from "../src/model/orders/orderInfo.ts";
import { withTerminals } from "./terminal.ts";
import { byId, dialog, go, phone, runDebugAction } from "./page.ts";
import { logOut } from "./steps.ts";

const nextStep = (page: Page) => page.locator("footer:visible .mdc-button--raised");

/** An order for which the driver collects money. */
const placeDelivery = (world: World): OrderInfo =>
  placeOrder(world, { fulfillment: "Delivery", fields: { paymentMethod: "Cash" } });
const jobOf = (world: World, { id }: OrderInfo): DeliveryJob =>
  world.deliveryJobs
    .all()
    .find(({ deliveryJob: { deliveryRef } }) => deliveryRef.tag === "OrderDelivery" && deliveryRef.orderId === id)!
    .deliveryJob;
function acceptedDelivery(world: World): DeliveryJob {
  const order = placeDelivery(world);
  decideOrder(world, order, { status: acceptedIn(world, 45), source: { tag: "PosBistro" } });
  return jobOf(world, order);
}

async function chooseDriver(page: Page, job: DeliveryJob, driver: string): Promise<void> {
  await byId(page, `DeliveryJobs.unassigned.${job.id}.select`).click();
  await byId(page, "DeliveryJobs.openDriverDialog").click();
  await dialog(page).locator("li", { hasText: driver }).click();
}
const assign = (page: Page) => byId(page, "ChooseDriverDialog.submit").click();
async function markAsDone(page: Page): Promise<void> {
  await nextStep(page).click();
  await dialog(page).getByText("Confirm").click();
}

test("an order accepted at the counter is handed to a driver, driven, brought and paid, for both to see", () =>
  withTerminals(async ({ world, openAs }) => {
    const order = placeDelivery(world);
    const { id, restaurantId } = order;
    const at = `IncomingOrderDetails?orderId=${id}&restaurantId=${restaurantId}`;
    const [dispatcher, driver] = [await openAs("manager", { at }), await openAs("courier", phone)];
    await dispatcher.getByRole("button", { name: "Accept" }).click();
    await dialog(dispatcher).getByText("45 min.").first().click();
    await dispatcher.getByRole("row", { name: "Accepted by" }).waitFor();
    const job = jobOf(world, order);

    await go(dispatcher, "DeliveryJobs?mode=UnassignedJobs");
    await chooseDriver(dispatcher, job, "Kasia Lewandowska");
    await assign(dispatcher);
    const status = dispatcher.getByRole("row", { name: "Status" });
    await status.getByText("New").waitFor();
    const trip = (await dispatcher.locator("h1").innerText()).trim();

    await runDebugAction(driver, "syncNow");
    await driver.getByText(trip, { exact: true }).click();
    await driver.getByText("Start trip").click();
    await status.getByText("In progress").waitFor();

    const stop = (page: Page) => byId(page, `TripDetails.openJobDetails.${job.id}`);
    await stop(driver).click();
    addRule(world, { on: "changePaymentMethod", times: 1, delay: 1500 }); // the next call mustn't overtake it
    await byId(driver, "DeliveryJobDetails.changePaymentMethod").click();
    await dialog(driver).locator("[data-option-id=Card]").click();
    await dialog(driver).getByText("Confirm").click();
    await markAsDone(driver);
    await stop(dispatcher).getByTitle("Delivered").waitFor();
    await stop(dispatcher).getByTitle("Card on delivery").waitFor();
    await dialog(driver).getByText("All delivery jobs have been finished").waitFor();
    await dialog(driver).getByText("Confirm").click();
    await driver.getByText(`${trip} has been finished.`).waitFor();
    await status.getByText("Finished").waitFor();
    await stop(dispatcher).click();
    await dispatcher
      .getByRole("row", { name: "Paid on delivery" })
      .getByText(/Card: \d/)
      .waitFor();
    expect(jobOf(world, order).status).toMatchObject({ tag: "Delivered", paidByCard: order.total });
  }));

test("of two dispatchers who assign the same delivery, the second is told and sees who was first", () =>
  withTerminals(async ({ world, openAs }) => {
    const job = acceptedDelivery(world);
    const at = "DeliveryJobs?mode=UnassignedJobs";
    const [first, second] = [await openAs("manager", { at }), await openAs("dispatcher", { at })];
    await chooseDriver(first, job, "Maja Sikora");
    await chooseDriver(second, job, "Jakub Wrona");
    const { number } = addRule(world, { on: "getStateUpdate", fail: "unreachable", staff: "dispatcher" });
    await assign(first);
    await first.getByRole("row", { name: "Driver" }).getByText("Maja Sikora").waitFor();
    await assign(second); // whose terminal doesn't know yet
    await second.getByText(`Somebody has taken delivery ${job.id}`).waitFor();
    removeRule(world, number);
    await runDebugAction(second, "syncNow");
    await byId(second, `DeliveryJobs.unassigned.${job.id}.click`).waitFor({ state: "detached" });
    expect(second.url()).toMatch(/UnassignedJobs$/);
    await go(second, "DeliveryJobs?mode=AssignedJobs");
    await byId(second, `DeliveryJobs.assigned.${job.id}.click`).getByTitle("Maja Sikora").waitFor();
  }));

test("without a network nothing counts as delivered; after a lost answer it does", () =>
  withTerminals(async ({ world, openAs }) => {
    const [dispatcher, driver] = [await openAs("manager"), await openAs("driver", phone)];
    const trip = world.trips.all().find(({ status }) => status === "InProgress")!;
    await go(dispatcher, `TripDetails?id=${trip.id}`);
    await driver.getByText(`Trip ${trip.displayedId}`, { exact: true }).click();
    const stop = driver
      .locator(".sortable-item")
      .filter({ has: driver.getByTitle("In delivery") })
      .first();
    const id = Number((await stop.locator("a").getAttribute("data-field-id"))!.split(".")[2]);
    const seen = byId(dispatcher, `TripDetails.openJobDetails.${id}`);
    await stop.click();

    await driver.context().setOffline(true);
    await markAsDone(driver);
    await driver.getByText("Internet connection error").first().waitFor();
    await driver.getByRole("row", { name: "Status" }).getByText("In delivery").waitFor();
    await driver.context().setOffline(false);
    await expect.poll(() => seen.getByTitle("In delivery").count()).toBe(1);

    addRule(world, { on: "changeDeliveryJobStatus", times: 1, fail: "answerLost" });
    await markAsDone(driver);
    await seen.getByTitle("Delivered").waitFor();
    await driver.getByText(/Delivery .* has been completed/).waitFor();
    await byId(driver, `TripDetails.openJobDetails.${id}`).getByTitle("Delivered").waitFor();
  }));

test("a trip whose answer was lost is made once, and opens all the same", () =>
  withTerminals(async ({ world, openAs }) => {
    const job = acceptedDelivery(world);
    const page = await openAs("dispatcher", { at: "DeliveryJobs?mode=UnassignedJobs" });
    const before = world.trips.all().length;
    addRule(world, { on: "assignDriverToJobs", times: 1, fail: "answerLost" });
    await chooseDriver(page, job, "Maja Sikora");
    await assign(page);
    await page.getByRole("row", { name: "Driver" }).getByText("Maja Sikora").waitFor();
    expect(world.trips.all()).toHaveLength(before + 1);
  }));

test("a driver who starts a trip that has gone to somebody else hears of it", () =>
  withTerminals(async ({ world, openAs }) => {
    const [kasia, jakub] = ["Kasia", "Jakub"].map((name) =>
      world.drivers.all().find((one) => one.name.startsWith(name))!,
    );
    const trip = addTrip(world, [acceptedDelivery(world).id], { driverId: kasia!.staffId });
    const driver = await openAs("courier", { ...phone, at: `TripDetails?id=${trip.id}` });
    await driver.getByText("Start trip").waitFor();
    const letGo = hold(world, { on: "getStateUpdate", staff: "courier" }); // it mustn't hear of it by itself just now
    changeTrip(world, trip.id, { driverId: jakub!.staffId });
    await driver.getByText("Start trip").click();
    letGo();
    const told = driver.getByText(`Trip ${trip.displayedId} has another driver by now`);
    await expect.poll(() => told.count()).toBe(1);
  }));

test("a driver on a slow network who logs out right after two deliveries has delivered both", () =>
  withTerminals(async ({ world, openAs }) => {
    const kasia = world.drivers.all().find(({ name }) => name.startsWith("Kasia"))!;
    const jobs = [acceptedDelivery(world).id, acceptedDelivery(world).id];
    addTrip(world, jobs, { driverId: kasia.staffId, startedAt: world.now(), status: "InProgress" });
    for (const id of jobs) changeJob(world, id, { status: { tag: "InDelivery" } });
    const driver = await openAs("courier", phone);
    const letGo = hold(world, { on: "changeDeliveryJobStatus", delay: 500 });
    for (const id of jobs) {
      await go(driver, `DeliveryJobDetails?id=${id}`);
      await markAsDone(driver);
      await dialog(driver).waitFor({ state: "detached" });
    }
    await logOut(driver);
    letGo();
    await driver.getByText("I have a code").waitFor();
    expect(jobs.map((id) => world.deliveryJobs.get(id)!.deliveryJob.status.tag)).toEqual(["Delivered", "Delivered"]);
  }));
