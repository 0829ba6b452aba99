import { expect, test } from "vitest";
import { TZLabel } from "../../core/localDateTime.ts";
import { UTCTime } from "../../core/utcTime.ts";
import type { OrderOrigin } from "../orders/origin.ts";
import { acceptFulfillmentTimeChoices, makeFulfillmentTimeChoices } from "./fulfillmentTime.ts";

const warsaw = TZLabel("Europe/Warsaw"); // an hour ahead of UTC in March, two from the 31st on
const shown = ({ name, secondaryName }: { readonly name: string; readonly secondaryName: string }): string =>
  secondaryName === "" ? name : `${name} (${secondaryName})`;

test.each([
  ["2024-03-05T09:07:00Z", "10:15 (8 min.)", "00:00", 56],
  ["2024-03-05T21:07:00Z", "22:15 (8 min.)", "02:00", 16],
  ["2024-03-05T09:15:00Z", "10:30 (15 min.)", "00:00", 55],
  ["2024-03-05T09:16:30Z", "10:30 (14 min.)", "00:00", 55],
  ["2024-03-05T23:30:00Z", "00:45 (15 min.)", "00:00", 94], // tomorrow in Warsaw, still today in UTC
  ["2024-03-30T22:50:00Z", "00:00 (10 min.)", "04:45", 16], // the clock is put forward at two
])("at %s specific times run from %s to %s", (now, first, last, count) => {
  const choices = makeFulfillmentTimeChoices(warsaw, UTCTime(now)).filter(({ id }) => id.tag === "SpecificTime");
  expect([shown(choices[0]!), choices.at(-1)!.name, choices.length]).toEqual([first, last, count]);
});

test("only the next two hours tell how far away they are", () => {
  const choices = makeFulfillmentTimeChoices(warsaw, UTCTime("2024-03-05T09:00:00Z")).map(shown);
  expect(choices.slice(0, 3)).toEqual(["5 min. (10:05)", "10 min. (10:10)", "15 min. (10:15)"]);
  expect(choices.slice(8, 10)).toEqual(["120 min. (12:00)", "10:15 (15 min.)"]);
  expect(choices.slice(16, 18)).toEqual(["12:00 (120 min.)", "12:15"]);
});

test("an order from one portal can't be accepted for two hours ahead", () => {
  const last = (origin: OrderOrigin): unknown =>
    acceptFulfillmentTimeChoices(warsaw, origin, UTCTime("2024-03-05T09:00:00Z")).at(-1)!.id;
  const integratorName = "Hub";
  expect(last({ tag: "Online" })).toEqual({ tag: "ASAP", minutes: 120 });
  expect(last({ tag: "ExternalIntegration", externalOrderOrigin: "Wolt", integratorName })).toEqual({
    tag: "ASAP",
    minutes: 120,
  });
  expect(last({ tag: "ExternalIntegration", externalOrderOrigin: "Takeaway", integratorName })).toEqual({
    tag: "ASAP",
    minutes: 90,
  });
});
