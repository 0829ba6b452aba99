import { reportUncaught } from "./uncaught.ts";

/** What surrounds the code that is building something: where nodes go and what must be released with it. */
interface BuildEnvironment {
  readonly cleanups: (() => void)[];
  readonly parent?: Node;
}

let current: BuildEnvironment | "computing" | undefined;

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

/** Runs the body as a computation, which can only compute. Takes its argument apart, as making a closure costs too much. */
export function computing<T>(body: (argument: T) => void, argument: T): void {
  const before = current;
  current = "computing";
  try {
    body(argument);
  } finally {
    current = before;
  }
}

export const isComputing = (): boolean => current === "computing";

/** The environment of the running build; throws outside one. */
export function environment(): BuildEnvironment {
  if (current === undefined || current === "computing") {
    throw new Error("Nothing is being built here: take a slot while building and fill it now");
  }
  return current;
}

/** Has the action run when the scope of the running build ends. */
export const onCleanup = (action: () => void): void => void environment().cleanups.push(action);

/**
 * Runs the body in a scope of its own and returns its result with the end of that scope, which runs what was registered,
 * first things first. With a parent, the body can build nodes into it. A body that throws leaves nothing behind.
 */
export function runCleanupScope<T>(body: () => T, parent?: Node): [result: T, end: () => void] {
  if (isComputing()) environment();
  const cleanups: (() => void)[] = [];
  const end = (): void => within(undefined, () => runAll(cleanups));
  try {
    return [within(parent ? { cleanups, parent } : { cleanups }, body), end];
  } catch (error) {
    end();
    throw error;
  }
}

function runAll(actions: readonly (() => void)[]): void {
  for (const action of actions) {
    try {
      action();
    } catch (error) {
      reportUncaught(error);
    }
  }
}
