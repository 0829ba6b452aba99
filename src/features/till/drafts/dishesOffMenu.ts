import { equal } from "../../../core/schema.ts";
import type { CartState, StoredCartItem } from "../../../model/checkout/cartState.ts";
import { readDraftItem } from "../../../model/checkout/draftItems.ts";
import type { OrderWithDraft } from "../../../model/checkout/outgoingOrder.ts";
import { CustomProductKey, ProductKey } from "../../../model/menu/cartKeys.ts";
import type { ItemInfo } from "../../../model/orders/item.ts";
import { orderLines } from "../../../model/orders/orderInfo.ts";
import type { OrderInfo } from "../../../model/orders/orderInfo.ts";
import { asTypedIn, isTypedInFor } from "../../../model/orders/typedInDishes.ts";

type Lines = readonly StoredCartItem[];
/** Each line that is put into a cart has a number of its own, also once its dish is off the menu and called otherwise. */
export const lineKey = ({ checkoutTrackingItem, key, note }: StoredCartItem): string =>
  checkoutTrackingItem?.trackingId ?? `${note} ${ProductKey.show(key)}`;
export const isSameLine = (a: StoredCartItem, b: StoredCartItem): boolean => lineKey(a) === lineKey(b);

/** Each line of a cart becomes a group of the order, and a combo's has several dishes. Whether that holds here. */
export const hasGroupOfEach = (lines: Lines, { items: groups }: OrderInfo): boolean =>
  lines.every(({ note, quantity }, i) => groups[i]?.every((dish) => dish.note === note && dish.quantity === quantity));

/** The cart with what is off the menu as it was ordered, if it was. */
export function withDishesAsOrdered(
  placed: OrderWithDraft | undefined,
  state: CartState,
  isOffMenu: (line: StoredCartItem) => boolean,
): CartState {
  const before: Lines = readDraftItem(placed?.draft ?? null, "cartState")?.items ?? [];
  const groups = placed && hasGroupOfEach(before, placed.orderInfo) ? placed.orderInfo.items : [];
  function asOrdered(line: StoredCartItem): Lines {
    const group = groups[before.findIndex((one) => isSameLine(one, line))];
    if (!group) return [line];
    return group.map((dish, i) => ({
      ...line,
      checkoutTrackingItem: i === 0 ? line.checkoutTrackingItem : undefined,
      key: { tag: "CustomProduct", contents: asTypedIn(dish) },
    }));
  }
  return { ...state, items: state.items.flatMap((line) => (isOffMenu(line) ? asOrdered(line) : line)) };
}

/** Whether a dish that was typed in stands for one that the order had from the menu. */
export const isOrderedDish = (placed: OrderInfo, key: CustomProductKey): boolean =>
  orderLines(placed).some(
    (line) => line.description.tag === "ProductDescription" && equal(CustomProductKey, asTypedIn(line), key),
  );

/** The order before a change, with such dishes called as they are now: the kitchen has nothing to do about them. */
export function withNamesOf(now: OrderInfo, old: OrderInfo): OrderInfo {
  const lines = orderLines(now);
  function renamed(line: ItemInfo): ItemInfo {
    const same = lines.find((one) => isTypedInFor(line, one));
    return same ? { ...line, name: same.name, description: same.description } : line;
  }
  return { ...old, items: old.items.map((group) => group.map(renamed)) };
}
