/*
 * Speaks the XML language of a Novitus fiscal printer on top of the shared fiscal printer server.
 * A frame is parsed into elements; a packet with a single element is looked up in a table of
 * answers, while a longer one is taken as a whole receipt. Receipts are built step by step in
 * `FiscalWorks`, checked against their own sums, and issued after a delay that stands for
 * printing. Whatever can't be obeyed is answered with a refusal that carries a code.
 */
import { additiveNegate, additiveSum, parseMoney } from "../../src/core/money.ts";
import type { Money } from "../../src/core/money.ts";
import type { World } from "../world.ts";
import type { Device } from "./device.ts";
import type { PaperLine, VatLetter } from "./fiscalMemory.ts";
import { startFiscalPrinter } from "./fiscalPrinter.ts";
import type { FiscalLanguage, Frame } from "./fiscalPrinter.ts";
import { isLineRight, receiptSum } from "./fiscalWorks.ts";
import type { FiscalWorks } from "./fiscalWorks.ts";
import type { TcpDevice } from "./tcpDevice.ts";

interface Element {
  readonly name: string;
  readonly attributes: { readonly [name: string]: string };
  readonly children: Element[];
  text: string;
}

/**
 * Serves twice: the parser accepts just these references, and `plainText` decodes them. That is
 * why the lookup there finds a character for each reference in text that the parser has matched.
 */
const characters: { readonly [reference: string]: string } = {
  "&quot;": '"',
  "&amp;": "&",
  "&apos;": "'",
  "&lt;": "<",
  "&gt;": ">",
  "&#160;": " ",
};
const plainText = (written: string): string => written.replace(/&[^;]*;/g, (reference) => characters[reference]!);

/** The elements of a packet; `undefined` when it isn't one, or isn't whole. */
function elementsOf({ text }: Frame): readonly Element[] | undefined {
  // A nameless element that holds the top of the packet, so that the outermost tag needs no
  // special case.
  const root: Element = { name: "", attributes: {}, children: [], text: "" };
  // The elements not yet closed, the innermost last.
  const open = [root];
  const known = Object.keys(characters).join("|");
  // Text inside an attribute; unlike text between tags it may not hold a bare quote, which would
  // end the value.
  const plain = `(?:[^<>&"]|${known})*`;
  // The sticky flag makes each match start where the last one ended. At the first piece that is
  // neither a tag nor text the matching stops, and `end` stays short of the text's length.
  const pattern = new RegExp(`<(/?)(\\w+)((?: \\w+="${plain}")*)(/?)>|((?:[^<>&]|${known})+)`, "gy");
  let end = 0;
  for (const [piece, closes, name = "", attributes = "", isEmpty, words] of text.matchAll(pattern)) {
    end += piece.length;
    const current = open.at(-1)!;
    if (words !== undefined) current.text += plainText(words);
    else if (closes) {
      // A closing tag must name the innermost open element. One too many meets the nameless root
      // and fails the same way.
      if (open.pop()!.name !== name || open.length === 0) return undefined;
    } else {
      // Values are cut out at their quotes first and decoded afterwards, so a `&quot;` inside one
      // doesn't end it.
      const values = Array.from(attributes.matchAll(/(\w+)="([^"]*)"/g), ([, key, value]) => [key!, plainText(value!)]);
      const element: Element = { name, attributes: Object.fromEntries(values), children: [], text: "" };
      current.children.push(element);
      if (!isEmpty) open.push(element);
    }
  }
  const [packet, ...others] = root.children;
  // Whole means read to the last character, all tags closed, and one outermost element with the
  // right name. So `<pakiet><enq_pl/></pakiet>` gives the one element `enq_pl`, and the same
  // without its end gives `undefined`.
  const isWhole = end === text.length && open.length === 1 && others.length === 0 && packet?.name === "pakiet";
  return isWhole ? packet.children : undefined;
}

const packet = (content: string): string => `<pakiet crc="0000">${content}</pakiet>`;
const refusal = (code: number): string => packet(`<blad kod="${code}"/>`);
const yesNo = (is: boolean): string => (is ? "tak" : "nie");

const amount = (written: string | undefined): Money => parseMoney(written ?? "")!;
/**
 * `total` is the amount before the line's discount: `isLineRight` compares it with quantity times
 * price, and `receiptSum` takes the discount off later. The discount comes from the first child,
 * and an empty description counts as none.
 */
function lineOf({ attributes, children }: Element): PaperLine {
  const { nazwa = "", stawka, ilosc, cena, kwota, opis } = attributes;
  const discount = children[0]?.attributes;
  return {
    name: nazwa,
    vat: stawka as VatLetter,
    quantity: Number(ilosc),
    price: amount(cena),
    total: amount(kwota),
    description: opis || undefined,
    discount: discount && { name: discount["nazwa"]!, value: amount(discount["wartosc"]) },
  };
}

/** Takes a receipt's elements one after the other. False: the sums are wrong, and the receipt stays open. */
function takeReceipt(elements: readonly Element[], works: FiscalWorks): boolean {
  for (const element of elements) {
    const { name, attributes, children } = element;
    const { akcja, typ = "", wartosc, nip: vatId } = attributes;
    if (name === "paragon" && akcja === "poczatek") {
      // A receipt left open blocks a new one until a packet with a lone `paragon` cancels it.
      if (works.receipt !== undefined) return false;
      works.openReceipt();
    } else if (name === "pozycja") {
      const line = lineOf(element);
      // Lines taken before a refused one stay on the open receipt. With a quantity of 2 and a
      // price of 3.50, a total of 7.00 passes and 7.01 is refused.
      if (!isLineRight(line) || line.name.length > 40 || (line.description ?? "").length > 40) return false;
      works.change(({ lines }) => ({ lines: [...lines, line] }));
    } else if (name === "platnosc") {
      works.change(({ payments }) => ({ payments: [...payments, { name: typ, amount: amount(wartosc) }] }));
    } else if (name === "rabat") {
      // `receiptSum` subtracts discounts, so a surcharge is kept negated: a `rabat` of 5.00 lowers
      // the sum by 5.00, and any other action with 5.00 is kept as -5.00 and raises it.
      const value = akcja === "rabat" ? amount(wartosc) : additiveNegate(amount(wartosc));
      works.change(({ discounts }) => ({ discounts: [...discounts, { name: attributes["nazwa"]!, value }] }));
    } else if (name === "paragon") {
      // The second `paragon` ends the receipt, and elements after it aren't looked at.
      const total = amount(attributes["kwota"]);
      works.change(() => ({ total, vatId, footer: children.map((line) => line.attributes["wartosc"]!) }));
      const receipt = works.receipt!;
      const paid = additiveSum(receipt.payments.map((payment) => payment.amount));
      // Paying too much is fine, too little is not. Lines of 10.00 and 5.00 with a discount of
      // 2.00 come to 13.00: a stated total of 13.00 paid with 20.00 is accepted, one paid with
      // 12.00 is refused.
      return total === receiptSum(receipt) && paid >= total;
    }
  }
  // The elements ran out before the one that ends the receipt.
  return false;
}

const printedLine = ({ attributes, text }: Element): string =>
  attributes["typ"] === "podkreslenie" ? "-".repeat(38) : text;

/** What a packet does, by the name of its first element, and the reply if there is one. */
const answers: {
  /**
   * These run for packets of one element. A handler that returns nothing sends no reply.
   */
  readonly [name: string]: (first: Element, works: FiscalWorks, device: Device) => string | void;
} = {
  enq_pl: (_, works, device) =>
    packet(`<enq_pl tryb_transakcji="${yesNo(works.receipt !== undefined || device.strike("receiptOpen"))}"/>`),
  dle_pl: (_, _works, device) =>
    packet(`<dle_pl online="tak" brak_papieru="${yesNo(device.strike("noPaper"))}" blad_urzadzenia="nie"/>`),
  info_urzadzenie: () => packet('<info_urzadzenie nazwa_urzadzenia="Simulated Novitus" wersja="1.0"/>'),
  sterowanie({ attributes }, works, device) {
    if (attributes["akcja"] === "dzwiek") works.beep();
    if (attributes["akcja"] === "szuflada" && !device.strike("noDrawer")) works.openDrawer();
  },
  raport: ({ attributes }, works) => works.printDailyReport(attributes["data"]),
  wydruk_niefiskalny: ({ children }, works) => works.printText(children.map(printedLine)),
  // Alone in its packet, `paragon` cancels, whatever its attributes say.
  paragon: (_, works) => works.cancelReceipt(),
};

/** A Novitus printer whose receipts appear in `world.paper`. Fails when the port is in use. */
export function startNovitusPrinter(world: World, port = 0, printingTime = 2000): Promise<TcpDevice> {
  const language: FiscalLanguage = {
    end: "</pakiet>",
    commandOf: (frame) => elementsOf(frame)?.[0]?.name ?? "",
    async obey(frame, works, device) {
      const elements = elementsOf(frame) ?? [];
      const [first] = elements;
      // A frame that isn't a whole packet has no first element and is refused here too. `hasOwn`
      // keeps a name such as `toString` from finding an inherited function.
      if (first === undefined || !Object.hasOwn(answers, first.name)) return refusal(2);
      if (elements.length === 1) return answers[first.name]!(first, works, device) ?? undefined;
      // Paper is checked first, so without it no part of the receipt is taken.
      if (device.strike("noPaper") || !takeReceipt(elements, works)) return refusal(1);
      // The receipt stays open during the wait, and so shows as unfinished on the paper page;
      // `issueReceipt` then closes it and gives the number for the reply.
      await new Promise((resolve) => setTimeout(resolve, printingTime));
      return packet(`<informacja akcja="ostatnia_transakcja" numer="${works.issueReceipt()}"/>`);
    },
    refusal: (_, code) => refusal(code),
    // Takes off the outer tags: `<pakiet crc="0000"><blad kod="1"/></pakiet>` becomes `<blad
    // kod="1"/>`, which is no packet any more.
    garble: (reply) => reply.replace(/^<pakiet[^>]*>|<\/pakiet>$/g, ""),
  };
  return startFiscalPrinter(world, "novitus", language, port);
}
