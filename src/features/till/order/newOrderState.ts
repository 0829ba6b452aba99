import { utcToLocalDateTime } from "../../../core/localDateTime.ts";
import type { LocalDateTime } from "../../../core/localDateTime.ts";
import { newTimeTrace } from "../../../core/timeTrace.ts";
import type { ChoiceRef } from "../../../fennic/choiceRef.ts";
import { forEachDyn, uniqDyn } from "../../../fennic/dynamic.ts";
import type { Dynamic } from "../../../fennic/dynamic.ts";
import { newRootEvent } from "../../../fennic/event.ts";
import type { RootEvent } from "../../../fennic/event.ts";
import { persistentChoiceRef } from "../../../fennic/persistent.ts";
import { newRef } from "../../../fennic/ref.ts";
import type { Ref } from "../../../fennic/ref.ts";
import { currentLocale } from "../../../i18n/locale.ts";
import type { NewOrderTab } from "../../../model/checkout/orderDraft.ts";
import type { ExtraDiscount } from "../../../model/checkout/promotionalItem.ts";
import type { MenuProductsOrder, TileLayout } from "../../../model/menu/tileSettings.ts";
import { menuFulfillmentMethodOf, menuOrderOriginOf } from "../../../model/orders/menuClasses.ts";
import { orderDraftItems } from "../../../model/storedItems.ts";
import type { OrderedItem } from "../../cart/cart.ts";
import { makeMenuEnv } from "../../cart/menuEnv.ts";
import type { MenuEnv } from "../../cart/menuEnv.ts";
import { newOrderFormState } from "../customer/formState.ts";
import { storedMenuProductsOrder, storedTileLayout } from "../menu/menuSettings.ts";
import { currentCart } from "./currentCart.ts";
import type { CurrentCart } from "./currentCart.ts";
import { chosenMethod } from "./fulfillmentMethod.ts";
import type { ChosenMethod } from "./fulfillmentMethod.ts";
import type { NewOrderEnv } from "./newOrderEnv.ts";
import { orderTotals } from "./totals.ts";
import type { Totals } from "./totals.ts";

/** What fills the screen. */
export type NewOrderRoute =
  | { readonly tag: "NewOrderMain" }
  | { readonly tag: "NewOrderItemCreator"; readonly item: OrderedItem; readonly isNew: boolean }
  | { readonly tag: "NewOrderExtraDiscountCreator"; readonly contents: ExtraDiscount | undefined };

/** All that the order screen remembers while it is open. */
export interface NewOrderState extends CurrentCart, Totals {
  readonly form: ReturnType<typeof newOrderFormState>;
  readonly method: ChosenMethod;
  readonly menuEnv: Dynamic<MenuEnv>;
  /** In the staff's time zone. */
  readonly localTime: Dynamic<LocalDateTime>;
  readonly tab: ChoiceRef<NewOrderTab>;
  readonly route: Ref<NewOrderRoute>;
  readonly tileLayout: Ref<TileLayout>;
  readonly menuProductsOrder: Ref<MenuProductsOrder>;
  /** Each press of the accept button. */
  readonly accepted: RootEvent<void>;
  /** The screen stands. */
  readonly onRendered: () => void;
}

const wideTabs = ["TabMenu", "TabDelivery"] as const;
const allTabs = ["TabMenu", "TabCart", "TabDelivery"] as const;

function currentTab({ draft, isTablet }: NewOrderEnv): ChoiceRef<NewOrderTab> {
  const tab = persistentChoiceRef<NewOrderTab>(
    isTablet.map((isWide) => (isWide ? wideTabs : allTabs)),
    orderDraftItems.tab,
    draft.storage,
  );
  // Beside the menu the cart has no tab of its own.
  forEachDyn((tabs) => {
    if (!tabs.includes(tab.currentChoice.read())) tab.currentChoice.write("TabMenu");
  }, tab.choices);
  return tab;
}

export function newOrderState(env: NewOrderEnv): NewOrderState {
  const { draft, edited, lastOrderSummary, logAnalytics, menu, restaurant, storage, time, trackEvent, tz } = env;
  const rendering = newTimeTrace(trackEvent, "new_order");
  rendering.start();
  if (env.firstBuild && env.phone !== undefined) draft.clear();

  const accepted = newRootEvent<void>();
  const method = chosenMethod(env);
  const lastFulfillment = lastOrderSummary?.fulfillmentMethod;
  const { confirmation, fulfillmentMethod: placedFor } = edited?.orderInfo ?? {};
  const form = newOrderFormState({
    ...env,
    tz: restaurant.timezone,
    promise:
      edited && placedFor && placedFor.tag !== "DineIn" && confirmation?.status.tag === "Accepted"
        ? {
            isKept: edited.isTimeKept,
            method: menuFulfillmentMethodOf(placedFor),
            time: confirmation.status.deliveryTime,
          }
        : undefined,
    submitOccured: accepted.event,
    storage: draft.storage,
    initialPhone: env.phone,
    // Staff may have chosen another table since.
    mInitialDineInLocation: env.firstBuild ? env.mInitialDineInLocation : undefined,
    initialUserName: env.userName,
    mInitialFulfillmentMethod:
      env.mInitialFulfillmentMethod ?? (lastFulfillment && menuFulfillmentMethodOf(lastFulfillment)),
    mInitialDeliveryDetails: lastFulfillment?.tag === "Delivery" ? lastFulfillment : undefined,
    chosenFulfillmentMethod: method.choice,
  });
  const localTime = time.map((now) => utcToLocalDateTime(now, tz));
  const menuEnv = makeMenuEnv(menu.catalogue, currentLocale(), {
    time: localTime,
    origin: uniqDyn(form.origin.map(menuOrderOriginOf)),
    fulfillmentMethod: method.choice.currentChoice.dynamic,
  });
  const cart = currentCart(env, localTime, menuEnv);
  return {
    ...cart,
    ...orderTotals(cart.cart, method.choice.currentChoice.dynamic, form),
    accepted,
    form,
    localTime,
    menuEnv,
    menuProductsOrder: storedMenuProductsOrder(storage),
    method,
    onRendered: rendering.finish,
    route: newRef<NewOrderRoute>({ tag: "NewOrderMain" }),
    tab: currentTab(env),
    tileLayout: storedTileLayout(logAnalytics, storage),
  };
}
