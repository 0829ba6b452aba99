import type { Page } from "playwright";

interface TraceEvent {
  readonly name: string;
  readonly pid: number;
  readonly tid: number;
  readonly dur?: number;
  /** The processor's time alone. */
  readonly tdur?: number;
  readonly args: { readonly name?: string };
}
/**
 * The milliseconds of the page's longest task while the steps run, and how many tasks there were. What else the machine does
 * at the time doesn't count.
 */
export async function longestTask(page: Page, steps: () => Promise<void>): Promise<{ ms: number; count: number }> {
  const browser = page.context().browser()!;
  await browser.startTracing(page, { categories: ["__metadata", "disabled-by-default-devtools.timeline"] });
  await steps();
  const { traceEvents } = JSON.parse(String(await browser.stopTracing())) as { readonly traceEvents: TraceEvent[] };
  const thread = ({ pid, tid }: TraceEvent): string => `${pid} ${tid}`;
  const isPage = ({ name, args }: TraceEvent): boolean => name === "thread_name" && args.name === "CrRendererMain";
  const pages = new Set(traceEvents.filter(isPage).map(thread));
  const tasks = traceEvents.filter((event) => event.name === "RunTask" && pages.has(thread(event)));
  return { ms: Math.max(...tasks.map(({ dur = 0, tdur = dur }) => tdur)) / 1000, count: tasks.length };
}
