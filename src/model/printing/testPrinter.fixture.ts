import { AccountId } from "../../core/uuid.ts";
import { PrinterId } from "../ids.ts";
import { printsNothing } from "./printer.ts";
import type { Printer } from "./printer.ts";

/** For tests: a printer of the account that nobody operates and that prints nothing yet. */
export const testPrinter = (id: number, changes: Partial<Printer> = {}): Printer => ({
  accountId: AccountId(7),
  copies: 1,
  id: PrinterId(id),
  info: { tag: "SystemPrinter", ident: "LPT1" },
  name: `Printer ${id}`,
  orderFormat: undefined,
  printables: printsNothing,
  restaurants: undefined,
  terminalId: undefined,
  ...changes,
});
