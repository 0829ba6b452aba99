import { expect, test } from "vitest";
import { decodeJsonValue } from "../../core/jsonText.ts";
import { unsafeDecode } from "../../core/schema.ts";
import type { Any, Json } from "../../core/schema.ts";
import {
  GetEnabledIntegrationsRequest,
  GetEnabledIntegrationsResponse,
  LegacyLiveOrdersConfiguration,
  LiveOrdersConfiguration,
  LiveOrdersTokens,
  TakeawayConnectionSettings,
  UpsertTakeawayOrders,
} from "./takeawayRecords.ts";

const stored = { credentials: { 5: { password: "secret", username: "bistro" } }, simulateLoginRateLimit: null };

test.each<readonly [Any, Json]>([
  [GetEnabledIntegrationsRequest, []],
  [GetEnabledIntegrationsResponse, { tag: "GetEnabledIntegrationsResponse", takeaway: true }],
  [LiveOrdersConfiguration, { enabled: { 5: { enabled: true, name: "Pizza" }, 12: { enabled: false, name: "" } } }],
  [LegacyLiveOrdersConfiguration, stored],
  [LiveOrdersTokens, { access: "abc" }],
  [UpsertTakeawayOrders, { orders: [{ id: "1" }, null], restaurant: { name: "Pizza" }, restaurantId: 5 }],
  [
    TakeawayConnectionSettings,
    {
      moraineAddress: "ws://127.0.0.1:8442",
      takeawayAddress: "ws://127.0.0.1:12346",
      tconnectHost: "127.0.0.1",
      tconnectPort: 12345,
    },
  ],
])("%# is written as it was read", (schema, json) => {
  expect(schema.encode(unsafeDecode(schema, json))).toEqual(json);
});

test.each<readonly [Any, Json, string]>([
  [GetEnabledIntegrationsResponse, { takeaway: true }, "Expected String"],
  [LiveOrdersConfiguration, { enabled: { pizza: {} } }, 'at .enabled: Invalid Int: "pizza"'],
])("%# is refused", (schema, json, error) => {
  expect(decodeJsonValue(schema, json)).toEqual({ ok: false, error });
});

test("the portal's passwords and tokens aren't shown", () => {
  const shown = [
    LegacyLiveOrdersConfiguration.show(unsafeDecode(LegacyLiveOrdersConfiguration, stored)),
    LiveOrdersTokens.show(unsafeDecode(LiveOrdersTokens, { access: "abc" })),
  ].join();
  expect(shown).toContain("bistro");
  expect(shown).not.toMatch(/secret|abc/);
});
