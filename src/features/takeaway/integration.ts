/*
 * Chooses between two ways to the takeaway portal and wires both into one record of live values.
 * If any restaurant has live orders, the portal's own client serves them; otherwise a desktop asks
 * the backend whether the account has the relay. That answer opens the gate for the stored
 * settings, and the first settings to pass it load and start the relay's supervisor. Background
 * work is tied to the scope in which the integration is set up, and ends with it.
 */
import { runCleanupScope } from "../../core/environment.ts";
import { equal } from "../../core/schema.ts";
import { abortable, runLoggingFailure, scopedTasks } from "../../core/task.ts";
import { keepTrying } from "../../core/timer.ts";
import { combine, constDyn, dynChanges, forEachDyn, holdUniqDynBy } from "../../fennic/dynamic.ts";
import type { Dynamic } from "../../fennic/dynamic.ts";
import { subscribeEvent } from "../../fennic/event.ts";
import { newRef } from "../../fennic/ref.ts";
import { currentLocale } from "../../i18n/locale.ts";
import { LiveOrdersConfiguration } from "../../model/takeaway/takeawayRecords.ts";
import type { TakeawayConnectionSettings } from "../../model/takeaway/takeawayRecords.ts";
import { connectionStatusKind } from "./connectionState.ts";
import type { ConnectionStatus } from "./connectionState.ts";
import { isDesktopPlatform } from "./integrationRecord.ts";
import type {
  TakeawayIntegration,
  TakeawayIntegrationEnv,
  TakeawayIntegrationState,
  TConnectRestaurant,
} from "./integrationRecord.ts";
import { openConnectionSettings, openLiveOrdersConfiguration } from "./integrationSettings.ts";
import { startLiveOrdersClient } from "./liveOrdersClient.ts";
import { liveOrdersStatusKind } from "./liveOrdersStatus.ts";

/** The pieces that are no name with an identifier are left out. */
export function parseTConnectRestaurants(text: string | null | undefined): readonly TConnectRestaurant[] {
  // Missing text becomes one empty piece, which has no identifier and so gives an empty list.
  return (text ?? "").split("|").flatMap((piece) => {
    // `more` catches surplus parts: "Bistro:aaa" is kept, while "x:y:z" is dropped because z is
    // left over.
    const [name, uuid, ...more] = piece.split(":");
    return name === undefined || uuid === undefined || more.length > 0 ? [] : { name, uuid };
  });
}

/**
 * Stands in until the supervisor runs, so that readers have something to follow from the start.
 */
const noRelay: Omit<ConnectionStatus, "forceReconnect"> = {
  current: constDyn(undefined),
  failure: constDyn(undefined),
};

/** Runs the relay from the first settings on. */
function startRelay(
  { webSocketBridge: bridge, timer, config, backend }: TakeawayIntegrationEnv,
  settings: Dynamic<TakeawayConnectionSettings | undefined>,
  tconnectIds: Dynamic<readonly string[]>,
): ConnectionStatus {
  const { appVersion, securityPolicy } = config;
  // Put together once, so the relay keeps this session's token and locale for as long as it runs.
  const authData = { appVersion, securityPolicy, locale: currentLocale(), authToken: backend.authToken };
  const forceReconnect = newRef(0);
  const relay = newRef(noRelay);
  const start = scopedTasks();
  // Later changes reach the running supervisor through `settings` itself. Without this flag each
  // of them would start another one. It is set before the loading begins, because settings may
  // change while that is still going on.
  let hasStarted = false;
  forEachDyn((wanted) => {
    if (!wanted || !bridge || hasStarted) return;
    hasStarted = true;
    start(async (signal) => {
      const load = () => abortable(import("./relay/supervisor.ts"), signal); // only some restaurants need it
      const { superviseTakeawayConnections } = await keepTrying(timer, load, signal);
      const input = { bridge, timer, settings, tconnectIds, authData, forceReconnect };
      // The supervisor's cleanups are gathered in a scope of their own, as it starts only after
      // the loading. The abort of the task's signal then runs them.
      const [running, end] = runCleanupScope(() => superviseTakeawayConnections(input));
      signal.addEventListener("abort", end);
      relay.write(running);
    });
  }, settings);
  return {
    current: relay.dynamic.bind(({ current }) => current),
    failure: relay.dynamic.bind(({ failure }) => failure),
    forceReconnect,
  };
}

/** Whether the account has the relay. A terminal may start long before its network. */
const isRelayEnabled = ({ backend, timer }: TakeawayIntegrationEnv, signal: AbortSignal): Promise<boolean> =>
  keepTrying(
    timer,
    async (running) => {
      // A failed answer comes back as a value, so it is turned into an exception to make
      // `keepTrying` ask again. A plain "no" is returned and ends the asking.
      const answer = await backend.getEnabledIntegrations(undefined, running);
      if (answer.ok) return answer.value.takeaway;
      throw new Error(`Failed to fetch pyszne integration config: ${answer.error}`);
    },
    signal,
  );

/** Connects the restaurants to the takeaway portal, in the way that they are set up for, until the scope ends. */
export function initTakeawayIntegration(env: TakeawayIntegrationEnv): TakeawayIntegration {
  const { storage, restaurants, trackEvent, getTConnectRestaurants, liveOrdersClient } = env;
  const { environment, platform } = env.config;
  const isDesktop = isDesktopPlatform(platform);
  // One restaurant with live orders is enough to rule out the relay for all of them.
  const hasLiveOrders = restaurants.some((one) => one.vekTakeawayViaLiveOrdersEnabled);
  const configuration = openConnectionSettings(storage);
  const liveOrdersConfiguration = openLiveOrdersConfiguration(storage, restaurants);
  const enabled = newRef<TakeawayIntegrationState>(hasLiveOrders ? "EnabledByRestaurant" : "Disabled");
  const tconnectIds = newRef<readonly string[]>([]);
  const readTConnectRestaurants = async () => parseTConnectRestaurants(await getTConnectRestaurants());

  if (isDesktop && !hasLiveOrders) {
    const start = scopedTasks();
    start(async (signal) => {
      // A "no" leaves the state at "Disabled".
      if (await isRelayEnabled(env, signal)) enabled.write("Enabled");
    });
    // A task of its own, so a failure to read the terminal app's restaurants is logged and doesn't
    // keep the relay from being enabled.
    start((signal) =>
      runLoggingFailure(async () => {
        const known = await abortable(readTConnectRestaurants(), signal);
        tconnectIds.write(known.map(({ uuid }) => uuid));
      }, signal),
    );
  }
  // Holds the stored settings back until the account is known to have the relay. Passing them on
  // directly would connect accounts without it.
  const relaySettings = combine(enabled.dynamic, configuration.dynamic, (state, settings) =>
    state === "Enabled" ? settings : undefined,
  );
  const connectionStatus = startRelay(env, relaySettings, tconnectIds.dynamic);

  subscribeEvent((changed) => {
    for (const [restaurantId, one] of changed.enabled) {
      trackEvent("vek:takeawayLiveOrders:configFilled", [
        ["restaurantId", restaurantId],
        ["enabled", one.enabled],
        ["restaurantName", one.name],
      ]);
    }
  }, dynChanges(liveOrdersConfiguration.dynamic));
  // Restaurants may still be stored from a time when they had live orders. If none has them now,
  // the client is given an empty map.
  const served = liveOrdersConfiguration.dynamic.map((stored) => (hasLiveOrders ? stored : { enabled: new Map() }));
  // Values that are equal in content are held back, so writing the same configuration again
  // doesn't reach the client.
  const liveOrdersConnectionState = isDesktop
    ? startLiveOrdersClient(
        env,
        holdUniqDynBy((a, b) => equal(LiveOrdersConfiguration, a, b), served),
      )
    : constDyn(new Map());

  // The relay's indicator looks at the stored settings, not at the gated ones. Settings that are
  // stored while the relay is disabled therefore show as an error.
  return {
    environment,
    platform,
    restaurants,
    enabled: enabled.dynamic,
    configuration,
    connectionStatus,
    statusIndicator: combine(configuration.dynamic, connectionStatus.current, connectionStatusKind),
    readTConnectRestaurants,
    liveOrdersConfiguration,
    liveOrdersConnectionState,
    liveOrdersStatusIndicator: liveOrdersConnectionState.map((state) => [...state.values()].map(liveOrdersStatusKind)),
    logIn: (restaurantId) => liveOrdersClient?.login(restaurantId),
  };
}
