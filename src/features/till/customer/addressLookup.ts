import { equal, optional } from "../../../core/schema.ts";
import { abortable } from "../../../core/task.ts";
import type { Task } from "../../../core/task.ts";
import { withTimeout } from "../../../core/timer.ts";
import { asyncRequest } from "../../../fennic/asyncRequest.ts";
import { holdUniqDynBy } from "../../../fennic/dynamic.ts";
import type { Dynamic } from "../../../fennic/dynamic.ts";
import { StreetAddress } from "../../../model/checkout/checkoutCalls.ts";
import type { GetAddressInfoResponse } from "../../../model/checkout/checkoutCalls.ts";
import type { RestaurantId } from "../../../model/ids.ts";
import type { Session } from "../../session.ts";

const given = optional(StreetAddress);
/** Changes only when another address stands there, or none any more. */
export const uniqueAddress = (address: Dynamic<StreetAddress | undefined>): Dynamic<StreetAddress | undefined> =>
  holdUniqDynBy((a, b) => equal(given, a, b), address);

/** The order waits while an address is being looked up. */
const longestWait = 8000;

export type AddressLookup =
  | { readonly tag: "NotRequested" | "Loading" | "Failed" }
  | { readonly tag: "Done"; readonly contents: GetAddressInfoResponse };

/** Where the address is, and what delivery there costs. */
export function lookUpAddress(
  { backend, timer }: Pick<Session, "backend" | "timer">,
  restaurantId: RestaurantId,
  address: Dynamic<StreetAddress | undefined>,
): Dynamic<AddressLookup> {
  const lookUp =
    (wanted: StreetAddress): Task<AddressLookup> =>
    async (signal) => {
      await abortable(Promise.resolve(), signal); // an address that was searched for is written field by field
      const request = { address: wanted, restaurantId, source: "VEKNewOrder" } as const;
      const answer = await withTimeout(timer, longestWait, (own) => backend.getAddressInfo(request, own), signal);
      return answer?.ok ? { tag: "Done", contents: answer.value } : { tag: "Failed" };
    };
  return asyncRequest(address.map((wanted) => wanted && lookUp(wanted))).map((state) => {
    if (state.tag === "RequestDone") return state.contents;
    return { tag: state.tag === "RequestPending" ? "Loading" : "NotRequested" };
  });
}
