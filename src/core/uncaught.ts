let report = (error: unknown): void => {
  setTimeout(() => {
    throw error;
  });
};

/** Throws the error again from a fresh host task, so that crash reporting sees it and the caller goes on. */
export const reportUncaught = (error: unknown): void => report(error);

/** For tests: sends uncaught errors elsewhere until the returned function is called. */
export function replaceReport(other: typeof report): () => void {
  const before = report;
  report = other;
  return () => {
    report = before;
  };
}
