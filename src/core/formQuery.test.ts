import { expect, test } from "vitest";
import { encodeFormQuery } from "./formQuery.ts";

test("a query is encoded as forms do", () => {
  const pairs = [
    ["to", "ul. Żółta 5, A&B"],
    ["marks", "a!'()*~-_.+%20"],
    ["half", "\ud83c"],
  ] as const;
  expect(encodeFormQuery(pairs)).toBe(
    "to=ul.+%C5%BB%C3%B3%C5%82ta+5%2C+A%26B&marks=a%21%27%28%29%2a~-_.%2B%2520&half=%EF%BF%BD",
  );
  expect(encodeFormQuery([])).toBe("");
});
