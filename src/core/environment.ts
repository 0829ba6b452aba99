/** What surrounds the code that is building something: where nodes go and what must be released with it. */
export interface Environment {
  readonly cleanups: (() => void)[];
  readonly parent?: Node;
}

let current: Environment | "computing" | undefined;

/** Runs the body in another environment; without one nothing can be built, while computing nothing can be written. */
export function within<T>(environment: typeof current, body: () => T): T {
  const before = current;
  current = environment;
  try {
    return body();
  } finally {
    current = before;
  }
}

export const isComputing = (): boolean => current === "computing";

/** The environment of the running build; throws outside one. */
export function environment(): Environment {
  if (current === undefined || current === "computing") {
    throw new Error("Nothing is being built here: take a slot while building and fill it now");
  }
  return current;
}
