/*
 * Plays a phone that drives in a circle and posts where it is. The program configures it, adds its
 * handlers and starts it; a timer then fills the configured template with the next position and
 * sends it to the configured address. The step and the options outlive a stop, so a new start
 * drives on from the same point.
 */
import { isObject } from "../../../src/core/schema.ts";
import type { Json, JsonObject } from "../../../src/core/schema.ts";
import type { BackgroundGeolocation } from "../../../src/device/hostGlobals.ts";
import { plainText } from "../../plainText.ts";
import type { HostLink } from "./link.ts";

type Place = { readonly [placeholder: string]: Json };

/** Puts the position's values in place of "@latitude" and the like. */
function filled(template: Json, place: Place): Json {
  if (typeof template === "string") return template.startsWith("@") ? (place[template.slice(1)] ?? null) : template;
  if (!isObject(template)) return template;
  return Object.fromEntries(Object.entries(template).map(([key, value]) => [key, filled(value, place)]));
}

/** Drives through the town and posts each position, until the server answers that it needs no more. */
export function backgroundGeolocation(link: HostLink): BackgroundGeolocation {
  let options: JsonObject = {};
  let timer: ReturnType<typeof setInterval> | undefined;
  let step = 0;
  const aborted: (() => void)[] = [];

  async function post(): Promise<void> {
    step++;
    // The sine and cosine close the circle after about 44 steps (2π × 7). The bearing turns by 8
    // degrees a step: 352 at step 44, 0 at step 45.
    const place: Place = {
      time: new Date().toISOString(),
      latitude: 50.0637 + 0.004 * Math.sin(step / 7),
      longitude: 19.9331 + 0.006 * Math.cos(step / 7),
      accuracy: 10,
      altitude: 210,
      speed: 8,
      bearing: (step * 8) % 360,
      provider: "gps",
      isFromMockProvider: false,
      mockLocationsEnabled: false,
    };
    // Read anew for each post, so a later `configure` counts from the next one. The interval is
    // read only in `start`.
    const { url, httpHeaders, postTemplate = null } = options;
    const headers = { "Content-Type": "application/json", ...(httpHeaders as { readonly [name: string]: string }) };
    const body = JSON.stringify([filled(postTemplate, place)]);
    const { status } = await fetch(plainText(url), { method: "POST", headers, body });
    // This only tells the handlers. The timer runs on until somebody calls `stop`.
    if (status === 285) for (const handler of aborted) handler();
  }
  const stop = (): void => {
    if (timer !== undefined) link.report("Position", "is no longer sent");
    clearInterval(timer);
    timer = undefined;
  };
  return {
    activityProvider: 1,
    highAccuracy: 0,
    configure: (changed) => void (options = { ...options, ...changed }),
    start() {
      // A second timer would overwrite the first, which `stop` could then no longer clear.
      if (timer !== undefined) return;
      link.report("Position", "is sent from now on");
      // A failed post is only logged, and the next tick sends a new position.
      const send = (): void => void post().catch((error: unknown) => console.warn("Position not sent", error));
      timer = setInterval(send, Number(options["interval"] ?? 20_000));
      send();
    },
    stop,
    // The event's name is ignored: each handler given here is called on status 285.
    on: (_, handler) => void aborted.push(handler),
  };
}
