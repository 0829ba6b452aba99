import { expect, test } from "vitest";
import type { OrderInfo } from "../model/orders/orderInfo.ts";
import { mergeOrders, withOwnCopy, withUpdate } from "./mergeOrders.ts";
import { decided, testOrder } from "./scriptedLiveData.fixture.ts";

const { confirmation, invalidation, archivization } = decided;
const archived = { lifecycle: "Archived" } as const;
type Changes = Partial<OrderInfo>;

test.each<readonly [what: string, backend: Changes | undefined, frontend: Changes | undefined, shown: string]>([
  ["only live", {}, undefined, "backend"],
  ["only one's own", undefined, {}, "frontend"],
  ["equal", {}, {}, "backend, sync"],
  ["accepted here", {}, { confirmation }, "frontend"],
  ["accepted there", { confirmation }, {}, "backend, sync"],
  ["invalidated here", { confirmation }, { confirmation, invalidation }, "frontend"],
  ["archived here", { confirmation }, { confirmation, archivization }, "frontend"],
  ["finished here", {}, archived, "frontend"],
  ["finished there", archived, {}, "backend, sync"],
  ["each ahead in its way", { confirmation, ...archived }, { invalidation }, "frontend"],
  ["live data are younger", {}, { confirmation, updatedAt: 0 as OrderInfo["updatedAt"] }, "frontend"],
])("%s", (_, backend, frontend, shown) => {
  const copy = (changes: Changes | undefined, total: string): readonly OrderInfo[] =>
    changes ? [testOrder(1, { ...changes, userNote: total })] : [];
  const [entry, ...others] = mergeOrders(copy(backend, "backend"), copy(frontend, "frontend"));
  expect(others).toEqual([]);
  expect(`${entry!.order.userNote}${entry!.syncNeeded ? ", sync" : ""}`).toBe(shown);
  expect(entry!.tag).toBe(shown === "frontend" ? "FrontendOrder" : "BackendOrder");
});

const idsOf = (orders: readonly OrderInfo[]): readonly number[] => orders.map(({ id }) => id);

test("the view is ascending, and one's own copies go once the live data have caught up", () => {
  const accepted = testOrder(3, { confirmation });
  const merged = mergeOrders([testOrder(12), testOrder(3)], [testOrder(12), accepted, testOrder(7)]);
  expect(idsOf(merged.map(({ order }) => order))).toEqual([3, 7, 12]);
  const newer = testOrder(7, { confirmation });
  expect(withOwnCopy(newer, merged)).toEqual([newer, accepted]);
});

test("an update replaces orders and keeps the wanted ones that it doesn't mention", () => {
  const held = [testOrder(1), testOrder(2), testOrder(3), testOrder(3), testOrder(4)];
  const updated = testOrder(2, { confirmation });
  const result = withUpdate([testOrder(9), updated], held, ({ id }) => id < 4);
  expect(idsOf(result)).toEqual([9, 2, 1, 3]);
  expect(result[1]).toBe(updated);
});
