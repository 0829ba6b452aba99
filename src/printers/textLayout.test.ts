import { expect, test } from "vitest";
import { alignInWidth, elementsText, padSideBySide, wrapText, wrapToLines } from "./textLayout.ts";

const word = (length: number): string => "abcdefghijkl".slice(0, length);

test.each([
  [5, "", [""]],
  [5, "ab cd ef", ["ab cd", "ef"]],
  [5, word(12), ["abcde", "fghij", "kl"]],
  [10, `ab ${word(10)}`, ["ab abcdefg", "hij"]], // as long as a line: cut
  [10, `ab ${word(9)}`, ["ab", word(9)]], // shorter: moved
  [10, `${word(10)} ${word(10)}`, [word(10), word(10)]],
  [10, `${word(9)} ${word(10)}`, [word(9), word(10)]], // the blank takes the last place
  [10, "  a   b \n\n  \nc\td", ["a b", "", "", "c\td"]],
  [0, "ab", ["a", "b"]],
])("at width %i %j breaks into %j", (width, text, lines) => {
  expect(wrapText(width, text)).toEqual(lines);
  expect(wrapToLines(width, text)).toBe(`${lines.join("\n")}\n`);
});

test.each([
  [word(5), word(5), "abcdeabcde"],
  ["abc", "z", "abc      z"],
  [word(9), word(5), "abcdefghi\n     abcde"],
  ["a", word(12), `a\n${word(12)}`],
])("side by side in 10 characters: %j and %j", (left, right, lines) => {
  expect(padSideBySide(10, left, right)).toBe(lines);
});

test("alignment and elements", () => {
  const blanks = (["AlignLeft", "AlignCenter", "AlignRight"] as const).map((alignment) =>
    alignInWidth(38, alignment, "Pizza").indexOf("Pizza"),
  );
  expect(blanks).toEqual([0, 16, 33]);
  expect(alignInWidth(3, "AlignRight", "Pizza")).toBe("Pizza");
  expect(elementsText([{ tag: "Checkbox" }, { tag: "Text", contents: " 1x" }, { tag: "Percent" }])).toBe("[ ] 1x%");
});
