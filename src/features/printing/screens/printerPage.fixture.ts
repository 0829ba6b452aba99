import { AccountId } from "../../../core/uuid.ts";
import { newRef } from "../../../fennic/ref.ts";
import { PrinterId } from "../../../model/ids.ts";
import { printsNothing } from "../../../model/printing/printer.ts";
import type { Printer } from "../../../model/printing/printer.ts";
import { emptyGlobalInfo } from "../../../ui/globalInfo.ts";
import { lookupAccountPrinter, lookupPrinter } from "../printers/printerStore.ts";
import type { PrintService } from "../printService.ts";
import type { PrinterChangeEnv } from "./printerChange.ts";

const kitchen: Printer = {
  accountId: AccountId(3),
  copies: 1,
  id: PrinterId(1),
  info: { tag: "VoucherNetworkPrinter", host: "10.0.0.6", port: 9100, charactersPerLine: 48 },
  name: "Kitchen",
  orderFormat: undefined,
  printables: printsNothing,
  restaurants: undefined,
  terminalId: undefined,
};

/** For tests: what a page needs that changes a printer, and what has come of it. */
export function printerPage(fields: Partial<Printer> = {}) {
  /** As the backend and the account's list have it. */
  const stored = newRef<Printer | undefined>({ ...kitchen, ...fields });
  const done: string[] = [];
  const failures: string[] = [];
  const list = stored.dynamic.map((printer) => (printer ? [{ printer, operatedByThisTerminal: true }] : []));
  /** Answers a call that changes the printer. */
  async function answer(change: (printer: Printer) => Printer | undefined) {
    const error = failures.shift();
    if (error !== undefined) return { ok: false, error } as const;
    stored.modify((printer) => printer && change(printer));
    return { ok: true, value: undefined } as const;
  }
  const backend: PrinterChangeEnv["backend"] = {
    getPrintersForAccount: async () => ({ ok: true, value: { printersForAccount: list.read() } }),
    editPrinter: ({ printer }) => answer(() => printer),
  };
  const print: Pick<PrintService, "changePrinter" | "lookupAccountPrinter" | "lookupPrinter"> = {
    changePrinter: (_, call) => call(undefined, new AbortController().signal),
    lookupAccountPrinter: (id) => lookupAccountPrinter({ printers: list }, id),
    lookupPrinter: (id) => lookupPrinter({ printers: list }, id),
  };
  const env = {
    accountId: kitchen.accountId,
    globalInfo: emptyGlobalInfo,
    print,
    printerId: kitchen.id,
    exit: () => done.push("exit"),
    logAnalytics: (event: string) => done.push(event),
    networkError: (error: string) => done.push(error),
    showMessage: (text: string) => done.push(text),
  };
  return { env, backend, answer, stored, done, failures };
}
