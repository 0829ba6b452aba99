import { expect, test, vi } from "vitest";
import { userEvent } from "vitest/browser";
import { moneyFromNumber } from "../../../core/money.ts";
import { constDyn } from "../../../fennic/dynamic.ts";
import type { FailureReason } from "../../../model/delivery/deliveryJob.ts";
import { testCourierJob } from "../../../model/delivery/testCourierJob.fixture.ts";
import { DeliveryJobId } from "../../../model/ids.ts";
import type { ExternalCourierJobsStore } from "../../../stores/deliveryStore.ts";
import { buildPage, dialogOpened, find, lines, pressId, texts } from "../../../ui/testPage.fixture.ts";
import { changed, inTrip, minutesFromNoon, noon, testJob, testTrip } from "../deliveries.fixture.ts";
import { deliverySession, dispatcher, driver, lost, succeeded } from "../deliveryPages.fixture.ts";
import { deliveryJobDetailsPage } from "./jobPage.ts";

const nobodyThere: FailureReason = { guilty: "Customer", reason: "Nobody there" };

function open(id: number, person: Parameters<typeof deliverySession>[0], couriers?: ExternalCourierJobsStore) {
  const session = deliverySession(person);
  if (couriers) Object.assign(session.deliveryStore, { externalCourierJobsStore: couriers });
  const { hears, heard } = session;
  const leave = buildPage(() =>
    deliveryJobDetailsPage({
      ...session,
      assignToTrip: hears("assignToTrip"),
      completed: hears("completed"),
      currentTime: constDyn(noon),
      deliveryJobId: DeliveryJobId(id),
      embedMapApiKey: "",
      openDeliveryJob: hears("openDeliveryJob"),
      openOrder: hears("openOrder"),
      openTrip: hears("openTrip"),
      vekNotDeliveredReasons: [{ guilty: "Driver", reason: "Wrong address" }, nobodyThere],
    }),
  );
  /** All that has left the page since the last look, once it is so much. */
  async function calls(count: number) {
    await expect.poll(() => heard).toHaveLength(count);
    return heard.splice(0);
  }
  return { ...session, calls, leave };
}
const facts = (): readonly string[] => lines("tr");

test("what is known of a delivery on its way, and of one that came two minutes early", async () => {
  const { calls, deliveryStore } = open(10, driver);
  expect(facts()).toEqual([
    "Trip Trip 3",
    "Status In delivery",
    "Driver Jan Maria Kowalski",
    "Order number P10",
    "Created 12:10",
    "Delivery time 13:05 (5 min. remaining)",
    "Customer Anna Kowalska 600 100 200",
    "Zone Centrum",
    "Address 31-147 Kraków Długa 10 apt. 12 1.3 km",
    "Payment Cash",
    "Payment due 50,00 zł",
    "Value 50,00 zł",
  ]);
  pressId("DeliveryJobDetails.openTrip");
  expect(await calls(1)).toEqual([["openTrip", 13]]);
  const delivered = deliveryStore.state.read().deliveryJobInfos.get(DeliveryJobId(8))!.deliveryJob;
  const { deliveryTime, status } = delivered;
  deliveryStore.syncWith(
    changed({ deliveryJobInfos: [testJob(10, { deliveryTime, status, tripRef: inTrip(13), updatedAt: noon })] }),
  );
  expect(facts()).toContain("Delivered 12:48 2 min.");
  expect(facts()).toContain("Paid on delivery Cash: 50,00 zł");
  expect(texts("footer button")).toEqual([]);
});

test("a delivery that an outside courier brings names him, and is offered no trip", () => {
  const { externalCourierJobsStore } = deliverySession(dispatcher).deliveryStore;
  const externalCourierJobs = constDyn(new Map([[11, testCourierJob()]]));
  open(4, dispatcher, { ...externalCourierJobsStore, externalCourierJobs });
  expect(facts()[0]).toBe("External courier Rider");
  expect(document.querySelector("[data-field-id='DeliveryJobDetails.assignDeliveryJob']")).toBeNull();
});

test("a driver says at the door what has become of a delivery, and goes on with the trip", async () => {
  const { calls, test: world } = open(10, driver);
  let answer: (given: unknown) => void = () => {};
  world.answer = () => new Promise((resolve) => (answer = resolve));
  pressId("DeliveryJobDetails.complete");
  find("footer [data-field-id='DeliveryJobDetails.complete']").click();
  await dialogOpened();
  expect(texts("[role=dialog] li")).toEqual(["Delivered", "Delivery failed"]);
  find("[data-option-id='NotDelivered'] input").click();
  await userEvent.selectOptions(find("[role=dialog] select"), "Nobody there");
  pressId("CompleteDialog.submit");
  const request = { deliveryJobId: 10, deliveryStatus: { tag: "NotDelivered", failureReason: nobodyThere } };
  expect(await calls(1)).toEqual([["changeDeliveryJobStatus", request]]);
  expect(find("footer button")).toBeDisabled();
  answer(succeeded());
  expect(await calls(1)).toEqual([["completed", 13, "P10"]]);
});

test("a payment isn't split by a sum that has changed meanwhile", async () => {
  const { calls, deliveryStore } = open(10, driver);
  pressId("DeliveryJobDetails.changePaymentMethod");
  await dialogOpened();
  find("[data-option-id=Mixed] input").click();
  const { deliveryJob } = deliveryStore.state.read().deliveryJobInfos.get(DeliveryJobId(10))!;
  const dearer = { ...deliveryJob, paymentDue: moneyFromNumber(70), updatedAt: noon };
  deliveryStore.syncWith(changed({ deliveryJobInfos: [testJob(10, dearer)] }));
  pressId("ChangePaymentMethod.submit");
  await expect.poll(() => texts("[role=dialog] .alert")).toEqual(["Underpaid: 20,00 zł"]);
  await dialogOpened();
  find("[data-option-id=Card] input").click();
  pressId("ChangePaymentMethod.submit");
  expect(await calls(1)).toEqual([["changePaymentMethod", { deliveryJobId: 10, paymentMethod: { tag: "Card" } }]]);
});

test("a dispatcher takes a delivery out of its trip, cancels it and sends it once more", async () => {
  const { calls, deliveryStore, test: world } = open(6, dispatcher);
  pressId("DeliveryJobDetails.unassignDeliveryJob");
  expect(await calls(1)).toEqual([["assignDeliveryJobsToTrip", { deliveryJobIds: [6], tripId: undefined }]]);
  deliveryStore.syncWith(changed({ deliveryJobInfos: [testJob(6, { updatedAt: minutesFromNoon(1) })] }));
  pressId("DeliveryJobDetails.assignDeliveryJob");
  pressId("cancelDeliveryJob");
  expect(await calls(3)).toEqual([
    ["assignToTrip", undefined],
    ["analytics", "deliveryjobdetails_cancel"],
    ["changeDeliveryJobStatus", { deliveryJobId: 6, deliveryStatus: { tag: "Cancelled" } }],
  ]);
  const cancelled = testJob(6, { status: { tag: "Cancelled" }, updatedAt: minutesFromNoon(2) });
  deliveryStore.syncWith(changed({ deliveryJobInfos: [cancelled] }));
  world.answer = () => succeeded({ result: DeliveryJobId(30), stateUpdate: changed() });
  pressId("repeatDeliveryJob");
  expect((await calls(3))[2]).toEqual(["openDeliveryJob", 30]);
});

test("a delivery that a driver has taken meanwhile isn't cancelled under him", async () => {
  const { calls, deliveryStore } = open(1, dispatcher);
  const taken = testJob(1, { tripRef: inTrip(13), updatedAt: minutesFromNoon(1) });
  vi.spyOn(deliveryStore, "syncNow").mockImplementation(async () =>
    deliveryStore.syncWith(changed({ deliveryJobInfos: [taken] })),
  );
  pressId("cancelDeliveryJob");
  expect((await calls(2))[1]).toEqual(["networkError", expect.stringContaining("driver")]);
});

test("a note follows the others until somebody writes in it, and is saved when it is left, at the latest with the page", async () => {
  const { calls, deliveryStore, leave, test: world } = open(1, dispatcher);
  const field = find("[data-field-id='DeliveryJobDetails.note'] textarea") as HTMLTextAreaElement;
  let minutes = 0;
  const others = (note: string): void =>
    deliveryStore.syncWith(
      changed({ deliveryJobInfos: [testJob(1, { note, updatedAt: minutesFromNoon(++minutes) })] }),
    );
  others("Back door");
  expect(field.value).toBe("Back door");
  await userEvent.fill(field, "Ring twice");
  others("Front door");
  expect(field.value).toBe("Ring twice");
  await userEvent.fill(field, "Back door");
  world.answer = () => lost;
  field.blur();
  const saving = ["changeDeliveryJobNote", { deliveryJobId: 1, note: "Back door" }];
  expect(await calls(2)).toEqual([saving, ["networkError", "offline"]]);
  field.focus();
  field.blur();
  expect((await calls(2))[0]).toEqual(saving);
  world.answer = () => succeeded();
  await userEvent.clear(field);
  leave();
  expect(await calls(1)).toEqual([["changeDeliveryJobNote", { deliveryJobId: 1, note: undefined }]]);
});

test("a note that somebody was writing when the trip was finished isn't lost", async () => {
  const { calls, deliveryStore, leave } = open(10, driver);
  const field = find("[data-field-id='DeliveryJobDetails.note'] textarea");
  await userEvent.fill(field, "Back door");
  deliveryStore.syncWith(changed({ trips: [testTrip(13, { status: "Finished" })] }));
  expect(field).toBeDisabled();
  leave();
  expect(await calls(1)).toEqual([["changeDeliveryJobNote", { deliveryJobId: 10, note: "Back door" }]]);
});

test("a delivery that is due tomorrow is there already", () => {
  open(12, dispatcher);
  expect(facts()).toContain("Delivery time 06.03.2025 13:00 (1440 min. remaining)");
});

test("a delivery that isn't there may still come; after a moment the page says that it's gone", () => {
  const { clock, deliveryStore } = open(99, dispatcher);
  expect(texts("#main-content h2")).toEqual([]);
  clock.advance(5000);
  expect(texts("#main-content h2")).toEqual(["This delivery isn't there any more"]);
  deliveryStore.syncWith(changed({ deliveryJobInfos: [testJob(99)] }));
  expect(texts("#main-content h2")).toEqual([]);
  expect(facts()).toContain("Order number P99");
});
