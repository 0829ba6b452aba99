import type { Day } from "../../core/day.ts";
import { additiveAbs, moneyToHundredths } from "../../core/money.ts";
import type { Money } from "../../core/money.ts";
import type { Result } from "../../core/result.ts";
import type { TcpAddress } from "../../device/tcpSocket.ts";
import { translateText } from "../../i18n/texts.ts";
import type { FiscalReceipt, ReceiptItem, ReceiptPaymentKind } from "../../model/fiscal/fiscalReceipt.ts";
import type { PrintCommand } from "../../model/printing/printCommand.ts";
import { firstCharacters } from "../bytes.ts";
import { runDeviceTask } from "../deviceTask.ts";
import type { DeviceLink } from "../deviceTask.ts";
import { narrowLines } from "../narrowLines.ts";
import { deviceFailure, Refusal, UnclearOutcome } from "../outcome.ts";
import type { FiscalTaskError } from "../outcome.ts";
import { posnetErrorText } from "./posnetErrors.ts";
import { encodePosnetFrame, endOfPosnetFrame, posnetReplyParser } from "./posnetFrame.ts";
import type { PosnetCommand } from "./posnetFrame.ts";

export function runPosnetTask<T>(
  address: TcpAddress,
  updateStatus: (text: string) => void,
  task: (link: DeviceLink) => Promise<T>,
  signal: AbortSignal,
): Promise<Result<T, FiscalTaskError>> {
  updateStatus(`${translateText("print.progress.connecting_")}...`);
  return runDeviceTask(address, updateStatus, task, signal);
}

/** Sends a command and gives its result; whatever else the printer answers ends the task. */
export async function posnetSend<T>(link: DeviceLink, command: PosnetCommand<T>): Promise<T> {
  const received = link.receive(endOfPosnetFrame, 15_000);
  link.send(encodePosnetFrame(command)).catch(() => {}); // no reply comes then, and the wait for it ends the task
  const reply = posnetReplyParser(await received);
  if (!reply.ok) {
    const failure = deviceFailure(posnetErrorText(reply.error));
    throw reply.error.tag === "MalformedReply" ? new UnclearOutcome(failure) : new Refusal(failure);
  }
  const result = command.readReply(reply.value.fields);
  if (result === undefined) throw new UnclearOutcome(deviceFailure(translateText("print.errors.invalidResponse")));
  return result.value;
}

type Fields = PosnetCommand["fields"];
type Discount = FiscalReceipt["discounts"][number];

const command = (name: string, fields: Fields = {}): PosnetCommand => ({
  name,
  fields,
  readReply: () => ({ value: undefined }),
});
const query = <T>(name: string, readReply: PosnetCommand<T>["readReply"]): PosnetCommand<T> => ({
  name,
  fields: {},
  readReply,
});
/** The reply must have the field. */
const required =
  (name: string): PosnetCommand<string>["readReply"] =>
  (fields) => {
    const value = fields.get(name);
    return value === undefined ? undefined : { value };
  };

const vatNumber = (vat: ReceiptItem["vat"]): number => "ABCDEFG".indexOf(vat.slice(-1));
const paymentNumbers: { readonly [K in ReceiptPaymentKind]: number } = {
  Cash: 0,
  Card: 2,
  Check: 3,
  Bon: 4,
  Credit: 5,
  Other: 6,
  Voucher: 7,
  WireTransfer: 8,
};
const discountFields = (nameField: string, { name, value }: Discount): Fields => ({
  rd: value > 0 ? 1 : 0, // 0 is a surcharge
  [nameField]: firstCharacters(25, name),
  rw: moneyToHundredths(additiveAbs(value)),
});
const cut = (length: number, text: string | undefined): string | undefined => text && firstCharacters(length, text);

/** The printer's commands, by its own names. Amounts go in hundredths. */
export const posnetCommands = {
  /** Opens a receipt, which is printed line by line. */
  trinit: command("trinit", { bm: 0 }),
  trline: ({ productName, vat, price, quantity, total, description, discount }: ReceiptItem): PosnetCommand =>
    command("trline", {
      na: firstCharacters(80, productName(80)),
      vt: vatNumber(vat),
      pr: moneyToHundredths(price),
      il: quantity.toFixed(3),
      wa: moneyToHundredths(total),
      op: cut(50, description),
      ...(discount && discountFields("rn", discount)),
    }),
  /** A discount on the whole receipt. */
  trdiscntbill: (discount: Discount): PosnetCommand => command("trdiscntbill", discountFields("na", discount)),
  trpayment: ({ id, amount, description }: FiscalReceipt["paymentMethod"][number]): PosnetCommand =>
    command("trpayment", { ty: paymentNumbers[id], wa: moneyToHundredths(amount), na: cut(25, description) }),
  /** The buyer's tax number. */
  trnipset: (vatId: string): PosnetCommand => command("trnipset", { ni: firstCharacters(30, vatId) }),
  /** Closes the fiscal part: total, paid, change. */
  trend(total: Money): PosnetCommand {
    const amount = moneyToHundredths(total);
    return command("trend", { to: amount, fp: amount, re: 0, fe: 0 });
  },
  /** A line below the fiscal part. */
  trftrln: (kind: "text" | "orderNumber", text: string): PosnetCommand =>
    command("trftrln", { id: kind === "text" ? 38 : 13, na: firstCharacters(40, text) }),
  trftrend: command("trftrend"),
  trcancel: command("trcancel"),
  opendrwr: command("opendrwr"),
  dailyrep: (day: Day): PosnetCommand => command("dailyrep", { da: day }),
  beep: command("beep"),
  /** The last receipt's number; not every printer gives it. */
  scnt: query("scnt", (fields) => ({ value: fields.get("bt") })),
  /** "1" while a receipt is open. */
  strns: query("strns", required("to")),
  sid: query("sid", (fields) => {
    const [model, version] = [fields.get("nm"), fields.get("vr")];
    return model === undefined || version === undefined ? undefined : { value: { model, version } };
  }),
  rtcget: query("rtcget", required("da")),
  scomm: query("scomm", required("nu")),
  factorynumberget: query("factorynumberget", required("fn")),
};

/** The commands for a form, a printout that isn't fiscal: it takes text of one size. */
interface PosnetForms {
  readonly start: () => Promise<void>;
  readonly line: (text: string) => Promise<void>;
  readonly separator: () => Promise<void>;
  readonly end: () => Promise<void>;
}
export const posnetForms = (link: DeviceLink): PosnetForms => ({
  start: () => posnetSend(link, command("formstart", { fn: 200, fh: 85 })),
  line: (text: string) => posnetSend(link, command("formline", { s1: text, fn: 200, fl: 711 })),
  separator: () => posnetSend(link, command("formline", { fn: 200, fl: 563 })),
  end: () => posnetSend(link, command("formend", { fn: 200 })),
});

/** Prints the document as a form. */
export async function posnetFormCommands(document: readonly PrintCommand[], forms: PosnetForms): Promise<void> {
  await forms.start();
  for (const line of document.flatMap(narrowLines)) {
    await (line === "Rule" ? forms.separator() : forms.line(line.text));
  }
  await forms.end();
}
