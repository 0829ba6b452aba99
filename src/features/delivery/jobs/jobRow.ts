import "../delivery.css";
import { onCleanup } from "../../../core/environment.ts";
import type { UTCTime } from "../../../core/utcTime.ts";
import { el, text } from "../../../fennic/dom/builder.ts";
import { dynWidgetWith } from "../../../fennic/dom/dynWidget.ts";
import { dynClasses, onDomEvent, withClass } from "../../../fennic/dom/props.ts";
import { holdUniqDyn, holdUniqDynBy } from "../../../fennic/dynamic.ts";
import type { Dynamic } from "../../../fennic/dynamic.ts";
import { formatMoney } from "../../../i18n/currency.ts";
import { translateText } from "../../../i18n/texts.ts";
import type { DeliveryJob, DeliveryJobInfo } from "../../../model/delivery/deliveryJob.ts";
import type { DeliveryJobId, TripId } from "../../../model/ids.ts";
import type { DeliveryAddress } from "../../../model/places.ts";
import { dataFieldId } from "../../../ui/attributes.ts";
import { avatar, listCol, plainDiv, listColMain } from "../../../ui/elements.ts";
import { iconWith, titledIcon } from "../../../ui/icon.ts";
import { iconCreditCard, iconLocationOff } from "../../../ui/icons.ts";
import { actionLink } from "../../../ui/link.ts";
import { listItemLink } from "../../../ui/listItems.ts";
import { keepFromRow } from "../../../ui/rowButtons.ts";
import { staticStatusIcon } from "../../../ui/status.ts";
import type { Session } from "../../session.ts";
import { deliveryStatusKind, deliveryStatusLabel, jobLatenessColorClass } from "../deliveryStatus.ts";
import { jobTripId } from "../jobs.ts";
import { jobReferenceText, nameInitials, relativeDayTime } from "../jobTexts.ts";
import { minutesUntil } from "../lateness.ts";
import { exactTimeIcon } from "./jobWidgets.ts";

export interface JobRowEnv extends Pick<Session, "tz"> {
  /** Renewed every minute. */
  readonly clock: Dynamic<UTCTime>;
  /** The names of those who drive the trips, for lists that show them. */
  readonly driverNames?: Dynamic<ReadonlyMap<TripId, string>>;
}

/** "Długa 5/12, Kraków" */
function destinationAddressLine(address: DeliveryAddress): string {
  const { apartmentNumber, city, formattedAddress, street, streetNumber } = address;
  if (formattedAddress && (street === "" || streetNumber === "")) return formattedAddress;
  const place = `${street} ${streetNumber}${apartmentNumber ? `/${apartmentNumber}` : ""}`.trim();
  return [place, city].filter((part) => part !== "").join(", ");
}

/**
 * The time, behind its day unless that is today. Only the colour follows the clock, and at midnight the day: the row under a
 * finger stays the same.
 */
function timeOf({ deliveryAtExactTime: isExact, status }: DeliveryJob, time: UTCTime, { tz, clock }: JobRowEnv): void {
  const colour = clock.map((now) => [jobLatenessColorClass(status, minutesUntil(time, now))]);
  const relative = clock.map((now) => relativeDayTime(tz, now, time));
  const shown = holdUniqDynBy((a, b) => a.day === b.day, relative);
  plainDiv([withClass("delivery-time"), dynClasses(colour)], () =>
    dynWidgetWith(shown, ({ day, time: clockTime }) => {
      if (day !== "") plainDiv([withClass("u-text-nowrap delivery-time__day")], () => text(`${day} `));
      plainDiv([withClass("u-text-nowrap delivery-time__clock")], () => {
        if (isExact) exactTimeIcon();
        text(clockTime);
      });
    }),
  );
}

function paymentOf({ currency, paymentDue, paymentMethod }: DeliveryJob): void {
  if (paymentDue === 0) return text(translateText("delivery.deliveryJobs.paymentMethodName.paid"));
  if (paymentMethod.tag === "Card") titledIcon(iconCreditCard, translateText("order.paymentMethod.card"));
  text(formatMoney(currency, paymentDue));
}

function driverOf(job: DeliveryJob, driverNames: NonNullable<JobRowEnv["driverNames"]>): void {
  const trip = jobTripId(job);
  if (trip === undefined) return;
  dynWidgetWith(holdUniqDyn(driverNames.map((names) => names.get(trip))), (name) => {
    if (name !== undefined) avatar(nameInitials(name), name);
  });
}

/** What lists say of a job: when, what it is called, what is due, who brings it and where to. */
export function deliveryJobRowContent(env: JobRowEnv, info: DeliveryJobInfo): void {
  const { deliveryJob: job } = info;
  const { deliveryTime: time, destination } = job;
  listCol([withClass("list__col--supporting delivery-row__when")], () => {
    if (time === undefined) return;
    timeOf(job, time, env);
    plainDiv([withClass("delivery-row__reference")], () => text(jobReferenceText(info)));
  });
  listColMain([withClass("delivery-row__what")], () => {
    plainDiv([withClass("delivery-row__payment")], () => paymentOf(job));
    if (env.driverNames) driverOf(job, env.driverNames);
    plainDiv([withClass("delivery-row__address")], () => {
      const address = destination.address ? destinationAddressLine(destination.address) : "";
      if (address !== "") return text(address);
      iconWith([withClass("md-18 u-va-middle")], iconLocationOff);
      text(translateText("delivery.deliveryJobs.unknownLocation"));
    });
  });
}

export const jobStatusMark = ({ deliveryJob: { status } }: DeliveryJobInfo): void =>
  staticStatusIcon(deliveryStatusKind(status), deliveryStatusLabel(status));

interface TripJobEnv extends JobRowEnv {
  readonly showStatus: boolean;
  readonly openDeliveryJob: (id: DeliveryJobId) => void;
}
/** A stop of a trip. Its handle shows in lists that can be sorted. */
export function tripJobView({ showStatus, openDeliveryJob, ...env }: TripJobEnv, job: DeliveryJobInfo): void {
  const { id } = job.deliveryJob;
  const props = [withClass("delivery-row"), dataFieldId(`TripDetails.openJobDetails.${id}`)];
  listItemLink(
    actionLink(() => openDeliveryJob(id)),
    props,
    () => {
      if (showStatus) jobStatusMark(job);
      deliveryJobRowContent(env, job);
      const props = [withClass("list__drag-handle"), onDomEvent("click", keepFromRow)];
      el("div", props, () => text(".. .. .. .."));
    },
  );
  onCleanup(() => console.log(`Delivery Job View cleanup${id}`));
}
