import type { WebSocket } from "ws";
import type { LiveQueryType, SubscriptionId } from "../src/backend/liveQueryProtocol.ts";

export interface Subscription {
  readonly id: SubscriptionId;
  readonly query: LiveQueryType;
  /** The change of the world up to which it has been served. */
  since: number | undefined;
  /** Ends when all that is due has been sent: a rule may hold it back. */
  sending: Promise<void>;
}

/** A terminal's open connection for live data. */
export interface LiveConnection {
  readonly socket: WebSocket;
  /** The session's header, absent until the terminal has shown it. */
  authorization: string | undefined;
  readonly subscriptions: Map<SubscriptionId, Subscription>;
}
