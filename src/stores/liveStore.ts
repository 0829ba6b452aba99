import type { LiveQueryClient } from "../backend/liveQueryClient.ts";
import type { LiveQueryType } from "../backend/liveQueryProtocol.ts";
import { onCleanup } from "../core/environment.ts";
import { decodeJsonValue } from "../core/jsonText.ts";
import type { Schema } from "../core/schema.ts";
import type { Dynamic } from "../fennic/dynamic.ts";
import type { LiveDataError, LiveDataMonitor } from "./liveDataMonitor.ts";

/** What a store needs for a subscription of its own. */
export interface LiveSource {
  readonly liveQueryClient: Pick<LiveQueryClient, "subscribe">;
  readonly monitorInit: () => LiveDataMonitor;
}

interface LiveStoreOptions<T> extends LiveSource {
  readonly kind: LiveQueryType;
  readonly value: Schema<T>;
  /** Gets each value that reads; a text that it returns goes to the connection's log. */
  readonly take: (value: T) => string | void;
  /** The same for the error of a value that doesn't read. */
  readonly unreadable?: (error: string) => string | void;
}

/** What every store of live data offers. */
export interface LiveStore {
  /** Waits until the data are up to date, ten seconds at most. Gives false if they aren't. */
  readonly syncNow: (signal: AbortSignal) => Promise<boolean | void>;
  readonly mErrorD: Dynamic<LiveDataError | undefined>;
}

const syncLimit = 10_000;

/** Subscribes to live data until the scope ends. */
export function liveStore<T>(options: LiveStoreOptions<T>): LiveStore {
  const { liveQueryClient, monitorInit, kind, value, take, unreadable } = options;
  const monitor = monitorInit();
  const subscription = liveQueryClient.subscribe(kind, monitor.onSubscriptionOk, (json) => {
    const read = decodeJsonValue(value, json);
    if (!read.ok) {
      monitor.onDecodeError(read.error);
      return unreadable?.(read.error) ?? undefined;
    }
    monitor.onDataReceived();
    return take(read.value) ?? undefined;
  });
  onCleanup(subscription.unsubscribe);
  return { syncNow: (signal) => subscription.syncNow(syncLimit, signal), mErrorD: monitor.mErrorD };
}
