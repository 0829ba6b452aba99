import type { Money } from "../../src/core/money.ts";

/** The four devices, by the names of their paper. */
export const fiscalDevices = {
  posnet: { title: "POSNET", port: 6666 },
  elzab: { title: "Elzab", port: 11001 },
  novitus: { title: "Novitus", port: 6001 },
  fiscalRegister: { title: "Virtual register", port: 5897 },
} as const;
export type FiscalDeviceName = keyof typeof fiscalDevices;
export const fiscalDeviceNames = Object.keys(fiscalDevices) as readonly FiscalDeviceName[];

export const vatLetters = ["A", "B", "C", "D", "E", "F", "G"] as const;
export type VatLetter = (typeof vatLetters)[number];
export type VatSums = { readonly [L in VatLetter]?: Money };

/** Lowers the amount; a surcharge has a negative value. */
export interface PaperDiscount {
  readonly name: string;
  readonly value: Money;
}
export interface PaperLine {
  readonly name: string;
  readonly vat: VatLetter;
  readonly quantity: number;
  readonly price: Money;
  /** Before the discount. */
  readonly total: Money;
  readonly description: string | undefined;
  readonly discount: PaperDiscount | undefined;
}
/** A receipt as it comes out, whichever device prints it. */
export interface PaperReceipt {
  readonly lines: readonly PaperLine[];
  /** Those of the whole receipt. */
  readonly discounts: readonly PaperDiscount[];
  /** `name` is the device's own word. */
  readonly payments: readonly { readonly name: string; readonly amount: Money }[];
  readonly total: Money;
  readonly vatId: string | undefined;
  readonly footer: readonly string[];
}

export type FiscalPrintout = (
  | (PaperReceipt & {
      readonly tag: "Receipt";
      /** `number` counts the printouts. */
      readonly receiptNumber: string;
      readonly isCancelled: boolean;
      /** The e-mail address or telephone number that got it instead of paper. */
      readonly recipient: string | undefined;
    })
  | { readonly tag: "Text"; readonly lines: readonly string[] }
  /** The sums since the last one. `day` is the one asked for, if any. */
  | { readonly tag: "DailyReport"; readonly day: string | undefined; readonly receipts: number; readonly sums: VatSums }
  | { readonly tag: "Drawer" | "Beep" }
) & {
  /** What went over the line meanwhile. */
  readonly frames: readonly string[];
};

/** What a fiscal device remembers. */
export interface FiscalMemory {
  /** The open one. */
  receipt: PaperReceipt | undefined;
  lastNumber: number;
  /** Since the last daily report. */
  sold: { readonly receipts: number; readonly sums: VatSums };
  /** Of the last conversation. */
  frames: string[];
}
const newMemory = (): FiscalMemory => ({
  receipt: undefined,
  lastNumber: 0,
  sold: { receipts: 0, sums: {} },
  frames: [],
});
export const newFiscalMemories = (): { readonly [N in FiscalDeviceName]: FiscalMemory } => ({
  posnet: newMemory(),
  elzab: newMemory(),
  novitus: newMemory(),
  fiscalRegister: newMemory(),
});
