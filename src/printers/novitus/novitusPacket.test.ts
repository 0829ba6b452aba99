import { expect, test } from "vitest";
import { element, novitusElementParser, novitusPacket, novitusPacketParser, writeXmlElement } from "./novitusPacket.ts";

test("elements are written without anything between them", () => {
  expect(novitusPacket([element("dle_pl")])).toBe("<pakiet><dle_pl/></pakiet>");
  const line = { typ: "linia", pogrubienie: "nie", atrybut_czcionki: undefined };
  expect(writeXmlElement(element("linia", line, "Suma 10 zł"))).toBe(
    '<linia typ="linia" pogrubienie="nie">Suma&#160;10&#160;zł</linia>',
  );
  expect(writeXmlElement(element("linia", {}, ""))).toBe("<linia></linia>");
});

test("markup in a text stays a text", () => {
  const typed = `A&B <x> "y" 'z' &#160;`;
  expect(writeXmlElement(element("a", { b: typed }))).toBe(
    '<a b="A&amp;B &lt;x&gt; &quot;y&quot; &apos;z&apos; &amp;#160;"/>',
  );
  expect(writeXmlElement(element("a", {}, "</a> &"))).toBe("<a>&lt;/a&gt;&#160;&amp;</a>");
  expect(writeXmlElement(element("a", { b: "c\x03\nd" }, "\te"))).toBe('<a b="c__d">_e</a>');
});

test.each<[string, string, { readonly [name: string]: string } | undefined]>([
  [
    "all attributes",
    '<pakiet crc="1F2E"><dle_pl online="tak" brak_papieru="nie"/></pakiet>',
    { online: "tak", brak_papieru: "nie" },
  ],
  [
    "no checksum, and children",
    '<pakiet crc=""><dle_pl a="x &amp; > y"><b c="d"/></dle_pl></pakiet>',
    { a: "x &amp; > y" },
  ],
  ["the later of two", '<pakiet crc="0"><dle_pl a="1" a="2"/></pakiet>', { a: "2" }],
  ["another element", '<pakiet crc="0"><dle_plus a="1"/></pakiet>', undefined],
  ["no attributes", '<pakiet crc="0"><dle_pl/></pakiet>', undefined],
  ["a blank in front", ' <pakiet crc="0"><dle_pl a="1"/></pakiet>', undefined],
  ["no packet", '<dle_pl a="1"/>', undefined],
])("a reply with %s", (_, reply, attributes) => {
  expect(novitusPacketParser("dle_pl", reply)).toEqual(attributes && new Map(Object.entries(attributes)));
});

test("an element alone can be read as well", () => {
  expect(novitusElementParser("enq_pl", '<enq_pl tryb_transakcji="nie"/>')).toEqual(
    new Map([["tryb_transakcji", "nie"]]),
  );
});
