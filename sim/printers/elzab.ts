/*
 * Speaks the protocol of an Elzab fiscal printer and keeps its rules about receipts. A frame is
 * checked for header and checksum, its command is looked up by three letters, and the data must
 * match that command's form. The captured parts go to the handler, which acts on the fiscal works
 * or returns a code that refuses. The answer goes back under the header of the request. A sale
 * starts with `LOR`, is filled by commands such as `LIT` and `LBP`, and ends with `LCL`.
 */
import { additiveNegate, parseMoney } from "../../src/core/money.ts";
import type { Money } from "../../src/core/money.ts";
import type { World } from "../world.ts";
import type { Device } from "./device.ts";
import type { PaperDiscount, VatLetter } from "./fiscalMemory.ts";
import { startFiscalPrinter } from "./fiscalPrinter.ts";
import type { FiscalLanguage, Frame } from "./fiscalPrinter.ts";
import { isLineRight, receiptSum } from "./fiscalWorks.ts";
import type { FiscalWorks } from "./fiscalWorks.ts";
import type { TcpDevice } from "./tcpDevice.ts";

/**
 * A frame is start, header, `dataFollows`, data, four checksum digits and end. The separators on
 * the next line divide header and data; texts can't contain them, as `text` admits no control
 * characters.
 */
const [start, end, dataFollows] = ["\x02", "\x03", "\x1c"];
const [group, record, unit] = ["\x1d", "\x1e", "\x1f"];

/** By its definition, a bit at a time: the terminal's own would hide its own slips. */
export function elzabChecksum(bytes: Uint8Array): string {
  // A CRC-16 that starts from zero and takes the lowest bit first. The single byte 1 gives c0c1,
  // and no bytes give 0000.
  let register = 0;
  for (const byte of bytes) {
    for (let bit = 0; bit < 8; bit += 1) {
      const isOdd = ((register ^ (byte >> bit)) & 1) === 1;
      register = (register >> 1) ^ (isOdd ? 0xa001 : 0);
    }
  }
  // The padding keeps it at four digits, on which the slices by five from the end of a frame rely.
  return register.toString(16).padStart(4, "0");
}

/** Does what the command says with its parts, and gives the answer: data, a code that refuses, or nothing. */
type Obey = (parts: readonly string[], works: FiscalWorks, device: Device) => string | void;
interface Command {
  /** Whether a receipt must be open, mustn't be, or is no matter, nor is paper. */
  readonly receipt: "open" | "none" | "any";
  /** What follows the name. */
  readonly form: RegExp;
  readonly obey: Obey;
}
const command = (receipt: Command["receipt"], form: string, obey: Obey): Command => ({
  receipt,
  form: new RegExp(`^${form}$`, "u"),
  obey,
});
const money = "(-?\\d+,\\d\\d)";
const text = (limit?: number): string => `(\\P{Cc}{0,${limit ?? ""}})`;
/**
 * Captures three parts, kind, amount and name, for which a handler needs room in its list of
 * parts.
 */
const discount = `A([tf])${unit}B${money}${unit}D${text(30)}`;

const amount = (written: string): Money => parseMoney(written)!;
/**
 * An amount of 2,00 stays positive with kind t and becomes -2.00 with kind f.
 */
const discountOf = (kind: string, value: string, name: string): PaperDiscount => ({
  name,
  value: kind === "t" ? amount(value) : additiveNegate(amount(value)),
});

/** Refuses a discount of nothing, and one that leaves nothing of the amount. */
function discountRefusal({ value }: PaperDiscount, whole: Money): string {
  if (value === 0) return "437";
  // On 10.00 a discount of 10.00 is refused, and one of 9.99 passes. A negative one never reaches
  // a positive amount.
  return value >= whole ? "435" : "";
}

function placed(size: string, left: string, place: string | undefined, right: string | undefined): string {
  const width = size === "B" || size === "D" ? 21 : 42;
  // Fills the width exactly if both texts fit: 5 characters on the left and 4 on the right, padded
  // to 37, make 42.
  if (right !== undefined) return left + right.padStart(width - left.length);
  // Centred: 4 characters in a width of 42 are padded to 23, which leaves 19 blanks on either
  // side.
  if (place === "2") return left.padStart((width + left.length) >> 1);
  return place === "3" ? left.padStart(width) : left;
}

/** A printer's commands. Between two of them it remembers the lines of a printout that isn't fiscal. */
function commands(): { readonly [name: string]: Command } {
  // Belongs to one printer, as each start calls `commands` anew.
  let lines: string[] = [];
  return {
    LOR: command("none", "", (_, works) => works.openReceipt()),
    LIT: command(
      "open",
      `${group}GA${text(40)}${record}B([A-G])${record}C(\\d+,\\d+)${record}D${money}${record}E${money}` +
        `(?:${record}HA${text(36)}(?:${unit}B${text(36)})?(?:${unit}C${text(36)})?)?(?:${record}I${discount})?`,
      ([name, vat, quantity, price, total, first, second = "", third = "", kind, value, reason], works) => {
        // The parts come in the order of the captures in the form, so a new group there shifts all
        // parts after it.
        const line = {
          name: name!,
          vat: vat as VatLetter,
          quantity: Number(quantity!.replace(",", ".")),
          price: amount(price!),
          total: amount(total!),
          description: first === undefined ? undefined : first + second + third,
          discount: kind === undefined ? undefined : discountOf(kind, value!, reason!),
        };
        if (!isLineRight(line)) return "464";
        const refusal = line.discount ? discountRefusal(line.discount, line.total) : "";
        // The receipt changes only after all checks, so a refused line leaves it as it was.
        if (refusal === "") works.change((receipt) => ({ lines: [...receipt.lines, line] }));
        return refusal;
      },
    ),
    LDS: command("open", `${group}IA${discount}`, ([kind, value, reason], works) => {
      const given = discountOf(kind!, value!, reason!);
      // Measured against the receipt's sum at this moment. `answerOf` has made sure that a receipt
      // is open.
      const refusal = discountRefusal(given, receiptSum(works.receipt!));
      if (refusal === "") works.change(({ discounts }) => ({ discounts: [...discounts, given] }));
      return refusal;
    }),
    LBP: command("open", `${group}KA(\\d+)${record}B${text()}${record}C${money}`, ([, name, paid], works) =>
      works.change(({ payments }) => ({ payments: [...payments, { name: name!, amount: amount(paid!) }] })),
    ),
    LNP: command("open", `${group}OA${text()}`, ([vatId], works) => works.change(() => ({ vatId }))),
    LAL: command("open", `${group}QAA${text(30)}`, ([line], works) =>
      works.change(({ footer }) => ({ footer: [...footer, line!] })),
    ),
    LCL: command("open", `${group}RA${money}`, ([written], works) => {
      const total = amount(written!);
      // A wrong total issues nothing and leaves the receipt open.
      if (total !== receiptSum(works.receipt!)) return "465";
      works.change(() => ({ total }));
      works.issueReceipt();
      return "";
    }),
    SER: command("any", "", (_, works) => `${group}J${works.lastNumber}`),
    XTR: command("any", "", () => ["", "BSimulated", "C1", "DElzab", "E1.0", "F", "G", "H", "I", "J"].join(group)),
    LDO: command("any", "", (_, works, device) => {
      if (!device.strike("noDrawer")) works.openDrawer();
    }),
    RRP: command("none", `${group}I1${group}J1`, (_, works) => works.printDailyReport()),
    RNP: command(
      "none",
      `${group}(?:([KM])|NA([A-D])${text()}${record}(?:C([123])|B[A-D]${text()}))`,
      ([part, size, left, place, right], works) => {
        // M prints the gathered lines and K drops them. Both go on with a new array, so later
        // lines don't get into the printed one.
        if (part === "M") works.printText(lines);
        if (part === undefined) lines.push(placed(size!, left!, place, right));
        else lines = [];
      },
    ),
  };
}

const dataOf = ({ text: frame }: Frame): string => frame.slice(frame.indexOf(dataFollows) + 1, -5);
function reply({ text: frame }: Frame, data: string): string {
  const header = frame.slice(1, frame.indexOf(dataFollows));
  // The checksum covers header, separator and data, but neither start nor end, as in a request.
  const body = header + dataFollows + data;
  return start + body + elzabChecksum(Buffer.from(body)) + end;
}

function answerOf(known: ReturnType<typeof commands>, frame: Frame, works: FiscalWorks, device: Device): string {
  const { text: written, bytes } = frame;
  const header = new RegExp(`^${start}\\d+${group}${group}1${group}1${group}${dataFollows}`);
  // Taken over the bytes as they came, so the decoding of the text has no part in it.
  if (!header.test(written) || elzabChecksum(bytes.subarray(1, -5)) !== written.slice(-5, -1)) return "1";
  const data = dataOf(frame);
  const asked = Object.hasOwn(known, data.slice(0, 3)) ? known[data.slice(0, 3)] : undefined;
  const parts = asked?.form.exec(data.slice(3));
  if (!asked || !parts) return "2";
  // The real state is asked before the faults, so a command that is refused anyway doesn't use up
  // one of their `times`. Commands marked "any" skip both.
  if (asked.receipt === "open" && works.receipt === undefined) return "449";
  if (asked.receipt === "none" && (works.receipt !== undefined || device.strike("receiptOpen"))) return "448";
  if (asked.receipt !== "any" && device.strike("noPaper")) return "710";
  return asked.obey(parts.slice(1), works, device) ?? "";
}

/** An Elzab printer whose receipts appear in `world.paper`. Fails when the port is in use. */
export function startElzabPrinter(world: World, port = 0): Promise<TcpDevice> {
  const known = commands();
  const language: FiscalLanguage = {
    end,
    commandOf: (frame) => dataOf(frame).slice(0, 3),
    obey: (frame, works, device) => reply(frame, answerOf(known, frame, works, device)),
    refusal: (frame, code) => reply(frame, String(code)),
    // The extra letter makes the checksum wrong, while the frame still has its start and end.
    garble: (answer) => `${start}a${answer.slice(1)}`,
  };
  return startFiscalPrinter(world, "elzab", language, port);
}
