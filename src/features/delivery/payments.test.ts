import { expect, test } from "vitest";
import { moneyFromNumber } from "../../core/money.ts";
import type { DeliveryJob, DeliveryPaymentMethod } from "../../model/delivery/deliveryJob.ts";
import { noon, testJob } from "./deliveries.fixture.ts";
import {
  addByCurrency,
  allSumsZero,
  anyPaidByCard,
  jobAmounts,
  moneyByCurrencyText,
  sumByCurrency,
} from "./payments.ts";

const money = moneyFromNumber;
const paid = (inCash: number, byCard: number, byTransfer?: number): DeliveryJob["status"] => ({
  tag: "Delivered",
  completedAt: noon,
  failureReason: undefined,
  paidByBankTransfer: byTransfer === undefined ? undefined : money(byTransfer),
  paidByCard: money(byCard),
  paidInCash: money(inCash),
});

test("what jobs add to the sums of a report", () => {
  const jobs = [
    testJob(1, { paymentDue: money(45), status: paid(50, 0), value: money(80) }),
    testJob(2, { paymentDue: money(30), status: paid(0, 20, 5), value: undefined }),
    testJob(3, { currency: "EUR", paymentDue: money(7) }), // not delivered
  ];
  const sums = Object.entries(jobAmounts).map(([name, amount]) => [
    name,
    moneyByCurrencyText(sumByCurrency(amount, jobs)),
  ]);
  expect(Object.fromEntries(sums)).toEqual({
    prepaid: "35,00 zł, 43,00 EUR",
    cash: "50,00 zł, 0,00 EUR",
    card: "20,00 zł, 0,00 EUR",
    bankTransfer: "5,00 zł, 0,00 EUR",
    stillDue: "5,00 zł, 0,00 EUR",
    overpaid: "5,00 zł, 0,00 EUR",
    deliveryCost: "12,00 zł, 6,00 EUR",
  });
  const both = [sumByCurrency(jobAmounts.cash, jobs), sumByCurrency(jobAmounts.card, jobs)];
  expect(moneyByCurrencyText(addByCurrency(both.flatMap((one) => [...one])))).toBe("70,00 zł, 0,00 EUR");
  expect([
    allSumsZero(both[0]!),
    allSumsZero(sumByCurrency(jobAmounts.cash, [jobs[2]!])),
    allSumsZero(new Map()),
  ]).toEqual([false, true, true]);
});

test("the driver needs the terminal for any part that is paid by card", () => {
  const needs = (paymentMethod: DeliveryPaymentMethod): boolean =>
    anyPaidByCard([testJob(1), testJob(2, { paymentMethod })]);
  const mixed = (card: number) => needs({ tag: "Mixed", cardAmount: money(card), cashAmount: money(50) });
  expect([needs({ tag: "Cash" }), needs({ tag: "Card" }), mixed(0), mixed(0.01)]).toEqual([false, true, false, true]);
});
