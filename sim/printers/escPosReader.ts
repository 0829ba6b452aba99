/** Letters of one look. */
export interface Run {
  readonly text: string;
  readonly isBold: boolean;
  readonly isUnderlined: boolean;
  /** Twice as wide and twice as high. */
  readonly isDouble: boolean;
  /** What no printer of this kind understands: shown in red. */
  readonly isFault: boolean;
}
type Alignment = "left" | "center" | "right";
export type Piece =
  | { readonly tag: "Line"; readonly alignment: Alignment; readonly runs: readonly Run[] }
  | { readonly tag: "QrCode"; readonly alignment: Alignment; readonly text: string };

/** What came out between two cuts. */
export interface Ticket {
  readonly pieces: readonly Piece[];
  /** The lines alone, without empty ones at the end. */
  readonly text: string;
  readonly qrCodes: readonly string[];
  readonly bytes: Uint8Array;
  /** False when the connection ended before the cut. */
  readonly isCut: boolean;
}

// The upper half of code page 852, written out once more: shared with the terminal, a slip in it would go unnoticed.
const upperHalf =
  "ÇüéâäůćçłëŐőîŹÄĆÉĹĺôöĽľŚśÖÜŤťŁ×čáíóúĄąŽžĘę¬źČş«»░▒▓│┤ÁÂĚŞ╣║╗╝Żż┐└┴┬├─┼Ăă╚╔╩╦╠═╬¤" +
  "đĐĎËďŇÍÎě┘┌█▄ŢŮ▀ÓßÔŃńňŠšŔÚŕŰýÝţ´\u00AD˝˛ˇ˘§÷¸°¨˙űŘř■\u00A0";

const [lineFeed, escape, group, cut] = [0x0a, 0x1b, 0x1d, 0x6d];
const plain = { isBold: false, isUnderlined: false, isDouble: false };
const styleOf = (bits: number) => ({
  isBold: (bits & 0x08) > 0,
  isUnderlined: (bits & 0x80) > 0,
  isDouble: (bits & 0x30) === 0x30,
});
const knownStyles = [0x00, 0x30].flatMap((size) => [0x00, 0x08, 0x80, 0x88].map((look) => size | look));
const hex = (bytes: readonly number[]): string =>
  bytes.map((byte) => byte.toString(16).toUpperCase().padStart(2, "0")).join(" ");

/**
 * A receipt printer's side of the line. It knows only the commands that the terminal may use, and like a printer it
 * keeps style, alignment and code page beyond a cut.
 */
export class EscPosReader {
  readonly #width: number;
  readonly #print: (ticket: Ticket) => void;
  #unread: number[] = [];
  #bytes: number[] = [];
  #pieces: Piece[] = [];
  #runs: Run[] = [];
  #column = 0;
  #style = plain;
  #alignment: Alignment = "left";
  #hasCodePage = false;
  #qrCode: string | undefined;

  /** `width`: how many characters of normal size fit into a line. */
  constructor(width: number, print: (ticket: Ticket) => void) {
    this.#width = width;
    this.#print = print;
  }

  receive(bytes: Uint8Array): void {
    this.#unread.push(...bytes);
    for (;;) {
      const length = this.#readOne();
      if (length === 0) return; // the rest of the command is still to come
      const command = this.#unread.splice(0, length);
      this.#bytes.push(...command);
      if (command[0] === escape && command[1] === cut) this.#finish(true);
    }
  }
  /** The connection has ended: half a ticket stays as it is. */
  end(): void {
    if (this.#unread.length > 0) this.#fault(this.#unread);
    this.#bytes.push(...this.#unread.splice(0));
    if (this.#bytes.length > 0) this.#finish(false);
  }

  /** Obeys the first unread command and gives its length, 0 while it isn't whole. */
  #readOne(): number {
    const [first, second, third] = this.#unread;
    if (first === undefined) return 0;
    if (first === lineFeed) {
      this.#endLine();
      return 1;
    }
    if (first === group) return this.#readQrCommand();
    if (first !== escape) {
      this.#character(first);
      return 1;
    }
    if (second === undefined) return 0;
    if (second === cut) return 2;
    if (second !== 0x21 && second !== 0x61 && second !== 0x74) return this.#fault([first, second]);
    if (third === undefined) return 0;
    const alignment = (["left", "center", "right"] as const)[third];
    if (second === 0x21 && knownStyles.includes(third)) this.#style = styleOf(third);
    else if (second === 0x61 && alignment !== undefined) this.#alignment = alignment;
    else if (second === 0x74 && third === 18) this.#hasCodePage = true;
    else return this.#fault([first, second, third]);
    return 3;
  }

  #readQrCommand(): number {
    const [, open, kind, low, high] = this.#unread;
    if (open === undefined) return 0;
    if (open !== 0x28) return this.#fault([group, open]);
    if (kind === undefined || low === undefined || high === undefined) return 0;
    const length = 5 + low + 256 * high;
    if (this.#unread.length < length) return 0;
    const command = this.#unread.slice(0, length);
    const [symbol, action, ...rest] = command.slice(5);
    const isPlainValue = (value: number): boolean => rest.length === 1 && rest[0] === value;
    if (kind !== 0x6b || symbol !== 0x31) return this.#fault(command);
    if (action === 0x50 && rest[0] === 0x30) this.#qrCode = String.fromCharCode(...rest.slice(1));
    else if (action === 0x51 && isPlainValue(0x30) && this.#qrCode !== undefined) {
      this.#pieces.push({ tag: "QrCode", alignment: this.#alignment, text: this.#qrCode });
    } else if (!(action === 0x43 && isPlainValue(5)) && !(action === 0x45 && isPlainValue(0x31))) {
      return this.#fault(command); // neither the size nor the correction level
    }
    return length;
  }

  #character(byte: number): void {
    if (byte < 0x20 || byte === 0x7f || (byte > 0x7f && !this.#hasCodePage)) {
      this.#fault([byte]);
      return;
    }
    const text = byte > 0x7f ? upperHalf[byte - 0x80]! : String.fromCharCode(byte);
    const columns = this.#style.isDouble ? 2 : 1;
    if (this.#column + columns > this.#width) this.#endLine();
    this.#column += columns;
    const last = this.#runs.at(-1);
    const isSame =
      last && !last.isFault && Object.entries(this.#style).every(([key, on]) => last[key as "isBold"] === on);
    if (isSame) this.#runs[this.#runs.length - 1] = { ...last, text: last.text + text };
    else this.#runs.push({ ...this.#style, text, isFault: false });
  }

  /** Shows bytes that mean nothing to the printer, and gives their number. */
  #fault(bytes: readonly number[]): number {
    this.#runs.push({ ...plain, text: `[${hex(bytes)}]`, isFault: true });
    return bytes.length;
  }

  #endLine(): void {
    this.#pieces.push({ tag: "Line", alignment: this.#alignment, runs: this.#runs });
    this.#runs = [];
    this.#column = 0;
  }

  #finish(isCut: boolean): void {
    if (this.#runs.length > 0) this.#endLine();
    const pieces = this.#pieces;
    const lines = pieces.flatMap((piece) =>
      piece.tag === "Line" ? [piece.runs.map(({ text }) => text).join("")] : [],
    );
    const qrCodes = pieces.flatMap((piece) => (piece.tag === "QrCode" ? [piece.text] : []));
    const bytes = Uint8Array.from(this.#bytes);
    this.#pieces = [];
    this.#bytes = [];
    this.#print({ pieces, text: lines.join("\n").trimEnd(), qrCodes, bytes, isCut });
  }
}
