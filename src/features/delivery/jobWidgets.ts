import "./delivery.css";
import type { TZLabel } from "../../core/localDateTime.ts";
import { el, text } from "../../fennic/dom/builder.ts";
import { attr, withClass } from "../../fennic/dom/props.ts";
import { translateText } from "../../i18n/texts.ts";
import type { DeliveryJob, DeliveryJobInfo, DeliveryStatus } from "../../model/delivery/deliveryJob.ts";
import { iconWith } from "../../ui/icon.ts";
import { iconAccessTime, iconCancel, iconCheck, iconClose, iconLocationOn } from "../../ui/icons.ts";
import type { Icon } from "../../ui/icons.ts";
import { deliveryStatusLabel } from "./deliveryStatus.ts";
import { jobTimeAndAddressText } from "./jobTexts.ts";

/** An icon that stands for words of its own. */
export const titledIcon = (shown: Icon, title: string, classText = ""): void =>
  el("span", [attr("role", "img"), attr("title", title)], () =>
    iconWith([withClass(`md-18 u-va-middle ${classText}`)], shown),
  );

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
