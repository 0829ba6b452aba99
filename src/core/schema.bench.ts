/*
 * Measures what reading orders through their schema costs, relative to `JSON.parse` on the same
 * text. The schemas and the sample data use the same numbered field names, so the objects match
 * what the schema expects. The test records the figure and fails when it reaches 1.3.
 */
import { expect, test } from "vitest";
import { ratio } from "../../scripts/ratio.ts";
import { Money } from "./money.ts";
import { array, bool, enumeration, int, number, optional, record, sum, string, unsafeDecode } from "./schema.ts";
import type { Any, Json } from "./schema.ts";
import { UTCTime } from "./utcTime.ts";
import { UUID } from "./uuid.ts";

/**
 * Gives numbered fields of one type: `repeat(2, "confirmed", bool)` has `confirmed0` and
 * `confirmed1`.
 */
const repeat = (count: number, name: string, schema: Any): Record<string, Any> =>
  Object.fromEntries(Array.from({ length: count }, (_, i) => [`${name}${i}`, schema]));

const Line = record({
  ...repeat(5, "name", string),
  ...repeat(4, "note", optional(string)),
  ...repeat(3, "quantity", int),
  ...repeat(3, "price", Money),
  ...repeat(2, "confirmed", bool),
  description: sum({ Product: { id: int, label: string }, Text: [string], None: [] }),
  lifecycle: enumeration(["Ordered", "Ready", "Served"]),
  placedAt: UTCTime,
});
const Order = record({
  ...repeat(12, "name", string),
  ...repeat(14, "note", optional(string)),
  ...repeat(5, "count", int),
  ...repeat(9, "flag", bool),
  ...repeat(3, "time", optional(UTCTime)),
  distance: optional(number),
  id: int,
  items: array(Line),
  payment: sum({ Cash: [], Card: { last4: string, amount: Money } }),
  state: enumeration(["Placed", "Completed", "Cancelled"]),
  total: Money,
  uuid: UUID,
});

const time = "2024-03-05T10:15:30.500Z" as const;
/**
 * The kind is the name without its number, so all notes of one object are alike: with `i` 3 each
 * has text, with 4 each is null.
 */
const valueOf = (name: string, i: number): Json => {
  const kind = name.replace(/\d+$/, "");
  if (kind === "note") return i % 3 === 0 ? `without onions, please ${i}` : null;
  if (kind === "quantity" || kind === "count") return i;
  if (kind === "price") return i + 0.35;
  if (kind === "confirmed" || kind === "flag") return i % 2 === 0;
  return kind === "time" ? time : `Some name ${i}`;
};
/**
 * Lists the keys from the last label to the first; a value in `others` goes before a generated
 * one.
 */
const filled = (names: readonly string[], i: number, others: { readonly [name: string]: Json }): Json =>
  Object.fromEntries(
    [...names, ...Object.keys(others)]
      .sort()
      .reverse()
      .map((name) => [name, others[name] ?? valueOf(name, i)]),
  );

test("reading orders parsed anew, against parsing their text", (context) => {
  // Only the keys matter here, so any schema would do in place of `string`.
  const names = (count: number, name: string): readonly string[] => Object.keys(repeat(count, name, string));
  const lineNames = [
    names(5, "name"),
    names(4, "note"),
    names(3, "quantity"),
    names(3, "price"),
    names(2, "confirmed"),
  ].flat();
  const orderNames = [
    names(12, "name"),
    names(14, "note"),
    names(5, "count"),
    names(9, "flag"),
    names(3, "time"),
  ].flat();
  const line = (i: number): Json =>
    filled(lineNames, i, { description: { label: "Soup", id: i, tag: "Product" }, lifecycle: "Ready", placedAt: time });
  const orders = Array.from({ length: 20 }, (_, i) =>
    filled(orderNames, i, {
      distance: 2700.5,
      id: i,
      items: Array.from({ length: 8 }, (_line, at) => line(i + at)),
      payment: i % 2 === 0 ? { tag: "Cash" } : { last4: "1234", amount: 12.5, tag: "Card" },
      state: "Placed",
      total: 12.35,
      uuid: "0b9ee4e5-31b2-4f4e-9a55-3f1e6f5f1c0a",
    }),
  );
  // The text is made once, outside both measured functions.
  const json = JSON.stringify(orders);
  const Orders = array(Order);
  // Objects are slower to read the first time, so each is read once.
  const both = ratio(
    context,
    () => unsafeDecode(Orders, JSON.parse(json) as Json),
    () => JSON.parse(json) as Json,
  );
  // The first function parses as well as reads, so parsing's own share of 1 is taken off: a ratio
  // of 2.1 means that reading costs 1.1 times the parsing.
  context.task.meta.figure = (both - 1).toFixed(2);
  expect(both - 1).toBeLessThan(1.3);
});
