import { add, additiveSum, scaleMoney, sub, noMoney } from "../../src/core/money.ts";
import type { Money } from "../../src/core/money.ts";
import type { World } from "../world.ts";
import type {
  FiscalDeviceName,
  FiscalMemory,
  FiscalPrintout,
  PaperLine,
  PaperReceipt,
  VatSums,
} from "./fiscalMemory.ts";
import { vatLetters } from "./fiscalMemory.ts";
import { putOnPaper, refreshPaper } from "./paper.ts";

const emptyReceipt: PaperReceipt = {
  lines: [],
  discounts: [],
  payments: [],
  total: noMoney,
  vatId: undefined,
  footer: [],
};
const sumOf = (list: readonly { readonly value: Money }[]): Money => additiveSum(list.map(({ value }) => value));

/** Whether the line's total is its quantity times its price. */
export const isLineRight = ({ quantity, price, total }: PaperLine): boolean => total === scaleMoney(quantity, price);

/** What the receipt comes to by its lines and discounts. */
export const receiptSum = ({ lines, discounts }: PaperReceipt): Money =>
  sub(additiveSum(lines.map(({ total, discount }) => sub(total, discount?.value ?? noMoney))), sumOf(discounts));

/** What the receipt comes to in each VAT class; its own discounts count in each by its share. */
export function vatSums(receipt: PaperReceipt): VatSums {
  const inClass = vatLetters.map((vat) => {
    const lines = receipt.lines.filter((line) => line.vat === vat);
    return { vat, lines, sum: receiptSum({ ...receipt, lines, discounts: [] }) };
  });
  const used = inClass.filter(({ lines }) => lines.length > 0);
  const before = additiveSum(used.map(({ sum }) => sum));
  let left = receiptSum(receipt);
  return Object.fromEntries(
    used.map(({ vat, sum }, i) => {
      const share = i === used.length - 1 ? left : scaleMoney(sum / before, receiptSum(receipt));
      left = sub(left, share);
      return [vat, share];
    }),
  );
}

/** What is inside a fiscal device, whichever language it speaks: memory, printer, drawer. */
export class FiscalWorks {
  readonly #world: World;
  readonly #name: FiscalDeviceName;
  constructor(world: World, name: FiscalDeviceName) {
    this.#world = world;
    this.#name = name;
  }
  get #memory(): FiscalMemory {
    return this.#world.fiscal[this.#name];
  }

  /** The open receipt. */
  get receipt(): PaperReceipt | undefined {
    return this.#memory.receipt;
  }
  get lastNumber(): number {
    return this.#memory.lastNumber;
  }

  openReceipt(): void {
    this.#memory.receipt = emptyReceipt;
    refreshPaper(this.#world);
  }
  /** Changes the open receipt. */
  change(change: (receipt: PaperReceipt) => Partial<PaperReceipt>): void {
    const receipt = this.#memory.receipt ?? emptyReceipt;
    this.#memory.receipt = { ...receipt, ...change(receipt) };
    refreshPaper(this.#world);
  }
  /** Closes the open receipt, prints it and gives its number. */
  issueReceipt(recipient?: string): string {
    const memory = this.#memory;
    const sums = vatSums(memory.receipt ?? emptyReceipt);
    const { receipts, sums: before } = memory.sold;
    const all = vatLetters.flatMap((vat) => {
      const [old, more] = [before[vat], sums[vat]];
      return old === undefined && more === undefined ? [] : [[vat, add(old ?? noMoney, more ?? noMoney)] as const];
    });
    memory.sold = { receipts: receipts + 1, sums: Object.fromEntries(all) };
    memory.lastNumber += 1;
    return this.#endReceipt(String(memory.lastNumber), false, recipient);
  }
  /** Cancels the open receipt, also one that somebody has left open. Nothing happens without one. */
  cancelReceipt(): void {
    if (this.#memory.receipt) this.#endReceipt("", true, undefined);
    const device = this.#world.hardware.devices.get(this.#name);
    if (device?.faults.receiptOpen) void device.setFaults({ ...device.faults, receiptOpen: false });
  }
  #endReceipt(receiptNumber: string, isCancelled: boolean, recipient: string | undefined): string {
    const receipt = this.#memory.receipt ?? emptyReceipt;
    this.#memory.receipt = undefined;
    this.#print({ tag: "Receipt", ...receipt, receiptNumber, isCancelled, recipient });
    return receiptNumber;
  }

  printText(lines: readonly string[]): void {
    this.#print({ tag: "Text", lines });
  }
  printDailyReport(day?: string): void {
    const { sold } = this.#memory;
    this.#memory.sold = { receipts: 0, sums: {} };
    this.#print({ tag: "DailyReport", day, ...sold });
  }
  openDrawer(): void {
    this.#print({ tag: "Drawer" });
  }
  beep(): void {
    this.#print({ tag: "Beep" });
  }
  #print(printout: Unframed<FiscalPrintout>): void {
    putOnPaper(this.#world, this.#name, { ...printout, frames: this.#memory.frames });
  }

  /** The frames from here on belong together, with all that is printed meanwhile. */
  beginConversation(): void {
    this.#memory.frames = [];
  }
  /** Keeps a frame to be looked at on the paper page. */
  note(direction: "received" | "sent", frame: string): void {
    this.#memory.frames.push(`${direction === "sent" ? "←" : "→"} ${frame}`);
  }
}
type Unframed<T> = T extends unknown ? Omit<T, "frames"> : never;
