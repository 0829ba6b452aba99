import type { Backend } from "../../backend/backend.ts";
import type { Storage } from "../../core/storage.ts";
import type { Timer } from "../../core/timer.ts";
import type { TrackEvent } from "../../core/timeTrace.ts";
import type { AppConfig, Environment, Platform } from "../../device/appConfig.ts";
import type { DesktopBridge, LiveOrdersClient, WebSocketBridge } from "../../device/hostGlobals.ts";
import type { ProtectedStorage } from "../../device/protectedStorage.ts";
import { combine } from "../../fennic/dynamic.ts";
import type { Dynamic } from "../../fennic/dynamic.ts";
import type { Ref } from "../../fennic/ref.ts";
import type { RestaurantId } from "../../model/ids.ts";
import type { OrderInfo } from "../../model/orders/orderInfo.ts";
import type { RestaurantInfo } from "../../model/staff/staffInfo.ts";
import type { LiveOrdersConfiguration, TakeawayConnectionSettings } from "../../model/takeaway/takeawayRecords.ts";
import type { Status } from "../../ui/status.ts";
import type { ConnectionStatus } from "./connectionState.ts";
import type { LiveOrdersConnectionState } from "./liveOrdersStatus.ts";

export interface TakeawayIntegrationEnv {
  readonly backend: Pick<Backend, "authToken" | "fetch" | "getEnabledIntegrations" | "requestHeaders" | "url">;
  /** This person's. */
  readonly storage: Storage;
  readonly protectedStorage: ProtectedStorage;
  readonly config: Pick<
    AppConfig,
    | "appVersion"
    | "environment"
    | "liveOrdersConfirmForReal"
    | "overrideLiveOrdersApiUrl"
    | "overrideLiveOrdersWebsocketUrl"
    | "platform"
    | "securityPolicy"
  >;
  readonly timer: Timer;
  readonly restaurants: readonly Pick<RestaurantInfo, "id" | "name" | "vekTakeawayViaLiveOrdersEnabled">[];
  readonly trackEvent: TrackEvent;
  readonly orders: Dynamic<readonly OrderInfo[]>;
  readonly isInternetConnectionAvailableD: Dynamic<boolean>;
  // What only the desktop application brings:
  readonly webSocketBridge: WebSocketBridge | undefined;
  readonly getTConnectRestaurants: DesktopBridge["getTConnectRestaurants"];
  readonly liveOrdersClient: LiveOrdersClient | undefined;
}

/** How the portal's orders come: not at all, through the relay, or from the portal's live-orders client. */
export type TakeawayIntegrationState = "Disabled" | "Enabled" | "EnabledByRestaurant";

/** A restaurant as the portal's terminal app knows it. */
export interface TConnectRestaurant {
  readonly name: string;
  readonly uuid: string;
}

/** The connection to the takeaway portal, for the settings screen and the drawer. */
export interface TakeawayIntegration extends Pick<TakeawayIntegrationEnv, "restaurants"> {
  readonly environment: Environment;
  readonly platform: Platform;
  readonly enabled: Dynamic<TakeawayIntegrationState>;
  /** Of the relay. */
  readonly configuration: Ref<TakeawayConnectionSettings | undefined>;
  readonly connectionStatus: ConnectionStatus;
  readonly statusIndicator: Dynamic<Status>;
  readonly readTConnectRestaurants: () => Promise<readonly TConnectRestaurant[]>;
  readonly liveOrdersConfiguration: Ref<LiveOrdersConfiguration>;
  readonly liveOrdersConnectionState: Dynamic<LiveOrdersConnectionState>;
  /** One for each restaurant that the client has reported. */
  readonly liveOrdersStatusIndicator: Dynamic<readonly Status[]>;
  /** Has the portal's client sign this restaurant in. */
  readonly logIn: (restaurantId: RestaurantId) => void;
}

/** An error while anything about the portal needs a look. */
export const takeawayAttention = ({
  statusIndicator,
  liveOrdersStatusIndicator,
}: Pick<TakeawayIntegration, "statusIndicator" | "liveOrdersStatusIndicator">): Dynamic<Status> =>
  combine(statusIndicator, liveOrdersStatusIndicator, (relay, restaurants) =>
    [relay, ...restaurants].includes("StatusError") ? "StatusError" : "StatusSuccess",
  );

export const isDesktopPlatform = (platform: Platform): boolean =>
  platform === "Macos" || platform === "Windows" || platform === "Linux";
