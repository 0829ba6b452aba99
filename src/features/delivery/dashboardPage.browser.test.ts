import { expect, test, vi } from "vitest";
import { constDyn } from "../../fennic/dynamic.ts";
import type { OrderInfo } from "../../model/orders/orderInfo.ts";
import { buildPage, find, lines, texts } from "../../ui/testPage.fixture.ts";
import { addMilliseconds } from "../../core/utcTime.ts";
import { testOrder } from "../../stores/scriptedLiveData.fixture.ts";
import { dashboardPage } from "./dashboardPage.ts";
import { changed, minutesFromNoon, noon, testJob } from "./deliveries.fixture.ts";
import { deliverySession, dispatcher } from "./deliveryPages.fixture.ts";

const placed = (id: number, msAgo: number): OrderInfo => testOrder(id, { orderedAt: addMilliseconds(noon, -msAgo) });
const incomingOrders = [placed(1, 180_000), placed(2, 180_001), testOrder(3, { orderedAt: undefined })];

function open(isOrderManager: boolean, person = dispatcher) {
  vi.spyOn(console, "log").mockReturnValue();
  const session = deliverySession(person);
  const { hears } = session;
  const globalInfo = {
    ...session.globalInfo,
    incomingOrders: constDyn(incomingOrders),
    goToIncomingOrders: hears("orders"),
  };
  const targets = { openDeliveryJobs: hears("jobs"), openTrips: hears("trips"), openDrivers: hears("drivers") };
  buildPage(() => dashboardPage({ ...session, globalInfo, isOrderManager, ...targets }));
  return session;
}
const entries = (): readonly string[] => lines(".list__item", " | ");

test("a dispatcher sees what waits and how late it is, and opens its list", () => {
  const { clock, deliveryStore, heard } = open(true);
  expect(entries()).toEqual([
    "Pending | 1 longer than 3 min. | 3",
    "Unassigned | 1 less than 30 min. remaining | 2",
    "Awaiting | 1 less than 15 min. remaining | 3",
    "In delivery | 1 less than 15 min. remaining | 1",
    "Not delivered | 1",
    "Unassigned | 1",
    "Awaiting | 1",
    "In progress | 1",
    "ON | Ola Nowak | Trip 2",
    "JM | Jan Maria Kowalski | Trip 3 (2/3)",
  ]);
  const rows = [...document.querySelectorAll<HTMLElement>("a.list__item")];
  rows.forEach((row) => row.click());
  find(".mdc-card__primary-action").click();
  expect(heard).toEqual([
    ["jobs", "UnassignedJobs"],
    ["jobs", "AwaitingJobs"],
    ["jobs", "InDeliveryJobs"],
    ["trips", "UnassignedTrips"],
    ["trips", "AssignedTrips"],
    ["trips", "AssignedTrips"],
    ["drivers"],
    ["drivers"],
    ["orders"],
  ]);
  deliveryStore.syncWith(changed({ deliveryJobInfos: [testJob(20, { deliveryTime: minutesFromNoon(16) })] }));
  clock.advance(60_000);
  expect(entries()[1]).toBe("Unassigned | 1 less than 15 min. remaining | 1 less than 30 min. remaining | 3");
  expect(document.querySelector("a.list__item")).toBe(rows[0]);
});

test("the cards are for those whom they concern", () => {
  open(true, {});
  expect(texts(".card__title")).toEqual(["Online orders"]);
  document.body.replaceChildren();
  open(false);
  expect(texts(".card__title")).toEqual(["Deliveries", "Trips"]);
});
