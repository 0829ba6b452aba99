import { expect, test } from "vitest";
import type { TZLabel } from "../../../core/localDateTime.ts";
import { noMoney } from "../../../core/money.ts";
import { StaffId } from "../../../model/ids.ts";
import type { PrintCommand } from "../../../model/printing/printCommand.ts";
import { elementsText } from "../../../printers/textLayout.ts";
import { minutesFromNoon, noon, testDriver, testJob, testTrip } from "../deliveries.fixture.ts";
import type { TripWithDriver } from "../trips.ts";
import { tripPrintout } from "./tripPrintout.ts";

/** Each command as a line: "#" marks a big one, ">" one in the middle, "*" an emphasised one. */
function lineOf(command: PrintCommand): string {
  if (command.tag === "Separator") return "---";
  if (command.tag === "SideBySide") return `${elementsText(command.left)}|${elementsText(command.right)}`;
  if (command.tag !== "Simple") return command.tag;
  const [{ alignment, fontSize, fontStyle }, elements] = command.contents.contents;
  const marks = [fontSize === "Double" && "#", alignment === "AlignCenter" && ">", fontStyle === "Emphasis" && "*"];
  return marks.filter(Boolean).join("") + elementsText(elements);
}
const printed = (details: Partial<TripWithDriver>): readonly string[] =>
  tripPrintout(
    { tz: "Europe/Warsaw" as TZLabel, now: noon },
    { trip: testTrip(17), driver: undefined, jobs: [], ...details },
  ).map(lineOf);

test("a trip before it starts, with what the driver needs at each door", () => {
  const external = { tag: "ExternalDelivery", source: "Pyszne", externalId: "48241" } as const;
  const bare = { address: undefined, deliveryCostForRestaurant: undefined, deliveryZoneName: undefined };
  const jobs = [
    testJob(1, { note: "Not printed", paymentMethod: { tag: "Card" } }),
    testJob(2, {
      deliveryRef: external,
      deliveryTime: undefined,
      destination: { ...bare, name: "Anna", phone: undefined },
      paymentDue: noMoney,
    }),
  ];
  expect(printed({ trip: testTrip(17, { note: "Two bags\nTerminal 2" }), driver: testDriver(1), jobs })).toEqual([
    "05.03.2025|13:00",
    "#>Trip 17",
    "Driver|Ola Nowak",
    "Terminal needed|Yes",
    "Note",
    "Two bags",
    "Terminal 2",
    "",
    "---",
    "14:00|[ ]",
    "50,00 zł|Card",
    "Order id|1001",
    "",
    "#>+48600100200",
    ">31-147 Kraków",
    ">Długa 1",
    ">apt. 12",
    ">*Centrum",
    "---",
    "0,00 zł|Prepaid",
    "Order id|Pyszne 48241",
    "",
    "---",
  ]);
});

test("a cancelled stop is marked before anybody drives there", () => {
  const jobs = [testJob(1), testJob(2, { status: { tag: "Cancelled" } })];
  const lines = printed({ jobs });
  expect(lines.indexOf("#>Cancelled")).toBe(lines.lastIndexOf("14:00|[ ]") - 1);
});

test("a finished trip says how long it took and what has become of its jobs", () => {
  const times = { startedAt: minutesFromNoon(-41.5), finishedAt: noon, driverId: StaffId(1) };
  const failed = { tag: "NotDelivered", failureReason: undefined } as const;
  const jobs = [testJob(1, { deliveryRef: { tag: "OtherDelivery" }, status: failed })];
  const lines = printed({ trip: testTrip(17, { ...times, status: "Finished" }), jobs });
  expect(lines.slice(2, 6)).toEqual([
    "Started at|05.03.2025 12:18",
    "Finished at|05.03.2025 13:00",
    "Duration|41 min.",
    "Terminal needed|No",
  ]);
  expect(lines).toContain("Delivery failed");
  expect(printed({ trip: testTrip(17, { finishedAt: noon }) })).not.toContainEqual(expect.stringMatching("Duration"));
});
