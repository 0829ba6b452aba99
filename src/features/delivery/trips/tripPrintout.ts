import {
  formatDateTimeDMY,
  formatDateTimeDMYHM,
  formatTimeHM,
  utcToLocalDateTime,
} from "../../../core/localDateTime.ts";
import type { LocalDateTime } from "../../../core/localDateTime.ts";
import type { UTCTime } from "../../../core/utcTime.ts";
import { formatMoney } from "../../../i18n/currency.ts";
import { translateText, translateWith } from "../../../i18n/texts.ts";
import type { DeliveryJobInfo, DeliveryRef, Trip } from "../../../model/delivery/deliveryJob.ts";
import { addressDisplayLines, minutesText } from "../../../model/orders/orderTexts.ts";
import {
  checkboxElements,
  defaultFontSettings,
  defaultStyle,
  emptyLine,
  separatorLine,
  sideBySide,
  sideBySideText,
  textContent,
  textLines,
} from "../../../model/printing/printCommand.ts";
import type { PrintCommand, Style } from "../../../model/printing/printCommand.ts";
import type { Session } from "../../session.ts";
import { deliveryStatusLabel } from "../deliveryStatus.ts";
import { jobPaymentText } from "../jobTexts.ts";
import { anyPaidByCard } from "../payments.ts";
import type { TripWithDriver } from "../trips.ts";

interface PrintoutEnv extends Pick<Session, "tz"> {
  readonly now: UTCTime;
}
type Commands = readonly PrintCommand[];

const centred: Style = { ...defaultStyle, alignment: "AlignCenter" };
const big: Style = { ...centred, fontSize: "Double" };
const field = (label: string, value: string): Commands => sideBySideText(defaultFontSettings, label, value);

function referenceLine(ref: DeliveryRef): Commands {
  const label = translateText("delivery.trips.printout.orderId");
  switch (ref.tag) {
    case "OrderDelivery":
      return field(label, `${ref.orderId}`);
    case "ExternalDelivery":
      return field(label, ref.externalId === undefined ? ref.source : `${ref.source} ${ref.externalId}`);
    case "OtherDelivery":
      return [];
  }
}

function tripPrintoutJob({ tz }: Pick<PrintoutEnv, "tz">, trip: Trip, info: DeliveryJobInfo): Commands {
  const { currency, deliveryRef, deliveryTime: time, destination, paymentDue, status } = info.deliveryJob;
  const { address, deliveryZoneName: zone, phone } = destination;
  const timeText = (due: UTCTime): string => formatTimeHM(utcToLocalDateTime(due, tz));
  const isCancelled = status.tag === "Cancelled";
  return [
    ...(isCancelled ? textLines(big, deliveryStatusLabel(status)) : []), // the driver mustn't go there
    ...(time === undefined ? [] : sideBySide(defaultFontSettings, textContent(timeText(time)), checkboxElements)),
    ...field(formatMoney(currency, paymentDue), jobPaymentText(info)),
    ...referenceLine(deliveryRef),
    ...(trip.status === "Finished" && !isCancelled ? textLines(defaultStyle, deliveryStatusLabel(status)) : []),
    ...emptyLine,
    ...(phone === undefined ? [] : textLines(big, phone)),
    ...(address ? addressDisplayLines(address).flatMap((line) => textLines(centred, line)) : []),
    ...(zone === undefined ? [] : textLines({ ...centred, fontStyle: "Emphasis" }, zone)),
  ];
}

/** What a driver takes along: the trip, and its jobs in the order in which they are driven to. */
export function tripPrintout({ tz, now }: PrintoutEnv, { trip, driver, jobs }: TripWithDriver): Commands {
  const { finishedAt, id, note, startedAt } = trip;
  const local = (time: UTCTime): LocalDateTime => utcToLocalDateTime(time, tz);
  const timeField = (label: string, time: UTCTime | undefined): Commands =>
    time === undefined ? [] : field(label, formatDateTimeDMYHM(local(time)));
  const duration = startedAt === undefined || finishedAt === undefined ? undefined : finishedAt - startedAt;
  return [
    ...field(formatDateTimeDMY(local(now)), formatTimeHM(local(now))),
    ...textLines(big, translateWith("delivery.trips.printout.tripno", { id: `${id}` })),
    ...timeField(translateText("delivery.trips.printout.startedAt"), startedAt),
    ...timeField(translateText("delivery.trips.printout.finishedAt"), finishedAt),
    ...(duration === undefined
      ? []
      : field(translateText("delivery.trips.printout.duration"), minutesText(duration / 60_000))),
    ...(driver ? field(translateText("delivery.trips.printout.driver"), driver.name) : []),
    ...field(
      translateText("delivery.trips.printout.terminalNeeded"),
      translateText(anyPaidByCard(jobs) ? "generic.yes" : "generic.no"),
    ),
    ...(note === undefined ? [] : textLines(defaultStyle, `${translateText("delivery.trips.printout.note")}\n${note}`)),
    ...emptyLine,
    ...separatorLine,
    ...jobs.flatMap((job) => [...tripPrintoutJob({ tz }, trip, job), ...separatorLine]),
  ];
}
