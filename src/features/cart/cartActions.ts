import { equal } from "../../core/schema.ts";
import { generateUUID } from "../../core/uuid.ts";
import type { StoredCartItem } from "../../model/checkout/cartState.ts";
import type { PromotionalItemInput } from "../../model/checkout/promotionalItem.ts";
import type { ItemList } from "../../model/checkout/tracking.ts";
import { CartLineId } from "../../model/menu/cartKeys.ts";
import type { MenuDocument } from "../../model/menu/menuDocument.ts";
import { emptyCart } from "./cart.ts";
import type { Cart, CartContext, CartLine } from "./cart.ts";
import { cartPackaging } from "./cartPackaging.ts";
import type { CartPromotionalItem } from "./cartPromotionalItem.ts";
import { runPromotions, withPromotionalItems } from "./cartPromotions.ts";
import { resolveCartItemDetails } from "./itemDetails.ts";
import type { MenuEnv } from "./menuEnv.ts";
import { runMenuQuery } from "./menuQuery.ts";
import type { QueriedMenu } from "./menuQuery.ts";
import { productKeyPrice } from "./price.ts";
import { posAutoAssignment, replaceById, setPromotionalItemInput } from "./promotions/promotionalItem.ts";
import type { EnginePromotionalItem } from "./promotions/promotionalItem.ts";
import { decideAnew, disablePromotionalItem, enablePromotionalItem } from "./promotions/userActions.ts";

interface UpdateLineQuantity {
  readonly tag: "UpdateLineQuantity";
  readonly line: CartLineId;
  /** From the line's quantity, 0 when there is no such line, to the new one; a line goes at 0 or below. */
  readonly quantity: (before: number) => number;
  /** Where a new line comes from. */
  readonly itemList: ItemList;
}
export type CartAction =
  | UpdateLineQuantity
  | { readonly tag: "SetPromotionalItemEnabled"; readonly item: CartPromotionalItem; readonly enabled: boolean }
  | {
      readonly tag: "SetPromotionalItemInput";
      readonly item: CartPromotionalItem;
      readonly input: PromotionalItemInput;
    }
  | { readonly tag: "SetCouponCode"; readonly couponCode: string | undefined }
  /** The menu or the order's circumstances have changed. */
  | { readonly tag: "RefreshCart" };

/** Names and prices a line by the menu; what the menu lacks ends the query. */
function resolveCartLine(menu: QueriedMenu, menuEnv: MenuEnv, item: StoredCartItem): CartLine {
  const { checkoutTrackingItem, key, note, quantity } = item;
  const details = resolveCartItemDetails(menu, menuEnv, key);
  const { errors, price } = productKeyPrice(menu.catalogue, menuEnv, key);
  return { checkoutTrackingItem, details, errors, key, note, quantity, unitPrice: price };
}

/** The lines as the menu has them now. Those that it no longer knows go without a word. */
export const resolveLines = ({ menu, menuEnv }: CartContext, items: readonly StoredCartItem[]): readonly CartLine[] =>
  items.flatMap((item) => {
    const line = runMenuQuery(menu, (queried) => resolveCartLine(queried, menuEnv, item));
    return line.ok ? line.value : [];
  });

/** The menu has it no longer, or asks more about it by now. */
export const isOffMenu =
  (context: CartContext) =>
  (line: StoredCartItem): boolean =>
    resolveLines(context, [line])[0]?.unitPrice === undefined;

function updateLines(update: UpdateLineQuantity, lines: readonly StoredCartItem[]): readonly StoredCartItem[] {
  const isMeant = (line: StoredCartItem): boolean => equal(CartLineId, line, update.line);
  if (lines.some(isMeant)) {
    return lines
      .map((line) => (isMeant(line) ? { ...line, quantity: update.quantity(line.quantity) } : line))
      .filter(({ quantity }) => quantity > 0);
  }
  const quantity = update.quantity(0);
  if (quantity <= 0) return lines;
  const { key, note } = update.line;
  return [
    { key, note, quantity, checkoutTrackingItem: { trackingId: generateUUID(), list: update.itemList } },
    ...lines,
  ];
}

const pack = (menu: MenuDocument, cart: Cart): Cart => {
  const [packagingContainers, packagingContainersCost] = cartPackaging(menu.catalogue, cart.products);
  return { ...cart, packagingContainers, packagingContainersCost };
};

/** A cart of just these lines, packed, without promotions. */
export const cartWithLines = (menu: MenuDocument, products: readonly CartLine[]): Cart =>
  pack(menu, { ...emptyCart, products });

export function applyCartAction(context: CartContext, action: CartAction, cart: Cart): Cart {
  const { menu } = context;
  const items = cart.promotionalItems.map(({ engineItem }) => engineItem);
  const run = (changed: Cart): Cart => runPromotions(context, changed, (fresh) => decideAnew(items, fresh));
  /** Ids are given anew in each run, and the action may carry an item of an earlier one. */
  const withItem = (
    { engineItem: { promotion, promotionalItemId } }: CartPromotionalItem,
    change: (item: EnginePromotionalItem) => readonly EnginePromotionalItem[],
  ): Cart => {
    const own = items.find((item) => item.promotionalItemId === promotionalItemId);
    if (own?.promotion.promotionId !== promotion.promotionId) return cart;
    return withPromotionalItems(context, cart, change(own));
  };
  switch (action.tag) {
    case "UpdateLineQuantity":
      return run(pack(menu, { ...cart, products: resolveLines(context, updateLines(action, cart.products)) }));
    case "SetPromotionalItemEnabled":
      return withItem(action.item, (item) =>
        action.enabled
          ? enablePromotionalItem(posAutoAssignment, items, item)
          : disablePromotionalItem(posAutoAssignment, items, item),
      );
    case "SetPromotionalItemInput":
      return withItem(action.item, (item) => replaceById(items, setPromotionalItemInput(item, action.input)));
    case "SetCouponCode":
      return run({ ...cart, couponCode: action.couponCode });
    case "RefreshCart": {
      const products = resolveLines(context, cart.products);
      const refreshed = { ...cart, products };
      // Nobody pays for the box of a dish that has left the menu.
      return run(products.length < cart.products.length ? pack(menu, refreshed) : refreshed);
    }
  }
}
