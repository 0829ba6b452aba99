/*
 * Checks the schema combinators on a few small types: writing, reading, comparing and showing.
 * Reading has two entry points with separate ways of telling failures: `unsafeDecode` throws one
 * message, `decode` returns a list of errors. Two helpers turn both into plain text, so that one
 * table can hold them side by side. The tests for odd field names and for recursion build their
 * own schemas.
 */
import { describe, expect, test } from "vitest";
import { renderForeignError } from "./jsonText.ts";
import {
  array,
  decode,
  enumeration,
  equal,
  int,
  integerId,
  lazy,
  newtype,
  number,
  optional,
  record,
  sum,
  string,
  unsafeDecode,
} from "./schema.ts";
import type { Any, Json, Schema, TypeOf } from "./schema.ts";
import { tuple } from "./containers.ts";
import { UUID } from "./uuid.ts";

const Line = record({ name: string, note: optional(string), price: number });
/**
 * Covers each shape of constructor: without contents, with named fields, with one value, and with
 * a tuple as its one value.
 */
const Payment = sum({ Cash: [], Card: { amount: int, last4: string }, Voucher: [int], Split: [tuple(int, int)] });
const Colour = enumeration(["Red", "Green"]);
const Bill = record({ lines: array(Line), paid: Payment });

/**
 * A successful read gives text too, marked with "read: ", so the table can also state that a value
 * is accepted.
 */
const messageOf = (schema: Any, json: Json): string => {
  try {
    return `read: ${schema.show(unsafeDecode(schema, json))}`;
  } catch (error) {
    return (error as Error).message;
  }
};
/**
 * An empty list means that the value was read.
 */
const errorsOf = (schema: Any, json: Json): readonly string[] => {
  const result = decode(schema, json);
  return result.ok ? [] : result.error.map(renderForeignError);
};

describe("writing", () => {
  test("lists a record's keys from the last label, then the tag, and absent values as null", () => {
    // The result is compared as text because `toEqual` ignores the order of keys.
    expect(JSON.stringify(Line.encode({ name: "Soup", note: undefined, price: 12 }))).toBe(
      '{"price":12,"note":null,"name":"Soup"}',
    );
    expect(JSON.stringify(Payment.encode({ tag: "Card", amount: 5, last4: "1234" }))).toBe(
      '{"last4":"1234","amount":5,"tag":"Card"}',
    );
  });

  test.each([
    [Payment, { tag: "Cash" }, { tag: "Cash" }],
    [Payment, { tag: "Voucher", contents: 7 }, { contents: 7, tag: "Voucher" }],
    [Payment, { tag: "Split", contents: [1, 2] }, { contents: [1, 2], tag: "Split" }],
    [Colour, "Red", "Red"],
    [array(optional(int)), [1, undefined], [1, null]],
  ] as [Any, unknown, Json][])("and reading back gives an equal value: %#", (schema, value, json) => {
    expect(schema.encode(value)).toEqual(json);
    expect(unsafeDecode(schema, json)).toEqual(value);
  });
});

test("objects with missing, additional or reordered keys read as the declared fields", () => {
  for (const json of [
    { name: "Soup", price: 1 },
    { price: 1, name: "Soup", note: null },
    { colour: "red", name: "Soup", price: 1, toString: "x" },
    { price: 1, note: null, name: "Soup" },
  ]) {
    // Reading must leave its input as it was, whether or not keys are missing or out of order.
    const before = JSON.stringify(json);
    const line = unsafeDecode(Line, json);
    expect(line).toEqual({ name: "Soup", note: undefined, price: 1 });
    expect(Object.keys(line)).not.toContain("colour");
    expect(JSON.stringify(json)).toBe(before);
  }
  // Contents given to a constructor that has none are ignored.
  expect(unsafeDecode(Payment, { tag: "Cash", contents: 5 })).toEqual({ tag: "Cash" });
});

test("fields may be called like what every object has", () => {
  // The brackets matter: a plain `__proto__:` in an object literal would set the prototype instead
  // of adding a field. `JSON.parse` makes it an ordinary property.
  const Odd = record({ ["__proto__"]: optional(string), constructor: optional(string), toString: string });
  const read = unsafeDecode(Odd, JSON.parse('{"toString":"a","__proto__":"b"}') as Json);
  // The entries show that all three are own properties, even the absent `constructor`, which would
  // otherwise seem to be inherited.
  expect(Object.entries(read)).toEqual([
    ["toString", "a"],
    ["constructor", undefined],
    ["__proto__", "b"],
  ]);
  // The empty object inherits a `toString` function, yet the error says Undefined: only own
  // properties count as fields.
  expect(errorsOf(Odd, {})).toEqual(['Error at property "toString": Type mismatch: expected String, found Undefined']);
});

// Each row has the schema, the JSON, the thrown message and the list of errors. The two forms
// don't always agree: 1e15 is read by `unsafeDecode` but refused by `decode`, and for an empty
// `Line` one names `name`, the other `price`. For an unknown tag the list has an error for each
// constructor.
test.each<[Any, Json, string, string[]]>([
  [string, 5, "Expected String", ["Type mismatch: expected String, found Number"]],
  [int, 3.5, "Expected Int", ["Type mismatch: expected Int, found Number"]],
  [int, 1e15, "read: 1000000000000000", ["Type mismatch: expected Int, found Number"]],
  [int, "3", "Expected Int", ["Type mismatch: expected Number, found String"]],
  [Line, null, "Expected Object", ["Type mismatch: expected object, found Null"]],
  [Line, [], "Expected Object", ["Type mismatch: expected object, found Array"]],
  [
    Line, // the message tells of the first bad field, the list of the last
    {},
    "at .name: Expected String",
    ['Error at property "price": Type mismatch: expected Number, found Undefined'],
  ],
  [
    Bill,
    { lines: [{ name: 5, price: 1 }], paid: { tag: "Cash" } },
    "at .lines: at [0]: at .name: Expected String",
    [
      'Error at property "lines": Error at array index 0: Error at property "name": Type mismatch: expected String, found Number',
    ],
  ],
  [
    Colour,
    "toString",
    'Invalid enum tag value: "toString"',
    [
      'Expected "Red" tag for unary constructor literal Red',
      'Expected "Green" tag for unary constructor literal Green',
    ],
  ],
  [
    sum({ A: [], B: [int] }),
    { tag: "toString" },
    'Invalid sum type tag: "toString"',
    ['Error at property "tag": Expected "A" tag', 'Error at property "tag": Expected "B" tag'],
  ],
  [
    sum({ A: [], B: [int] }),
    { tag: "B", contents: "x" },
    "Expected Int",
    [
      'Error at property "tag": Expected "A" tag',
      'Error at property "contents": Type mismatch: expected Number, found String',
    ],
  ],
  [
    sum({ A: [] }),
    { tag: 1 },
    "Expected String",
    ['Error at property "tag": Type mismatch: expected String, found Number'],
  ],
])("what is wrong with a value is told in both forms: %#", (schema, json, message, errors) => {
  expect(messageOf(schema, json)).toBe(message);
  expect(errorsOf(schema, json)).toEqual(errors);
});

test("a failure that isn't about the JSON passes through", () => {
  // Keeps everything of `string` but its reading, which fails with an error that isn't about the
  // value.
  const broken: Schema<string> = {
    ...string,
    read() {
      throw new TypeError("a bug");
    },
  };
  // If `decode` caught everything, a bug in a schema would pass for bad input.
  expect(() => decode(record({ broken }), { broken: "x" })).toThrow(TypeError);
});

test("values are compared by their parts", () => {
  const line = { name: "Soup", note: undefined, price: 1 };
  expect(equal(Line, line, { ...line })).toBe(true);
  expect(equal(Line, line, { ...line, note: "hot" })).toBe(false);
  // The name decides before the price is looked at: "Soup" comes before "Tea", although 1 is more
  // than 0.
  expect(Line.compare(line, { ...line, name: "Tea", price: 0 })).toBe(-1);
  expect(Payment.compare({ tag: "Voucher", contents: 1 }, { tag: "Cash" })).toBe(1);
  // The first differing element decides, so [1, 2] comes before [2]; an array that is the
  // beginning of another comes first.
  expect([[2], [1, 2], [1]].sort(array(int).compare)).toEqual([[1], [1, 2], [2]]);
});

test("the debug text names constructors, and fields from the first label", () => {
  const bill = { lines: [{ price: 1, name: 'a "b"', note: "x" }], paid: { tag: "Voucher", contents: 7 } as const };
  // The order comes from the schema, not from the value, which has its price first. A `number`
  // shows 1 as 1.0, while an `int` shows 7 as it is, and an optional value that is there gets
  // `Just`.
  expect(Bill.show(bill)).toBe('{ lines: [{ name: "a \\"b\\"", note: (Just "x"), price: 1.0 }], paid: (Voucher 7) }');
  expect(Payment.show({ tag: "Cash" })).toBe("Cash");
});

test("a newtype may wrap another, and an identifier shows as its number", () => {
  const OrderUUID = newtype("OrderUUID", UUID);
  const uuid: TypeOf<typeof OrderUUID> = unsafeDecode(OrderUUID, "0b9ee4e5-31b2-4f4e-9a55-3f1e6f5f1c0a");
  expect(OrderUUID.show(uuid)).toBe("(OrderUUID 0b9ee4e5-31b2-4f4e-9a55-3f1e6f5f1c0a)");
  // Wrapping changes only the type: the value stays the same string, so what is encoded equals
  // what was read.
  expect(OrderUUID.encode(OrderUUID(UUID("0b9ee4e5-31b2-4f4e-9a55-3f1e6f5f1c0a")))).toBe(uuid);
  // @ts-expect-error any other UUID isn't one
  const other: TypeOf<typeof OrderUUID> = UUID("0b9ee4e5-31b2-4f4e-9a55-3f1e6f5f1c0a");
  // At run time the two are equal; only the type checker keeps them apart, as the directive above
  // requires.
  expect(other).toBe(uuid);
  const OrderId = integerId("OrderId");
  expect(OrderId.show(OrderId(5))).toBe("5");
});

test("a type may hold itself", () => {
  interface Tree {
    readonly label: string;
    readonly children: readonly Tree[];
  }
  // `lazy` puts off the look at `Tree`, which has no value yet while `record` is being called;
  // using it directly would throw a ReferenceError.
  const Tree: Schema<Tree> = record({ label: string, children: array(lazy(() => Tree)) });
  const tree = { label: "a", children: [{ label: "b", children: [] }] };
  expect(unsafeDecode(Tree, Tree.encode(tree))).toEqual(tree);
  // The path grows by one step per level, through the recursion as well.
  expect(messageOf(Tree, { label: "a", children: [{ label: "b", children: 1 }] })).toBe(
    "at .children: at [0]: at .children: Expected Array",
  );
});
