import { utcToLocalDateTime } from "../../../core/localDateTime.ts";
import type { LocalDateTime } from "../../../core/localDateTime.ts";
import { array, equal } from "../../../core/schema.ts";
import type { UTCTime } from "../../../core/utcTime.ts";
import { elWithNode } from "../../../fennic/dom/builder.ts";
import { dynWidgetWith, whenDyn } from "../../../fennic/dom/dynWidget.ts";
import { withClass } from "../../../fennic/dom/props.ts";
import { combine, dynChanges, forEachDyn, uniqDyn, uniqDynBy } from "../../../fennic/dynamic.ts";
import type { Dynamic } from "../../../fennic/dynamic.ts";
import { subscribeEvent } from "../../../fennic/event.ts";
import type { ProductKey } from "../../../model/menu/cartKeys.ts";
import { CartLineId } from "../../../model/menu/cartKeys.ts";
import { LocalizedText } from "../../../model/menu/localizedText.ts";
import type { MenuSection } from "../../../model/menu/section.ts";
import { menuOrderOriginOf } from "../../../model/orders/menuClasses.ts";
import { timeOrDateTimeText } from "../../../model/orders/orderTexts.ts";
import { contentWrapper } from "../../../ui/elements.ts";
import type { GlobalInfo } from "../../../ui/globalInfo.ts";
import { coordinatesText, showMapDialog } from "../../../ui/mapDialog.ts";
import type { OrderedItem } from "../../cart/cart.ts";
import type { CartAction } from "../../cart/cartActions.ts";
import { cartPanel } from "../cartPanel/cartPanel.ts";
import { couponCodeStatusOf } from "../cartPanel/coupon.ts";
import { extraDiscountFormView } from "../cartPanel/extraDiscountPage.ts";
import { deliveryAddressSearch } from "../customer/addressSearch.ts";
import { newOrderCustomerTab } from "../customer/customerTab.ts";
import { deliveryAddressKey, diagnosticsForKey } from "../diagnostics.ts";
import { hasOtherDishes } from "../drafts/mergedDrafts.ts";
import { itemCreatorScreen } from "../itemCreator/itemCreatorScreen.ts";
import type { MenuPanelChoice } from "../menu/sections.ts";
import { tilesMenu } from "../menu/tilesMenu.ts";
import { unavailableLines } from "./fulfillmentMethod.ts";
import { newOrderMainLayout } from "./mainLayout.ts";
import { clearOrderConfirmationDialog, unavailableItemsDialog } from "./newOrderDialogs.ts";
import type { NewOrderEnv } from "./newOrderEnv.ts";
import { newOrderState } from "./newOrderState.ts";
import type { NewOrderRoute, NewOrderState } from "./newOrderState.ts";
import { orderSubmission } from "./submission.ts";
import type { Submission } from "./submission.ts";

/** Keeps to what staff have chosen to see of the menu; else it is what suits the caller and the layout. */
function followSelection(env: NewOrderEnv, { tileLayout }: NewOrderState): void {
  const { isTablet, lastOrderSummary, menu, recentlyOrderedItems, selectedSection } = env;
  selectedSection.modify((chosen) => {
    if (chosen?.tag !== "ShowSection") return chosen;
    const isIt = ({ name }: MenuSection): boolean => equal(LocalizedText, name, chosen.contents.name);
    const contents = [...menu.catalogue.sections.values()].find(isIt); // of another menu perhaps
    return contents && { tag: "ShowSection", contents };
  });
  const usual = combine(isTablet, tileLayout.dynamic, (isWide, { tag }): MenuPanelChoice | undefined => {
    if (recentlyOrderedItems && lastOrderSummary) {
      return { tag: "ShowRecentlyOrdered", recentlyOrderedItems, lastOrderSummary };
    }
    return isWide && tag !== "SectionsAlone" ? { tag: "ShowAllProducts" } : undefined;
  });
  selectedSection.modify((chosen) => chosen ?? usual.read());
  subscribeEvent((choice) => {
    const chosen = selectedSection.read();
    if (chosen === undefined || chosen.tag === "ShowAllProducts") selectedSection.write(choice);
  }, dynChanges(usual));
}

/** Dishes that can't be had in the chosen way go, or else the choice does. */
function watchAvailability({ menu }: NewOrderEnv, { cart, cartActions, method }: NewOrderState): void {
  const chosen = method.choice.currentChoice.dynamic;
  const ask = unavailableItemsDialog({
    undo: method.undo,
    // All at once: after each change of the cart, those that are left would be asked about again.
    remove: (lines) =>
      cartActions.callback(
        ...lines.map((line): CartAction => ({
          tag: "UpdateLineQuantity",
          line,
          quantity: () => 0,
          itemList: { tag: "Menu" },
        })),
      ),
  });
  const unavailable = combine(chosen, cart, (wanted, held) => ({
    wanted,
    lines: unavailableLines(menu.catalogue, wanted, held),
  }));
  type Unavailable = ReturnType<typeof unavailable.read>;
  // The cart is priced anew every minute: nobody is asked twice about the same.
  const isSame = (a: Unavailable, b: Unavailable): boolean =>
    a.wanted === b.wanted && equal(array(CartLineId), a.lines, b.lines);
  forEachDyn(
    ({ lines }) => {
      if (lines.length > 0) ask(lines);
    },
    uniqDynBy(isSame, unavailable),
  );
}

/** The device's back button leaves a dish, then goes from the customer to the cart. It never leaves the order. */
function goBack({ route, tab }: NewOrderState): void {
  const { choices, currentChoice } = tab;
  if (route.read().tag !== "NewOrderMain") route.write({ tag: "NewOrderMain" });
  // A wide window has the cart beside the menu.
  else if (currentChoice.read() === "TabDelivery")
    currentChoice.write(choices.read().includes("TabCart") ? "TabCart" : "TabMenu");
}

function mainPanes(env: NewOrderEnv, state: NewOrderState, { diagnostics }: Submission) {
  const { isTablet, lastOrderSummary, logAnalytics, menu, recentlyOrderedItems, restaurant } = env;
  const { cart, cartActions, cartReady, form, method, route } = state;
  const { currency, enableCoupons } = restaurant;
  const localTime = (time: UTCTime): LocalDateTime => utcToLocalDateTime(time, restaurant.timezone);
  const showMap = showMapDialog(env);
  const searchDeliveryAddresses = deliveryAddressSearch({
    ...env,
    restaurantId: restaurant.id,
    phone: form.phone,
    choose: form.takeAddress,
  });
  const single = (key: ProductKey): OrderedItem => ({ product: { key, note: undefined }, quantity: 1 });
  return {
    menu: () =>
      tilesMenu({
        currency,
        menu,
        menuEnv: state.menuEnv,
        fulfillmentMethod: method.choice.currentChoice.dynamic,
        now: state.localTime,
        cartActions,
        addNewItem: (key) => cartActions.addItem({ productKeyWithQuantity: single(key), itemList: { tag: "Menu" } }),
        editNewItem: (key) => route.write({ tag: "NewOrderItemCreator", item: single(key), isNew: true }),
        selectedSection: env.selectedSection,
        tileLayout: state.tileLayout,
        menuProductsOrder: state.menuProductsOrder.dynamic,
        isTablet,
        lastOrderSummary,
        recentlyOrderedItems,
        draftOrderStorage: env.draft.storage,
        logAnalytics,
      }),
    cart: () =>
      whenDyn(cartReady, () =>
        cartPanel({
          currency,
          enableCoupons,
          cart,
          cartActions,
          editItem: (item) => route.write({ tag: "NewOrderItemCreator", item, isNew: false }),
          editExtraDiscount: (contents) => route.write({ tag: "NewOrderExtraDiscountCreator", contents }),
          couponCode: state.couponCode,
          couponCodeStatus: state.couponCheck.map(couponCodeStatusOf),
          diagnostics,
          deliveryPrice: state.deliveryPrice,
          packagingContainersCost: state.packagingContainersCost,
          total: state.grandTotal,
        }),
      ),
    customer: () =>
      newOrderCustomerTab(form, {
        currency,
        diagnostics: diagnostics.map((all) => diagnosticsForKey(deliveryAddressKey, all)),
        deliveryPrice: state.deliveryPrice,
        timeText: (time) => timeOrDateTimeText(localTime(env.now()).date, localTime(time)),
        showMap: (place) => showMap(coordinatesText(place)),
        searchDeliveryAddresses,
      }),
  };
}

/** What fills the window in place of the order, for as long as it is edited. */
function editor(env: NewOrderEnv, state: NewOrderState, route: NewOrderRoute): void {
  const { fiscalizationEnabled, globalInfo, menu, restaurant } = env;
  const { cartActions } = state;
  const close = (): void => state.route.write({ tag: "NewOrderMain" });
  switch (route.tag) {
    case "NewOrderMain":
      return;
    case "NewOrderItemCreator": {
      const { isNew, item } = route;
      return itemCreatorScreen(
        {
          globalInfo,
          fiscalizationEnabled,
          currency: restaurant.currency,
          menu,
          menuEnv: state.menuEnv,
          cancel: close,
          isEditing: !isNew,
          orderOrigin: state.form.origin.map((origin) => {
            const from = menuOrderOriginOf(origin);
            return from === "Online" ? "Other" : from;
          }),
          automaticCrossSellingEnabled: restaurant.vekAutomaticCrossSellingEnabled,
          manualCrossSellingEnabled: restaurant.vekManualCrossSellingEnabled,
          autoCrossSellingWeights: env.autoCrossSellingWeights,
          saveItems([first, ...recommended]) {
            for (const line of recommended.reverse()) {
              cartActions.addItem({
                productKeyWithQuantity: line,
                itemList: { tag: "CrossSelling", kind: undefined, place: "Creator" },
              });
            }
            if (isNew) cartActions.addItem({ productKeyWithQuantity: first, itemList: { tag: "Menu" } });
            else cartActions.modifyItem({ from: item, to: first });
            close();
          },
        },
        item,
      );
    }
    case "NewOrderExtraDiscountCreator": {
      const save = (discount: typeof route.contents): void => {
        cartActions.setExtraDiscount(discount);
        close();
      };
      return extraDiscountFormView({
        globalInfo,
        currency: restaurant.currency,
        current: route.contents,
        cancel: close,
        save,
        delete: () => save(undefined),
      });
    }
  }
}

/**
 * Notes how far the page's boxes are scrolled. The returned function scrolls those that stand in their places, as far as they
 * are filled, and tells whether that was all.
 */
export function scrollPositions(page: ParentNode): () => boolean {
  const boxes = (): readonly Element[] => [...page.querySelectorAll(".order-grid__item, .tilesmenu > *")];
  const positions = boxes().map(({ scrollTop }) => scrollTop);
  return () => {
    const standing = boxes();
    standing.forEach((box, i) => (box.scrollTop = positions[i] ?? 0));
    return standing.every(({ scrollTop }, i) => scrollTop + 1 > (positions[i] ?? 0));
  };
}

/** Takes the page away while something else fills the window, and puts it back as staff have left it. */
function shownWhile(isShown: Dynamic<boolean>, page: HTMLElement): void {
  const place = document.createTextNode("");
  let restore = (): void => {};
  forEachDyn((shown) => {
    if (shown) {
      place.replaceWith(page);
      return restore();
    }
    const scroll = scrollPositions(page);
    const { activeElement: focused } = document;
    restore = () => {
      scroll();
      if (page.contains(focused)) (focused as HTMLElement).focus({ preventScroll: true });
    };
    page.replaceWith(place);
  }, uniqDyn(isShown));
}

/** An unfinished order is there again when staff come back to it; what they have changed of a placed one goes with them. */
function askBeforeLeaving({ draft, edited, globalInfo, outgoing }: NewOrderEnv): GlobalInfo {
  const ask = clearOrderConfirmationDialog(true, globalInfo.goBack);
  const isLost = (): boolean =>
    edited !== undefined && outgoing.read() === undefined && hasOtherDishes(draft.read(), edited.draft);
  return { ...globalInfo, goBack: () => (isLost() ? ask : globalInfo.goBack)() };
}

/** The till: an order that is being taken, or changed. */
export function newOrderScreen(env: NewOrderEnv): void {
  const state = newOrderState(env);
  const { route } = state;
  const submission = orderSubmission(env, state);
  followSelection(env, state);
  watchAvailability(env, state);
  const resetOrder = clearOrderConfirmationDialog(env.edited !== undefined, () => {
    env.draft.close();
    env.exit();
  });
  const panes = mainPanes(env, state, submission);
  const isMain = route.dynamic.map(({ tag }) => tag === "NewOrderMain");
  forEachDyn(
    (isBusy) => env.isBusy.write(isBusy),
    combine(isMain, submission.isRunning, (main, runs) => !main || runs),
  );
  subscribeEvent(() => goBack(state), env.backButtonClicked);

  const globalInfo = askBeforeLeaving(env);
  const [page] = elWithNode("div", [withClass("content-wrapper")], () =>
    newOrderMainLayout({ env: { ...env, globalInfo }, state, submission, resetOrder, panes }),
  );
  shownWhile(isMain, page);
  dynWidgetWith(route.dynamic, (shown) => {
    if (shown.tag !== "NewOrderMain") contentWrapper(() => editor(env, state, shown));
  });
  state.onRendered();
}
