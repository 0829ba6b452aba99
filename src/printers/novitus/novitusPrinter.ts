import type { PrintCommand } from "../../model/printing/printCommand.ts";
import { encodeWindows1250 } from "../bytes.ts";
import type { DeviceLink } from "../deviceTask.ts";
import { narrowLines } from "../narrowLines.ts";
import { deviceFailure, Refusal, UnclearOutcome } from "../outcome.ts";
import { element, novitusElementParser, novitusPacket, novitusPacketParser } from "./novitusPacket.ts";
import type { XmlAttributes, XmlElement } from "./novitusPacket.ts";

/** Sends a packet that the printer doesn't answer. */
export const novitusSend = (link: DeviceLink, ...elements: readonly XmlElement[]): Promise<void> =>
  link.send(encodeWindows1250(novitusPacket(elements)));

interface NovitusReply {
  readonly attributes: XmlAttributes;
  /** An attribute without which the reply means nothing. */
  readonly required: (name: string) => string;
}

/** Sends a packet and reads the reply, which repeats its last element with what was asked for. */
export async function novitusQuery(
  link: DeviceLink,
  elements: readonly XmlElement[],
  limit = 15_000,
): Promise<NovitusReply> {
  await novitusSend(link, ...elements);
  const start = await link.receive(">", limit);
  const isPacket = start.startsWith("<pakiet");
  const reply = isPacket ? start + (await link.receive("</pakiet>", limit)) : start;
  function unexpected(): never {
    throw new UnclearOutcome(deviceFailure(`Unexpected Novitus response: ${reply}`));
  }
  const { elementName } = elements.at(-1)!;
  // Whether it is in a transaction, a printer may also say without a packet.
  const read = isPacket || elementName !== "enq_pl" ? novitusPacketParser : novitusElementParser;
  const attributes = read(elementName, reply) ?? unexpected();
  return { attributes, required: (name) => attributes.get(name) ?? unexpected() };
}

/** Refuses unless the printer can print. */
export async function novitusCheckStatus(link: DeviceLink): Promise<void> {
  const { required } = await novitusQuery(link, [element("dle_pl")]);
  for (const [name, good, error] of [
    ["online", "tak", "Printer reports not online"],
    ["brak_papieru", "nie", "Printer reports no paper left"],
    ["blad_urzadzenia", "nie", "Printer reports device error"],
  ] as const) {
    if (required(name) !== good) throw new Refusal(deviceFailure(error));
  }
}

const fontNames = {
  NovitusNormalFont: undefined,
  NovitusLargeFont: "duza",
  NovitusTallFont: "wysoka",
  NovitusThickFont: "gruba",
  NovitusInvertedFont: "odwrocona",
} as const;

/** A line of a printout that isn't fiscal. */
export type NovitusNonFiscalLine =
  | {
      readonly tag: "NovitusTextLine";
      readonly textBoldness: "NovitusBold" | "NovitusNotBold";
      readonly textFont: keyof typeof fontNames;
      readonly textAlignment: "NovitusCentered" | "NovitusNotCentered";
      readonly textContent: string;
    }
  | { readonly tag: "NovitusUnderlineLine" };

function lineElement(line: NovitusNonFiscalLine): XmlElement {
  if (line.tag === "NovitusUnderlineLine") return element("linia", { typ: "podkreslenie" });
  const { textBoldness, textFont, textAlignment, textContent } = line;
  const look = {
    typ: "linia",
    pogrubienie: textBoldness === "NovitusBold" ? "tak" : "nie",
    numer_czcionki: "1",
    wysrodkowany: textAlignment === "NovitusCentered" ? "tak" : "nie",
    atrybut_czcionki: fontNames[textFont],
  };
  return element("linia", look, textContent);
}

/** The printer says nothing to a printout: whether it can print is asked before and after. */
export async function novitusNonFiscalPrintout(
  link: DeviceLink,
  lines: readonly NovitusNonFiscalLine[],
): Promise<void> {
  await novitusCheckStatus(link);
  const printout = element("wydruk_niefiskalny", { naglowek_wydruku_niefiskalnego: "nie" }, lines.map(lineElement));
  await novitusSend(link, printout);
  await novitusCheckStatus(link);
}

export const novitusLinesOfPrintCommand = (command: PrintCommand): readonly NovitusNonFiscalLine[] =>
  narrowLines(command).map((line) =>
    line === "Rule"
      ? { tag: "NovitusUnderlineLine" }
      : {
          tag: "NovitusTextLine",
          textBoldness: "NovitusNotBold",
          textFont: line.fontSize === "Double" ? "NovitusTallFont" : "NovitusNormalFont",
          textAlignment: "NovitusNotCentered", // the text brings its own blanks
          textContent: line.text,
        },
  );

/** Novitus takes a whole printout at once. */
export const printNonFiscalOnNovitus = (
  document: readonly PrintCommand[],
  print: (lines: readonly NovitusNonFiscalLine[]) => Promise<void>,
): Promise<void> => print(document.flatMap(novitusLinesOfPrintCommand));
