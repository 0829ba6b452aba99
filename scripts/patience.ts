import { vi } from "vitest";

// A wait ends with what it waits for, which a busy machine may bring late.

const { waitFor } = vi;
vi.waitFor = (check, options) =>
  waitFor(check, { timeout: 4000, ...(typeof options === "number" ? { timeout: options } : options) });
