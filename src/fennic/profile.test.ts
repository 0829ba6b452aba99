/*
 * Loads the graph with profiling on or off, then checks the recorded frames and the exchange of
 * messages with the viewer. The switch is read once as the modules load, so `load` must set it
 * before importing. Loading also replaces the global FennicProfiling, which the tests therefore
 * look up afterwards and which is put back after each test.
 */
import { afterEach, expect, test, vi } from "vitest";

interface Profile {
  readonly shared: { readonly frames: readonly { readonly name: string }[] };
  readonly profiles: readonly [
    {
      readonly startValue: number;
      readonly endValue: number;
      readonly events: readonly { readonly type: "O" | "C"; readonly frame: number; readonly at: number }[];
    },
  ];
}
interface Host {
  FENNIC_PROFILING_ENABLED?: unknown;
  FennicProfiling: { getProfile(): Profile; clear(): void; open(address: string): void };
}
const host = globalThis as unknown as Host;
const before = host.FennicProfiling;

async function load(isEnabled: boolean) {
  // Without this a later import would return the modules already loaded, with the earlier switch
  // and their old events.
  vi.resetModules();
  host.FENNIC_PROFILING_ENABLED = isEnabled;
  return { ...(await import("./dynamic.ts")), ...(await import("./event.ts")) };
}
afterEach(() => {
  delete host.FENNIC_PROFILING_ENABLED;
  host.FennicProfiling = before;
  vi.resetModules();
  vi.unstubAllGlobals();
});

test("the work on named nodes is kept as nested frames", async () => {
  const { newRootDynamic, combine, dynChanges, subscribeEventUnscoped } = await load(true);
  const { dynamic, set } = newRootDynamic(1);
  const sum = combine(
    dynamic,
    dynamic.map((x) => x),
    (a, b) => a + b,
  );
  // Keeps the sum connected, so that the write below has to compute it.
  subscribeEventUnscoped(() => {}, dynChanges(sum));
  // Drops the events of building and connecting. The frame names stay, so an index need not start
  // at 0 and is looked up below.
  host.FennicProfiling.clear();
  set(2);
  const { shared, profiles } = host.FennicProfiling.getProfile();
  const [{ events, startValue, endValue }] = profiles;
  // The last four ends close the apply node, both stabilize frames and the write, in that order.
  expect(events.map(({ type, frame }) => (type === "O" ? shared.frames[frame]!.name : "end"))).toEqual([
    "set root Dynamic",
    "Fennic.stabilize",
    "stabilize",
    "compute root Dynamic",
    "end",
    "compute map root Dynamic",
    "end",
    "compute apply (map root Dynamic) (map root Dynamic)",
    "end",
    "end",
    "end",
    "end",
  ]);
  expect([startValue, endValue]).toEqual([events[0]!.at, events.at(-1)!.at]);
});

test("without the switch nothing is kept; the viewer gets the profile when it asks, and no one else", async () => {
  const { newRootDynamic } = await load(false);
  newRootDynamic(1).set(2);
  const viewer = { postMessage: vi.fn<(message: unknown, origin: string) => void>() };
  // `open` calls window.open and listens on the same object, so the page must offer both.
  const page = Object.assign(new EventTarget(), { open: () => viewer });
  vi.stubGlobal("window", page);
  const log = vi.spyOn(console, "log").mockImplementation(() => {});
  host.FennicProfiling.open("http://localhost/");
  // Four messages are sent, and only the viewer's "getProfile" may be answered: one reply and one
  // log line.
  for (const source of [{}, viewer]) {
    for (const type of ["other", "getProfile"])
      page.dispatchEvent(Object.assign(new Event("message"), { source, data: { type } }));
  }
  const profile = host.FennicProfiling.getProfile();
  // With no events the times fall back to 0.
  expect(profile.profiles[0]).toMatchObject({ startValue: 0, endValue: 0, events: [] });
  expect(viewer.postMessage.mock.calls).toEqual([[{ type: "loadInitialProfile", profile }, "*"]]);
  expect(log.mock.calls).toEqual([["received getProfile"]]);
  log.mockRestore();
});
