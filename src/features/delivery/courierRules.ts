import type { ExternalCourierJob, ExternalCourierProvider } from "../../model/delivery/externalCourier.ts";

/** Whether the courier has been booked; before that there are only offers. */
export const isPastEstimate = ({ courier }: ExternalCourierJob): boolean => courier.info.state.tag !== "Estimate";

export function canChangeExternalCourier({ courier }: ExternalCourierJob): boolean {
  const { cancellable, state } = courier.info;
  switch (state.tag) {
    case "Estimate":
    case "Rejected":
    case "Cancelled":
    case "Failed":
      return true;
    case "Accepted":
      return cancellable === "Cancellable";
    case "PickupStarted":
    case "InDelivery":
    case "Delivered":
    case "CancellationFailed":
      return false;
  }
}

const icons: { readonly [P in ExternalCourierProvider]: string } = {
  WoltDrive: "dist/external_integration_icons/Wolt.svg",
  GlovoOnDemand: "dist/external_integration_icons/Glovo.svg",
  Unknown: "",
};
/** The address of the provider's picture; empty when there is none. */
export const courierProviderIcon = (provider: ExternalCourierProvider): string => icons[provider];
