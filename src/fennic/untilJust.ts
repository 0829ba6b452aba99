import { abortable } from "../core/task.ts";
import { onceJustDyn } from "./dynamic.ts";
import type { Dynamic } from "./dynamic.ts";

/** For tasks: waits until something is there, and gives it. */
export const untilJust = <T extends {}>(dynamic: Dynamic<T | undefined>, signal: AbortSignal): Promise<T> =>
  abortable(new Promise((resolve) => signal.addEventListener("abort", onceJustDyn(resolve, dynamic))), signal);
