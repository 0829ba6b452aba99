import { onCleanup } from "../../../core/environment.ts";
import { errorText } from "../../../core/errorText.ts";
import { equal, optional } from "../../../core/schema.ts";
import { combine, forEachDyn } from "../../../fennic/dynamic.ts";
import type { Dynamic } from "../../../fennic/dynamic.ts";
import { subscribeEvent } from "../../../fennic/event.ts";
import { newRef } from "../../../fennic/ref.ts";
import { tickEvery } from "../../../fennic/tickEvery.ts";
import type { TakeawayConnectionSettings } from "../../../model/takeaway/takeawayRecords.ts";
import { ConnectionStates } from "../connectionState.ts";
import type { ConnectionStatus } from "../connectionState.ts";
import type { RelayAuthData } from "./messages.ts";
import { connectionStates, createRelayProxy, reconnectRelayProxy, tearDownRelayProxy } from "./proxy.ts";
import type { RelayHost, RelayProxy } from "./side.ts";

interface SupervisorInput extends RelayHost, Pick<ConnectionStatus, "forceReconnect"> {
  /** Absent while there is to be no relay. */
  readonly settings: Dynamic<TakeawayConnectionSettings | undefined>;
  /** The restaurants that the portal's terminal app knows. */
  readonly tconnectIds: Dynamic<readonly string[]>;
  readonly authData: RelayAuthData;
}

/** Keeps the relay as its input says, and its connections up, until the scope ends. */
export function superviseTakeawayConnections(input: SupervisorInput): Omit<ConnectionStatus, "forceReconnect"> {
  const { bridge, timer, authData, settings, tconnectIds, forceReconnect } = input;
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
      proxy = wanted && createRelayProxy({ bridge, timer, settings: wanted, tconnectIds: ids, authData });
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
