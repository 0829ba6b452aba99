import type { Result } from "../../core/result.ts";

class Stopped extends Error {
  readonly by: unknown;
  readonly reason: unknown;
  constructor(by: unknown, reason: unknown) {
    super("Stopped outside of its attempt");
    this.by = by;
    this.reason = reason;
  }
}

/** Runs the body, which `stop(error)` ends early with that error as the outcome. Exceptions pass through. */
export function attempt<T, E>(body: (stop: (error: E) => never) => T): Result<T, E> {
  const stop = (error: E): never => {
    throw new Stopped(stop, error);
  };
  try {
    return { ok: true, value: body(stop) };
  } catch (thrown) {
    if (thrown instanceof Stopped && thrown.by === stop) return { ok: false, error: thrown.reason as E };
    throw thrown;
  }
}
