import { expect, test, vi } from "vitest";
import { constDyn } from "../../fennic/dynamic.ts";
import type { OrderInfo } from "../../model/orders/orderInfo.ts";
import type { RestaurantInfo } from "../../model/staff/staffInfo.ts";
import { find, texts } from "../../ui/testPage.fixture.ts";
import { dashboardPage } from "./dashboardPage.ts";
import { changed, minutesFromNoon, noon, testJob } from "./deliveries.fixture.ts";
import { deliverySession, dispatcher, showPage } from "./deliveryPages.fixture.ts";

const accepted = (deliveryTime: number): OrderInfo =>
  ({ confirmation: { status: { tag: "Accepted", deliveryTime } } }) as unknown as OrderInfo;
const incomingOrders = [accepted(noon - 180_000), accepted(noon - 180_001), {} as OrderInfo];
const restaurants = [{ vekDeliveryEnabled: true }] as unknown as readonly RestaurantInfo[];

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
  showPage(() => dashboardPage({ ...session, globalInfo, isOrderManager, restaurants, ...targets }));
  return session;
}
const lines = (selector: string): readonly string[] =>
  texts(selector).map((row) => row.replaceAll(/\p{Co}\s*/gu, "").replaceAll(/\s*\n\s*/g, " | "));

test("a dispatcher sees what waits and how late it is, and opens its list", () => {
  const { clock, deliveryStore, heard } = open(true);
  expect(lines(".list__item")).toEqual([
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
  expect(lines(".list__item")[1]).toBe(
    "Unassigned | 1 less than 15 min. remaining | 1 less than 30 min. remaining | 3",
  );
  expect(document.querySelector("a.list__item")).toBe(rows[0]);
});

test("the cards are for those whom they concern", () => {
  open(true, {});
  expect(texts(".card__title")).toEqual(["Online orders"]);
  document.body.replaceChildren();
  open(false);
  expect(texts(".card__title")).toEqual(["Deliveries", "Trips"]);
});
