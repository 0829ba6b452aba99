import { errorText } from "../../../core/errorText.ts";
import type { Result } from "../../../core/result.ts";
import type { Task } from "../../../core/task.ts";

/** Runs what a printer can let fail at any time; the failure is its own text. */
export async function tryPrinter<T>(task: Task<T>, signal: AbortSignal): Promise<Result<T, string>> {
  try {
    return { ok: true, value: await task(signal) };
  } catch (error) {
    console.error("[Print.Printer] Trial failed", error);
    return { ok: false, error: errorText(error) };
  }
}

/** What staff can do, and behind it what the printer or its driver has said. */
export const withDetails = (advice: string, details: string): string => `${advice} (${details})`;
