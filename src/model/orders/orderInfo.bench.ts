import { expect, test } from "vitest";
import { ratio } from "../../../scripts/ratio.ts";
import { unsafeDecode } from "../../core/schema.ts";
import type { Json, JsonObject } from "../../core/schema.ts";
import { OrdersUpdate } from "../liveData.ts";
import { wholeOrder } from "./wholeOrder.fixture.ts";

/** As the backend writes them: labels descending, the tag last. */
function inWireOrder(json: Json): Json {
  if (Array.isArray(json)) return json.map(inWireOrder);
  if (typeof json !== "object" || json === null) return json;
  const labels = Object.keys(json).filter((label) => label !== "tag");
  const ordered = [...labels.sort().reverse(), ...("tag" in json ? ["tag"] : [])];
  return Object.fromEntries(ordered.map((label) => [label, inWireOrder((json as JsonObject)[label]!)]));
}

const absent = (...labels: readonly string[]): JsonObject => Object.fromEntries(labels.map((label) => [label, null]));

const lineOf = (i: number): JsonObject => ({
  ...(wholeOrder["items"] as readonly (readonly JsonObject[])[])[0]![0]!,
  ...(i % 3 === 0 ? {} : { description: { tag: "TextDescription", description: "Cola 0.5 l", vatRate: null } }),
  discounts: [],
  itemInfoId: { groupIndex: i, itemIndex: 0 },
  itemLifecycle: i % 2 === 0 ? "Displayed" : null,
  note: i % 4 === 0 ? "without onions" : null,
  name: `Dish number ${i}`,
});

const orderOf = (i: number): JsonObject => ({
  ...wholeOrder,
  ...absent("archivization", "correctedTotal", "crmContent", "deletedItems", "externalId", "externalSourceName"),
  ...absent("invalidation", "invoiceInfo", "previousReview", "receiptInfo", "splitPaymentInfo", "tip", "vatId"),
  fulfillmentMethod: i % 2 === 0 ? wholeOrder["fulfillmentMethod"]! : { tag: "Takeaway", pickupCode: null },
  id: i,
  items: Array.from({ length: 8 }, (_, at) => [lineOf(i + at)]),
  originV2: { tag: i % 2 === 0 ? "Online" : "Phone" },
  userNote: i % 5 === 0 ? "ring twice" : null,
});

test("reading a live update of 500 orders, against parsing its text", (context) => {
  const json = JSON.stringify({ orders: Array.from({ length: 500 }, (_, i) => inWireOrder(orderOf(i))) });
  // Objects are slower to read the first time, so each is read once.
  const both = ratio(
    context,
    () => unsafeDecode(OrdersUpdate, JSON.parse(json) as Json),
    () => JSON.parse(json) as Json,
  );
  context.task.meta.figure = (both - 1).toFixed(2);
  expect(both - 1).toBeLessThan(1.3);
});
