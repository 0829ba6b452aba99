import { onCleanup, runCleanupScope } from "../../../core/environment.ts";
import { errorText } from "../../../core/errorText.ts";
import { equal, optional } from "../../../core/schema.ts";
import { combine, forEachDyn } from "../../../fennic/dynamic.ts";
import type { Dynamic } from "../../../fennic/dynamic.ts";
import { subscribeEvent } from "../../../fennic/event.ts";
import { newRef } from "../../../fennic/ref.ts";
import { tickEvery } from "../../../fennic/tickEvery.ts";
import type { TakeawayConnectionSettings } from "../../../model/takeaway/takeawayRecords.ts";
import { ConnectionStates } from "../connectionState.ts";
import type { ConnectionState, ConnectionStatus } from "../connectionState.ts";
import type { RelayAuthData } from "./messages.ts";
import {
  attachTakeawayHandlers,
  attachTConnectHandlers,
  closeTConnectConnection,
  setupMoraineHandlers,
} from "./parties.ts";
import type { RelayProxy } from "./parties.ts";
import { closeClientSide, createTConnectSide, openClientSide, reopenClientSide } from "./side.ts";
import type { RelayHost } from "./side.ts";
import { wsReadyState, wsStopServer } from "./webSocket.ts";
import type { ConnectionCell } from "./webSocket.ts";

interface SupervisorInput extends RelayHost, Pick<ConnectionStatus, "forceReconnect"> {
  /** Absent while there is to be no relay. */
  readonly settings: Dynamic<TakeawayConnectionSettings | undefined>;
  /** The restaurants that T-Connect knows. */
  readonly tconnectIds: Dynamic<readonly string[]>;
  readonly authData: RelayAuthData;
}

/** Opens all three sides, or fails, for example with a mistyped address, and leaves none of them open. */
function createRelayProxy(
  host: SupervisorInput,
  settings: TakeawayConnectionSettings,
  tconnectIds: readonly string[],
): RelayProxy {
  const [proxy] = runCleanupScope((): RelayProxy => {
    const tconnect = createTConnectSide(host, settings.tconnectHost, settings.tconnectPort);
    onCleanup(() => wsStopServer(tconnect.cell));
    const takeaway = openClientSide({ tag: "[Takeaway]", name: "takeaway" }, host, settings.takeawayAddress);
    onCleanup(() => closeClientSide(takeaway));
    const moraine = openClientSide({ tag: "[Moraine]", name: "moraine" }, host, settings.moraineAddress);
    return { tconnect, takeaway, moraine, tconnectIds, authData: host.authData };
  });
  attachTConnectHandlers(proxy);
  attachTakeawayHandlers(proxy);
  setupMoraineHandlers(proxy);
  return proxy;
}

function tearDownRelayProxy(proxy: RelayProxy): void {
  const { tconnect, takeaway, moraine } = proxy;
  const hasTakeaway = takeaway.cell.conn !== undefined;
  wsStopServer(tconnect.cell);
  closeClientSide(takeaway);
  closeClientSide(moraine);
  // Else the end of Takeaway's connection ends that of T-Connect, which then finds the next server.
  if (!hasTakeaway) closeTConnectConnection(proxy, "");
}

function stateOf({ conn }: ConnectionCell): ConnectionState {
  const state = conn && wsReadyState(conn);
  if (state?.tag === "Unknown") return { tag: "Error", contents: `Unrecognized connection state ${state.contents}` };
  if (state?.tag === "Connecting") return { tag: "Connecting" };
  return { tag: state?.tag === "Open" ? "Healthy" : "Disconnected" };
}
const connectionStates = ({ tconnect, takeaway, moraine }: RelayProxy): ConnectionStates => ({
  tconnect: stateOf(tconnect.cell),
  takeaway: stateOf(takeaway.cell),
  moraine: stateOf(moraine.cell),
});

const needsReconnect = ({ tag }: ConnectionState): boolean => tag === "Disconnected" || tag === "Error";

/** Opens the client connections again that have ended. T-Connect comes back by itself. */
function reconnectRelayProxy(proxy: RelayProxy, { moraineAddress, takeawayAddress }: TakeawayConnectionSettings): void {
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

/** Keeps the relay as its input says, and its connections up, until the scope ends. */
export function superviseTakeawayConnections(input: SupervisorInput): Omit<ConnectionStatus, "forceReconnect"> {
  const { timer, settings, tconnectIds, forceReconnect } = input;
  const current = newRef<ConnectionStates | undefined>(undefined);
  const failure = newRef<string | undefined>(undefined);
  let proxy: RelayProxy | undefined;

  function tearDown(): void {
    const old = proxy;
    proxy = undefined;
    if (old) tearDownRelayProxy(old);
  }
  function recreate(wanted: TakeawayConnectionSettings | undefined, ids: readonly string[]): void {
    console.log("Recreating takeaway integration connections");
    tearDown();
    failure.write(undefined);
    try {
      proxy = wanted && createRelayProxy(input, wanted, ids);
    } catch (error) {
      console.error(error);
      failure.write(errorText(error));
    }
    check();
  }
  function check(): void {
    const states = proxy && connectionStates(proxy);
    if (!equal(optional(ConnectionStates), states, current.read())) current.write(states);
    const wanted = settings.read();
    if (!proxy || !wanted || (states?.moraine.tag === "Healthy" && states.takeaway.tag === "Healthy")) return;
    console.log("Takeaway integration - auto-reconnection in progress");
    reconnectRelayProxy(proxy, wanted);
  }

  onCleanup(tearDown);
  forEachDyn(
    ([wanted, ids]) => recreate(wanted, ids),
    combine(settings, tconnectIds, forceReconnect.dynamic, (wanted, ids) => [wanted, ids] as const),
  );
  subscribeEvent(check, tickEvery(timer, 5000));
  return { current: current.dynamic, failure: failure.dynamic };
}
