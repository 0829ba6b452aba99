import { constDyn } from "../fennic/dynamic.ts";
import type { Dynamic } from "../fennic/dynamic.ts";
import type { LiveStore } from "./liveStore.ts";

export interface FailedPrintJob {
  readonly jobTitle: string;
}
export interface PrintJobsStatusStore extends LiveStore {
  readonly statuses: Dynamic<readonly unknown[]>;
  readonly failed: Dynamic<readonly FailedPrintJob[]>;
}

/** Nobody follows the state of the backend's print jobs. */
export const emptyPrintJobsStatusStore: PrintJobsStatusStore = {
  statuses: constDyn([]),
  failed: constDyn([]),
  syncNow: async () => {},
  mErrorD: constDyn(undefined),
};
