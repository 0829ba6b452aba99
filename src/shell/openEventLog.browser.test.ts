/*
 * Runs three sessions under one log name, one after the other, and counts how often IndexedDB gets
 * opened.
 */
import { expect, test, vi } from "vitest";
import { runCleanupScope } from "../core/environment.ts";
import type { AppConfig } from "../device/appConfig.ts";
import { openEventLog } from "./openEventLog.ts";

test("sessions that follow each other share one connection to the log's database", () => {
  // The spy only counts; the real database still opens.
  const open = vi.spyOn(indexedDB, "open");
  vi.spyOn(console, "log").mockReturnValue();
  for (let session = 0; session < 3; session++) {
    const [, end] = runCleanupScope(() => openEventLog("eventlog_sessions", {} as AppConfig, async () => true));
    end();
  }
  expect(open).toHaveBeenCalledOnce();
});
