import { compareValues as compareKeys } from "../core/schema.ts";
import type { OrderId } from "../model/ids.ts";
import type { OrderInfo } from "../model/orders/orderInfo.ts";

/** An order as it shows, and whose copy of it that is: the live data's or the terminal's own. */
interface MergedOrder {
  readonly tag: "BackendOrder" | "FrontendOrder";
  readonly order: OrderInfo;
  /** The live data have caught up with the terminal's copy, and may know more by now. */
  readonly syncNeeded: boolean;
}

/** The orders by id; of several with the same one the first. */
function byId(orders: readonly OrderInfo[]): ReadonlyMap<OrderId, OrderInfo> {
  const found = new Map<OrderId, OrderInfo>();
  for (const order of orders) if (!found.has(order.id)) found.set(order.id, order);
  return found;
}

const onlyIn = (first: unknown, second: unknown): boolean => first !== undefined && second === undefined;
/** An order's copies are told apart by how far it has come: the times of its last changes come from different clocks. */
const isAhead = (frontend: OrderInfo, backend: OrderInfo): boolean =>
  onlyIn(frontend.confirmation, backend.confirmation) ||
  onlyIn(frontend.invalidation, backend.invalidation) ||
  onlyIn(frontend.archivization, backend.archivization) ||
  (frontend.lifecycle === "Archived" && backend.lifecycle === "Current");

function merge(backend: OrderInfo | undefined, frontend: OrderInfo | undefined): MergedOrder {
  if (frontend && (!backend || isAhead(frontend, backend))) {
    return { tag: "FrontendOrder", order: frontend, syncNeeded: false };
  }
  return { tag: "BackendOrder", order: backend!, syncNeeded: frontend !== undefined };
}

/** Every order once, by ascending id. */
export function mergeOrders(backend: readonly OrderInfo[], frontend: readonly OrderInfo[]): readonly MergedOrder[] {
  const [live, own] = [byId(backend), byId(frontend)];
  const ids = [...new Set([...live.keys(), ...own.keys()])].sort(compareKeys);
  return ids.map((id) => merge(live.get(id), own.get(id)));
}

/** The terminal's own copies after it got a new one. Those that the live data have caught up with go. */
export const withOwnCopy = (copy: OrderInfo, merged: readonly MergedOrder[]): readonly OrderInfo[] => [
  copy,
  ...merged.flatMap(({ tag, order }) => (tag === "FrontendOrder" && order.id !== copy.id ? order : [])),
];

/** The orders of an update, and after them those held so far that it doesn't mention and that are still wanted. */
export function withUpdate(
  update: readonly OrderInfo[],
  held: readonly OrderInfo[],
  isWanted: (order: OrderInfo) => boolean,
): readonly OrderInfo[] {
  const updated = byId(update);
  const others = [...byId(held).values()].filter((order) => !updated.has(order.id) && isWanted(order));
  return [...update, ...others];
}
