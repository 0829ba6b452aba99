import { addDays } from "../../core/day.ts";
import { formatDateDMY, formatTimeHM, utcToLocalDateTime } from "../../core/localDateTime.ts";
import type { TZLabel } from "../../core/localDateTime.ts";
import type { UTCTime } from "../../core/utcTime.ts";
import { formatMoney } from "../../i18n/currency.ts";
import { translateText, translateWith } from "../../i18n/texts.ts";
import type { DeliveryJobInfo } from "../../model/delivery/deliveryJob.ts";
import type { DeliveryJobId } from "../../model/ids.ts";
import { addressDisplayLines } from "../../model/orders/orderTexts.ts";
import type { JobInfos } from "./jobs.ts";
import { deliveryPaymentMethodShortLabel, optionalPaymentMethodLabel } from "./deliveryStatus.ts";

/** "Card", "Mixed (30,00 zł in cash, 20,00 zł by card)", or "Prepaid" when the driver collects nothing. */
export function jobPaymentText({ deliveryJob }: DeliveryJobInfo): string {
  const { currency, paymentDue, paymentMethod } = deliveryJob;
  if (paymentDue === 0) return optionalPaymentMethodLabel(undefined);
  if (paymentMethod.tag !== "Mixed") return deliveryPaymentMethodShortLabel(paymentMethod);
  return translateWith("order.paymentMethod.mixed", {
    cash: formatMoney(currency, paymentMethod.cashAmount),
    card: formatMoney(currency, paymentMethod.cardAmount),
  });
}

/** What the job is called among people: the order's number, or what the outside system calls it. */
export function jobReferenceText({ deliveryJob: { deliveryRef: ref } }: DeliveryJobInfo): string {
  switch (ref.tag) {
    case "OrderDelivery":
      return ref.shortOrderId ?? `${ref.orderId}`;
    case "ExternalDelivery":
      return ref.externalId === undefined ? ref.source : `${ref.source}: ${ref.externalId}`;
    case "OtherDelivery":
      return "";
  }
}

/** What staff call the job in a message: one without a reference by its customer. */
export function jobName(jobs: JobInfos, id: DeliveryJobId): string {
  const job = jobs.get(id);
  return (job && (jobReferenceText(job) || job.deliveryJob.destination.name)) ?? `${id}`;
}

/** "17:35, 31-147 Kraków, Długa 5" */
export function jobTimeAndAddressText(tz: TZLabel, { deliveryJob }: DeliveryJobInfo): string {
  const { deliveryTime, destination } = deliveryJob;
  const time = deliveryTime === undefined ? [] : [formatTimeHM(utcToLocalDateTime(deliveryTime, tz))];
  return [...time, ...(destination.address ? addressDisplayLines(destination.address) : [])].join(", ");
}

interface DayAndTime {
  /** "Yesterday" or the date; empty for today. */
  readonly day: string;
  readonly time: string;
}
export function relativeDayTime(tz: TZLabel, now: UTCTime, instant: UTCTime): DayAndTime {
  const today = utcToLocalDateTime(now, tz).date;
  const reading = utcToLocalDateTime(instant, tz);
  const time = formatTimeHM(reading);
  if (reading.date === today) return { day: "", time };
  const isYesterday = reading.date === addDays(-1, today);
  return { day: isYesterday ? translateText("generic.yesterday") : formatDateDMY(reading.date), time };
}
/** "14:05", "Yesterday 14:05" or "07.03.2025 14:05" */
export function relativeDayTimeText(tz: TZLabel, now: UTCTime, instant: UTCTime): string {
  const { day, time } = relativeDayTime(tz, now, instant);
  return day === "" ? time : `${day} ${time}`;
}

/** The first letters of the first two words. */
export const nameInitials = (name: string): string =>
  name
    .split(" ")
    .slice(0, 2)
    .map((word) => (/^./u.exec(word)?.[0] ?? "").toUpperCase())
    .join("");
