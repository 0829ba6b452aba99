import { expect, test } from "vitest";
import { userEvent } from "vitest/browser";
import { StaffId, TripId } from "../../../model/ids.ts";
import { buildPage, byId, dialogOpened, find, lines, noDialog, pressId, texts } from "../../../ui/testPage.fixture.ts";
import {
  changed,
  deliveryState,
  inTrip,
  minutesFromNoon,
  noon,
  testDriver,
  testJob,
  testLocation,
  testTrip,
} from "../deliveries.fixture.ts";
import { deliverySession, dispatcher, driver, lost, refused, succeeded } from "../deliveryPages.fixture.ts";
import { tripDetailsPage } from "./tripPage.ts";
import type { TripPageEnv } from "./tripPage.ts";

const [ola, jan] = [StaffId(1), StaffId(2)];
const tripId = TripId(20);
const inDelivery = { tag: "InDelivery" } as const;
const failed = { tag: "NotDelivered", failureReason: undefined } as const;
const stop = (id: number, fields: Parameters<typeof testJob>[1] = {}) =>
  testJob(id, { index: id, tripRef: inTrip(20), ...fields });
const stops = [stop(1), stop(2), stop(3)];
const drivers = [testDriver(ola, { phoneNumber: "+48600700800" }), testDriver(jan, { name: "Jan" })];
const started = { driverId: ola, startedAt: minutesFromNoon(-30), status: "InProgress" } as const;

function open(
  trip: Parameters<typeof testTrip>[1],
  {
    person = driver,
    jobs = stops,
    shown = tripId,
    via,
  }: Partial<Pick<TripPageEnv, "via">> & { person?: typeof driver; jobs?: typeof stops; shown?: TripId } = {},
) {
  const session = deliverySession(
    person,
    deliveryState({ deliveryJobInfos: jobs, drivers, trips: [testTrip(20, trip)] }),
  );
  const { hears } = session;
  buildPage(() =>
    tripDetailsPage({
      ...session,
      tripId: shown,
      via,
      openDeliveryJob: hears("openDeliveryJob"),
      finished: hears("finished"),
    }),
  );
  return session;
}
const action = (): HTMLButtonElement => byId("TripDetails.action") as HTMLButtonElement;
const facts = (): readonly string[] => lines(".delivery-facts tr", ": ");
const rows = (): readonly HTMLElement[] => [...document.querySelectorAll<HTMLElement>(".sortable-item > a")];
const order = (): string =>
  rows()
    .map((row) => row.dataset["fieldId"]!.split(".")[2])
    .join("");

test("what a dispatcher and a driver see of a trip", () => {
  const { clock, deliveryStore } = open(
    {},
    { person: dispatcher, jobs: [stop(1, { paymentMethod: { tag: "Card" } })] },
  );
  expect(texts(".mdc-toolbar__title")).toEqual(["Trip 10"]);
  expect(facts()).toEqual([
    "Driver: None",
    "Status: New",
    "Order count: 1",
    "Is terminal needed?: Yes",
    "Time to first delivery: 60 min.",
  ]);
  clock.advance(60_000);
  expect(facts().at(-1)).toMatch("59 min.");
  deliveryStore.syncWith(changed({ trips: [testTrip(20, { driverId: ola })] }));
  expect(facts()[0]).toBe("Driver: Ola Nowak: 600 700 800");
  document.body.replaceChildren();

  open({}, { jobs: [stop(1), stop(2, { status: { tag: "Cancelled" } })] });
  expect(rows().map((row) => row.querySelector("[title='Cancelled']") !== null)).toEqual([false, true]);
  document.body.replaceChildren();

  const justNow = { ...started, startedAt: minutesFromNoon(0.5) }; // after the clock's last minute
  open(justNow, { jobs: [stop(1, { status: inDelivery })] });
  expect(facts()).toContain("Duration: 0 min.");
  document.body.replaceChildren();

  open(started, { jobs: [stop(1, { status: inDelivery }), stop(2, { status: failed })] });
  expect(facts()).toEqual([
    "Status: In progress",
    "Order count: 2",
    "Is terminal needed?: No",
    "Trip started at: 12:30",
    "Duration: 30 min.",
    "Progress: 1!/2",
  ]);
  document.body.replaceChildren();

  open({ ...started, finishedAt: minutesFromNoon(5), status: "Finished" }, { jobs: [stop(2, { status: failed })] });
  expect([facts()[0], facts().at(-1)]).toEqual([
    "Status: Finished: 1 not delivered",
    "Duration: 35 min. (12:30–13:05)",
  ]);
  expect(document.querySelector(".list--sortable")).toBeNull();
  expect(find("textarea")).toBeDisabled();
  expect(action()).not.toBeVisible();
});

test("a driver takes a trip, starts it, and takes the start back", async () => {
  const {
    deliveryStore,
    heard,
    test: answers,
  } = open({}, { person: { ...driver, permissions: ["Driver_TripsAssignSelf"] } });
  answers.answer = () => succeeded(changed({ trips: [testTrip(20, { driverId: ola })] }));
  await userEvent.dblClick(action()); // the second half means the next step, if it comes after the answer
  await expect.poll(() => action().innerText).toBe("Start trip");
  expect(heard.splice(0)).toEqual([["assignDriverToTrip", { tripId, driverId: ola }]]);

  answers.answer = () => lost;
  action().click();
  await expect.poll(() => heard).toHaveLength(2);
  expect(heard.splice(0)).toEqual([
    ["changeTripStatus", { tripId, tripStatus: "InProgress" }],
    ["networkError", "offline"],
  ]);
  expect(action().innerText).toBe("Start trip");

  deliveryStore.syncWith(
    changed({
      deliveryJobInfos: [1, 2, 3].map((id) => stop(id, { status: inDelivery })),
      trips: [testTrip(20, started)],
    }),
  );
  pressId("TripDetails.undo");
  await dialogOpened();
  pressId("ConfirmUndoBeginTripDialog.accept");
  await expect.poll(() => heard[0]).toEqual(["changeTripStatus", { tripId, tripStatus: "New" }]);
});

test("whoever has brought everything is asked to finish; then the next trips come", async () => {
  const over = stops.map(({ deliveryJob }) => stop(deliveryJob.id, { status: failed }));
  const { deliveryStore, heard } = open(started, { via: "DeliveryFinished" });
  expect(document.querySelector("[role=dialog]")).toBeNull();
  deliveryStore.syncWith(changed({ deliveryJobInfos: over }));
  await dialogOpened();
  expect(texts("[role=dialog] .mdc-dialog__content")).toEqual([
    expect.stringMatching("All delivery jobs have been finished"),
  ]);
  pressId("ConfirmFinishDialog.accept");
  await expect
    .poll(() => heard)
    .toEqual([
      ["changeTripStatus", { tripId, tripStatus: "Finished" }],
      ["finished", 10],
    ]);
});

test("a trip isn't finished on the word of a question that is no longer right", async () => {
  const over = stops.map(({ deliveryJob }) => stop(deliveryJob.id, { status: failed }));
  const { deliveryStore, heard } = open(started, { jobs: over, via: "DeliveryFinished" });
  await dialogOpened();
  deliveryStore.syncWith(changed({ deliveryJobInfos: [stop(2, { status: inDelivery, updatedAt: noon })] }));
  await noDialog();
  expect(heard).toEqual([]);
});

test("nobody takes a trip that is another driver's by now", async () => {
  const { deliveryStore, heard } = open({}, { person: { ...driver, permissions: ["Driver_TripsAssignSelf"] } });
  const theirs = changed({ trips: [testTrip(20, { ...started, driverId: jan, updatedAt: noon })] });
  Object.assign(deliveryStore, { syncNow: async () => deliveryStore.syncWith(theirs) });
  action().click();
  await expect.poll(() => heard).toEqual([["networkError", expect.stringMatching("driver .* has changed")]]);
});

test("nobody takes a trip that has been given to another driver while an earlier change was on its way", async () => {
  const person = { ...driver, permissions: ["Driver_TripsAssignSelf"] } as const;
  const { deliveryStore, heard, test: answers } = open({}, { person });
  let answerNote = (): void => {};
  answers.answer = () => new Promise((resolve) => (answerNote = () => resolve(succeeded())));
  await userEvent.fill(find("[data-field-id='TripDetails.note'] textarea"), "Ring twice");
  await userEvent.click(action()); // leaving the note saves it
  await expect.poll(() => heard.splice(0)).toEqual([["changeTripNote", { tripId, note: "Ring twice" }]]);
  deliveryStore.syncWith(changed({ trips: [testTrip(20, { driverId: jan, updatedAt: noon })] }));
  answerNote();
  await expect.poll(() => heard).toEqual([["networkError", expect.stringMatching("driver .* has changed")]]);
});

test("a dispatcher who gives a driver's trip to another has seen whose it is", async () => {
  const { deliveryStore, heard } = open({}, { person: dispatcher });
  action().click();
  await dialogOpened();
  deliveryStore.syncWith(changed({ trips: [testTrip(20, { driverId: jan, updatedAt: noon })] })); // he has just taken it
  find("#dialog-drivers-list-radios-1").click();
  pressId("ChooseDriverDialog.submit");
  await expect.poll(() => heard.splice(0)).toEqual([["networkError", expect.stringMatching("driver .* has changed")]]);
  await noDialog();
  pressId("TripDetails.assignDriver");
  await dialogOpened();
  find("#dialog-drivers-list-radios-1").click();
  pressId("ChooseDriverDialog.submit");
  await expect.poll(() => heard).toEqual([["assignDriverToTrip", { tripId, driverId: ola }]]);
});

test("a dispatcher changes the driver, and finishes a trip whose deliveries are still open", async () => {
  const { deliveryStore, heard } = open({ driverId: ola }, { person: dispatcher });
  pressId("TripDetails.assignDriver");
  await dialogOpened();
  find("#dialog-drivers-list-radios-2").click();
  pressId("ChooseDriverDialog.submit");
  await expect.poll(() => heard.splice(0)).toEqual([["assignDriverToTrip", { tripId, driverId: jan }]]);
  deliveryStore.syncWith(changed({ trips: [testTrip(20, started)] }));
  await noDialog();
  action().click();
  await dialogOpened();
  expect(texts("[role=dialog] .mdc-dialog__content")).toEqual([expect.stringMatching("will be marked as delivered")]);
  pressId("ConfirmFinishDialog.cancel");
  expect(heard).toEqual([]);
});

test("stops change places at once, each from where it is shown, and go back when that fails", async () => {
  const { deliveryStore, heard, test: answers } = open({ driverId: ola });
  const move = async (row: number, key: string): Promise<void> => {
    rows()[row]!.focus();
    await userEvent.keyboard(`{Alt>}{${key}}{/Alt}`);
  };
  await move(0, "ArrowDown");
  await userEvent.keyboard("{Alt>}{ArrowDown}{/Alt}"); // the row still has the focus
  expect(order()).toBe("231");
  await expect.poll(() => heard).toHaveLength(2);
  expect(heard.splice(0).map(([, request]) => (request as { deliveryJobIds: number[] }).deliveryJobIds)).toEqual([
    [2, 1, 3],
    [2, 3, 1],
  ]);

  const [first] = rows();
  deliveryStore.syncWith(
    changed({ deliveryJobInfos: [stop(2, { index: 0 }), stop(3, { index: 1 }), stop(1, { index: 2 })] }),
  );
  deliveryStore.syncWith(changed({ driverLocations: [testLocation(ola, noon)] }));
  expect([order(), rows()[0]]).toEqual(["231", first]); // not built anew under the finger

  let end = (): void => {};
  answers.answer = () => new Promise((resolve) => (end = () => resolve(refused)));
  await move(2, "ArrowUp");
  expect(order()).toBe("213");
  end();
  await expect.poll(order).toBe("231");
  expect(heard.at(-1)).toEqual(["networkError", "Somebody has taken it"]);
  deliveryStore.syncWith(changed({ deliveryJobInfos: [stop(3, { index: 4 })] })); // somebody else's order
  expect(order()).toBe("213");
});

test("a stop opens its delivery, its handle doesn't; the trip is printed for its restaurants", async () => {
  const { heard } = open({ driverId: ola });
  find(".list__drag-handle").click();
  rows()[1]!.click();
  pressId("Trip/print");
  await expect.poll(() => heard).toHaveLength(3);
  expect(heard).toEqual([
    ["openDeliveryJob", 2],
    ["analytics", "trip_details_print_by_driver"],
    ["print", [1], expect.objectContaining({ title: "Trip 10" })],
  ]);
});

test("a trip that isn't there any more can't be printed", () => {
  const { clock } = open({}, { shown: TripId(21) });
  clock.advance(5000);
  expect(texts("#main-content h2")).toEqual(["This trip isn't there any more"]);
  expect(document.querySelector("[data-field-id='Trip/print']")).toBeNull();
});
