import "../delivery.css";
import { additiveNegate } from "../../../core/money.ts";
import type { Money } from "../../../core/money.ts";
import { optional, record, string } from "../../../core/schema.ts";
import type { Schema, TypeOf } from "../../../core/schema.ts";
import type { UTCTime } from "../../../core/utcTime.ts";
import { openUrl } from "../../../device/openUrl.ts";
import { dynText, text } from "../../../fennic/dom/builder.ts";
import { dynClasses, withClass } from "../../../fennic/dom/props.ts";
import { constDyn } from "../../../fennic/dynamic.ts";
import { formatMoney } from "../../../i18n/currency.ts";
import type { PlainKey } from "../../../i18n/keys.ts";
import { translateText, translateWith } from "../../../i18n/texts.ts";
import { DeliveryJobInfo, Trip } from "../../../model/delivery/deliveryJob.ts";
import type { DeliveryJob } from "../../../model/delivery/deliveryJob.ts";
import type { TripId } from "../../../model/ids.ts";
import type { OrderCompoundId } from "../../../model/orders/orderInfo.ts";
import { addressDisplayLines, minutesText } from "../../../model/orders/orderTexts.ts";
import { formatPhoneNumber } from "../../../model/orders/phoneNumber.ts";
import { withFieldId } from "../../../ui/action.ts";
import { iconButton, iconOnlyButton, mdcTextButton } from "../../../ui/buttons.ts";
import { distanceMapButton } from "../../../ui/distanceMapButton.ts";
import { plainDiv, plainSpan } from "../../../ui/elements.ts";
import { iconWith } from "../../../ui/icon.ts";
import { iconAdd, iconClear, iconEdit, iconLocationOn, iconNavigation } from "../../../ui/icons.ts";
import { actionLink, linkElement, telLink } from "../../../ui/link.ts";
import { addressPlace } from "../../../ui/mapDialog.ts";
import { staticStatusIcon, textOnlyStatus } from "../../../ui/status.ts";
import type { PlainTableRow } from "../../../ui/table.ts";
import type { Session } from "../../session.ts";
import {
  deliveryStatusKind,
  deliveryStatusLabel,
  jobLatenessColorClass,
  tripStatusKind,
  tripStatusLabel,
} from "../deliveryStatus.ts";
import { jobNavigationUrl } from "../directions.ts";
import { hasExternalCourierJob } from "../jobs.ts";
import { jobPaymentText, jobReferenceText, relativeDayTimeText } from "../jobTexts.ts";
import { minutesUntil } from "../lateness.ts";
import { deliveredPaymentSummary } from "../payments.ts";
import type { JobPageRules } from "./jobPageRules.ts";
import { exactTimeIcon } from "./jobWidgets.ts";

const shownJob = record({
  info: DeliveryJobInfo,
  trip: optional(Trip),
  driverName: optional(string),
  courierName: optional(string),
});
/** A job and who brings it. */
export interface ShownJob extends TypeOf<typeof shownJob> {}
export const ShownJob: Schema<ShownJob> = shownJob;

export interface JobFactsEnv extends Pick<Session, "country" | "currentTime" | "isMobileDevice" | "tz"> {
  /** Leads to the trips that could take the job. */
  readonly assignToTrip: () => void;
  readonly takeOutOfTrip: () => void;
  readonly askStatus: () => void;
  readonly askPaymentMethod: () => void;
  readonly openTrip: (id: TripId) => void;
  readonly openOrder: (order: OrderCompoundId) => void;
  readonly showMap: (place: string) => void;
}
interface Facts {
  readonly env: JobFactsEnv;
  readonly shown: ShownJob;
  readonly job: DeliveryJob;
  readonly rules: JobPageRules;
}
type Rows = readonly PlainTableRow[];

const row = (label: PlainKey, value: () => void): Rows => [[translateText(label), value]];
const rowWhen = (condition: boolean, label: PlainKey, value: () => void): Rows => (condition ? row(label, value) : []);
const line = (body: () => void): void => plainDiv([withClass("delivery-line")], body);
const figure = (body: () => void): void => plainDiv([withClass("delivery-fact--figure")], body);
const textLine = (content: string, classText = ""): void => plainDiv([withClass(classText)], () => text(content));

function tripRow({ env, shown: { courierName, trip }, job, rules }: Facts): Rows {
  if (hasExternalCourierJob(job)) return row("order.attributes.externalCourier", () => text(courierName ?? "?"));
  return row("delivery.trips.title", () =>
    line(() => {
      if (!trip) text(translateText("_common.generic.none"));
      else {
        const open = withFieldId("DeliveryJobDetails.openTrip", () => env.openTrip(trip.id));
        staticStatusIcon(tripStatusKind(trip.status), tripStatusLabel(trip.status));
        mdcTextButton(open, [], () => text(translateWith("delivery.trips.name", { id: `${trip.displayedId}` })));
      }
      if (!rules.canAssign) return;
      if (trip) {
        const takeOut = withFieldId("DeliveryJobDetails.unassignDeliveryJob", env.takeOutOfTrip);
        iconOnlyButton(takeOut, iconClear, translateText("generic.remove"));
      } else {
        const assign = withFieldId("DeliveryJobDetails.assignDeliveryJob", env.assignToTrip);
        iconOnlyButton(assign, iconAdd, translateText("views.delivery.deliveryJobsList.assignToTrip"));
      }
    }),
  );
}

const whoRows = ({ env, shown: { driverName }, job, rules }: Facts): Rows => [
  ...rowWhen(rules.isStatusShown, "_core_types.delivery.deliveryJobs.status", () => {
    const { status } = job;
    const [kind, label] = [deliveryStatusKind(status), deliveryStatusLabel(status)];
    line(() => {
      staticStatusIcon(kind, label);
      textOnlyStatus(constDyn(kind), constDyn(label));
      const edit = withFieldId("DeliveryJobDetails.complete", env.askStatus);
      if (rules.canComplete) iconOnlyButton(edit, iconEdit, translateText("generic.edit"));
    });
    const reason = "failureReason" in status ? status.failureReason?.reason : undefined;
    if (reason) textLine(reason);
  }),
  ...rowWhen(driverName !== undefined, "_core_types.delivery.trips.driver", () => text(driverName!)),
];

function orderRow({ env, shown: { info }, job: { deliveryRef: ref, restaurantId } }: Facts): Rows {
  const reference = jobReferenceText(info);
  return rowWhen(ref.tag !== "OtherDelivery", "delivery.deliveryJobs.orderNumber", () => {
    if (ref.tag !== "OrderDelivery") return text(reference);
    const open = actionLink(() => env.openOrder({ orderId: ref.orderId, restaurantId }));
    linkElement(open, [withClass("touch-link")], () => text(reference));
  });
}

function timeRows({ env: { currentTime, tz }, job, rules }: Facts): Rows {
  const { createdAt, deliveryAtExactTime, deliveryTime, status } = job;
  const dayAndTime = (time: UTCTime): void => dynText(currentTime.map((now) => relativeDayTimeText(tz, now, time)));
  const remaining = (time: UTCTime): void => {
    const minutes = currentTime.map((now) => minutesUntil(time, now));
    const colour = dynClasses(minutes.map((left) => [jobLatenessColorClass(status, left)]));
    plainDiv([colour], () =>
      dynText(
        minutes.map((left) =>
          translateWith("views.delivery.deliveryJobDetails.remainingTime", { time: minutesText(left) }),
        ),
      ),
    );
  };
  return [
    ...row("delivery.deliveryJobs.createdAt", () => dayAndTime(createdAt)),
    ...rowWhen(deliveryTime !== undefined, "delivery.deliveryJobs.deliveryTime", () =>
      figure(() => {
        if (deliveryAtExactTime) exactTimeIcon();
        dayAndTime(deliveryTime!);
        if (rules.isOpen) remaining(deliveryTime!);
      }),
    ),
    ...(status.tag === "Delivered"
      ? row("delivery.deliveryJobs.deliveredAt", () => {
          dayAndTime(status.completedAt);
          if (deliveryTime === undefined) return;
          const early = minutesUntil(deliveryTime, status.completedAt);
          textLine(minutesText(early), jobLatenessColorClass(status, early));
        })
      : []),
  ];
}

function customerRows({ env, shown, job: { destination } }: Facts): Rows {
  const { address, deliveryZoneName: zone, name, phone } = destination;
  const { distanceFromRestaurant: distance } = shown.info;
  return [
    ...row("delivery.deliveryJobs.customer", () => {
      if (name) textLine(name);
      if (phone) plainDiv(() => linkElement(telLink(phone), () => text(formatPhoneNumber(env.country, phone))));
    }),
    ...rowWhen(zone !== undefined, "delivery.deliveryJobs.zoneName", () => {
      iconWith([withClass("md-18 u-va-middle")], iconLocationOn);
      text(zone!);
    }),
    ...row("delivery.deliveryJobs.deliveryAddress", () =>
      plainDiv([withClass("delivery-place")], () => {
        plainDiv([withClass("delivery-fact--place")], () => {
          if (address) addressDisplayLines(address).forEach((one) => textLine(one));
        });
        if (distance !== undefined) distanceMapButton(distance, () => address && env.showMap(addressPlace(address)));
        if (!address) return;
        const navigate = (): void => openUrl(jobNavigationUrl(env.isMobileDevice, address));
        iconButton(withFieldId("DeliveryJobDetails.openNavigation", navigate), {
          icon: iconNavigation,
          name: translateText("views.navigation.openMap"),
          props: [withClass("mdc-button--raised")],
        });
      }),
    ),
  ];
}

function paymentRows({ env, shown, job, rules }: Facts): Rows {
  const { currency, paymentDue, value } = job;
  const paid = deliveredPaymentSummary(job);
  const amountLine = (key: AmountKey, amount: Money, classText = ""): void => {
    if (amount > 0) textLine(translateWith(key, { amount: formatMoney(currency, amount) }), classText);
  };
  return [
    ...rowWhen(rules.isOpen, "delivery.deliveryJobs.paymentMethod", () =>
      line(() => {
        plainSpan(() => text(jobPaymentText(shown.info)));
        const edit = withFieldId("DeliveryJobDetails.changePaymentMethod", env.askPaymentMethod);
        if (rules.canChangePayment) iconOnlyButton(edit, iconEdit, translateText("generic.edit"));
      }),
    ),
    ...row("delivery.deliveryJobs.paymentDue", () => figure(() => text(formatMoney(currency, paymentDue)))),
    ...(paid && paid.totalPaid > 0
      ? row("delivery.deliveryJobs.paidOnDelivery", () => {
          amountLine("views.incomingOrderDetails.paymentSummary.cash", paid.paidInCash);
          amountLine("views.incomingOrderDetails.paymentSummary.card", paid.paidByCard);
          amountLine("delivery.deliveryJobs.underpaid", paid.stillDue, "u-color-error");
          amountLine("delivery.deliveryJobs.overpaid", additiveNegate(paid.stillDue), "u-color-warning");
        })
      : []),
    ...row("delivery.deliveryJobs.value", () => text(value === undefined ? "-" : formatMoney(currency, value))),
  ];
}
type AmountKey =
  | `views.incomingOrderDetails.paymentSummary.${"card" | "cash"}`
  | `delivery.deliveryJobs.${"overpaid" | "underpaid"}`;

/** What is known of a job, with what can be done about it. */
export function jobFacts(env: JobFactsEnv, shown: ShownJob, rules: JobPageRules): Rows {
  const facts: Facts = { env, shown, job: shown.info.deliveryJob, rules };
  return [tripRow, whoRows, orderRow, timeRows, customerRows, paymentRows].flatMap((rows) => rows(facts));
}
