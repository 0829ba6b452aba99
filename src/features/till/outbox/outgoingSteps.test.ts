import { expect, test } from "vitest";
import { unsafeDecode } from "../../../core/schema.ts";
import type { JsonObject } from "../../../core/schema.ts";
import type { DineInLocation } from "../../../model/places.ts";
import { OutgoingOrder } from "../../../model/checkout/outgoingOrder.ts";
import type { OutgoingState } from "../../../model/checkout/outgoingOrder.ts";
import type { OrderInfo } from "../../../model/orders/orderInfo.ts";
import { testOrder } from "../../../stores/scriptedLiveData.fixture.ts";
import { numbered } from "../drafts/sameDraft.ts";
import { draftOf, noon, outgoing, requestOf } from "./outgoing.fixture.ts";
import { accepted, aMoment, arrived, lookAtPlaced, outgoingFor } from "./outgoingSteps.ts";

const placed = testOrder(7, { invoiceInfo: undefined, paymentMethod: "Cash", updatedAt: noon, vatId: undefined });
const sent = numbered(draftOf(1));
const returned: OutgoingState = { tag: "Returned", draft: undefined, why: { tag: "NotSent" } };

test.each<
  readonly [string, OutgoingOrder | undefined, age: number, tag: string, attempts: number, old: OrderInfo | undefined]
>([
  ["isn't known: it is new", undefined, 0, "Accepted", 0, undefined],
  [
    "has come back: what was sent may still arrive",
    outgoing(sent, { attempts: [sent], state: returned }),
    0,
    "Accepted",
    1,
    undefined,
  ],
  [
    "was being sent as the program closed",
    outgoing(sent, { attempts: [sent], state: { tag: "Sent" } }),
    0,
    "Sent",
    1,
    undefined,
  ],
  [
    "has just been placed from another window",
    outgoing(draftOf(1, 2), { state: { tag: "Done", order: placed } }),
    0,
    "Done",
    0,
    undefined,
  ],
  [
    "was placed there with less: the rest is a change",
    outgoing(sent, { attempts: [sent], state: { tag: "Done", order: placed } }),
    0,
    "Accepted",
    0,
    placed,
  ],
  [
    "was placed long ago: it is another one",
    outgoing(draftOf(1, 2), { state: { tag: "Done", order: placed } }),
    aMoment + 1,
    "Accepted",
    0,
    undefined,
  ],
])("an order that staff accept %s", (_, known, age, tag, attempts, old) => {
  const now = accepted(known, outgoing(draftOf(1, 2)), age);
  expect([now.state.tag, now.attempts.length, now.edited?.orderInfo]).toEqual([tag, attempts, old]);
});

test("staff go on from a colleague's change that they have seen, but not from their own that has no ticket yet", () => {
  const [own, theirs] = [numbered(draftOf(1, 2)), numbered(draftOf(1, 3))];
  const known = outgoing(own, { attempts: [own], edited: { draft: draftOf(1), orderInfo: placed }, state: returned });
  const seen = { ...placed };
  const baseAfter = (draft: typeof sent) =>
    accepted(known, outgoing(draftOf(1, 2, 3), { edited: { draft, orderInfo: seen } }), 0).edited?.orderInfo;
  expect(baseAfter(own)).toBe(placed);
  expect(baseAfter(theirs)).toBe(seen);
});

test("what has arrived is all that staff want, or what they have changed since becomes a change of it", () => {
  const [first, second] = [sent, numbered(draftOf(1, 2))];
  const order = outgoing(draftOf(1, 2), { attempts: [second, first] });
  const kept = (draft: typeof sent) => ({ draft, orderInfo: placed });
  expect(arrived(order, kept(second))?.state).toEqual({ tag: "Placed", order: placed });
  expect(arrived(order, kept(first))).toMatchObject({
    attempts: [],
    edited: { draft: first, orderInfo: placed },
    state: { tag: "Accepted" },
  });
  expect(arrived({ ...order, state: { tag: "Dropped" } }, kept(first))?.state.tag).toBe("Placed");
});

const card = { ...placed, paymentMethod: "Card" } as const;
const billed: OrderInfo = { ...placed, invoiceInfo: testOrder(7).invoiceInfo };
const found = draftOf(1);
test.each<readonly [string, draft: typeof sent, OrderInfo, look: object]>([
  ["is as it was", found, placed, { tag: "Missing", payment: { paymentMethod: "Cash" } }],
  ["has the change already", sent, placed, { tag: "There" }],
  ["has another dish", draftOf(1, 3), placed, { tag: "OrderChanged", text: "views.newOrder.orderChanged" }],
  ["is paid otherwise, which holds", found, card, { tag: "Missing", payment: { paymentMethod: "Card" } }],
  ["has an invoice by now", found, billed, { tag: "OrderChanged", text: "views.newOrder.orderChanged" }],
  [
    "is finished",
    found,
    { ...placed, lifecycle: "Archived" },
    { tag: "OrderChanged", text: "views.newOrder.orderFinished" },
  ],
])("before a placed order changes, it %s", (_, draft, orderInfo, look) => {
  const order = outgoing(draftOf(1, 2), { attempts: [sent], edited: { draft: found, orderInfo: placed } });
  expect(lookAtPlaced(order, { draft, orderInfo }, undefined)).toMatchObject(look);
});

test("the till opens on the order that staff go back to, and on what is still here of a table's or a placed one", () => {
  const at = (number: number): DineInLocation => ({ tag: "Table", number });
  const ofTable = (number: number, state: OutgoingState = returned): OutgoingOrder => {
    const request = requestOf(draftOf(number), { fulfillmentMethod: { tag: "DineIn", location: at(number) } });
    return outgoing(draftOf(number), { request, state });
  };
  const orders = new Map([
    ["takeaway", outgoing(draftOf(9), { state: returned })],
    ["change", outgoing(draftOf(1), { edited: { draft: undefined, orderInfo: placed } })],
    ["table 3", ofTable(3)],
    ["table 4", ofTable(4, { tag: "Done", order: placed })],
  ]);
  const opened = (wanted: object, id?: string) => outgoingFor({ tag: "", ...wanted }, orders, id);
  expect([opened({}), opened({}, "takeaway"), opened({ dineInLocation: at(5) }, "table 3")]).toEqual([
    undefined,
    "takeaway",
    "table 3",
  ]);
  expect([3, 4].map((number) => opened({ dineInLocation: at(number) }))).toEqual(["table 3", undefined]);
  expect(opened({ orderId: placed.id })).toBe("change");
});

test("a change that an earlier version of the program has left is no new order", () => {
  const change = outgoing(draftOf(1, 2), { edited: { draft: draftOf(1), orderInfo: placed } });
  const { edited, ...stored } = OutgoingOrder.encode(change) as { readonly edited: JsonObject };
  const left = { ...stored, found: edited["draft"]!, old: edited["orderInfo"]! };
  expect(unsafeDecode(OutgoingOrder, left)).toEqual(change);
});
