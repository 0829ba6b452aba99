import { onCleanup, runCleanupScope } from "../../../core/environment.ts";
import type { TakeawayConnectionSettings } from "../../../model/takeaway/takeawayRecords.ts";
import type { ConnectionState, ConnectionStates } from "../connectionState.ts";
import { attachTakeawayHandlers } from "./gateway.ts";
import type { RelayAuthData } from "./messages.ts";
import { setupMoraineHandlers } from "./relayService.ts";
import { closeClientSide, openClientSide, reopenClientSide } from "./side.ts";
import type { RelayHost, RelayProxy } from "./side.ts";
import { attachTConnectHandlers, closeTConnectConnection, createTConnectSide } from "./terminalApp.ts";
import { wsReadyState, wsStopServer } from "./webSocket.ts";
import type { ConnectionCell } from "./webSocket.ts";

interface RelayProxyConfig extends RelayHost {
  readonly settings: TakeawayConnectionSettings;
  readonly tconnectIds: readonly string[];
  readonly authData: RelayAuthData;
}

/** Opens all three sides, or fails, for example with a mistyped address, and leaves none of them open. */
export function createRelayProxy({ settings, tconnectIds, authData, ...host }: RelayProxyConfig): RelayProxy {
  const [proxy] = runCleanupScope((): RelayProxy => {
    const tconnect = createTConnectSide(host, settings.tconnectHost, settings.tconnectPort);
    onCleanup(() => wsStopServer(tconnect.cell));
    const takeaway = openClientSide(host, settings.takeawayAddress);
    onCleanup(() => closeClientSide(takeaway));
    const moraine = openClientSide(host, settings.moraineAddress);
    return { tconnect, takeaway, moraine, tconnectIds, authData };
  });
  attachTConnectHandlers(proxy);
  attachTakeawayHandlers(proxy);
  setupMoraineHandlers(proxy);
  return proxy;
}

export function tearDownRelayProxy({ tconnect, takeaway, moraine }: RelayProxy): void {
  const hasGateway = takeaway.cell.conn !== undefined;
  wsStopServer(tconnect.cell);
  closeClientSide(takeaway);
  closeClientSide(moraine);
  // Else the end of the gateway's connection ends the terminal app's, which then finds the next server.
  if (!hasGateway) closeTConnectConnection(tconnect, 1012, "");
}

function stateOf({ conn }: ConnectionCell): ConnectionState {
  const state = conn && wsReadyState(conn);
  if (state?.tag === "Unknown") return { tag: "Error", contents: `Unrecognized connection state ${state.contents}` };
  if (state?.tag === "Connecting") return { tag: "Connecting" };
  return { tag: state?.tag === "Open" ? "Healthy" : "Disconnected" };
}
export const connectionStates = ({ tconnect, takeaway, moraine }: RelayProxy): ConnectionStates => ({
  tconnect: stateOf(tconnect.cell),
  takeaway: stateOf(takeaway.cell),
  moraine: stateOf(moraine.cell),
});

const needsReconnect = ({ tag }: ConnectionState): boolean => tag === "Disconnected" || tag === "Error";

/** Opens the client connections again that have ended. The terminal app comes back by itself. */
export function reconnectRelayProxy(
  proxy: RelayProxy,
  { moraineAddress, takeawayAddress }: TakeawayConnectionSettings,
): void {
  const states = connectionStates(proxy);
  if (needsReconnect(states.moraine)) {
    reopenClientSide(proxy.moraine, moraineAddress);
    setupMoraineHandlers(proxy);
  }
  if (needsReconnect(states.takeaway)) {
    reopenClientSide(proxy.takeaway, takeawayAddress);
    attachTakeawayHandlers(proxy);
  }
}
