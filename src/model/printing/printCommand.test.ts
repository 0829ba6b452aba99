/*
 * Pins the JSON of print commands and the way texts are split into lines. The first test builds a
 * document with the helpers, encodes it and decodes the same JSON again, so that both directions
 * are held to one literal. The second runs each text through the plain and the wrapping helper and
 * expects the same breaks from both.
 */
import { expect, test } from "vitest";
import { decodeJsonValue } from "../../core/jsonText.ts";
import { array } from "../../core/schema.ts";
import {
  checkboxElements,
  defaultFontSettings,
  defaultStyle,
  PrintCommand,
  printLine,
  qrCodeCommand,
  separatorLine,
  sideBySideText,
  textLines,
  withDefaultStyle,
  wrappedTextLines,
} from "./printCommand.ts";

test("a document in JSON", () => {
  const title = withDefaultStyle((style) => ({ ...style, alignment: "AlignCenter", fontStyle: "Emphasis" }));
  const document = [
    ...wrappedTextLines(title, "Pizza"),
    ...printLine(defaultStyle, [...checkboxElements, { tag: "Percent" }]),
    ...separatorLine,
    ...sideBySideText(defaultFontSettings, "Total", "12.50"),
    ...qrCodeCommand("https://pizza.example"),
  ];
  // An unnamed payload sits under `contents`, a style and its elements form a two-item array, and
  // the named fields of "SideBySide" stand next to its tag.
  const json = [
    {
      tag: "Simple",
      contents: {
        tag: "WordWrap",
        contents: [
          { alignment: "AlignCenter", fontSize: "Normal", fontStyle: "Emphasis" },
          [{ tag: "Text", contents: "Pizza" }],
        ],
      },
    },
    {
      tag: "Simple",
      contents: {
        tag: "Line",
        contents: [
          { alignment: "AlignLeft", fontSize: "Normal", fontStyle: "Default" },
          [{ tag: "Checkbox" }, { tag: "Percent" }],
        ],
      },
    },
    { tag: "Separator" },
    {
      tag: "SideBySide",
      left: [{ tag: "Text", contents: "Total" }],
      right: [{ tag: "Text", contents: "12.50" }],
      style: { fontSize: "Normal", fontStyle: "Default" },
    },
    { tag: "QRCode", contents: "https://pizza.example" },
  ];
  expect(array(PrintCommand).encode(document)).toEqual(json);
  expect(decodeJsonValue(array(PrintCommand), json)).toEqual({ ok: true, value: document });
});

// "\r\n" is one break, not two. An empty line in the middle is kept, and a terminator at the very
// end yields a last empty line, so the fourth text has three lines.
test.each([
  ["", [""]],
  ["a\r\nb", ["a", "b"]],
  ["a\n\nb", ["a", "", "b"]],
  ["a\u2028b\u0085", ["a", "b", ""]],
])("the lines of %j", (text, lines) => {
  const line = (content: string) => printLine(defaultStyle, content === "" ? [] : [{ tag: "Text", contents: content }]);
  expect(textLines(defaultStyle, text)).toEqual(lines.flatMap(line));
  // An empty line has nothing to wrap.
  const kinds = wrappedTextLines(defaultStyle, text).map((command) => command.tag === "Simple" && command.contents.tag);
  expect(kinds).toEqual(lines.map((content) => (content === "" ? "Line" : "WordWrap")));
});
