import { formatTimeHM, utcToLocalDateTime } from "../../../core/localDateTime.ts";
import type { UTCTime } from "../../../core/utcTime.ts";
import { dynText, text } from "../../../fennic/dom/builder.ts";
import { withClass } from "../../../fennic/dom/props.ts";
import { constDyn } from "../../../fennic/dynamic.ts";
import type { Dynamic } from "../../../fennic/dynamic.ts";
import { translateText, translateWith } from "../../../i18n/texts.ts";
import { minutesText } from "../../../model/orders/orderTexts.ts";
import { formatPhoneNumber } from "../../../model/orders/phoneNumber.ts";
import { withFieldId } from "../../../ui/action.ts";
import { iconButton } from "../../../ui/buttons.ts";
import { lineBreak, plainDiv, plainSpan } from "../../../ui/elements.ts";
import { iconWith } from "../../../ui/icon.ts";
import { iconAdd, iconClose, iconEdit, iconUndo } from "../../../ui/icons.ts";
import { linkElement, telLink } from "../../../ui/link.ts";
import { staticStatusIcon, textOnlyStatus } from "../../../ui/status.ts";
import { plainTable } from "../../../ui/table.ts";
import type { PlainTableRow } from "../../../ui/table.ts";
import type { Session } from "../../session.ts";
import { tripStatusKind, tripStatusLabel } from "../deliveryStatus.ts";
import { activeJobInfos } from "../jobs.ts";
import { minutesUntil } from "../lateness.ts";
import { anyPaidByCard } from "../payments.ts";
import type { TripWithDriver } from "../trips.ts";
import { canUndoStart, notDeliveredCount, tripProgressText } from "./tripRules.ts";

interface TripFactsEnv extends Pick<Session, "country" | "isDispatcher" | "tz"> {
  /** Renewed every minute. */
  readonly clock: Dynamic<UTCTime>;
  readonly chooseDriver: () => void;
  readonly undoStart: () => void;
}

function driverValue({ trip, driver }: TripWithDriver, { chooseDriver, country }: TripFactsEnv): void {
  plainDiv([withClass("delivery-line")], () => {
    plainSpan(() => {
      text(driver?.name ?? translateText("_common.generic.none"));
      const phone = driver?.phoneNumber;
      if (phone === undefined) return;
      lineBreak();
      linkElement(telLink(phone), () => text(formatPhoneNumber(country, phone)));
    });
    if (trip.status !== "New") return;
    const name = translateText("views.delivery.tripDetails.assignDriver");
    iconButton(withFieldId("TripDetails.assignDriver", chooseDriver), { icon: driver ? iconEdit : iconAdd, name });
  });
}

function statusValue(details: TripWithDriver, { undoStart }: TripFactsEnv): void {
  const { status } = details.trip;
  const failed = notDeliveredCount(details);
  plainDiv([withClass("delivery-line")], () => {
    staticStatusIcon(tripStatusKind(status), tripStatusLabel(status));
    plainSpan(() => {
      textOnlyStatus(constDyn(tripStatusKind(status)), constDyn(tripStatusLabel(status)));
      if (status !== "Finished" || failed === 0) return;
      lineBreak();
      iconWith([withClass("md-18 u-va-middle")], iconClose);
      text(`\u{a0}${translateWith("views.delivery.tripDetails.notDeliveredCount", { count: `${failed}` })}`);
    });
    if (!canUndoStart(details)) return;
    iconButton(withFieldId("TripDetails.undo", undoStart), { icon: iconUndo, name: translateText("generic.undo") });
  });
}

/** When the trip has to start, or how long it has been going on. */
function timeRows({ trip, jobs }: TripWithDriver, { clock, tz }: TripFactsEnv): readonly PlainTableRow[] {
  const { finishedAt, startedAt, status } = trip;
  const localTime = (time: UTCTime): string => formatTimeHM(utcToLocalDateTime(time, tz));
  const minutes = (from: UTCTime, to: UTCTime): string => minutesText(minutesUntil(to, from));
  const duration = translateText("delivery.trips.duration");
  const rows: PlainTableRow[] = [];
  const due = activeJobInfos(jobs).flatMap(({ deliveryJob }) => deliveryJob.deliveryTime ?? []);
  if (status === "New" && due.length > 0) {
    const first = due.reduce((earliest, time) => (time < earliest ? time : earliest));
    rows.push([
      translateText("views.delivery.tripDetails.firstDeliveryTime"),
      () => dynText(clock.map((now) => minutes(now, first))),
    ]);
  }
  if (startedAt === undefined) return rows;
  if (finishedAt !== undefined) {
    const period = `(${localTime(startedAt)}–${localTime(finishedAt)})`;
    return [...rows, [duration, () => text(`${minutes(startedAt, finishedAt)} ${period}`)]];
  }
  return [
    ...rows,
    [translateText("delivery.trips.startedAt"), () => text(localTime(startedAt))],
    // The clock is renewed once a minute: a trip may have begun after it.
    [duration, () => dynText(clock.map((now) => minutes(startedAt, now < startedAt ? startedAt : now)))],
    [translateText("delivery.trips.progress"), () => text(tripProgressText({ jobs }))],
  ];
}

/** What is known of a trip, with what can be done about it. */
export function tripFacts(details: TripWithDriver, env: TripFactsEnv): void {
  const { jobs } = details;
  const driver: PlainTableRow = [translateText("_core_types.delivery.trips.driver"), () => driverValue(details, env)];
  plainTable([
    ...(env.isDispatcher ? [driver] : []),
    [translateText("delivery.trips.status"), () => statusValue(details, env)],
    [translateText("views.delivery.tripDetails.jobsCount"), () => text(`${jobs.length}`)],
    [
      translateText("views.delivery.tripDetails.terminalNeeded"),
      () => text(translateText(anyPaidByCard(jobs) ? "generic.yes" : "generic.no")),
    ],
    ...timeRows(details, env),
  ]);
}
