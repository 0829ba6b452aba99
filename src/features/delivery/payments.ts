import { additiveNegate, additiveSum, shownSum, sub, noMoney } from "../../core/money.ts";
import type { Money } from "../../core/money.ts";
import { SortedMap } from "../../core/sortedMap.ts";
import { Currency, formatMoney } from "../../i18n/currency.ts";
import type { DeliveryJob, DeliveryJobInfo } from "../../model/delivery/deliveryJob.ts";
import { activeJobInfos } from "./jobs.ts";

/** What the driver has brought back. `stillDue` is below zero when that was too much. */
interface DeliveredPaymentSummary {
  readonly paidInCash: Money;
  readonly paidByCard: Money;
  readonly paidByBankTransfer: Money;
  readonly totalPaid: Money;
  readonly stillDue: Money;
}
/** Absent until the job has been delivered. */
export function deliveredPaymentSummary({ paymentDue, status }: DeliveryJob): DeliveredPaymentSummary | undefined {
  if (status.tag !== "Delivered") return undefined;
  const { paidInCash, paidByCard, paidByBankTransfer = noMoney } = status;
  const totalPaid = additiveSum([paidInCash, paidByCard, paidByBankTransfer]);
  return { paidInCash, paidByCard, paidByBankTransfer, totalPaid, stillDue: sub(paymentDue, totalPaid) };
}

/** Whether the driver needs the card terminal. */
export const anyPaidByCard = (jobs: readonly DeliveryJobInfo[]): boolean =>
  activeJobInfos(jobs).some(
    ({ deliveryJob: { paymentMethod: method } }) =>
      method.tag === "Card" || (method.tag === "Mixed" && method.cardAmount > 0),
  );

// Sums

const orZero = (amount: Money): Money => (amount > 0 ? amount : noMoney);
const paid =
  (amount: (summary: DeliveredPaymentSummary) => Money) =>
  (job: DeliveryJob): Money => {
    const summary = deliveredPaymentSummary(job);
    return summary ? amount(summary) : noMoney;
  };
/** What a job adds to each sum of a report. */
export const jobAmounts = {
  prepaid: ({ paymentDue, value }: DeliveryJob): Money => (value === undefined ? noMoney : sub(value, paymentDue)),
  cash: paid(({ paidInCash }) => paidInCash),
  card: paid(({ paidByCard }) => paidByCard),
  bankTransfer: paid(({ paidByBankTransfer }) => paidByBankTransfer),
  stillDue: paid(({ stillDue }) => orZero(stillDue)),
  overpaid: paid(({ stillDue }) => orZero(additiveNegate(stillDue))),
  deliveryCost: ({ destination }: DeliveryJob): Money => destination.deliveryCostForRestaurant ?? noMoney,
} satisfies { readonly [sum: string]: (job: DeliveryJob) => Money };

export type MoneyByCurrency = ReadonlyMap<Currency, Money>;

export function addByCurrency(amounts: Iterable<readonly [Currency, Money]>): MoneyByCurrency {
  const sums = new Map<Currency, Money>();
  for (const [currency, amount] of amounts) sums.set(currency, shownSum([sums.get(currency) ?? noMoney, amount]));
  return new SortedMap(Currency, sums);
}
/** Has every currency of the jobs, also when nothing adds up in it. */
export const sumByCurrency = (amount: (job: DeliveryJob) => Money, jobs: readonly DeliveryJobInfo[]): MoneyByCurrency =>
  addByCurrency(jobs.map(({ deliveryJob }) => [deliveryJob.currency, amount(deliveryJob)]));

export const allSumsZero = (sums: MoneyByCurrency): boolean => [...sums.values()].every((amount) => amount === 0);
/** "124,50 zł, €20.00" */
export const moneyByCurrencyText = (sums: MoneyByCurrency): string =>
  Array.from(sums, ([currency, amount]) => formatMoney(currency, amount)).join(", ");
