import { json, pair } from "../core/containers.ts";
import { array, enumeration, int, newtype, optional, sum, text } from "../core/schema.ts";
import type { JsonObject, Schema, SumOf, TypeOf } from "../core/schema.ts";

/** Chosen by the client, unique within it. */
export const SubscriptionId = newtype("SubscriptionId", text);
export type SubscriptionId = TypeOf<typeof SubscriptionId>;

/** The server's name for what a subscription has received so far. */
export const Version = newtype("Version", text);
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
  Authenticate: { headers: array(pair(text, text)) },
  Ping: { payload: text },
  HeartbeatResponse: [],
  /** `since` is absent until the first update has come. */
  SubscribeLiveQuery: { id: SubscriptionId, query: LiveQueryType, since: optional(Version) },
  UnsubscribeLiveQuery: { id: SubscriptionId },
  Sync: { id: SubscriptionId, syncId: text },
  SyncAll: { syncId: text },
});
export type LiveQueryClientMessage = SumOf<typeof clientMessage>;
export const LiveQueryClientMessage: Schema<LiveQueryClientMessage> = clientMessage;

const liveQueryError = sum({
  GenericError: { msg: text },
  UpdateError: { id: SubscriptionId, msg: text },
  ClientError: { msg: text },
});
export type LiveQueryError = SumOf<typeof liveQueryError>;
export const LiveQueryError: Schema<LiveQueryError> = liveQueryError;

const serverMessage = sum({
  AuthenticationOk: [],
  Pong: { payload: text },
  Heartbeat: [],
  KeepaliveInterval: { pingIntervalSeconds: int, pongTimeoutSeconds: int },
  SubscriptionOk: { id: SubscriptionId },
  UnsubscriptionOk: { id: SubscriptionId },
  Update: { id: SubscriptionId, value: json, version: Version },
  SyncOk: { syncId: text },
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
