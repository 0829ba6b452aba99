import { expect, test } from "vitest";
import { TZLabel, utcTimeZone } from "../../core/localDateTime.ts";
import { moneyFromNumber } from "../../core/money.ts";
import { UTCTime } from "../../core/utcTime.ts";
import type { DeliveryJob } from "../../model/delivery/deliveryJob.ts";
import { OrderId } from "../../model/ids.ts";
import { testJob } from "./deliveries.fixture.ts";
import {
  jobPaymentText,
  jobReferenceText,
  jobTimeAndAddressText,
  nameInitials,
  relativeDayTimeText,
} from "./jobTexts.ts";

const mixed = { tag: "Mixed", cardAmount: moneyFromNumber(20), cashAmount: moneyFromNumber(30) } as const;
test.each<readonly [string, Partial<DeliveryJob>]>([
  ["Cash", {}],
  ["Transfer", { paymentMethod: { tag: "BankTransfer" } }],
  ["Mixed (30,00 zł in cash, 20,00 zł by card)", { paymentMethod: mixed }],
  ["Prepaid", { paymentMethod: mixed, paymentDue: moneyFromNumber(0) }],
])("the payment %s", (text, fields) => expect(jobPaymentText(testJob(1, fields))).toBe(text));

test.each<readonly [string, DeliveryJob["deliveryRef"]]>([
  ["P7", { tag: "OrderDelivery", orderId: OrderId(77), shortOrderId: "P7" }],
  ["77", { tag: "OrderDelivery", orderId: OrderId(77), shortOrderId: undefined }],
  ["Hub: 5", { tag: "ExternalDelivery", source: "Hub", externalId: "5" }],
  ["Hub", { tag: "ExternalDelivery", source: "Hub", externalId: undefined }],
  ["", { tag: "OtherDelivery" }],
])("the reference %j", (text, deliveryRef) => expect(jobReferenceText(testJob(1, { deliveryRef }))).toBe(text));

test("time and address, as far as they are known", () => {
  const { destination } = testJob(5).deliveryJob;
  const line = (fields: Partial<DeliveryJob>): string => jobTimeAndAddressText(utcTimeZone, testJob(5, fields));
  const nowhere = { ...destination, address: undefined };
  expect([line({}), line({ deliveryTime: undefined }), line({ destination: nowhere })]).toEqual([
    "13:00, 31-147 Kraków, Długa 5, apt. 12",
    "31-147 Kraków, Długa 5, apt. 12",
    "13:00",
  ]);
});

test("the day stands before a time of another day, where the restaurant is", () => {
  const text = (time: string): string =>
    relativeDayTimeText(TZLabel("Europe/Warsaw"), UTCTime("2025-03-05T23:30Z"), UTCTime(time));
  expect(["2025-03-05T23:05Z", "2025-03-05T22:59Z", "2025-03-06T23:00Z", "2025-03-04T08:05Z"].map(text)).toEqual([
    "00:05",
    "Yesterday 23:59",
    "07.03.2025 00:00",
    "04.03.2025 09:05",
  ]);
});

test.each([
  ["Jan Maria Kowalski", "JM"],
  ["żaneta", "Ż"],
  [" Ola", "O"],
  ["🛵 team", "🛵T"],
  ["", ""],
])("the initials of %j are %j", (name, initials) => expect(nameInitials(name)).toBe(initials));
