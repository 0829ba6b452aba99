import { describe, expect, test } from "vitest";
import { tables, textsOf } from "./texts.ts";
import { en } from "./tables/en.ts";

const english = textsOf(en);
const markersIn = (text: string): readonly string[] => text.match(/%\{\w+\}|\{\{\w+\}\}/g) ?? [];
const tagsIn = (text: string): readonly string[] => text.match(/<[^>]*>/g) ?? [];

describe.each(Object.entries(tables))("texts in %s", (code, table) => {
  const texts = textsOf(table);
  const inOrder = (markers: readonly string[]) => (code === "pl" ? markers : [...markers].sort());
  /** The keys whose text differs from the English one in what `parts` finds. */
  const differing = (parts: (text: string) => readonly string[]) =>
    [...texts].filter(([key, text]) => String(parts(text)) !== String(parts(english.get(key)!))).map(([key]) => key);

  test("have the English placeholders, each as often", () => {
    expect(differing((text) => inOrder(markersIn(text)))).toEqual([]);
  });

  test("have markup only where the English text has it, with the same tags", () => {
    expect(differing(tagsIn)).toEqual([]);
  });

  test("are never empty, nor lose the blank that a value follows", () => {
    expect([...texts].filter(([, text]) => text.trim() === "")).toEqual([]);
    expect(texts.get("views.newOrder.errors.unexpected") ?? ": ").toMatch(/: $/);
  });
});

test("the English table has lost no text", () => {
  expect(english.size).toBeGreaterThanOrEqual(1132);
});

test.each(Object.entries(tables).filter(([code]) => ["pl", "hr"].includes(code)))(
  "%s lacks no text",
  (_code, table) => {
    const texts = textsOf(table);
    expect([...english.keys()].filter((key) => !texts.has(key))).toEqual([]);
  },
);
