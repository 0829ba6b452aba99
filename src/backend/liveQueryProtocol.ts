import { json, pair } from "../core/containers.ts";
import { array, enumeration, int, newtype, optional, sum, string } from "../core/schema.ts";
import type { JsonObject, Schema, SumOf, TypeOf } from "../core/schema.ts";

/** Chosen by the client, unique within it. */
export const SubscriptionId = newtype("SubscriptionId", string);
export type SubscriptionId = TypeOf<typeof SubscriptionId>;

/** The server's name for what a subscription has received so far. */
export const Version = newtype("Version", string);
export type Version = TypeOf<typeof Version>;

export const LiveQueryType = enumeration([
  "Orders",
  "Deliveries",
  "KdsSettings",
  "Menus",
  "ServingLocations",
  "ExternalCourierJobs",
  "DriverLocations",
  "PrintJobsStatus",
]);
export type LiveQueryType = TypeOf<typeof LiveQueryType>;

const clientMessage = sum({
  Authenticate: { headers: array(pair(string, string)) },
  Ping: { payload: string },
  HeartbeatResponse: [],
  /** `since` is absent until the first update has come. */
  SubscribeLiveQuery: { id: SubscriptionId, query: LiveQueryType, since: optional(Version) },
  UnsubscribeLiveQuery: { id: SubscriptionId },
  Sync: { id: SubscriptionId, syncId: string },
  SyncAll: { syncId: string },
});
export type LiveQueryClientMessage = SumOf<typeof clientMessage>;
export const LiveQueryClientMessage: Schema<LiveQueryClientMessage> = clientMessage;

const liveQueryError = sum({
  GenericError: { msg: string },
  UpdateError: { id: SubscriptionId, msg: string },
  ClientError: { msg: string },
});
export type LiveQueryError = SumOf<typeof liveQueryError>;
export const LiveQueryError: Schema<LiveQueryError> = liveQueryError;

const serverMessage = sum({
  AuthenticationOk: [],
  Pong: { payload: string },
  Heartbeat: [],
  KeepaliveInterval: { pingIntervalSeconds: int, pongTimeoutSeconds: int },
  SubscriptionOk: { id: SubscriptionId },
  UnsubscriptionOk: { id: SubscriptionId },
  Update: { id: SubscriptionId, value: json, version: Version },
  SyncOk: { syncId: string },
  Error: { error: LiveQueryError },
});
export type LiveQueryServerMessage = SumOf<typeof serverMessage>;
export const LiveQueryServerMessage: Schema<LiveQueryServerMessage> = serverMessage;

/** The text of a frame: unlike other JSON it starts with the tag. */
export function writeFrame<M extends { readonly tag: string }>(schema: Schema<M>, message: M): string {
  const { tag, ...held } = schema.encode(message) as JsonObject;
  return JSON.stringify({ tag, ...held });
}

/** The socket's address without its path. */
export const liveQueryBase = (url: string): string => url.replace(/^http/, "ws");
export const liveQueryPath = "/api/v1/vek/ws";
