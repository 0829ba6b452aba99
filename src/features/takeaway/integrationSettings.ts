/*
 * Opens the stored settings of both ways to the portal: the relay's addresses, the restaurants
 * served by live orders, and the live-orders client's tokens. The first two are refs kept in the
 * person's storage. The tokens live in the protected storage, and opening them first moves over a
 * readable copy if there is one. What older versions stored is taken over at opening, so callers
 * deal with the present form only.
 */
import { readJsonText, writeJsonText } from "../../core/jsonText.ts";
import { SortedMap } from "../../core/sortedMap.ts";
import { readStorageItemMaybe } from "../../core/storage.ts";
import type { Storage } from "../../core/storage.ts";
import type { Environment } from "../../device/appConfig.ts";
import type { ProtectedStorage } from "../../device/protectedStorage.ts";
import { persistentRef } from "../../fennic/persistent.ts";
import type { Ref } from "../../fennic/ref.ts";
import { deployment } from "../../model/deployment.ts";
import { RestaurantId } from "../../model/ids.ts";
import type { RestaurantInfo } from "../../model/staff/staffInfo.ts";
import { userItems } from "../../model/storedItems.ts";
import { LiveOrdersTokens } from "../../model/takeaway/takeawayRecords.ts";
import type { LiveOrdersConfiguration, TakeawayConnectionSettings } from "../../model/takeaway/takeawayRecords.ts";

/** Offered where nothing is stored yet. */
export function defaultConnectionSettings(environment: Environment): TakeawayConnectionSettings {
  // The two addresses follow different rules. An environment that is neither local nor production
  // gets its deployed relay but a portal gateway on this machine.
  const isLocal = environment === "development" || environment === "test";
  return {
    tconnectHost: "127.0.0.1",
    tconnectPort: 12345,
    moraineAddress: isLocal ? "ws://127.0.0.1:8442" : deployment.relayUrls[environment],
    takeawayAddress: environment === "production" ? deployment.portalGatewayUrl : "ws://127.0.0.1:12346",
  };
}

export const openConnectionSettings = (storage: Storage): Ref<TakeawayConnectionSettings | undefined> =>
  persistentRef(userItems["takeawayIntegration:configuration"], storage);

type Named = Pick<RestaurantInfo, "id" | "name">;
/**
 * A restaurant that was set up earlier may not be among the present ones; it then gets an empty
 * name instead of being dropped.
 */
const restaurantName = (restaurants: readonly Named[], id: RestaurantId): string =>
  restaurants.find((one) => one.id === id)?.name ?? "";

/** Takes over the restaurants that the first version had set up. Their passwords stay where they are, never copied. */
export function openLiveOrdersConfiguration(
  storage: Storage,
  restaurants: readonly Named[],
): Ref<LiveOrdersConfiguration> {
  const legacy = readStorageItemMaybe(userItems["takeawayIntegration:liveOrdersConfiguration"], storage);
  // Only the keys of the old credentials are read. Credentials for 5 and 7 become two enabled
  // entries, and no old record gives an empty list.
  const enabled = [...(legacy?.credentials.keys() ?? [])].map(
    (id) => [id, { enabled: true, name: restaurantName(restaurants, id) }] as const,
  );
  // This is just the starting value for the newer item; the old record is not changed here.
  const initial = { enabled: new SortedMap(RestaurantId, enabled) };
  return persistentRef({ ...userItems["takeawayIntegration:liveOrdersConfigurationV2"], initial }, storage);
}

/**
 * Both storages use the same key, so moving the tokens changes where they are kept but not what
 * they are called.
 */
const { key: tokensKey } = userItems["takeawayIntegration:liveOrdersTokens"];

/** The live-orders client's tokens. An earlier version kept them readable in the person's storage: they move. */
export function openLiveOrdersTokens(storage: Storage, protectedStorage: ProtectedStorage) {
  async function load(): Promise<LiveOrdersTokens> {
    const plain = storage.getRawItem(tokensKey);
    let held = await protectedStorage.read(tokensKey);
    if (plain !== undefined) {
      // A value that is already protected wins over the readable one. The write is awaited before
      // the removal, so if it fails, the readable copy is still there for the next start.
      if (held === undefined) await protectedStorage.write(tokensKey, (held = plain));
      storage.removeRawItem(tokensKey);
    }
    // Nothing stored is read as an empty record. Text that doesn't fit the schema also gives no
    // tokens, without an exception.
    const tokens = readJsonText(LiveOrdersTokens, held ?? "{}", true);
    return tokens.ok ? tokens.value : new Map();
  }
  // Loading begins as soon as the tokens are opened, not when somebody first asks. Failures are
  // caught here, so `stored` resolves in any case and `store` can wait for it without failing on
  // an old error.
  const stored = load().catch((error: unknown): LiveOrdersTokens => {
    console.error("The tokens of the live orders can't be read", error);
    return new Map();
  });
  return {
    stored,
    async store(tokens: LiveOrdersTokens): Promise<void> {
      await stored; // else an old value that is still being moved would replace them
      await protectedStorage.write(tokensKey, writeJsonText(LiveOrdersTokens, tokens));
    },
  };
}
