import { onCleanup } from "../../../core/environment.ts";
import type { Result } from "../../../core/result.ts";
import { equal } from "../../../core/schema.ts";
import type { Task } from "../../../core/task.ts";
import type { TimerHandle } from "../../../core/timer.ts";
import { asyncRequestEach, requestResult } from "../../../fennic/asyncRequest.ts";
import { combine, forEachDyn, uniqDynBy } from "../../../fennic/dynamic.ts";
import type { Dynamic } from "../../../fennic/dynamic.ts";
import { newRef } from "../../../fennic/ref.ts";
import { GetAddressInfoRequest } from "../../../model/checkout/checkoutCalls.ts";
import type { GetAddressInfoResponse } from "../../../model/checkout/checkoutCalls.ts";
import type { Coordinates } from "../../../model/places.ts";
import type { Session } from "../../session.ts";
import type { DeliveryForm } from "./deliveryForm.ts";

interface Place {
  readonly coordinates: Coordinates;
  /** From the restaurant, in metres. */
  readonly distance: number;
  /** Absent outside all delivery zones. */
  readonly zone: string | undefined;
}
type Answer = Result<GetAddressInfoResponse, string>;

function placeOf(answer: Answer): Place | "Unknown" {
  if (!answer.ok) return "Unknown";
  const { coordinates, deliveryInfo, distance } = answer.value;
  if (!coordinates || distance === undefined) return "Unknown";
  return { coordinates, distance, zone: deliveryInfo?.zoneName };
}

export interface PlaceLookup {
  /** Absent while the backend is being asked. */
  readonly answer: Dynamic<Answer | undefined>;
  /** What to show. With each key the backend is asked anew: what it said before stays until it answers, or is late. */
  readonly place: Dynamic<Place | "Unknown" | undefined>;
  readonly askAgain: () => void;
}
const late = 1000;

/** Where the address is that is being entered. */
export function lookUpPlace(
  { backend, timer }: Pick<Session, "backend" | "timer">,
  { fields: { city, restaurant, street, streetNumber } }: DeliveryForm,
): PlaceLookup {
  const address = combine(
    city.editRef.dynamic,
    street.editRef.dynamic,
    streetNumber.editRef.dynamic,
    (town, road, number) => ({ city: town, street: road, streetNumber: number }),
  );
  const request = combine(address, restaurant.dynamic, (where, restaurantId): GetAddressInfoRequest => {
    return { address: where, restaurantId, source: "VEKNewDelivery" };
  });
  const turns = newRef(0);
  const changed = uniqDynBy((before, now) => equal(GetAddressInfoRequest, before, now), request);
  const tasks = combine(changed, turns.dynamic, (asked): Task<Answer> => {
    return (signal) => backend.getAddressInfo(asked, signal);
  });
  const answer = asyncRequestEach(tasks).map(requestResult);

  const place = newRef<Place | "Unknown" | undefined>(undefined);
  let waiting: TimerHandle | undefined;
  function stopWaiting(): void {
    if (waiting !== undefined) timer.cancelTimeout(waiting);
    waiting = undefined;
  }
  forEachDyn((now) => {
    if (!now) waiting ??= timer.setTimeout(late, () => place.write("Unknown"));
    else {
      stopWaiting();
      place.write(placeOf(now));
    }
  }, answer);
  onCleanup(stopWaiting);
  return { answer, place: place.dynamic, askAgain: () => turns.modify((turn) => turn + 1) };
}
