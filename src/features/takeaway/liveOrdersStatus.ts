import type { RestaurantId } from "../../model/ids.ts";
import type { Status } from "../../ui/status.ts";

const kinds = {
  Idle: "StatusNeutral",
  LoginWaiting: "StatusError",
  ReconnectWaiting: "StatusError",
  Connecting: "StatusError",
  Connected: "StatusSuccess",
  Disconnected: "StatusError",
  InvalidCredentials: "StatusError",
  Stopped: "StatusNeutral",
} as const satisfies { readonly [status: string]: Status };
export type LiveOrdersStatus = keyof typeof kinds;
export const allLiveOrdersStatuses = Object.keys(kinds) as readonly LiveOrdersStatus[];

/** How the portal's client stands with one restaurant, and what the portal calls it. */
export interface LiveOrdersRestaurantStatus {
  readonly status: LiveOrdersStatus;
  readonly takeawayRestaurantId: string | undefined;
  readonly takeawayRestaurantName: string | undefined;
}
/** Only restaurants that the client has reported. */
export type LiveOrdersConnectionState = ReadonlyMap<RestaurantId, LiveOrdersRestaurantStatus>;

export const liveOrdersStatusKind = ({ status }: LiveOrdersRestaurantStatus): Status => kinds[status];
