/*
 * Draws the three rows meant for support staff, each one running a function handed in by the
 * caller; nothing is remembered between presses.
 */
import { settingsNavigationItem, settingsSection } from "../../ui/settingsItems.ts";

interface MagicOptions {
  /** Makes receipts go to a printer that only pretends. */
  readonly simulateReceiptPrinter: () => void;
  readonly checkForUpgrade: () => void;
  readonly performUpgrade: (() => void) | undefined;
}

/** For developers and support staff, in English everywhere. */
export const magicOptionsSection = ({ simulateReceiptPrinter, checkForUpgrade, performUpgrade }: MagicOptions): void =>
  settingsSection("Magic Options", () => {
    const item = (id: string, title: string, run: (() => void) | undefined): void => {
      // Without something to run there is no row: with performUpgrade undefined, the section ends
      // after checkForUpgrade.
      if (run) settingsNavigationItem({ id, title, run });
    };
    item("simulatedReceiptPrinter", "Simulated receipt printer", simulateReceiptPrinter);
    item("checkForUpgrade", "Trigger check for update scheduler", checkForUpgrade);
    item("forceUpgrade", "Force application upgrade", performUpgrade);
  });
