/*
 * Sets up, for tests, the surroundings of a page that changes one printer. A single ref serves as
 * the backend's copy and as the source of the lookups, so a successful edit shows in the list at
 * once. Analytics, errors, messages and leaving the page are noted as strings in `done`, in the
 * order they happen.
 */
import { handClock } from "../../../core/handClock.fixture.ts";
import { newRef } from "../../../fennic/ref.ts";
import type { Printer } from "../../../model/printing/printer.ts";
import { testPrinter } from "../../../model/printing/testPrinter.fixture.ts";
import { testSession } from "../../testSession.fixture.ts";
import { lookupAccountPrinter, lookupPrinter } from "../printers/printerStore.ts";
import type { PrinterChangeEnv } from "./printerChange.ts";

const kitchen = testPrinter(1, {
  info: { tag: "VoucherNetworkPrinter", host: "10.0.0.6", port: 9100, charactersPerLine: 48 },
  name: "Kitchen",
});

/** For tests: what a page needs that changes a printer, and what has come of it. */
export function printerPage(fields: Partial<Printer> = {}) {
  /** As the backend and the account's list have it. */
  const stored = newRef<Printer | undefined>({ ...kitchen, ...fields });
  const done: string[] = [];
  const failures: string[] = [];
  // Writing undefined to `stored` empties the list, as if the printer had been deleted.
  const list = stored.dynamic.map((printer) => (printer ? [{ printer, operatedByThisTerminal: true }] : []));
  /** Answers a call that changes the printer. */
  async function answer(change: (printer: Printer) => Printer | undefined) {
    // Each call uses up one queued error, the oldest first, and then changes nothing. With one
    // error in `failures`, the first edit fails and the second succeeds.
    const error = failures.shift();
    if (error !== undefined) return { ok: false, error } as const;
    // A `change` that returns undefined deletes the printer; one already gone isn't brought back
    // by an edit.
    stored.modify((printer) => printer && change(printer));
    return { ok: true, value: undefined } as const;
  }
  const backend: PrinterChangeEnv["backend"] = {
    getPrintersForAccount: async () => ({ ok: true, value: { printersForAccount: list.read() } }),
    editPrinter: ({ printer }) => answer(() => printer),
  };
  const clock = handClock();
  const session = testSession({
    timer: clock.timer,
    print: {
      changePrinter: (_, call) => call(undefined, new AbortController().signal),
      lookupAccountPrinter: (id) => lookupAccountPrinter({ printers: list }, id),
      lookupPrinter: (id) => lookupPrinter({ printers: list }, id),
    },
    logAnalytics: (event) => done.push(event),
    networkError: (error) => done.push(error),
    showMessage: (text) => done.push(text),
  });
  const env = { ...session, printerId: kitchen.id, exit: () => done.push("exit") };
  return { env, backend, answer, clock, stored, done, failures };
}
