import { json, unit } from "../../core/containers.ts";
import { array, bool, int, optional, record, sum, string } from "../../core/schema.ts";
import type { Schema, SumOf, TypeOf } from "../../core/schema.ts";
import { intMap, stringKey, textMap } from "../../core/sortedMap.ts";
import { RestaurantId, secret } from "../ids.ts";

const takeawayConnectionSettings = record({
  /** The relay service. */
  moraineAddress: string,
  /** The portal's gateway. */
  takeawayAddress: string,
  // Where the portal's terminal app finds this program.
  tconnectHost: string,
  tconnectPort: int,
});
export interface TakeawayConnectionSettings extends TypeOf<typeof takeawayConnectionSettings> {}
export const TakeawayConnectionSettings: Schema<TakeawayConnectionSettings> = takeawayConnectionSettings;

const liveOrdersRestaurantSettings = record({ enabled: bool, name: string });
export interface LiveOrdersRestaurantSettings extends TypeOf<typeof liveOrdersRestaurantSettings> {}
export const LiveOrdersRestaurantSettings: Schema<LiveOrdersRestaurantSettings> = liveOrdersRestaurantSettings;

const liveOrdersConfiguration = record({ enabled: intMap(RestaurantId, LiveOrdersRestaurantSettings) });
export interface LiveOrdersConfiguration extends TypeOf<typeof liveOrdersConfiguration> {}
export const LiveOrdersConfiguration: Schema<LiveOrdersConfiguration> = liveOrdersConfiguration;

const liveOrdersCredentials = record({ password: secret(string), username: string });
export interface LiveOrdersCredentials extends TypeOf<typeof liveOrdersCredentials> {}
export const LiveOrdersCredentials: Schema<LiveOrdersCredentials> = liveOrdersCredentials;

const legacyLiveOrdersConfiguration = record({
  credentials: intMap(RestaurantId, LiveOrdersCredentials),
  simulateLoginRateLimit: optional(bool),
});
/** What the first version stored; only its restaurants are taken over. */
export interface LegacyLiveOrdersConfiguration extends TypeOf<typeof legacyLiveOrdersConfiguration> {}
export const LegacyLiveOrdersConfiguration: Schema<LegacyLiveOrdersConfiguration> = legacyLiveOrdersConfiguration;

/** Names and values are the portal client's own. */
export const LiveOrdersTokens = textMap(stringKey, secret(string));
export type LiveOrdersTokens = TypeOf<typeof LiveOrdersTokens>;

const upsertTakeawayOrders = record({ orders: array(json), restaurant: json, restaurantId: RestaurantId });
/** Hands the portal's orders on as they came. */
export interface UpsertTakeawayOrders extends TypeOf<typeof upsertTakeawayOrders> {}
export const UpsertTakeawayOrders: Schema<UpsertTakeawayOrders> = upsertTakeawayOrders;

export const GetEnabledIntegrationsRequest = unit;
export type GetEnabledIntegrationsRequest = TypeOf<typeof GetEnabledIntegrationsRequest>;

const getEnabledIntegrationsResponse = sum({ GetEnabledIntegrationsResponse: { takeaway: bool } });
export type GetEnabledIntegrationsResponse = SumOf<typeof getEnabledIntegrationsResponse>;
export const GetEnabledIntegrationsResponse: Schema<GetEnabledIntegrationsResponse> = getEnabledIntegrationsResponse;
