import type { Page } from "playwright";
import { afterAll, beforeAll, expect, test } from "vitest";
import { changeRight } from "../sim/subjects/staff.ts";
import { StaffId } from "../src/model/ids.ts";
import { openTerminals } from "./terminal.ts";
import type { Terminals } from "./terminal.ts";
import { go } from "./page.ts";
import { logInByCode, logOut } from "./steps.ts";

let terminal: Terminals;
beforeAll(async () => {
  terminal = await openTerminals();
});
afterAll(() => terminal.close());

const openAs = (name: string, at?: string): Promise<Page> => terminal.openAs(name, at === undefined ? {} : { at });
const entries = async (page: Page): Promise<string> =>
  (await page.locator("nav a").evaluateAll((all) => all.map((one) => one.dataset["fieldId"]!.slice(11)))).join(" ");
const place = (page: Page): string => new URL(page.url()).hash;

const newOrders = "NewDeliveryOrder NewTakeawayOrder NewDineInOrder";
const orders = "IncomingOrders CurrentOrders ServingLocations ArchivedOrders";
const withPlanned = "IncomingOrders CurrentOrders PlannedOrders ServingLocations ArchivedOrders";
const deliveries = "NewDelivery UnassignedDeliveryJobs AssignedDeliveryJobs UnassignedTrips AssignedTrips";
const billing = "SalesReport CategoryReport";

test.each([
  {
    name: "manager",
    sees: `Dashboard ${newOrders} ${withPlanned} Kitchen ${deliveries} Drivers Reports ${billing} WaiterSettlements`,
    starts: "#Dashboard",
  },
  { name: "waiter", sees: `${newOrders} ${orders}`, starts: "#IncomingOrderList" },
  { name: "cook", sees: "Kitchen", starts: "#Kitchen" },
  {
    name: "dispatcher",
    sees: `Dashboard ${newOrders} ${withPlanned} ${deliveries} Drivers Reports`,
    starts: "#Dashboard",
  },
  { name: "driver", sees: "MyTrips MyReports UnassignedDeliveryJobs UnassignedTrips", starts: "#Trips?mode=MyTrips" },
  { name: "courier", sees: "MyTrips MyReports", starts: "#Trips?mode=MyTrips" },
  { name: "billing", sees: billing, starts: "#Help" },
  { name: "admin", sees: `${newOrders} ${orders}`, starts: "#IncomingOrderList" },
  { name: "till", sees: `${newOrders} ${orders}`, starts: "#IncomingOrderList" },
  { name: "guest", sees: "", starts: "#Help" },
])("$name has the entries of their rights and starts at $starts", async ({ name, sees, starts }) => {
  const page = await openAs(name);
  await expect.poll(() => entries(page)).toBe(`${sees} Settings Help`.trim());
  expect(place(page)).toBe(starts);
  await page.close();
});

test("an address that isn't open to somebody leads to their first screen", async () => {
  const page = await openAs("waiter", "CurrentOrders");
  await page.getByRole("heading", { name: "Current" }).waitFor();
  await go(page, "Kitchen");
  await page.getByRole("heading", { name: "For acceptance" }).waitFor();
  expect(place(page)).toBe("#IncomingOrderList");
  await go(page, "NoSuchScreen?x=%");
  await expect.poll(() => place(page)).toBe("#IncomingOrderList");
  await page.close();
});

test("new rights bring their screens, and only one session goes on", async () => {
  const { world } = terminal;
  const page = await openAs("guest");
  await expect.poll(() => entries(page)).toBe("Settings Help");
  changeRight(world, StaffId(10), "isOrderManager", true);
  await page.reload();
  await expect.poll(() => entries(page)).toContain("IncomingOrders");
  const connections = () => [...world.connections].filter(({ authorization }) => authorization?.includes("guest"));
  await expect.poll(() => connections().length).toBe(1);
  expect(await page.locator("aside.navigation").count()).toBe(1);
  await page.close();
});

test("after a logout the next person finds nothing of the one before", async () => {
  const page = await openAs("admin");
  await logOut(page);
  await page.getByText("I have a code").waitFor();
  const kept = await page.evaluate(() => [localStorage.getItem("authToken"), localStorage.getItem("staffInfo")]);
  expect(kept).toEqual([null, null]);
  await logInByCode(page, "1003");
  await expect.poll(() => entries(page)).toBe("Kitchen Settings Help");
  expect(place(page)).toBe("#Kitchen");
  await page.close();
});

test("nothing has failed unnoticed", () => {
  expect(terminal.errors).toEqual([]);
});

test("screens that can't be fetched say so, and come with the next try", async () => {
  let giveUp = (): void => {};
  const isLost = new Promise<void>((resolve) => (giveUp = resolve));
  const prepare = (page: Page) => page.route("**/kitchen-*.js", (request) => isLost.then(() => request.abort()));
  const page = await terminal.openAs("manager", { at: "Kitchen", prepare });
  await page.locator(".loading-progress").waitFor();
  await page.locator(".navigation__nav-toggle, .mdc-toolbar__icon").first().waitFor(); // there is a way on meanwhile
  giveUp();
  await page.getByText("Data loading failed.").waitFor();
  await page.unroute("**/kitchen-*.js");
  const tryAgain = page.locator("main").getByRole("button", { name: "Try again" }); // an offline page has another in its banner
  await page.context().setOffline(true);
  await tryAgain.click();
  await page.getByRole("status").getByText("Internet connection error").waitFor(); // the program is still there
  await page.context().setOffline(false);
  await tryAgain.click();
  await page.locator("main.kitchen").waitFor();
  await expect.poll(() => entries(page)).toContain("Kitchen");
  await page.close();
});
