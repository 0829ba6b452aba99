import { compareValues } from "../../core/schema.ts";
import type { UTCTime } from "../../core/utcTime.ts";
import { combine, dynChanges, foldDyn } from "../../fennic/dynamic.ts";
import type { Dynamic } from "../../fennic/dynamic.ts";
import type { Ref } from "../../fennic/ref.ts";
import { translateText } from "../../i18n/texts.ts";
import type { OrderId } from "../../model/ids.ts";
import type { OrderSortBy } from "../../model/kitchen/boardSettings.ts";
import { iconSort } from "../../ui/icons.ts";
import { toolbarMenu, toolbarMenuItem } from "../../ui/toolbarMenu.ts";
import type { KitchenOrderCard } from "./orderCard.ts";

const sortKey = (
  { tag }: OrderSortBy,
  { orderedAt, requestedTime, confirmedDeliveryTime }: KitchenOrderCard,
): UTCTime => (tag === "SortByOrderedAt" ? orderedAt : (requestedTime ?? confirmedDeliveryTime ?? orderedAt));

interface Sorted {
  readonly by: OrderSortBy["tag"];
  /** Each order's time at first sight: a card doesn't move when that changes. */
  readonly keys: ReadonlyMap<OrderId, UTCTime>;
  readonly cards: readonly KitchenOrderCard[];
}
function sortCards(sortBy: OrderSortBy, cards: readonly KitchenOrderCard[], before: Sorted | undefined): Sorted {
  const known = before?.by === sortBy.tag ? before.keys : [];
  const keys = new Map([...cards.map((card) => [card.orderId, sortKey(sortBy, card)] as const), ...known]);
  const compare = (a: KitchenOrderCard, b: KitchenOrderCard): number =>
    compareValues(b.isStartedCooking, a.isStartedCooking) || compareValues(keys.get(a.orderId)!, keys.get(b.orderId)!);
  return { by: sortBy.tag, keys, cards: [...cards].sort(compare) };
}

/** The cards in the order in which they stand on the board: those in work first. */
export function sortKitchenCards(
  { dynamic: sortBy }: Ref<OrderSortBy>,
  cards: Dynamic<readonly KitchenOrderCard[]>,
): Dynamic<readonly KitchenOrderCard[]> {
  const next = combine(sortBy, cards, (by, all) => (before?: Sorted) => sortCards(by, all, before));
  return foldDyn((sort, before: Sorted) => sort(before), next.read()(), dynChanges(next)).map((sorted) => sorted.cards);
}

const choices = [
  { testId: "sortByOrderedAt", label: "views.kitchen.orders.sortBy.orderedAt", tag: "SortByOrderedAt" },
  { testId: "sortByRequestedTime", label: "views.kitchen.orders.sortBy.requestedTime", tag: "SortByRequestedTime" },
] as const;

export const kitchenSortMenu = (sortBy: Ref<OrderSortBy>): void =>
  toolbarMenu({ testId: "kdsSortByMenu", icon: iconSort, name: translateText("spoken.sortOrder") }, () => {
    for (const { testId, label, tag } of choices) {
      const selected = sortBy.dynamic.map((now) => now.tag === tag);
      toolbarMenuItem({ testId, label: translateText(label), selected, action: () => sortBy.write({ tag }) });
    }
  });
