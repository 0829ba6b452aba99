import { hasGivenUp } from "../../model/delivery/externalCourier.ts";
import type { ExternalCourierJob, ExternalCourierProvider } from "../../model/delivery/externalCourier.ts";

/** Whether the courier has been booked; before that there are only offers. */
export const isPastEstimate = ({ courier }: ExternalCourierJob): boolean => courier.info.state.tag !== "Estimate";

export function canChangeExternalCourier(job: ExternalCourierJob): boolean {
  const { cancellable, state } = job.courier.info;
  return state.tag === "Accepted" ? cancellable === "Cancellable" : !isPastEstimate(job) || hasGivenUp(job);
}

const icons: { readonly [P in ExternalCourierProvider]: string } = {
  WoltDrive: "dist/external_integration_icons/Wolt.svg",
  GlovoOnDemand: "dist/external_integration_icons/Glovo.svg",
  Unknown: "",
};
/** The address of the provider's picture; empty when there is none. */
export const courierProviderIcon = (provider: ExternalCourierProvider): string => icons[provider];
