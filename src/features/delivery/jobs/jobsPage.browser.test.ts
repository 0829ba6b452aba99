import { expect, onTestFinished, test } from "vitest";
import { page, userEvent } from "vitest/browser";
import { noMoney } from "../../../core/money.ts";
import { DeliveryJobId, StaffId, TripId } from "../../../model/ids.ts";
import {
  buildPage,
  byId,
  dialogOpened,
  find,
  inputOf,
  noDialog,
  pressId,
  texts,
} from "../../../ui/testPage.fixture.ts";
import {
  changed,
  deliveryState,
  inTrip,
  minutesFromNoon,
  noon,
  testDeliveries,
  testJob,
  testLocation,
} from "../deliveries.fixture.ts";
import { deliverySession, dispatcher, refused, succeeded } from "../deliveryPages.fixture.ts";
import type { DeliveryJobsMode } from "../routeModes.ts";
import { deliveryJobsPage } from "./jobsPage.ts";

function open(mode: DeliveryJobsMode, person = dispatcher, state = testDeliveries) {
  const session = deliverySession(person, state);
  const { hears } = session;
  buildPage(() =>
    deliveryJobsPage({
      ...session,
      mode,
      openDeliveryJob: hears("openDeliveryJob"),
      openTrip: hears("openTrip"),
      assignToTrip: hears("assignToTrip"),
    }),
  );
  return session;
}
const ids = (...numbers: readonly number[]) => numbers.map(DeliveryJobId);
const rows = (): readonly HTMLElement[] => [...document.querySelectorAll<HTMLElement>(".delivery-row")];
const listed = (): readonly number[] => rows().map((row) => Number(row.dataset["fieldId"]!.split(".")[2]));
const cells =
  "[class*='delivery-time__'], .delivery-row__reference, .delivery-row__payment, .avatar, .delivery-row__address";
/** Without icons. A row outside the window has no `innerText`. */
const lines = (): readonly string[] =>
  rows().map((row) =>
    [...row.querySelectorAll(cells)].map((cell) => cell.textContent.replaceAll(/\p{Co}/gu, "").trim()).join(" | "),
  );
const box = (id: number): HTMLInputElement => inputOf(`DeliveryJobs.unassigned.${id}.select`);
const button = (id: string): HTMLButtonElement => byId(`DeliveryJobs.${id}`) as HTMLButtonElement;
const buttons = (): readonly string[] => texts("footer button");

test.each<[DeliveryJobsMode, string, ...number[]]>([
  ["AllJobs", "Deliveries", 2, 1, 3, 7, 4, 5, 6, 10, 8, 11, 9],
  ["UnassignedJobs", "Unassigned deliveries", 2, 1],
  ["AssignedJobs", "Assigned deliveries", 7, 5, 6, 10, 8, 11, 9],
  ["AwaitingJobs", "Awaiting orders", 7, 5, 6],
  ["InDeliveryJobs", "Orders in delivery", 10],
  ["DeliveredJobs", "Deliveries", 8, 11],
  ["NotDeliveredJobs", "Not delivered orders", 9],
  ["CancelledJobs", "Deliveries"],
])("%s", (mode, title, ...jobs) => {
  open(mode);
  expect(texts(".mdc-toolbar__title")).toEqual([title]);
  expect(listed()).toEqual(jobs);
  expect(texts(".background h2")).toEqual(jobs.length === 0 ? ["No deliveries"] : []);
});

test("a row says when, for how much, by whom and where to", () => {
  const nowhere = { ...testJob(1).deliveryJob.destination, address: undefined };
  const { address } = testJob(1).deliveryJob.destination;
  const formatted = { ...address!, city: "", formattedAddress: "Rynek 1, Skawina", street: "", streetNumber: "" };
  const jobs = [
    testJob(21, { deliveryTime: minutesFromNoon(-24 * 60), paymentMethod: { tag: "Card" } }),
    testJob(22, { deliveryAtExactTime: true, deliveryTime: minutesFromNoon(20), destination: nowhere }),
    testJob(23, {
      deliveryTime: minutesFromNoon(50),
      destination: { ...nowhere, address: formatted },
      paymentDue: noMoney,
    }),
    testJob(24, { deliveryTime: undefined, tripRef: inTrip(12) }),
  ];
  open("AllJobs", dispatcher, {
    ...testDeliveries,
    ...deliveryState({ deliveryJobInfos: jobs }),
    trips: testDeliveries.trips,
    drivers: testDeliveries.drivers,
  });
  expect(lines()).toEqual([
    "Yesterday | 13:00 | P21 | 50,00 zł | Długa 21/12, Kraków",
    "13:20 | P22 | 50,00 zł | No location data",
    "13:50 | P23 | Prepaid | Rynek 1, Skawina",
    "50,00 zł | ON | Długa 24/12, Kraków",
  ]);
  const titles = [...document.querySelectorAll(".delivery-row [title]")].map((one) => one.getAttribute("title"));
  expect(titles).toEqual([
    "Awaiting",
    "Card on delivery",
    "Awaiting",
    "Order for a specific time",
    "Awaiting",
    "Awaiting",
    "Ola Nowak",
  ]);
});

test("on a phone a date leaves room for what the delivery is called", async () => {
  const before = [window.innerWidth, window.innerHeight] as const;
  onTestFinished(() => page.viewport(...before));
  await page.viewport(360, 740);
  const tonight = {
    deliveryTime: minutesFromNoon(12 * 60),
    paymentMethod: { tag: "Card" },
    tripRef: inTrip(12),
  } as const;
  const { deliveryJobInfos } = deliveryState({ deliveryJobInfos: [testJob(31, tonight)] });
  open("AssignedJobs", dispatcher, { ...testDeliveries, deliveryJobInfos });
  expect(find(".delivery-row__reference").offsetWidth).toBeGreaterThan(40);
});

test("a row stays under the finger while minutes pass, positions arrive and jobs come and go", () => {
  const { clock, deliveryStore } = open("UnassignedJobs");
  const [, row] = rows();
  const time = row!.querySelector(".delivery-time")!;
  const content = [...time.childNodes];
  expect(time.className).toContain("u-color-warning");
  clock.advance(6 * 60_000);
  expect(time.className).toContain("u-color-error");
  deliveryStore.syncWith(changed({ driverLocations: [testLocation(1, noon)] }));
  deliveryStore.syncWith(changed({ deliveryJobInfos: [testJob(20, { deliveryTime: minutesFromNoon(5) })] }));
  expect([listed(), rows()[2]]).toEqual([[2, 20, 1], row]);
  expect([...time.childNodes]).toEqual(content);
  expect(time.isConnected).toBe(true);
});

test("a long list fills bit by bit, in its place", async () => {
  const jobs = Array.from({ length: 70 }, (_, i) => testJob(i + 1));
  open("UnassignedJobs", dispatcher, deliveryState({ deliveryJobInfos: jobs }));
  const list = find(".delivery-rows");
  expect([rows().length, list.style.paddingBottom]).toEqual([20, "200rem"]);
  await expect.poll(listed).toEqual(jobs.map(({ deliveryJob }) => deliveryJob.id));
  expect(list.style.paddingBottom).toBe("0rem");
});

test("ticking a job doesn't open it, with the keyboard neither", async () => {
  const { deliveryJobsSelection, heard } = open("UnassignedJobs");
  expect(button("openDriverDialog")).toBeDisabled();
  box(1).click();
  expect([...deliveryJobsSelection.read()]).toEqual([1]);
  expect(rows().map((row) => row.classList.contains("list__item--selected"))).toEqual([false, true]);
  box(2).focus();
  await userEvent.keyboard(" ");
  box(1).click();
  expect([...deliveryJobsSelection.read()]).toEqual([2]);
  expect(heard).toEqual([]);
  rows()[1]!.click();
  expect(heard).toEqual([["openDeliveryJob", 1]]);
});

test("picked jobs go to a driver, also those that the list hides, or on to a trip", async () => {
  const session = open("UnassignedJobs");
  const { deliveryJobsSelection, heard, test: answers } = session;
  deliveryJobsSelection.write(new Set(ids(12)));
  expect(button("assignToTrip")).toBeDisabled();
  deliveryJobsSelection.write(new Set(ids(12, 2, 1)));
  button("assignToTrip").click();
  expect(heard.splice(0)).toEqual([["assignToTrip", [1, 2]]]);

  answers.answer = () => refused;
  const assign = async (): Promise<void> => {
    button("openDriverDialog").click();
    await dialogOpened();
    find("#dialog-drivers-list-radios-1").click();
    pressId("ChooseDriverDialog.submit");
  };
  await assign();
  const request = { deliveryJobIds: ids(1, 2, 12), driverId: StaffId(2) };
  await expect.poll(() => heard).toHaveLength(2);
  expect(heard.splice(0)).toEqual([
    ["assignDriverToJobs", request],
    ["networkError", "Somebody has taken it"],
  ]);
  expect(deliveryJobsSelection.read().size).toBe(3);

  answers.answer = () => succeeded({ result: TripId(30), stateUpdate: changed() });
  await noDialog();
  await assign();
  await expect
    .poll(() => heard)
    .toEqual([
      ["assignDriverToJobs", request],
      ["openTrip", 30],
    ]);
});

test("of the picked jobs a driver gets those that are still free by then", async () => {
  const { deliveryJobsSelection, deliveryStore, heard } = open("UnassignedJobs");
  deliveryJobsSelection.write(new Set(ids(1, 2)));
  const theirs = changed({ deliveryJobInfos: [testJob(2, { tripRef: inTrip(20) })] });
  Object.assign(deliveryStore, { syncNow: async () => deliveryStore.syncWith(theirs) });
  button("openDriverDialog").click();
  await dialogOpened();
  find("#dialog-drivers-list-radios-1").click();
  pressId("ChooseDriverDialog.submit");
  await expect
    .poll(() => heard.slice(0, 2))
    .toEqual([
      ["networkError", expect.stringMatching(/^Somebody else has taken .*P2$/)],
      ["assignDriverToJobs", { deliveryJobIds: ids(1), driverId: StaffId(2) }],
    ]);
});

test("a driver can't be given what somebody else has taken while the dialog was open", async () => {
  const { deliveryJobsSelection } = open("UnassignedJobs");
  box(1).click();
  button("openDriverDialog").click();
  await dialogOpened();
  find("#dialog-drivers-list-radios-1").click();
  expect(byId("ChooseDriverDialog.submit")).toBeEnabled();
  deliveryJobsSelection.write(new Set());
  expect(byId("ChooseDriverDialog.submit")).toBeDisabled();
});

test("who may hand on how", async () => {
  const selfAssigning = { permissions: ["Driver_DeliveryJobsAssignSelf"] } as const;
  const { autoTrips } = open("UnassignedJobs", { ...dispatcher, ...selfAssigning });
  expect(buttons()).toEqual(["Assign driver", "Add to trip"]);
  autoTrips.write({ tag: "OnlyAuto" });
  expect(buttons()).toEqual(["Assign driver"]);
  autoTrips.write({ tag: "OnlyManual" });
  expect(buttons()).toEqual(["Add to trip"]);
  document.body.replaceChildren();
  const { heard } = open("UnassignedJobs", selfAssigning);
  expect(buttons()).toEqual(["Assign to me"]);
  box(1).click();
  button("assignSelf").click();
  expect(button("assignSelf")).toBeDisabled(); // a second one would get lost meanwhile
  await expect.poll(() => heard[0]).toEqual(["assignDriverToJobs", { deliveryJobIds: ids(1), driverId: 1 }]);
});
