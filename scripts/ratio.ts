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
  // Enough calls for 10 ms, since a browser's clock moves in steps of 0.1 ms.
  const callsFor10ms = (run: () => unknown): number => {
    let calls = 1;
    while (time(run, calls) < 10) calls *= 2;
    return calls;
  };
  const [a, b] = [callsFor10ms(ours), callsFor10ms(yardstick)];
  const rounds = Array.from({ length: 25 }, () => time(ours, a) / a / (time(yardstick, b) / b));
  const median = rounds.sort((x, y) => x - y)[12]!;
  task.meta.figure = median.toFixed(2);
  return median;
}
