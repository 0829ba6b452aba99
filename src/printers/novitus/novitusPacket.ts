import { withoutControls } from "../bytes.ts";

export interface XmlElement {
  readonly elementName: string;
  /** Written in their order; an absent one is left out. */
  readonly attributes: { readonly [name: string]: string | undefined };
  readonly xmlBody: string | readonly XmlElement[];
}
export const element = (
  elementName: string,
  attributes: XmlElement["attributes"] = {},
  xmlBody: XmlElement["xmlBody"] = [],
): XmlElement => ({ elementName, attributes, xmlBody });

const references: { readonly [character: string]: string } = {
  '"': "&quot;",
  "&": "&amp;",
  "'": "&apos;",
  "<": "&lt;",
  ">": "&gt;",
  " ": "&#160;",
};
/** No document may hold a control character, not even a reference to one. */
const escaped = (characters: RegExp, text: string): string =>
  withoutControls(text).replace(characters, (character) => references[character]!);

export function writeXmlElement({ elementName, attributes, xmlBody }: XmlElement): string {
  const written = Object.entries(attributes).map(([name, value]) =>
    value === undefined ? "" : ` ${name}="${escaped(/["&'<>]/g, value)}"`,
  );
  const start = `<${elementName}${written.join("")}`;
  if (typeof xmlBody !== "string" && xmlBody.length === 0) return `${start}/>`;
  // Blanks align the lines of a printout: written like this they all stay.
  const body = typeof xmlBody === "string" ? escaped(/["&'<> ]/g, xmlBody) : xmlBody.map(writeXmlElement).join("");
  return `${start}>${body}</${elementName}>`;
}

export const novitusPacket = (elements: readonly XmlElement[]): string =>
  writeXmlElement(element("pakiet", {}, elements));

export type XmlAttributes = ReadonlyMap<string, string>;

/** The attributes of that element, as they stand. `undefined` when the text begins with something else. */
export function novitusElementParser(elementName: string, text: string): XmlAttributes | undefined {
  const start = `<${elementName}`;
  if (!text.startsWith(start)) return undefined;
  const found = text.slice(start.length).matchAll(/ ([^=/]+)="([^"]*)"/gy);
  const attributes = new Map(Array.from(found, ([, name, value]) => [name!, value!]));
  return attributes.size > 0 ? attributes : undefined;
}

/** The same for an element in its packet, whose checksum nobody compares. */
export function novitusPacketParser(elementName: string, reply: string): XmlAttributes | undefined {
  const envelope = /^<pakiet crc=".*?">/s.exec(reply)?.[0];
  return envelope === undefined ? undefined : novitusElementParser(elementName, reply.slice(envelope.length));
}
