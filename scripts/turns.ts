import { afterAll } from "vitest";
import { whenTurnsEnd } from "../src/device/windowLocks.ts";

// Test files share one process: the next one would wait for what this one has left under way.
afterAll(() => whenTurnsEnd(new AbortController().signal), 30_000);
