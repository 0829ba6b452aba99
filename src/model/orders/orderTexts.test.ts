import { afterEach, expect, test, vi } from "vitest";
import type { Day } from "../../core/day.ts";
import { unsafeDecode } from "../../core/schema.ts";
import { defaultLocale, setGlobalLocale } from "../../i18n/locale.ts";
import { loadTexts } from "../../i18n/texts.ts";
import { ExternalSourceName } from "../ids.ts";
import { DeliveryAddress } from "../places.ts";
import * as texts from "./orderTexts.ts";
import type { OrderOrigin } from "./origin.ts";
import { formatPhoneNumber } from "./phoneNumber.ts";
import { shortDeliveryAddress } from "./shortDeliveryAddress.ts";

afterEach(() => {
  setGlobalLocale(defaultLocale);
  vi.restoreAllMocks();
});

const address = unsafeDecode(DeliveryAddress, {
  city: "Kraków",
  country: "PL",
  postCode: "31-147",
  street: "Długa",
  streetNumber: "12",
});

test.each<[Partial<DeliveryAddress>, readonly string[], readonly string[], string]>([
  [
    { apartmentNumber: "5" },
    ["31-147 Kraków", "Długa 12", "apt. 5"],
    ["31-147 Kraków", "Długa 12"],
    "Długa 12, Kraków",
  ],
  [
    { apartmentNumber: "5", floor: "2", postCode: "" },
    ["Kraków", "Długa 12", "apt. 5, floor 2"],
    ["Kraków", "Długa 12"],
    "Długa 12, Kraków",
  ],
  [{ street: "", streetNumber: "", floor: "" }, ["31-147 Kraków"], ["31-147 Kraków", " "], " , Kraków"],
  [{ formattedAddress: "By the river" }, ["By the river"], ["31-147 Kraków", "Długa 12"], "Długa 12, Kraków"],
  [{ formattedAddress: "By the river", streetNumber: "" }, ["By the river"], ["By the river"], "By the river"],
])("address %#", (changes, displayLines, deliveryLines, short) => {
  const changed = { ...address, ...changes };
  expect(texts.addressDisplayLines(changed)).toEqual(displayLines);
  expect(texts.deliveryAddressLines(changed)).toEqual(deliveryLines);
  expect(shortDeliveryAddress(changed)).toBe(short);
});

test.each<[OrderOrigin, string]>([
  [{ tag: "Online" }, "Online"],
  [{ tag: "Other" }, "Other"],
  [{ tag: "Pyszne" }, "Portal 1"],
  [{ tag: "PizzaPortal" }, "Portal 2"],
  [{ tag: "Custom", contents: "" }, ""],
  [{ tag: "ExternalIntegration", externalOrderOrigin: "Takeaway", integratorName: "Hub" }, "Portal 1"],
  [{ tag: "ExternalIntegration", externalOrderOrigin: "Uber", integratorName: "Hub" }, "UberEats"],
  [{ tag: "ExternalIntegration", externalOrderOrigin: "Wolt", integratorName: "Hub" }, "Wolt"],
])("origin %j is %j", (origin, label) => {
  expect(texts.orderOriginLabel(origin)).toBe(label);
});

test("the most precise source is named", () => {
  const externalId = { displayId: undefined, externalId: "abc-77", source: ExternalSourceName("Fast Food") };
  const order = { origin: { tag: "Bar" }, externalId, externalSourceName: "Portal" } as const;
  expect(texts.orderSourceName(order)).toBe("Portal");
  expect(texts.orderSourceName({ ...order, externalSourceName: undefined })).toBe("Fast Food");
  expect(texts.orderSourceName({ ...order, externalSourceName: undefined, externalId: undefined })).toBe("Bar");
  expect(texts.externalOrderNumberText(externalId)).toBe("abc-77");
  expect(texts.externalOrderNumberText({ ...externalId, displayId: "77" })).toBe("77");
});

test.each([
  [0, "0 km"],
  [40, "0 km"],
  [950, "1 km"],
  [1249, "1.2 km"],
  [1250, "1.3 km"],
  [12_000, "12 km"],
])("%d metres are %s", (metres, shown) => {
  expect(texts.distanceText(metres)).toBe(shown);
});

test("dates and times", () => {
  const today = "2025-03-05" as Day;
  const reading = { date: today, time: ((14 * 60 + 5) * 60 + 59) * 1000 };
  expect(texts.formatWeekdayDate(reading)).toBe("Wednesday, 05.03.2025");
  expect(texts.requestedFulfillmentTimeText(today, reading)).toBe("14:05");
  expect(texts.requestedFulfillmentTimeText("2025-03-04" as Day, reading)).toBe("05.03.2025 14:05");
  expect(texts.requestedFulfillmentTimeText(today, undefined)).toBe("As soon as possible");
  expect(texts.minutesText(2.9)).toBe("2 min.");
  expect(texts.roundedUpMinutesText(2.1)).toBe("3 min.");
});

test("labels follow the language of the moment", async () => {
  expect(texts.paymentMethodLabel("Card")).toBe("Card on delivery");
  expect(texts.paymentMethodShortLabel("Card")).toBe("Card");
  expect(texts.fulfillmentMethodLabel({ tag: "CourierPickup" })).toBe("Courier pickup");
  expect(texts.itemQuantityText(3)).toBe("3 pcs.");
  await loadTexts("pl");
  setGlobalLocale("PL");
  expect(texts.itemQuantityText(3)).toBe("3 szt.");
});

test("an empty name counts as none", () => {
  const customer = { email: undefined, name: "", originalPhone: undefined, phone: "600" };
  expect(texts.customerNameIfGiven(customer)).toBeUndefined();
  expect(texts.customerDisplayName(customer)).toBe("600");
  expect(texts.customerDisplayName({ ...customer, phone: undefined })).toBe("");
  expect(texts.customerDisplayName({ ...customer, name: "Jan" })).toBe("Jan");
});

test("phone numbers: national, foreign, and texts that are none", () => {
  const logged = vi.spyOn(console, "error").mockImplementation(() => undefined);
  expect(formatPhoneNumber("PL", "+48600100200")).toBe("600 100 200");
  expect(formatPhoneNumber("PL", "600100200")).toBe("600 100 200");
  expect(formatPhoneNumber("GB", "+48600100200")).toBe("+48 600 100 200");
  for (const phone of ["22 555 12 34 / 12", "+48 22 555 12 34 / 12", "555 12-34", "112"])
    expect(formatPhoneNumber("PL", phone)).toBe(phone);
  expect(logged).not.toHaveBeenCalled();
  for (const phone of ["reception", "600100200 ask for Jan"]) expect(formatPhoneNumber("PL", phone)).toBe(phone);
  expect(logged).toHaveBeenCalledTimes(2);
  expect(logged.mock.calls[0]![0]).toContain('"reception"');
});
