import type { TestContext } from "vitest";

declare module "vitest" {
  interface TaskMeta {
    figure?: string;
  }
}

/** Row of `npm run bench`: the time of one call of `ours` as a multiple of `yardstick`'s, both measured in turns. */
export function ratio({ task }: TestContext, ours: () => unknown, yardstick: () => unknown): number {
  const time = (run: () => unknown, calls: number): number => {
    const start = performance.now();
    for (let i = 0; i < calls; i++) run();
    return performance.now() - start;
  };
  // Enough calls for 40 ms, so that each round has its share of collecting garbage.
  const callsFor40ms = (run: () => unknown): number => {
    let calls = 1;
    while (time(run, calls) < 40) calls *= 2;
    return calls;
  };
  const [a, b] = [callsFor40ms(ours), callsFor40ms(yardstick)];
  const rounds = Array.from({ length: 25 }, () => time(ours, a) / a / (time(yardstick, b) / b));
  const median = rounds.sort((x, y) => x - y)[12]!;
  task.meta.figure = median.toFixed(2);
  return median;
}
