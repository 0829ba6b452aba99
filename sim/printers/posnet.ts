/*
 * Plays a POSNET fiscal printer over TCP: it reads framed commands, applies them to the receipt
 * kept in FiscalWorks and answers with checksummed frames. The language given to
 * startFiscalPrinter checks a frame's shape, checksum, name, fields and the receipt's phase, in
 * that order, before the matching order runs. An order reads its values through Fields and changes
 * the works; a failed check throws Refused, which becomes the refusal frame. The phase is derived
 * from the receipt whenever it is needed, so no separate state has to be kept in step.
 */
import { additiveSum, moneyFromHundredths } from "../../src/core/money.ts";
import type { Money } from "../../src/core/money.ts";
import type { World } from "../world.ts";
import type { Device } from "./device.ts";
import { vatLetters } from "./fiscalMemory.ts";
import type { PaperDiscount } from "./fiscalMemory.ts";
import { startFiscalPrinter } from "./fiscalPrinter.ts";
import type { FiscalLanguage, Frame } from "./fiscalPrinter.ts";
import { isLineRight, receiptSum } from "./fiscalWorks.ts";
import type { FiscalWorks } from "./fiscalWorks.ts";
import type { TcpDevice } from "./tcpDevice.ts";

const [start, end, separator] = ["\x02", "\x03", "\t"];

/** By its definition, a bit at a time: the terminal's own would hide its own slips. */
function checksumOf(bytes: Uint8Array): string {
  // For the single byte 0x01 the first seven rounds leave the register at 0 and the last one sets
  // it to 0x1021, so the result is "1021". Shorter results are padded, as a frame has room for
  // exactly four digits.
  let register = 0;
  for (const byte of bytes) {
    for (let bit = 7; bit >= 0; bit -= 1) {
      const isSet = (((register >> 15) ^ (byte >> bit)) & 1) === 1;
      register = ((register << 1) & 0xffff) ^ (isSet ? 0x1021 : 0);
    }
  }
  return register.toString(16).toUpperCase().padStart(4, "0");
}
function replyOf(...parts: readonly string[]): string {
  // The sum covers the separators but neither the start byte nor the #: for an error 5 that is
  // ERR, tab, ?5, tab.
  const body = parts.map((part) => part + separator).join("");
  return `${start}${body}#${checksumOf(Buffer.from(body))}${end}`;
}

/** Why the printer doesn't obey: below 30 the command itself can't be read. */
class Refused extends Error {
  readonly code: number;
  constructor(code: number) {
    super(`?${code}`);
    this.code = code;
  }
}
const require = (isRight: boolean, code: number): void => {
  if (!isRight) throw new Refused(code);
};

/** It must be something, and leave something of the amount. */
function checkDiscount({ value }: PaperDiscount, amount: Money): void {
  require(value !== 0, 1984);
  // A discount equal to the amount is refused too. A negative value, which comes from rd 0, raises
  // the amount and passes.
  require(value < amount, 1985);
}

/** What came with a command, by two letters each. */
class Fields {
  readonly #values: ReadonlyMap<string, string>;
  constructor(fields: readonly string[]) {
    // A field such as vt1 becomes vt with the value 1. If a name comes twice, the later value
    // wins.
    this.#values = new Map(fields.map((field) => [field.slice(0, 2), field.slice(2)]));
  }
  has(name: string): boolean {
    return this.#values.has(name);
  }
  text(name: string, limit = Infinity): string {
    const value = this.#values.get(name);
    if (value === undefined) throw new Refused(2);
    require(value.length <= limit, 10);
    return value;
  }
  number(name: string, form = /^\d+$/): number {
    const value = this.text(name);
    // By default digits only, without sign or point: "10.00" as an amount is refused with 3
    // instead of being read as ten hundredths.
    require(form.test(value), 3);
    return Number(value);
  }
  amount(name: string): Money {
    return moneyFromHundredths(this.number(name));
  }
  discount(name: string): PaperDiscount {
    // The sign travels apart from the amount: rd 1 with rw 300 gives 300, to be taken off, and rd
    // 0 gives -300.
    const sign = this.number("rd", /^[01]$/) === 1 ? 1 : -1;
    return { name: this.text(name, 25), value: moneyFromHundredths(sign * this.number("rw")) };
  }
}

const paymentNames: { readonly [type: number]: string } = {
  0: "Gotówka",
  2: "Karta",
  3: "Czek",
  4: "Bon",
  5: "Kredyt",
  6: "Inna",
  7: "Voucher",
  8: "Przelew",
};

type Phase = "no receipt" | "lines" | "payments" | "footer";
/**
 * The order of the checks matters: after trend a receipt usually has payments as well, and only
 * its total tells the footer from the payments.
 */
function phaseOf(receipt: FiscalWorks["receipt"]): Phase {
  if (receipt === undefined) return "no receipt";
  if (receipt.total > 0) return "footer";
  return receipt.payments.length > 0 ? "payments" : "lines";
}

interface Order {
  /** Absent: at any time, and without paper. */
  readonly phases?: readonly Phase[];
  /** Gives the fields of the reply. */
  readonly obey: (fields: Fields, works: FiscalWorks, device: Device) => readonly string[] | void;
}
/** What a printer does. Between two commands it remembers the lines of a form. */
function orders(): { readonly [name: string]: Order } {
  // Shared by the three form orders through this closure. Only formstart empties it, so a formend
  // leaves the lines in place.
  let form: string[] = [];
  return {
    trinit: { phases: ["no receipt"], obey: (_, works) => works.openReceipt() },
    trline: {
      phases: ["lines"],
      obey(fields, works) {
        const vat = vatLetters[fields.number("vt")];
        // An index without a letter is refused just like G.
        if (vat === undefined || vat === "G") throw new Refused(2000);
        const line = {
          name: fields.text("na", 80),
          vat,
          quantity: fields.number("il", /^\d+\.\d{3}$/),
          price: fields.amount("pr"),
          total: fields.amount("wa"),
          description: fields.has("op") ? fields.text("op", 50) : undefined,
          discount: fields.has("rd") ? fields.discount("rn") : undefined,
        };
        require(isLineRight(line), 2008);
        if (line.discount) checkDiscount(line.discount, line.total);
        // Comes after all the checks, so a refused line leaves the receipt as it was.
        works.change(({ lines }) => ({ lines: [...lines, line] }));
      },
    },
    trdiscntbill: {
      phases: ["lines"],
      obey(fields, works) {
        const discount = fields.discount("na");
        // The phase "lines" guarantees that there is a receipt. The discount is measured against
        // its sum so far.
        checkDiscount(discount, receiptSum(works.receipt!));
        works.change(({ discounts }) => ({ discounts: [...discounts, discount] }));
      },
    },
    trpayment: {
      phases: ["lines", "payments"],
      obey(fields, works) {
        const name = paymentNames[fields.number("ty")];
        if (name === undefined) throw new Refused(2705);
        const description = fields.has("na") ? ` ${fields.text("na", 25)}` : "";
        const payment = { name: name + description, amount: fields.amount("wa") };
        works.change(({ payments }) => ({ payments: [...payments, payment] }));
      },
    },
    trnipset: {
      phases: ["lines", "payments"],
      obey(fields, works) {
        const vatId = fields.text("ni");
        require(/^\d{10}$/.test(vatId), 2096);
        works.change(() => ({ vatId }));
      },
    },
    trend: {
      phases: ["lines", "payments"],
      obey(fields, works) {
        const [total, paid, change] = [fields.amount("to"), fields.amount("fp"), fields.amount("re")];
        const receipt = works.receipt!;
        require(receipt.lines.length > 0, 1992);
        require(total === receiptSum(receipt), 2805);
        const payments = additiveSum(receipt.payments.map(({ amount }) => amount));
        // Both what trpayment recorded and what trend itself states must cover the total. For a
        // total of 2000, fp 5000 with re 3000 leaves 2000 and passes, but recorded payments of
        // 1999 fail.
        require(payments >= total && paid - change >= total, 2054);
        // A total above 0 moves the receipt to the footer phase, where lines and payments are
        // refused.
        works.change(() => ({ total }));
      },
    },
    trftrln: {
      phases: ["footer"],
      obey(fields, works) {
        require([13, 38].includes(fields.number("id")), 2702);
        const line = fields.text("na", 40);
        works.change(({ footer }) => ({ footer: [...footer, line] }));
      },
    },
    trftrend: { phases: ["footer"], obey: (_, works) => void works.issueReceipt() },
    trcancel: { obey: (_, works) => works.cancelReceipt() },
    opendrwr: {
      obey(_, works, device) {
        require(!device.strike("noDrawer"), 3110);
        works.openDrawer();
      },
    },
    dailyrep: { phases: ["no receipt"], obey: (fields, works) => works.printDailyReport(fields.text("da")) },
    formstart: { phases: ["no receipt"], obey: () => void (form = []) },
    formline: {
      phases: ["no receipt"],
      obey: (fields) => void form.push(fields.has("s1") ? fields.text("s1") : "-".repeat(38)),
    },
    formend: { phases: ["no receipt"], obey: (_, works) => works.printText(form) },
    beep: { obey: (_, works) => works.beep() },
    scnt: { obey: (_, works) => [`bt${works.lastNumber}`] },
    strns: {
      obey: (_, works, device) => [`to${works.receipt !== undefined || device.strike("receiptOpen") ? 1 : 0}`],
    },
    sid: { obey: () => ["nmSimulated POSNET", "vr1.00"] },
    rtcget: { obey: () => [`da${new Date().toISOString().slice(0, 16).replace("T", ";")}`] },
    scomm: { obey: () => ["nu1"] },
    factorynumberget: { obey: () => ["fnSIM 0000000001"] },
  };
}

const commandOf = ({ text }: Frame): string => text.slice(1).split(separator, 1)[0]!;
const refusal = (frame: Frame, code: number): string => replyOf(code < 30 ? "ERR" : commandOf(frame), `?${code}`);

/** The reply; undefined while the printer waits for paper. */
function obey(
  known: { readonly [name: string]: Order },
  frame: Frame,
  works: FiscalWorks,
  device: Device,
): string | undefined {
  const { text, bytes } = frame;
  // Counted from the end, as the body's length varies: a frame of scnt and its tab has 12
  // characters, and 12 - 5 - 1 = 6 is the place of the #.
  const bodyEnd = text.length - "#0000".length - end.length;
  require(text.startsWith(start) && text[bodyEnd] === "#", 15);
  // The same position cuts both text and bytes, so the text must have one character per byte.
  require(text.slice(bodyEnd + 1, -1) === checksumOf(bytes.subarray(1, bodyEnd)), 5);
  const [name = "", ...fields] = text.slice(1, bodyEnd).split(separator);
  // Without hasOwn, a name such as toString would be found on the object's prototype.
  const order = Object.hasOwn(known, name) ? known[name] : undefined;
  if (order === undefined) throw new Refused(1);
  // Each field ends with a separator, so a proper split leaves an empty string last: scnt and a
  // tab give "scnt" and "". Without that tab pop returns undefined, and the frame is refused.
  require(fields.pop() === "" && fields.every((field) => /^[a-z][a-z\d]/.test(field)), 6);
  if (order.phases) {
    // Asked before the phase, so without paper even a command out of turn gets no reply, while
    // orders without phases still answer.
    if (device.strike("noPaper")) return undefined;
    require(order.phases.includes(phaseOf(works.receipt)), 2060);
  }
  return replyOf(name, ...(order.obey(new Fields(fields), works, device) ?? []));
}

/** A POSNET printer whose receipts appear in `world.paper`. Fails when the port is in use. */
export function startPosnetPrinter(world: World, port = 0): Promise<TcpDevice> {
  // Made once per printer: the lines of a form outlive a single command, and two printers don't
  // mix theirs.
  const known = orders();
  const language: FiscalLanguage = {
    end,
    commandOf,
    obey(frame, works, device) {
      try {
        return obey(known, frame, works, device);
      } catch (error) {
        if (error instanceof Refused) return refusal(frame, error.code);
        // Any other error is a slip of the simulator and must not pass for a printer's refusal.
        throw error;
      }
    },
    refusal,
    garble: (reply) => `${reply.slice(0, -5)}0000${end}`,
  };
  return startFiscalPrinter(world, "posnet", language, port);
}
