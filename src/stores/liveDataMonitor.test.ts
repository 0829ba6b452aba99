import { expect, test, vi } from "vitest";
import type { OnUpdate } from "../backend/liveQueryClient.ts";
import { runCleanupScope } from "../core/environment.ts";
import { number, record } from "../core/schema.ts";
import { addMilliseconds, UTCTime } from "../core/utcTime.ts";
import { newRootDynamic } from "../fennic/dynamic.ts";
import { newRootEvent } from "../fennic/event.ts";
import { newLiveQueryMonitor } from "./liveDataMonitor.ts";
import { liveStore } from "./liveStore.ts";

function start() {
  const time = newRootDynamic(UTCTime("2025-03-05T12:00Z"));
  const [pause, resume, closed] = [newRootEvent<void>(), newRootEvent<void>(), newRootEvent<void>()];
  const noInternet = newRootDynamic(false);
  const signals = {
    currentTimeD: time.dynamic,
    onPause: pause.event,
    onResume: resume.event,
    onConnectionClosed: closed.event,
    noInternet: noInternet.dynamic,
  };
  const [monitor, end] = runCleanupScope(() => newLiveQueryMonitor(signals));
  const steps = {
    minute: () => time.modify((now) => addMilliseconds(now, 60_000)),
    pause: () => pause.fire(),
    resume: () => resume.fire(),
    closed: () => closed.fire(),
    offline: () => noInternet.set(true),
    online: () => noInternet.set(false),
    forward: () => time.modify((now) => addMilliseconds(now, 3 * 86_400_000)),
    back: () => time.modify((now) => addMilliseconds(now, -3 * 86_400_000)),
    ok: monitor.onSubscriptionOk,
    data: monitor.onDataReceived,
    bad: () => monitor.onDecodeError("Expected Object"),
  };
  return { signals, monitor, steps, end };
}
type Step = keyof ReturnType<typeof start>["steps"];

const waiting = { tag: "WaitingForDataDownload" };
const corrupted = { tag: "DownloadedDataIsCorrupted", contents: "Expected Object" };
test.for<[what: string, steps: Step[], problem: unknown]>([
  ["a minute isn't too late", ["minute"], undefined],
  ["two are", ["minute", "minute"], waiting],
  ["a subscription clears it", ["minute", "minute", "ok"], undefined],
  ["data that don't read", ["ok", "bad"], corrupted],
  ["the next data clear that", ["bad", "data"], undefined],
  ["a lost connection alone is no problem", ["data", "minute", "minute", "closed", "minute"], undefined],
  ["unless nothing comes", ["data", "closed", "minute", "minute"], waiting],
  ["however often a new connection fails meanwhile", ["data", "closed", "minute", "closed", "minute"], waiting],
  ["nor does it hide one", ["bad", "closed", "minute"], corrupted],
  ["without a network nobody waits a minute to say so", ["data", "closed", "offline"], waiting],
  ["which holds until data come", ["data", "closed", "offline", "online"], waiting],
  ["and not while they do", ["data", "offline"], undefined],
  ["nobody waits while the program is away", ["pause", "minute", "minute", "minute"], undefined],
  ["nor at once when it is back", ["pause", "minute", "minute", "resume", "minute"], undefined],
  ["but later", ["pause", "minute", "resume", "minute", "minute"], waiting],
  ["bad data show in any case", ["pause", "bad"], corrupted],
  ["a clock that is put forward makes nothing late", ["forward"], undefined],
  ["nor does one that is put back make staff wait", ["back", "minute", "minute"], waiting],
])("%s", ([, steps, problem]) => {
  const { monitor, steps: perform, end } = start();
  for (const step of steps) perform[step]();
  expect(monitor.mErrorD.read()).toEqual(problem);
  end();
});

test("a live store reads the updates of its kind until its scope ends", async () => {
  const { monitor, end } = start();
  const take = vi.fn<(value: { readonly count: number }) => string>(() => "taken");
  const unsubscribe = vi.fn<() => void>();
  const syncNow = vi.fn<() => Promise<void>>(async () => {});
  let send: OnUpdate = () => expect.unreachable();
  const subscribe = (kind: string, _: () => void, onUpdate: OnUpdate) => {
    expect(kind).toBe("Orders");
    send = onUpdate;
    return { unsubscribe, syncNow };
  };
  const [store, endStore] = runCleanupScope(() =>
    liveStore({
      liveQueryClient: { subscribe },
      monitorInit: () => monitor,
      kind: "Orders",
      value: record({ count: number }),
      take,
      unreadable: (error) => `JSON decode error: ${error}`,
    }),
  );
  expect(send({ count: "x" })).toBe("JSON decode error: at .count: Expected Number");
  expect(store.mErrorD.read()).toMatchObject({ tag: "DownloadedDataIsCorrupted" });
  expect(send({ count: 2 })).toBe("taken");
  expect(take.mock.calls).toEqual([[{ count: 2 }]]);
  expect(store.mErrorD.read()).toBeUndefined();
  const { signal } = new AbortController();
  await store.syncNow(signal);
  expect(syncNow).toHaveBeenCalledWith(10_000, signal);
  endStore();
  expect(unsubscribe).toHaveBeenCalledOnce();
  end();
});
