import type { Backend } from "../../backend/backend.ts";
import { abortable } from "../../core/task.ts";
import type { Timer } from "../../core/timer.ts";

/** What a session asks for by itself as it starts, though nobody sees it yet. */
const unhurried = [
  "eventLogRequest",
  "generateServingAreasFirstTime",
  "getPrintersForAccount",
  "getStaffInfo",
  "getStateUpdate",
  "getUnclaimedRestaurantsPhoneCalls",
  "getUpgradeAvailable",
  "getWkfConfig",
  "reportConfigurationIssues",
  "subscribe",
] as const satisfies readonly (keyof Backend)[];

/** Tickets get printed too where the first screen never gets its data. */
const patience = 5000;

/** The backend as a session starts with it: a slow network is the first screen's alone until that stands with its data. */
export function firstScreenFirst(backend: Backend, timer: Timer) {
  let firstScreenStands = (): void => {};
  const isFree = new Promise<void>((resolve) => (firstScreenStands = resolve));
  timer.setTimeout(patience, firstScreenStands);
  const later = (name: (typeof unhurried)[number]) => {
    const call = backend[name] as (request: unknown, signal: AbortSignal) => Promise<unknown>;
    return async (request: unknown, signal: AbortSignal): Promise<unknown> => {
      await abortable(isFree, signal);
      return call(request, signal);
    };
  };
  const calls = Object.fromEntries(unhurried.map((name) => [name, later(name)])) as Pick<
    Backend,
    (typeof unhurried)[number]
  >;
  return { backend: { ...backend, ...calls }, firstScreenStands };
}
