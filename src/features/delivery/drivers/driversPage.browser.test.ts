import { expect, test, vi } from "vitest";
import { refreshDynOn } from "../../../fennic/dom/dynWidget.ts";
import { newRootEvent } from "../../../fennic/event.ts";
import { StaffId } from "../../../model/ids.ts";
import { buildPage, lines, texts } from "../../../ui/testPage.fixture.ts";
import { changed, deliveryState, minutesFromNoon, testDriver, testLocation, testTrip } from "../deliveries.fixture.ts";
import { deliverySession, dispatcher, refused, succeeded } from "../deliveryPages.fixture.ts";
import { driversPage } from "./driversPage.ts";

const [ola, jan, ewa, adam] = [1, 2, 3, 4].map(StaffId) as [StaffId, StaffId, StaffId, StaffId];
const drivers = [
  testDriver(ola, { name: "Ola", phoneNumber: "+48600700800" }),
  testDriver(jan, { name: "Jan" }),
  testDriver(ewa, { name: "Ewa", onDuty: false }),
  testDriver(adam, { name: "Jan" }),
];
const state = deliveryState({
  drivers,
  trips: [testTrip(12, { driverId: ola, status: "InProgress" }), testTrip(13, { driverId: jan })],
  driverLocations: [
    testLocation(ola, minutesFromNoon(-9)),
    testLocation(jan, minutesFromNoon(-10)),
    testLocation(ewa, minutesFromNoon(0)),
  ],
});

function open() {
  vi.spyOn(console, "log").mockReturnValue();
  const session = deliverySession(dispatcher, state);
  const tick = newRootEvent<void>();
  buildPage(() => driversPage({ ...session, currentTime: refreshDynOn(session.now, tick.event) }));
  return { ...session, tick: tick.fire };
}
const rows = (): readonly HTMLElement[] => [...document.querySelectorAll<HTMLElement>(".driver-row")];
const groups = (): readonly string[] => lines(".drivers");
const pins = (): readonly boolean[] => rows().map((row) => row.querySelector(".driver-label__name > span") !== null);
const duty = (row: HTMLElement): HTMLInputElement => row.querySelector("input")!;

test("drivers stand by name, those on duty first, with what they are doing and whether one sees them on the map", () => {
  const { clock, tick } = open();
  expect(texts(".mdc-list-group__subheader").map((title) => title.slice(2))).toEqual(["On duty", "Off duty"]);
  expect(groups()).toEqual(["J Jan Trip 3 J Jan O Ola Trip 2 (0/0) 600 700 800", "E Ewa"]);
  const marks = Array.from(document.querySelectorAll<HTMLElement>(".icon-status"), ({ title }) => title);
  expect(marks).toEqual(["Waiting", "Available", "Returning"]);
  expect(pins()).toEqual([false, false, true, false]);
  expect(rows().map((row) => duty(row).disabled)).toEqual([false, false, true, false]);
  clock.advance(60_000);
  tick();
  expect(pins()).toEqual([false, false, false, false]);
});

test("a dispatcher puts a driver off duty: he moves once that holds, and stays where he is if it doesn't", async () => {
  const { deliveryStore, heard, test: answers } = open();
  const row = rows()[0]!;
  deliveryStore.syncWith(changed({ driverLocations: [testLocation(jan, minutesFromNoon(0))] }));
  expect([rows()[0], pins()[0]]).toEqual([row, true]); // not built anew under the finger
  answers.answer = () => refused;
  duty(row).click();
  expect([duty(row).checked, groups()[1]]).toEqual([false, "E Ewa"]);
  await expect.poll(() => duty(row).checked).toBe(true);
  expect(heard.splice(0)).toEqual([
    ["changeDriverStatus", { driverId: jan, onDuty: false }],
    ["networkError", "Somebody has taken it"],
  ]);
  answers.answer = () => succeeded(changed({ drivers: [testDriver(jan, { name: "Jan", onDuty: false })] }));
  duty(row).click();
  await expect.poll(() => groups()[1]).toBe("E Ewa J Jan Trip 3");
  expect(heard).toHaveLength(1);
});
