import { afterEach, beforeEach, expect, test, vi } from "vitest";
import type { MockInstance } from "vitest";
import { hostGlobals } from "./hostGlobals.ts";
import type { PhoneBridge } from "./hostGlobals.ts";
import {
  newSoundPlayer,
  playAlertSound,
  playIncomingOrderBell,
  playKdsBell,
  stopAllSounds,
  stopIncomingOrderBell,
} from "./sounds.ts";

/** The other windows: what they hear, and what they say to this one. */
const otherWindows = new EventTarget();
class Channel extends EventTarget {
  constructor() {
    super();
    otherWindows.addEventListener("touched", () => this.dispatchEvent(new Event("message")));
  }
  postMessage = () => otherWindows.dispatchEvent(new Event("heard"));
}
const played: string[] = [];
const paused = vi.fn<() => void>();
const vibrate = vi.fn<typeof navigator.vibrate>();
let listen: MockInstance<Document["addEventListener"]>;
beforeEach(() => {
  vi.useFakeTimers();
  vi.stubGlobal("BroadcastChannel", Channel); // the pages of other tests are windows, too
  listen = vi.spyOn(document, "addEventListener");
  vi.spyOn(console, "log").mockReturnValue();
  vi.spyOn(navigator, "vibrate").mockImplementation(vibrate);
  vi.spyOn(HTMLMediaElement.prototype, "pause").mockImplementation(paused);
  vi.spyOn(HTMLMediaElement.prototype, "play").mockImplementation(function (this: HTMLMediaElement) {
    played.push(`${new URL(this.src).pathname}${this.loop ? " looped" : ""}`);
    return Promise.resolve();
  });
});
afterEach(() => {
  document.body.click(); // stops what a test has left playing
  // A player listens as long as its page lives, and other test files click in this one.
  for (const [type, touched, options] of listen.mock.calls) {
    document.removeEventListener(type, touched, options);
  }
  delete hostGlobals.phoneBridge;
  vi.useRealTimers();
  vi.unstubAllGlobals();
  vi.restoreAllMocks();
  vi.clearAllMocks();
  played.length = 0;
});

test("In a browser the first sound plays on until it is stopped by its name, by a stop of all or by a touch", () => {
  const player = newSoundPlayer();
  playIncomingOrderBell(player);
  playKdsBell(player);
  expect(played).toEqual([expect.stringMatching(/\/dist\/vek_bell\.wav looped$/)]);
  stopIncomingOrderBell(player);
  playAlertSound(player);
  stopIncomingOrderBell(player);
  expect(paused).toHaveBeenCalledTimes(1);
  stopAllSounds(player);
  expect(paused).toHaveBeenCalledTimes(2);
  playAlertSound(player);
  document.body.dispatchEvent(new Event("touchstart", { bubbles: true }));
  expect(paused).toHaveBeenCalledTimes(3);
});

test("An online order is heard that comes while the kitchen's short bell sounds", () => {
  const player = newSoundPlayer();
  playKdsBell(player);
  playIncomingOrderBell(player);
  expect(paused).toHaveBeenCalledOnce();
  expect(played).toEqual([expect.stringContaining("vek_kds_bell"), expect.stringContaining("vek_bell.wav looped")]);
});

test("A touch silences the bell in windows out of sight, too, but not the kitchen's short one", () => {
  const player = newSoundPlayer();
  playIncomingOrderBell(player);
  otherWindows.dispatchEvent(new Event("touched"));
  expect(paused).not.toHaveBeenCalled(); // somebody else may be looking at this one
  vi.spyOn(document, "hidden", "get").mockReturnValue(true);
  otherWindows.dispatchEvent(new Event("touched"));
  expect(paused).toHaveBeenCalledTimes(1);
  playKdsBell(player);
  otherWindows.dispatchEvent(new Event("touched"));
  expect(paused).toHaveBeenCalledTimes(1);
  const heard = vi.fn<() => void>();
  otherWindows.addEventListener("heard", heard, { once: true });
  document.body.click();
  expect(heard).toHaveBeenCalledOnce();
});

test.each([
  ["can't be fetched is tried again", "NotSupportedError", 2],
  ["the browser refuses waits for a touch", "NotAllowedError", 1],
])("A sound that %s", async (_, reason, times) => {
  vi.spyOn(console, "error").mockReturnValue();
  const play = vi.spyOn(HTMLMediaElement.prototype, "play").mockRejectedValueOnce(new DOMException("No", reason));
  playIncomingOrderBell(newSoundPlayer());
  await vi.advanceTimersByTimeAsync(10_000);
  expect(play).toHaveBeenCalledTimes(times);
});

test("A button that starts a sound is heard", () => {
  const player = newSoundPlayer();
  const button = document.createElement("button");
  button.addEventListener("click", () => playAlertSound(player));
  document.body.append(button);
  button.click();
  button.remove();
  expect(played).toHaveLength(1);
  expect(paused).not.toHaveBeenCalled();
});

test("A looped sound buzzes at its start and once more, also after a stop", () => {
  const player = newSoundPlayer();
  playIncomingOrderBell(player);
  stopAllSounds(player);
  vi.advanceTimersByTime(10_000);
  expect(vibrate.mock.calls).toEqual([[1000], [[]], [1000]]);
});

test("A phone is asked for every sound; failures go no further than the log", async () => {
  const told = vi.spyOn(console, "error").mockReturnValue();
  const calls: unknown[] = [];
  const call: PhoneBridge["call"] = (service, action, args, success, failure) => {
    calls.push([service, action, ...args]);
    if (action === "playNotification") success(undefined);
    else failure("busy");
  };
  hostGlobals.phoneBridge = { call, exitApp: () => {} };
  vi.spyOn(document, "addEventListener").mockReturnValue(); // the bridge is gone when other tests click
  const player = newSoundPlayer();
  playIncomingOrderBell(player);
  playKdsBell(player);
  await vi.advanceTimersByTimeAsync(0);
  stopAllSounds(player);
  await vi.advanceTimersByTimeAsync(0);
  expect(calls).toEqual([
    ["VEK", "playNotification", "vek_bell", true],
    ["VEK", "playNotification", "vek_kds_bell", false],
    ["VEK", "stopNotification"],
  ]);
  expect(told).toHaveBeenCalledOnce();
});

test("A phone stops ringing for an order that is taken elsewhere, whatever has sounded since", async () => {
  let stops = 0;
  const call: PhoneBridge["call"] = (_, action, __, success) => {
    if (action === "stopNotification") stops++;
    setTimeout(success, 10);
  };
  hostGlobals.phoneBridge = { call, exitApp: () => {} };
  vi.spyOn(document, "addEventListener").mockReturnValue();
  const player = newSoundPlayer();
  playIncomingOrderBell(player);
  playKdsBell(player);
  await vi.advanceTimersByTimeAsync(10);
  stopIncomingOrderBell(player);
  expect(stops).toBe(1);
  playIncomingOrderBell(player); // before the stop has been confirmed
  await vi.advanceTimersByTimeAsync(10);
  stopIncomingOrderBell(player);
  expect(stops).toBe(2);
  await vi.advanceTimersByTimeAsync(10);
  stopIncomingOrderBell(player);
  expect(stops).toBe(2);
});

test("The sound files are there", async () => {
  for (const name of ["vek_bell", "vek_alert", "vek_kds_bell"]) {
    const answer = await fetch(`/dist/${name}.wav`);
    expect(new TextDecoder().decode((await answer.arrayBuffer()).slice(0, 4))).toBe("RIFF");
  }
});
