import { translateText, translateWith } from "../../i18n/texts.ts";
import type { ExternalCourierInfo } from "../../model/delivery/externalCourier.ts";

/** Why a booked courier won't bring the order; none while all goes well. */
export function courierTroubleText({ providerName, state }: ExternalCourierInfo): string | undefined {
  const courierName = { courierName: providerName };
  switch (state.tag) {
    case "CancellationFailed":
      return translateWith("order.externalCourier.cancellationFailedContactProvider", courierName);
    case "Cancelled":
      return translateText("order.externalCourier.cancelled");
    case "Rejected":
      return translateWith("order.externalCourier.rejectedByProvider", courierName);
    case "Estimate":
    case "Accepted":
    case "PickupStarted":
    case "InDelivery":
    case "Delivered":
    case "Failed":
      return undefined;
  }
}
