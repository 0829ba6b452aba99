import { record, string, sum } from "../../core/schema.ts";
import type { Schema, SumOf, TypeOf } from "../../core/schema.ts";
import type { Dynamic } from "../../fennic/dynamic.ts";
import type { Ref } from "../../fennic/ref.ts";
import type { TakeawayConnectionSettings } from "../../model/takeaway/takeawayRecords.ts";

const connectionState = sum({ Healthy: [], Connecting: [], Disconnected: [], Error: [string] });
/** How one side of the relay is. Staff see its debug text. */
export type ConnectionState = SumOf<typeof connectionState>;
export const ConnectionState: Schema<ConnectionState> = connectionState;

const connectionStates = record({ moraine: ConnectionState, takeaway: ConnectionState, tconnect: ConnectionState });
export interface ConnectionStates extends TypeOf<typeof connectionStates> {}
export const ConnectionStates: Schema<ConnectionStates> = connectionStates;

export interface ConnectionStatus {
  /** Absent while no relay runs. */
  readonly current: Dynamic<ConnectionStates | undefined>;
  /** Why the stored settings can't be used. */
  readonly failure: Dynamic<string | undefined>;
  /** Each change makes all connections anew. */
  readonly forceReconnect: Ref<number>;
}

/** A relay that isn't set up needs no attention. */
export function connectionStatusKind(
  settings: TakeawayConnectionSettings | undefined,
  states: ConnectionStates | undefined,
): "StatusSuccess" | "StatusError" {
  const sides = states && [states.moraine, states.takeaway, states.tconnect];
  const isHealthy = sides?.every(({ tag }) => tag === "Healthy");
  return settings === undefined || isHealthy ? "StatusSuccess" : "StatusError";
}
