interface ProfileHost {
  readonly FENNIC_PROFILING_ENABLED?: unknown;
  FennicProfiling?: typeof FennicProfiling;
}
interface FrameEvent {
  readonly type: "O" | "C";
  readonly frame: number;
  readonly at: number;
}
const host = globalThis as ProfileHost;

/** Decided once, as the library is loaded. */
export const profiling = Boolean(host.FENNIC_PROFILING_ENABLED);

const indexes = new Map<string, number>();
const frames: { readonly name: string }[] = [];
let events: FrameEvent[] = [];

function openFrame(name: string): number {
  let frame = indexes.get(name);
  if (frame === undefined) {
    frame = frames.push({ name }) - 1;
    indexes.set(name, frame);
  }
  events.push({ type: "O", frame, at: performance.now() });
  return frame;
}
const closeFrame = (frame: number): void => void events.push({ type: "C", frame, at: performance.now() });

/** Runs the action as a named frame of the profile. */
export function withProfileFrame<T>(name: string, action: () => T): T {
  if (!profiling) return action();
  const frame = openFrame(name);
  try {
    return action();
  } finally {
    closeFrame(frame);
  }
}

/** What the page offers to the developer's console and to the profile viewer. */
const FennicProfiling = {
  /** Opens a viewer and sends it the profile when it asks. */
  open(address = "http://localhost:8000/"): void {
    const viewer = window.open(address);
    window.addEventListener("message", ({ source, data }: MessageEvent<{ type?: unknown } | null>) => {
      if (viewer === null || source !== viewer || data?.type !== "getProfile") return;
      console.log("received getProfile");
      viewer.postMessage({ type: "loadInitialProfile", profile: FennicProfiling.getProfile() }, "*");
    });
  },
  /** The profile in the evented format that speedscope reads. */
  getProfile: () => ({
    shared: { frames },
    profiles: [
      {
        type: "evented",
        name: "page",
        unit: "milliseconds",
        startValue: events[0]?.at ?? 0,
        endValue: events.at(-1)?.at ?? 0,
        events,
      },
    ],
  }),
  clear(): void {
    events = [];
  },
};
host.FennicProfiling = FennicProfiling;
