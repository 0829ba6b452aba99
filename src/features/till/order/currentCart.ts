import type { LocalDateTime } from "../../../core/localDateTime.ts";
import { readStorageItemMaybe } from "../../../core/storage.ts";
import type { Storage } from "../../../core/storage.ts";
import type { Task } from "../../../core/task.ts";
import { asyncRequest, asyncRequestEach, requestResult } from "../../../fennic/asyncRequest.ts";
import type { RequestState } from "../../../fennic/asyncRequest.ts";
import { combine, constDyn, dynChanges, onceJustDyn, onDynChange, uniqDynBy } from "../../../fennic/dynamic.ts";
import type { Dynamic } from "../../../fennic/dynamic.ts";
import { subscribeEvent } from "../../../fennic/event.ts";
import { storeOrLog } from "../../../fennic/persistent.ts";
import { newRef } from "../../../fennic/ref.ts";
import { translateText } from "../../../i18n/texts.ts";
import type { CartState } from "../../../model/checkout/cartState.ts";
import type { OrderWithDraft } from "../../../model/checkout/outgoingOrder.ts";
import { PromotionId, RestaurantId } from "../../../model/ids.ts";
import { CartLineId } from "../../../model/menu/cartKeys.ts";
import { orderDraftItems } from "../../../model/storedItems.ts";
import { simpleMessage } from "../../../ui/messageBox.ts";
import { emptyCart, withExtraDiscount } from "../../cart/cart.ts";
import type { Cart, OrderedItem } from "../../cart/cart.ts";
import { applyCartAction, isOffMenu } from "../../cart/cartActions.ts";
import type { CartAction } from "../../cart/cartActions.ts";
import type { MenuEnv } from "../../cart/menuEnv.ts";
import { restoreCart, serializeCart } from "../../cart/storedCart.ts";
import { promotionsGiven } from "../../cart/storedPromotionalItems.ts";
import { array, equal } from "../../../core/schema.ts";
import type { ExtraDiscount } from "../../../model/checkout/promotionalItem.ts";
import type { ItemList } from "../../../model/checkout/tracking.ts";
import { withDishesAsOrdered } from "../drafts/dishesOffMenu.ts";
import {
  checkCouponCode,
  couponCheckPromotions,
  menuWithCouponPromotions,
  offersTheSame,
  promotionsAvailableToday,
} from "./couponCheck.ts";
import type { CouponCheck } from "./couponCheck.ts";
import type { NewOrderEnv } from "./newOrderEnv.ts";

const item = orderDraftItems.cartState;
const readStoredCartState = (draft: Storage): CartState =>
  readStorageItemMaybe(item, draft) ?? serializeCart(RestaurantId(0), emptyCart);
const writeStoredCartState = (draft: Storage, restaurantId: RestaurantId, cart: Cart): void =>
  storeOrLog(item, draft, serializeCart(restaurantId, cart));

export interface CartActions {
  readonly addItem: (added: { readonly productKeyWithQuantity: OrderedItem; readonly itemList: ItemList }) => void;
  readonly modifyItem: (change: { readonly from: OrderedItem; readonly to: OrderedItem }) => void;
  readonly callback: (...actions: readonly CartAction[]) => void;
  readonly updateCouponCode: (code: string | undefined) => void;
  readonly setExtraDiscount: (discount: ExtraDiscount | undefined) => void;
}

export interface CurrentCart {
  readonly cart: Dynamic<Cart>;
  /** The stored cart is back. What staff do before waits for it. */
  readonly cartReady: Dynamic<boolean>;
  readonly cartActions: CartActions;
  readonly couponCode: Dynamic<string | undefined>;
  readonly couponCheck: Dynamic<RequestState<CouponCheck>>;
}

const withoutCode: RequestState<CouponCheck> = { tag: "RequestDone", contents: { tag: "NoCode" } };
interface Env extends Pick<NewOrderEnv, "backend" | "draft" | "menu" | "openMessageBox" | "restaurant"> {
  readonly edited: OrderWithDraft | undefined;
}

/** The cart of the draft, kept at the prices of the moment. */
export function currentCart(env: Env, localTime: Dynamic<LocalDateTime>, menuEnv: Dynamic<MenuEnv>): CurrentCart {
  const { draft, menu, restaurant } = env;
  const stored = readStoredCartState(draft.storage);
  const cart = newRef(emptyCart);
  const isReady = newRef(false);
  const couponCode = newRef(stored.couponCode);

  const check =
    (code: string | undefined): Task<CouponCheck> =>
    (signal) =>
      code === undefined ? { tag: "NoCode" } : checkCouponCode(env, code, signal);
  // The check of the stored code runs on its own: the stored cart waits for it, whatever staff enter meanwhile.
  const first =
    stored.couponCode === undefined ? constDyn(withoutCode) : asyncRequestEach(constDyn(check(stored.couponCode)));
  const wanted = newRef<Task<CouponCheck> | undefined>(undefined);
  const checkNow = (): void => wanted.write(check(couponCode.read()));
  subscribeEvent(checkNow, onDynChange(couponCode.dynamic));
  const later = asyncRequest(wanted.dynamic);
  const couponCheck = combine(first, later, (initial, changed) => (changed.tag === "NotRequested" ? initial : changed));
  // One that has failed is made again within a minute, and when staff accept the order.
  subscribeEvent(() => {
    if (requestResult(couponCheck.read())?.tag === "CheckFailed") checkNow();
  }, dynChanges(localTime));
  const given = uniqDynBy(
    (before, now) => equal(array(PromotionId), before, now),
    combine(cart.dynamic, isReady.dynamic, (now, hasCome) =>
      promotionsGiven((hasCome ? serializeCart(restaurant.id, now) : stored).promotionalItems),
    ),
  );
  const offered = uniqDynBy(
    offersTheSame,
    combine(localTime, couponCheck, given, (now, state, before) =>
      promotionsAvailableToday(now, menuWithCouponPromotions(menu, couponCheckPromotions(state)), before),
    ),
  );
  const circumstances = combine(offered, menuEnv, (offeredMenu, env) => ({ menu: offeredMenu, menuEnv: env }));

  let waiting: readonly (() => void)[] = [];
  function change(modify: (before: Cart) => Cart): void {
    if (isReady.read()) cart.modify(modify);
    else waiting = [...waiting, () => cart.modify(modify)];
  }
  const apply = (...actions: readonly CartAction[]): void =>
    change((before) => {
      const context = circumstances.read();
      return actions.reduce((result, action) => applyCartAction(context, action, result), before);
    });

  subscribeEvent((now) => writeStoredCartState(draft.storage, restaurant.id, now), dynChanges(cart.dynamic));
  onceJustDyn(
    () => {
      const context = circumstances.read();
      const kept = withDishesAsOrdered(env.edited, stored, isOffMenu(context));
      const restored = restoreCart(context, kept);
      if (restored.products.length < kept.items.length) {
        const message = translateText("views.newOrder.dishesOffMenu");
        env.openMessageBox(simpleMessage({ title: undefined, message }));
      }
      cart.write(restored);
      isReady.write(true);
      for (const action of waiting) action();
      waiting = [];
    },
    first.map(({ tag }) => tag === "RequestDone" || undefined),
  );
  subscribeEvent(() => {
    if (isReady.read()) apply({ tag: "RefreshCart" });
  }, onDynChange(circumstances));
  subscribeEvent((code) => apply({ tag: "SetCouponCode", couponCode: code }), dynChanges(couponCode.dynamic));

  const update = (
    line: CartLineId,
    quantity: (before: number) => number,
    itemList: ItemList = { tag: "Menu" },
  ): CartAction => ({ tag: "UpdateLineQuantity", line, quantity, itemList });
  const cartActions: CartActions = {
    addItem: ({ itemList, productKeyWithQuantity: { product, quantity } }) =>
      apply(update(product, (before) => before + quantity, itemList)),
    modifyItem({ from, to }) {
      const set = update(to.product, () => to.quantity);
      if (equal(CartLineId, from.product, to.product)) return apply(set);
      // The new line first: promotions that the dish alone brings would be offered anew, without what staff have chosen.
      apply(
        update(to.product, (before) => before + to.quantity),
        update(from.product, (before) => before - from.quantity),
      );
    },
    callback: apply,
    updateCouponCode: couponCode.write.bind(couponCode),
    setExtraDiscount: (discount) => change((before) => withExtraDiscount(discount, before)),
  };
  return { cart: cart.dynamic, cartReady: isReady.dynamic, cartActions, couponCode: couponCode.dynamic, couponCheck };
}
