import { encodeFormQuery } from "../../core/formQuery.ts";
import type { DeliveryJobInfo } from "../../model/delivery/deliveryJob.ts";
import { deployment } from "../../model/deployment.ts";
import type { DeliveryAddress } from "../../model/places.ts";
import { addressPlace } from "../../ui/mapDialog.ts";

type Pairs = readonly (readonly [name: string, value: string])[];

/** An outside page with the way there; on a phone it starts to guide at once. */
const directionsUrl = (isMobileDevice: boolean, way: Pairs): string => {
  const query: Pairs = way.length === 0 ? [] : [["api", "1"], ...way];
  const guide: Pairs = way.length > 0 && isMobileDevice ? [["dir_action", "navigate"]] : [];
  return `${deployment.directionsUrl}/maps/dir/?${encodeFormQuery([...query, ...guide])}`;
};

export const jobNavigationUrl = (isMobileDevice: boolean, address: DeliveryAddress): string =>
  directionsUrl(isMobileDevice, [["destination", addressPlace(address)]]);

const mostStops = 10;
/** The way through the next stops that are still to be done. */
export function tripNavigationUrl(
  isMobileDevice: boolean,
  { jobs }: { readonly jobs: readonly DeliveryJobInfo[] },
): string {
  const stops = jobs.flatMap(({ deliveryJob: { destination, status } }) =>
    (status.tag === "Awaiting" || status.tag === "InDelivery") && destination.address
      ? addressPlace(destination.address)
      : [],
  );
  const places = stops.slice(0, mostStops);
  const last = places.pop();
  if (last === undefined) return directionsUrl(isMobileDevice, []);
  return directionsUrl(isMobileDevice, [
    ["waypoints", places.join("|")],
    ["destination", last],
  ]);
}
