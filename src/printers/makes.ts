import type { FiscalConnection } from "../model/fiscal/fiscalConnection.ts";
import type { PrinterInfo, PrinterProtocol } from "../model/printing/printer.ts";
import type { Driver, PaperEnv } from "./driver.ts";

type Tag = FiscalConnection["tag"];
type ConnectionOf<T extends Tag> = Extract<FiscalConnection, { readonly tag: T }>;

interface Make<Connection> {
  /** As staff know it, and where it listens unless somebody has changed that. Absent: it can't be chosen. */
  readonly label?: string;
  readonly port?: number;
  /** What the account's printers call it. Absent: it prints receipts alone. */
  readonly protocol?: PrinterProtocol;
  /** Whether staff can cancel a receipt that was left open. */
  readonly cancels?: true;
  /** Its language loads when it is first spoken. */
  readonly load: () => Promise<Driver<Connection & PaperEnv>>;
}

/** The makes of fiscal printers. A new one is a folder and a row. */
export const makes = {
  POSNET: {
    label: "POSNet",
    port: 6666,
    protocol: "Posnet",
    cancels: true,
    load: async () => (await import("./posnet/posnetTasks.ts")).posnetDriver,
  },
  Novitus: {
    label: "Novitus",
    port: 6001,
    protocol: "Novitus",
    cancels: true,
    load: async () => (await import("./novitus/novitusTasks.ts")).novitusDriver,
  },
  ElZab: {
    label: "ElZab",
    port: 1001,
    protocol: "Elzab",
    load: async () => (await import("./elzab/elzabTasks.ts")).elzabDriver,
  },
  WKF: {
    label: "Wirtualna kasa fiskalna",
    port: 5897,
    load: async () => (await import("./register/registerTasks.ts")).registerDriver,
  },
  Dummy: {
    cancels: true,
    load: async () => (await import("./dummy/testPrinter.ts")).dummyDriver,
  },
} as const satisfies { readonly [T in Tag]: Make<ConnectionOf<T>> };

type TagWith<Field extends string> = {
  readonly [T in Tag]: (typeof makes)[T] extends { readonly [F in Field]: unknown } ? T : never;
}[Tag];
/** The makes of which the table says this. */
export const makesWith = <Field extends keyof Make<never>>(field: Field): readonly TagWith<Field>[] =>
  (Object.keys(makes) as readonly Tag[]).filter((tag): tag is TagWith<Field> => field in makes[tag]);

/** A fiscal printer in the network, which prints other documents too. */
export type FiscalPrinterConnection = ConnectionOf<TagWith<"protocol">>;
export const isFiscalPrinter = (connection: FiscalConnection): connection is FiscalPrinterConnection =>
  "protocol" in makes[connection.tag];

type FiscalNetworkPrinter = Extract<PrinterInfo, { readonly tag: "FiscalNetworkPrinter" }>;
/** One of the account's printers, as the fiscal services know theirs. */
export function fiscalConnectionOf(printer: Omit<FiscalNetworkPrinter, "tag">): FiscalPrinterConnection {
  const { host, port, protocol } = printer;
  const tag = makesWith("protocol").find((make) => makes[make].protocol === protocol)!;
  return { tag, host, port, cashDrawerEnabled: undefined };
}
