import { expect, test } from "vitest";
import { decodeJsonText, decodeJsonTextMaybe, readJsonText, showErrors, writeJsonText } from "./jsonText.ts";
import { array, int, record, sum } from "./schema.ts";

const Numbers = record({ numbers: array(int) });

test("a text is read into a value, and its faults are told", () => {
  expect(writeJsonText(Numbers, { numbers: [1, 2] })).toBe('{"numbers":[1,2]}');
  expect(decodeJsonText(Numbers, '{"numbers":[1,2]}')).toEqual({ ok: true, value: { numbers: [1, 2] } });
  expect(decodeJsonText(Numbers, '{"numbers":["a"]}')).toEqual({
    ok: false,
    error: "at .numbers: at [0]: Expected Int",
  });
  expect(decodeJsonText(Numbers, "{")).toMatchObject({ error: expect.stringMatching(/^Invalid JSON: ./) as string });
  expect(readJsonText(Numbers, "{")).toMatchObject({ error: [{ tag: "ForeignError" }] });
  expect(decodeJsonTextMaybe(Numbers, "{")).toBeUndefined();
});

test("an error list has a debug text", () => {
  const shown = (text: string): string => {
    const result = readJsonText(sum({ A: [array(int)], B: [], C: [] }), text);
    return result.ok ? "" : showErrors(result.error);
  };
  expect(shown("[]")).toBe('(NonEmptyList (NonEmpty (TypeMismatch "object" "Array") Nil))');
  expect(shown('{"tag":"A","contents":[1.5]}')).toBe(
    '(NonEmptyList (NonEmpty (ErrorAtProperty "contents" (ErrorAtIndex 0 (TypeMismatch "Int" "Number"))) ' +
      '((ErrorAtProperty "tag" (ForeignError "Expected \\"B\\" tag")) : ' +
      '(ErrorAtProperty "tag" (ForeignError "Expected \\"C\\" tag")) : Nil)))',
  );
});
