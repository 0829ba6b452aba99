import type { UTCTime } from "../../src/core/utcTime.ts";
import type { Hardware } from "../hardware.ts";
import type { Ticket } from "./escPosReader.ts";
import type { FiscalPrintout } from "./fiscalMemory.ts";

/** What the desktop shell was given to print without a dialog. */
export interface SystemPrintout {
  readonly printerName: string;
  readonly html: string;
  readonly copies: number;
}
interface Printouts {
  readonly kitchen: Ticket;
  readonly bar: Ticket;
  readonly bluetooth: Ticket;
  readonly system: SystemPrintout;
  readonly posnet: FiscalPrintout;
  readonly elzab: FiscalPrintout;
  readonly novitus: FiscalPrintout;
  readonly fiscalRegister: FiscalPrintout;
}
export type Printed<T> = T & { readonly number: number; readonly time: UTCTime };
/** What each printer has put out, the oldest first. */
export type Paper = { readonly [P in keyof Printouts]: Printed<Printouts[P]>[] };

/** What printing needs of the world. */
interface Workplace {
  readonly paper: Paper;
  readonly hardware: Hardware;
  readonly now: () => UTCTime;
}

export const emptyPaper = (): Paper => ({
  kitchen: [],
  bar: [],
  bluetooth: [],
  system: [],
  posnet: [],
  elzab: [],
  novitus: [],
  fiscalRegister: [],
});

/** Adds a printout and forgets the oldest ones. */
export function putOnPaper<P extends keyof Paper>(world: Workplace, printer: P, printout: Printouts[P]): void {
  const strip: Printed<Printouts[P]>[] = world.paper[printer];
  strip.push({ ...printout, number: (strip.at(-1)?.number ?? 0) + 1, time: world.now() });
  if (strip.length > 100) strip.shift();
  refreshPaper(world);
}

/** Has the open paper pages look at their printers again. */
export function refreshPaper({ hardware }: Pick<Workplace, "hardware">): void {
  for (const tell of hardware.paperReaders) tell();
}
