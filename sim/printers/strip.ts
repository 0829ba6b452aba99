import type { UTCTime } from "../../src/core/utcTime.ts";

/** One printer's paper, as the page shows it. */
export interface Strip {
  /** Part of the elements' ids. */
  readonly name: string;
  readonly title: string;
  /** In characters. */
  readonly width: number;
  /** Where it is reached, and what is the matter with it. */
  readonly note: string;
  /** Markup. */
  readonly buttons?: string;
  /** The oldest first. */
  readonly printouts: readonly {
    readonly id: string;
    readonly time: UTCTime | undefined;
    readonly html: string;
    /** Another number: the page shows the printout anew. */
    readonly version?: number;
  }[];
}
