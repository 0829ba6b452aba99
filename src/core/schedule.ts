import { debugLog } from "./log.ts";
import { startTask } from "./task.ts";
import type { Task } from "./task.ts";
import type { Timer } from "./timer.ts";
import { inOwnTurn } from "./turns.ts";

interface ScheduleOptions<C> {
  readonly name: string;
  readonly timer: Timer;
  /** Milliseconds from the end of a run to the start of the next. */
  readonly interval: number;
  readonly configuration: C;
  readonly action: (configuration: C, signal: AbortSignal) => unknown;
}

export interface TimerSchedule<C> {
  /** Runs the action now, or right after the present run, and repeats it from then on. */
  readonly rush: () => void;
  readonly stop: () => void;
  /** The next run gets the new value. */
  readonly reconfigure: (configuration: C) => void;
}

/** An action repeated with pauses; two runs never overlap. Nothing runs before the first `rush`. */
export function startSchedule<C>(options: ScheduleOptions<C>): TimerSchedule<C> {
  const { name, timer, interval, action } = options;
  const log = (event: string): void => debugLog(`[Timer] Schedule '${name}' ${event}`);
  let { configuration } = options;
  // Timeouts are never cancelled: each knows the generation that it was armed for, and `rush` and `stop` begin a new one.
  let generation = 0;

  /** Whoever runs the action or changes the generation waits for its turn: first come, first served. */
  const inTurn = (body: Task<void>): void => startTask(() => inOwnTurn(options, body));

  async function run(signal: AbortSignal): Promise<void> {
    log("executing action");
    try {
      await action(configuration, signal);
      log("succeeded to execute action");
    } catch (error) {
      const told = error instanceof Error ? (error.stack ?? String(error)) : String(error);
      console.error(`[Timer] Schedule '${name}' failed to execute action with an error: ${told}`);
    }
  }

  function arm(armedFor: number): void {
    timer.setTimeout(interval, () => {
      log("time interval reached, waiting for running action to complete");
      inTurn(async (signal) => {
        log("time interval reached, no action running");
        if (generation !== armedFor) return;
        await run(signal);
        arm(armedFor);
      });
    });
  }

  return {
    rush() {
      log("rushing");
      inTurn(async (signal) => {
        await run(signal);
        generation += 1;
        arm(generation);
        log("rushed");
      });
    },
    stop() {
      log("stopping");
      inTurn(() => {
        log("stopped");
        generation += 1;
      });
    },
    reconfigure(value) {
      configuration = value;
      log("reconfigured");
    },
  };
}
