import { afterAll, vi } from "vitest";
import "./patience.ts";

// Test files share their globals: a spy left on one of them would vanish in the middle of a later file.
afterAll(() => void vi.restoreAllMocks());
