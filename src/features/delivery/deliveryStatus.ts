import type { PlainKey } from "../../i18n/keys.ts";
import { translateText } from "../../i18n/texts.ts";
import type { DeliveryPaymentMethod, DeliveryStatus, TripStatus } from "../../model/delivery/deliveryJob.ts";
import type { Status } from "../../ui/status.ts";
import { latenessLevel } from "./lateness.ts";
import type { LatenessLevel } from "./lateness.ts";

interface Shown {
  readonly label: PlainKey;
  readonly kind: Status;
}

const deliveryStatuses = {
  Awaiting: { label: "_core_types.delivery.deliveryJobs.statuses.awaiting", kind: "StatusWaiting" },
  InDelivery: { label: "_core_types.delivery.deliveryJobs.statuses.inDelivery", kind: "StatusProgress" },
  Delivered: { label: "_core_types.delivery.deliveryJobs.statuses.delivered", kind: "StatusSuccess" },
  NotDelivered: { label: "_core_types.delivery.deliveryJobs.statuses.notDelivered", kind: "StatusError" },
  Cancelled: { label: "_core_types.delivery.deliveryJobs.statuses.cancelled", kind: "StatusMuted" },
} as const satisfies { readonly [T in DeliveryStatus["tag"]]: Shown };

export const deliveryStatusLabel = ({ tag }: Pick<DeliveryStatus, "tag">): string =>
  translateText(deliveryStatuses[tag].label);
export const deliveryStatusKind = ({ tag }: DeliveryStatus): Status => deliveryStatuses[tag].kind;

// A cancelled trip shows as an error, a cancelled job does not.
const tripStatuses = {
  New: { label: "delivery.trips.statuses.new", kind: "StatusWaiting" },
  InProgress: { label: "delivery.trips.statuses.inProgress", kind: "StatusProgress" },
  Finished: { label: "delivery.trips.statuses.finished", kind: "StatusSuccess" },
  Cancelled: { label: "delivery.trips.statuses.cancelled", kind: "StatusError" },
} as const satisfies { readonly [T in TripStatus]: Shown };

export const tripStatusLabel = (status: TripStatus): string => translateText(tripStatuses[status].label);
export const tripStatusKind = (status: TripStatus): Status => tripStatuses[status].kind;

const latenessLevels = {
  OnTime: { kind: "StatusSuccess", colour: "" },
  Warning: { kind: "StatusWaiting", colour: "u-color-warning" },
  Alert: { kind: "StatusError", colour: "u-color-error" },
} as const satisfies { readonly [L in LatenessLevel]: { readonly kind: Status; readonly colour: string } };

export const latenessStatusKind = (level: LatenessLevel): Status => latenessLevels[level].kind;
/** The class for what tells of so many minutes left; empty while there is time enough. */
export const jobLatenessColorClass = (status: DeliveryStatus, minutesLeft: number): string =>
  latenessLevels[latenessLevel(status, minutesLeft)].colour;

const paymentMethods = {
  Cash: "order.paymentMethodShort.cash",
  Card: "order.paymentMethodShort.card",
  BankTransfer: "order.paymentMethodShort.bankTransfer",
  Mixed: "order.paymentMethodShort.mixed",
} as const satisfies { readonly [T in DeliveryPaymentMethod["tag"]]: PlainKey };

export const deliveryPaymentMethodShortLabel = ({ tag }: Pick<DeliveryPaymentMethod, "tag">): string =>
  translateText(paymentMethods[tag]);
/** Without a method the delivery has been paid for before. */
export const optionalPaymentMethodLabel = (method: DeliveryPaymentMethod | undefined): string =>
  method ? deliveryPaymentMethodShortLabel(method) : translateText("delivery.deliveryJobs.paymentMethodName.paid");
