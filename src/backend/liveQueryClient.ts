import { taskDone, taskStarted } from "../core/pageHooks.ts";
import type { Json } from "../core/schema.ts";
import { abortable, runLoggingFailure, startKillable } from "../core/task.ts";
import { delay, withTimeout } from "../core/timer.ts";
import type { Timer } from "../core/timer.ts";
import { newTimeTrace } from "../core/timeTrace.ts";
import type { TrackEvent } from "../core/timeTrace.ts";
import type { UTCTime } from "../core/utcTime.ts";
import { generateUUID } from "../core/uuid.ts";
import { newRootEvent } from "../fennic/event.ts";
import type { Event } from "../fennic/event.ts";
import type { Headers } from "./http.ts";
import { connectLiveQuery, liveQueryLog, randomDelay } from "./liveQueryConnection.ts";
import type { LiveQueryConnection, LiveQueryHost } from "./liveQueryConnection.ts";
import { liveQueryPath, LiveQueryType, SubscriptionId } from "./liveQueryProtocol.ts";
import type { LiveQueryServerMessage, Version } from "./liveQueryProtocol.ts";

interface LiveQuerySubscription {
  readonly unsubscribe: () => void;
  /** Waits until the subscription is up to date, at most the limit in milliseconds. Gives false if it isn't. */
  readonly syncNow: (limit: number | undefined, signal: AbortSignal) => Promise<boolean | void>;
}

/** Takes the value of an update; what it returns is written to the log. */
export type OnUpdate = (value: Json) => string | undefined;

/** The session's one connection for live data, opened again whenever it is lost. */
export interface LiveQueryClient {
  readonly subscribe: (query: LiveQueryType, onSubscribed: () => void, onUpdate: OnUpdate) => LiveQuerySubscription;
  readonly terminate: () => void;
  /** Occurs each time the connection is lost. */
  readonly onClosed: Event<void>;
  /** Occurs with the texts of errors that the server reports. */
  readonly onClientError: Event<string>;
}

interface LiveQueryClientOptions {
  readonly host: LiveQueryHost & { readonly now: () => UTCTime };
  readonly track: TrackEvent;
  /** The address of the server's sockets, without a path. */
  readonly base: string;
  readonly headers: Headers;
}

export function newLiveQueryClient({ host, track, base, headers }: LiveQueryClientOptions): LiveQueryClient {
  const closed = newRootEvent<void>();
  const clientError = newRootEvent<string>();
  const subscriptions = new Map<LiveQueryType, RunningSubscription>();
  let running = true;
  let current: LiveQueryConnection | undefined;
  let counter = 1;
  let stopReconnecting = (): void => {};

  function connect(): void {
    current = connectLiveQuery(host, base + liveQueryPath, headers, {
      onAuthenticated(connection) {
        const inOrder = [...subscriptions].sort(([a], [b]) => LiveQueryType.compare(a, b));
        for (const [, subscription] of inOrder) subscription.take(connection);
      },
      onClosed() {
        current = undefined;
        startKillable(() => closed.fire());
        if (running) stopReconnecting = startKillable(reconnect);
      },
      onClientError: (message) => startKillable(() => clientError.fire(message)),
    });
  }
  async function reconnect(signal: AbortSignal): Promise<void> {
    liveQueryLog("reconnecting");
    await delay(host.timer, randomDelay(host), signal);
    if (!running) return;
    const trace = newTimeTrace(track, "livequery_reconnect", host.now);
    trace.start();
    await runLoggingFailure(connect, signal);
    trace.finish();
  }

  startKillable(connect);
  return {
    subscribe(query, onSubscribed, onUpdate) {
      const id = SubscriptionId(String(++counter));
      const subscription = runLiveQuerySubscription({ id, query, timer: host.timer, onSubscribed, onUpdate });
      subscriptions.set(query, subscription);
      if (current) subscription.take(current);
      return {
        syncNow: subscription.syncNow,
        unsubscribe() {
          if (subscriptions.get(query) === subscription) subscriptions.delete(query);
          subscription.unsubscribe();
        },
      };
    },
    terminate() {
      running = false;
      stopReconnecting();
      current?.end();
    },
    onClosed: closed.event,
    onClientError: clientError.event,
  };
}

interface SubscriptionOptions {
  readonly id: SubscriptionId;
  readonly query: LiveQueryType;
  readonly timer: Timer;
  readonly onSubscribed: () => void;
  readonly onUpdate: OnUpdate;
}
interface RunningSubscription extends LiveQuerySubscription {
  /** Subscribes on the connection. The first one is taken twice: what is sent before it is open gets lost. */
  readonly take: (connection: LiveQueryConnection) => void;
}

const subscribeTask = "LQ subscribe";

function runLiveQuerySubscription(options: SubscriptionOptions): RunningSubscription {
  const { id, query, timer, onSubscribed, onUpdate } = options;
  const log = (line: string): void => liveQueryLog(`(sub:${query},subid:${id}) ${line}`);
  let connection: LiveQueryConnection | undefined;
  let stopListening = (): void => {};
  let since: Version | undefined;
  let subscribing = false;
  const runningSyncs = new Set<() => void>();

  const subscribeOn = (target: LiveQueryConnection): void =>
    target.send({ tag: "SubscribeLiveQuery", id, query, since });
  function setSubscribing(now: boolean): void {
    if (now !== subscribing) (now ? taskStarted : taskDone)(subscribeTask);
    subscribing = now;
  }

  function handle(message: LiveQueryServerMessage, from: LiveQueryConnection): void {
    if (message.tag === "Update" && message.id === id) {
      log(`update: version ${message.version}`);
      since = message.version;
      const result = onUpdate(message.value);
      if (result !== undefined) log(`update result: ${result}`);
    } else if (message.tag === "SubscriptionOk" && message.id === id) {
      log("subscription ok");
      onSubscribed();
      setSubscribing(false);
    } else if (message.tag === "Error" && message.error.tag === "UpdateError" && message.error.id === id) {
      log("update error");
      subscribeOn(from);
    }
  }

  async function sync(signal: AbortSignal): Promise<boolean> {
    log("syncNow started");
    if (!connection) {
      log("SyncNow can't run, no connection available for the subscription");
      return false;
    }
    const { check, listen, send } = connection;
    const syncId = generateUUID();
    const task = `LQ sync ${JSON.stringify(syncId)}`;
    let stop = (): void => {};
    let finish = (): void => {};
    const confirmed = new Promise<boolean>((resolve) => {
      finish = () => resolve(false);
      runningSyncs.add(finish);
      stop = listen((message) => {
        if (message.tag !== "SyncOk" || message.syncId !== syncId) return;
        log("Received sync OK");
        resolve(true);
      });
    });
    let isUpToDate: boolean;
    try {
      taskStarted(task);
      send({ tag: "Sync", id, syncId });
      if (since !== undefined) check(); // the first data may be large, and the pong would wait behind them
      isUpToDate = await abortable(confirmed, signal);
    } finally {
      stop();
      runningSyncs.delete(finish);
    }
    log("syncNow finished");
    taskDone(task);
    return isUpToDate;
  }

  return {
    take(next) {
      if (next !== connection) {
        stopListening();
        connection = next;
        stopListening = next.listen((message) => handle(message, next));
      }
      subscribeOn(next);
      setSubscribing(true);
    },
    unsubscribe() {
      stopListening();
      connection?.send({ tag: "UnsubscribeLiveQuery", id });
      connection = undefined;
      setSubscribing(false);
      for (const finish of runningSyncs) finish(); // nobody answers them any more
    },
    async syncNow(limit, signal) {
      return (await (limit === undefined ? sync(signal) : withTimeout(timer, limit, sync, signal))) ?? false;
    },
  };
}
