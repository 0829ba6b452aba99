import type { LiveQueryClient, OnUpdate } from "../backend/liveQueryClient.ts";
import type { LiveQueryType } from "../backend/liveQueryProtocol.ts";
import { unsafeDecode } from "../core/schema.ts";
import type { Json } from "../core/schema.ts";
import { addMilliseconds, UTCTime } from "../core/utcTime.ts";
import { constDyn } from "../fennic/dynamic.ts";
import { neverEvent } from "../fennic/event.ts";
import { OrderId } from "../model/ids.ts";
import { OrderInfo } from "../model/orders/orderInfo.ts";
import { wholeOrder } from "../model/orders/wholeOrder.fixture.ts";
import { newLiveQueryMonitor } from "./liveDataMonitor.ts";
import type { LiveSource } from "./liveStore.ts";

/** For tests: a connection for live data that sends what it is told to. */
export function scriptedLiveData() {
  const open = new Map<LiveQueryType, OnUpdate>();
  const synced: LiveQueryType[] = [];
  const liveQueryClient: LiveQueryClient = {
    subscribe(kind, _, onUpdate) {
      open.set(kind, onUpdate);
      return {
        unsubscribe: () => void open.delete(kind),
        syncNow: async () => void synced.push(kind),
      };
    },
    terminate: () => {},
    onClosed: neverEvent,
    onClientError: neverEvent,
  };
  const signals = {
    currentTimeD: constDyn(UTCTime("2025-03-10T10:00Z")),
    onPause: neverEvent,
    onResume: neverEvent,
    onConnectionClosed: neverEvent,
    noInternet: constDyn(false),
  };
  const source: LiveSource = { liveQueryClient, monitorInit: () => newLiveQueryMonitor(signals) };
  return {
    source,
    liveQueryClient,
    /** The kinds that somebody follows now. */
    followed: (): readonly LiveQueryType[] => [...open.keys()],
    synced,
    /** Gives what the store returns for the log. */
    send: (kind: LiveQueryType, value: Json): string | undefined => open.get(kind)!(value),
  };
}

/** For tests: an order with a value in every field, of which each new test order lacks the three decisions. */
export const decided = unsafeDecode(OrderInfo, wholeOrder);
const undecided = { archivization: undefined, confirmation: undefined, invalidation: undefined };
export const testOrder = (id: number, changes: Partial<OrderInfo> = {}): OrderInfo => ({
  ...decided,
  ...undecided,
  id: OrderId(id),
  ...changes,
});

const noon = UTCTime("2025-03-10T12:00Z");
/** The same, placed so many minutes after noon; below zero at no time. */
export const orderPlaced = (id: number, minute: number, changes: Partial<OrderInfo> = {}): OrderInfo =>
  testOrder(id, { orderedAt: minute < 0 ? undefined : addMilliseconds(noon, minute * 60_000), ...changes });
