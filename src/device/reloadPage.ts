import { startTask } from "../core/task.ts";
import type { Task } from "../core/task.ts";
import { withTimeout } from "../core/timer.ts";
import type { Timer } from "../core/timer.ts";
import { translateText } from "../i18n/texts.ts";
import { whenTurnsEnd } from "./windowLocks.ts";

/** Milliseconds that people wait at most for a printer or a slow network before the page closes or the session starts anew. */
export const patienceForWork = 10_000;
/** Starts what closes the page once all is printed and sent: it would leave torn paper, and lose what waits its turn. */
export const afterWork = (timer: Timer, leave: Task<unknown>): void =>
  startTask(async (signal) => {
    await withTimeout(timer, patienceForWork, whenTurnsEnd, signal);
    await leave(signal);
  });

/**
 * Loads the page anew, as after a newer version has taken its place. While the page's server doesn't answer the program
 * stays, since it would be gone as long as the network, and says so.
 */
export const reloadIfReachable = (timer: Timer, tell: (text: string) => void): void =>
  startTask(async (signal) => {
    const ask: Task<Response | undefined> = (own) =>
      fetch(window.location.href, { cache: "no-store", signal: own }).catch(() => undefined);
    const answer = await withTimeout(timer, 10_000, ask, signal);
    if (answer?.ok) afterWork(timer, async () => window.location.reload());
    else tell(translateText("networkConnectionSnackbar.header"));
  });
