import { expect, test } from "vitest";
import { DeliveryJobId, StaffId, TripId } from "../../../model/ids.ts";
import { buildPage, inOneLine, texts } from "../../../ui/testPage.fixture.ts";
import { changed, inTrip, testJob, testTrip } from "../deliveries.fixture.ts";
import { deliverySession, dispatcher, driver, refused, succeeded } from "../deliveryPages.fixture.ts";
import type { TripsMode } from "../routeModes.ts";
import { chooseTripPage, tripsPage } from "./tripsPage.ts";

const names = (): readonly string[] => texts(".delivery-trip__name, .delivery-trip__driver");

test.each<[TripsMode, string, ...string[]]>([
  [
    "AllTrips",
    "Trips",
    "Trip 1",
    "Trip 2",
    "Ola Nowak",
    "Trip 3",
    "Jan Maria Kowalski",
    "Trip 4",
    "Jan Maria Kowalski",
    "Trip 5",
    "Ola Nowak",
  ],
  ["UnassignedTrips", "Unassigned trips", "Trip 1"],
  [
    "AssignedTrips",
    "Assigned trips",
    "Trip 2",
    "Ola Nowak",
    "Trip 3",
    "Jan Maria Kowalski",
    "Trip 4",
    "Jan Maria Kowalski",
    "Trip 5",
    "Ola Nowak",
  ],
  ["ChooseTrip", "Add to trip", "Add new trip", "Trip 1", "Trip 2", "Ola Nowak"],
  ["MyTrips", "My trips", "Trip 2", "Trip 5"],
])("%s", (mode, title, ...shown) => {
  const session = deliverySession(driver);
  buildPage(() => tripsPage({ ...session, mode, choose: session.hears("choose") }));
  expect([texts(".mdc-toolbar__title"), names()]).toEqual([[title], shown]);
  expect(document.querySelector(".delivery-trip .icon-status") === null).toBe(mode === "ChooseTrip");
  session.deliveryJobFilter.write({ tag: "HideCompleted" });
  expect(names()).not.toContain("Trip 4");
  [...document.querySelectorAll<HTMLElement>(".delivery-trip")].at(-1)!.click();
  expect(session.heard).toEqual([["choose", expect.any(Number)]]);
});

test("an entry lists its jobs, and stays in place while others change", () => {
  const session = deliverySession(dispatcher);
  buildPage(() => tripsPage({ ...session, mode: "AssignedTrips", choose() {} }));
  const [first, second] = document.querySelectorAll<HTMLElement>(".delivery-trip");
  expect(inOneLine(second!.querySelector("ul")!.innerText, "\n").split("\n")).toEqual([
    "13:05, 31-147 Kraków, Długa 10, apt. 12",
    "12:50, 31-147 Kraków, Długa 8, apt. 12",
    "14:00, 31-147 Kraków, Długa 9, apt. 12",
  ]);
  const content = first!.querySelector("ul");
  session.deliveryStore.syncWith(changed({ trips: [testTrip(13, { driverId: StaffId(3) })] }));
  expect([first!.querySelector("ul"), names()[3]]).toEqual([content, "Ewa"]);
  session.deliveryStore.deliveries.modify((state) => ({ ...state, trips: new Map() }));
  expect(texts("h2, .background .mdc-button")).toEqual([
    "No assigned trips",
    expect.stringMatching(/Go to the dashboard$/),
  ]);
});

test("what a colleague has taken since the page was opened is left out, and staff read what that is", async () => {
  const session = deliverySession(dispatcher);
  const { deliveryStore, heard } = session;
  buildPage(() =>
    chooseTripPage({ ...session, deliveryJobIds: [1, 2].map(DeliveryJobId), assigned: session.hears("assigned") }),
  );
  const take = (id: number) => async () =>
    deliveryStore.syncWith(changed({ deliveryJobInfos: [testJob(id, { tripRef: inTrip(12) })] }));
  Object.assign(deliveryStore, { syncNow: take(1) }); // this terminal doesn't know yet
  const first = (): HTMLElement => document.querySelectorAll<HTMLElement>(".delivery-trip")[1]!;
  first().click();
  await expect.poll(() => heard).toHaveLength(3);
  expect(heard.splice(0)).toEqual([
    ["networkError", expect.stringMatching(/aren't added: P1$/)],
    ["assignDeliveryJobsToTrip", { deliveryJobIds: [2], tripId: 11 }],
    ["assigned", 11],
  ]);
  Object.assign(deliveryStore, { syncNow: take(2) });
  first().click();
  await expect.poll(() => heard).toEqual([["networkError", expect.stringMatching(/: P1, P2$/)]]);
});

test("jobs go with one trip, or with a new one that nobody drives yet", async () => {
  const deliveryJobIds = [1, 2].map(DeliveryJobId);
  const session = deliverySession(driver);
  const { heard, test: answers } = session;
  buildPage(() => chooseTripPage({ ...session, deliveryJobIds, assigned: session.hears("assigned") }));
  const [anew, first, second] = document.querySelectorAll<HTMLElement>(".delivery-trip");
  answers.answer = () => refused;
  first!.click();
  second!.click(); // they can't go with two
  anew!.click();
  await expect.poll(() => heard).toHaveLength(2);
  expect(heard.splice(0)).toEqual([
    ["assignDeliveryJobsToTrip", { deliveryJobIds, tripId: 11 }],
    ["networkError", "Somebody has taken it"],
  ]);
  answers.answer = () => succeeded();
  second!.click();
  await expect.poll(() => heard.splice(0).at(-1)).toEqual(["assigned", 12]);
  answers.answer = () => succeeded({ result: TripId(30), stateUpdate: changed() });
  anew!.click();
  await expect.poll(() => heard).toHaveLength(2);
  expect(heard).toEqual([
    ["createNewTrip", { deliveryJobIds, driverId: undefined }],
    ["assigned", 30],
  ]);
});
