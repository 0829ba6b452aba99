import "../delivery.css";
import type { TZLabel } from "../../../core/localDateTime.ts";
import { text } from "../../../fennic/dom/builder.ts";
import { translateText } from "../../../i18n/texts.ts";
import type { DeliveryJob, DeliveryJobInfo, DeliveryStatus } from "../../../model/delivery/deliveryJob.ts";
import { titledIcon } from "../../../ui/icon.ts";
import { iconAccessTime, iconCancel, iconCheck, iconClose, iconLocationOn } from "../../../ui/icons.ts";
import type { Icon } from "../../../ui/icons.ts";
import { deliveryStatusLabel } from "../deliveryStatus.ts";
import { jobTimeAndAddressText } from "../jobTexts.ts";

/** Marks a time at which the customer wants the delivery, neither earlier nor later. */
export const exactTimeIcon = (): void =>
  titledIcon(iconAccessTime, translateText("order.attributes.requestedFulfillmentTime2"));

const statusIcons = {
  Awaiting: [iconLocationOn, ""],
  InDelivery: [iconLocationOn, ""],
  Delivered: [iconCheck, "u-color-success"],
  NotDelivered: [iconClose, "u-color-error"],
  Cancelled: [iconCancel, "u-text-muted"],
} as const satisfies { readonly [T in DeliveryStatus["tag"]]: readonly [Icon, string] };

/** For a line of text; lists have the kit's status icon. */
function jobStatusIcon({ status }: DeliveryJob): void {
  const [shown, colour] = statusIcons[status.tag];
  titledIcon(shown, deliveryStatusLabel(status), colour);
}

/** "✓ 17:35, 31-147 Kraków, Długa 5" */
export function jobSummaryLine(tz: TZLabel, job: DeliveryJobInfo): void {
  jobStatusIcon(job.deliveryJob);
  if (job.deliveryJob.deliveryAtExactTime) exactTimeIcon();
  text(jobTimeAndAddressText(tz, job));
}
