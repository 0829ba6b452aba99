/**
 * Makes an update that finishes before the next one starts: a value that arrives during an update waits for its end, and only
 * the newest of the waiting ones is applied.
 */
export function inTurn<T>(update: (value: T) => void): (value: T) => void {
  let waiting: { readonly value: T } | undefined;
  let isRunning = false;
  const takeWaiting = (): typeof waiting => {
    const next = waiting;
    waiting = undefined;
    return next;
  };
  return (value) => {
    waiting = { value };
    if (isRunning) return;
    isRunning = true;
    try {
      for (let next = takeWaiting(); next; next = takeWaiting()) update(next.value);
    } finally {
      isRunning = false;
    }
  };
}
