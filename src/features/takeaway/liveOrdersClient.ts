import { backendErrorText } from "../../backend/backendErrorText.ts";
import { services } from "../../backend/methods.ts";
import { callRpcService } from "../../backend/rpcService.ts";
import { onCleanup } from "../../core/environment.ts";
import type { Result } from "../../core/result.ts";
import { enumeration, equal, record, string, unsafeDecode } from "../../core/schema.ts";
import type { Json, JsonObject } from "../../core/schema.ts";
import { intMap, SortedMap } from "../../core/sortedMap.ts";
import { abortable, scopedTasks, startTask } from "../../core/task.ts";
import { forEachDyn, holdUniqDyn, holdUniqDynBy } from "../../fennic/dynamic.ts";
import type { Dynamic } from "../../fennic/dynamic.ts";
import { newRef } from "../../fennic/ref.ts";
import { deployment } from "../../model/deployment.ts";
import { RestaurantId } from "../../model/ids.ts";
import { LiveOrdersRestaurantSettings, LiveOrdersTokens } from "../../model/takeaway/takeawayRecords.ts";
import type { LiveOrdersConfiguration, UpsertTakeawayOrders } from "../../model/takeaway/takeawayRecords.ts";
import type { TakeawayIntegrationEnv } from "./integrationRecord.ts";
import { openLiveOrdersTokens } from "./integrationSettings.ts";
import { allLiveOrdersStatuses } from "./liveOrdersStatus.ts";
import type { LiveOrdersConnectionState, LiveOrdersRestaurantStatus } from "./liveOrdersStatus.ts";
import { LiveOrdersToConfirm, ordersToConfirm } from "./ordersToConfirm.ts";
import { retryOrLogError } from "./retryPolicy.ts";

const reportedStatus = record({
  status: enumeration(allLiveOrdersStatuses),
  takeawayRestaurantId: string,
  takeawayRestaurantName: string,
});
function readStatus(json: Json): LiveOrdersRestaurantStatus {
  const { status, takeawayRestaurantId, takeawayRestaurantName } = unsafeDecode(reportedStatus, json);
  return {
    status,
    takeawayRestaurantId: takeawayRestaurantId || undefined,
    takeawayRestaurantName: takeawayRestaurantName || undefined,
  };
}

/** Some clients name restaurants by numbers, others by texts. */
const idOf = (id: number | string): RestaurantId => RestaurantId(Number(id));
const restaurantSettings = intMap(RestaurantId, LiveOrdersRestaurantSettings);

const clientConfig = ({ config }: TakeawayIntegrationEnv): JsonObject => ({
  apiURL: config.overrideLiveOrdersApiUrl ?? deployment.liveOrdersApiUrl,
  websocketURL: config.overrideLiveOrdersWebsocketUrl ?? deployment.liveOrdersWebsocketUrl,
  markAsReceived: config.liveOrdersConfirmForReal,
  confirmOrdersForReal: config.liveOrdersConfirmForReal,
  ordersCheckDelay: 1000,
  reconnectDelay: 5000,
  loginInterval: 60_000,
});

async function upload(
  { backend }: TakeawayIntegrationEnv,
  request: UpsertTakeawayOrders,
  signal: AbortSignal,
): Promise<Result<unknown, string>> {
  const answer = await callRpcService(services.upsertTakeawayOrders, backend, request, signal);
  // An unreadable answer is one all the same: the backend has the orders.
  if (answer.ok || answer.error.tag === "DecodingError") return { ok: true, value: undefined };
  return { ok: false, error: JSON.stringify(backendErrorText(answer.error)) };
}

/** What the client was last started with: it outlives sessions, and only the newest one may tell it something. */
let latestStart: Promise<unknown> | undefined;

/** Runs the portal's client until the scope ends: its orders go to the backend, accepted ones back to be confirmed. */
export function startLiveOrdersClient(
  env: TakeawayIntegrationEnv,
  settings: Dynamic<LiveOrdersConfiguration>,
): Dynamic<LiveOrdersConnectionState> {
  const { liveOrdersClient: client, timer, trackEvent, orders, isInternetConnectionAvailableD } = env;
  const state = newRef<LiveOrdersConnectionState>(new Map());
  if (client === undefined) {
    console.error("The portal's live-orders client is missing");
    return state.dynamic;
  }
  const tokens = openLiveOrdersTokens(env.storage, env.protectedStorage);
  const start = scopedTasks();
  let isOver = false;

  client.setEventListener({
    onOrdersUpdated(id, { restaurant, orders: updated }) {
      const request = { restaurantId: idOf(id), restaurant, orders: updated };
      // Also while one session gives way to the next: the client says it only once.
      startTask((signal) => retryOrLogError(timer, (inTime) => upload(env, request, inTime), signal));
    },
    onDebugEvent(name, data, { localOnly }) {
      if (localOnly) console.log(`vek.takeawayLiveOrders:${name} ${JSON.stringify(data)}`);
      else if (!isOver) trackEvent(`vek:takeawayLiveOrders:${name}`, Object.entries(data));
    },
    onStoredTokensChanged(changed) {
      const read = unsafeDecode(LiveOrdersTokens, changed);
      if (!isOver) startTask(() => tokens.store(read));
    },
    onConnectionStatusChanged(id, reported) {
      const status = readStatus(reported);
      state.modify((all) => new SortedMap(RestaurantId, [...all, [idOf(id), status]]));
    },
  });
  const storedTokens = tokens.stored.then((stored) => LiveOrdersTokens.encode(stored));
  // Asynchronous, so that a client that throws at once only fails to start.
  const init = async (): Promise<unknown> => client.init(clientConfig(env), storedTokens);
  const started = init();
  latestStart = started;
  const isReady = started.then(
    () => true,
    (error: unknown) => {
      console.error("The portal's live-orders client can't start", error);
      return false;
    },
  );
  const whenReady = (call: () => void): void =>
    start(async (signal) => {
      if (await abortable(isReady, signal)) call();
    });

  forEachDyn(({ enabled }) => {
    whenReady(() => client.setRestaurantSettings(restaurantSettings.encode(enabled)));
  }, settings);
  forEachDyn((isThere) => client.setInternetConnectionAvailable(isThere), holdUniqDyn(isInternetConnectionAvailableD));
  const accepted = orders.map(ordersToConfirm);
  forEachDyn(
    (list) => {
      console.log(`vek.takeawayLiveOrders:SetOrdersToConfirm_PS ${list.length}`);
      whenReady(() => client.setOrdersToConfirm(LiveOrdersToConfirm.encode(list)));
    },
    holdUniqDynBy((a, b) => equal(LiveOrdersToConfirm, a, b), accepted),
  );

  onCleanup(() => {
    isOver = true;
    startTask(async () => {
      if ((await isReady) && latestStart === started) client.setRestaurantSettings({});
    });
  });
  return state.dynamic;
}
