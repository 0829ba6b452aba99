import { afterAll, vi } from "vitest";

// Test files share their globals: a spy left on one of them would vanish in the middle of a later file.
afterAll(() => void vi.restoreAllMocks());
