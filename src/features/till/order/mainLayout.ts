import { dynText, el, text } from "../../../fennic/dom/builder.ts";
import { dynWidgetWith, whenDyn } from "../../../fennic/dom/dynWidget.ts";
import { attr, dynAttrWhen, dynClassWhen, withClass } from "../../../fennic/dom/props.ts";
import { combine, constDyn, uniqDyn } from "../../../fennic/dynamic.ts";
import { mdcIndeterminateProgress } from "../../../form/mdcProgress.ts";
import { mdcTabBarRadio } from "../../../form/mdcTabs.ts";
import { formatMoney } from "../../../i18n/currency.ts";
import type { PlainKey } from "../../../i18n/keys.ts";
import { translateText, translateWith } from "../../../i18n/texts.ts";
import { NewOrderTab } from "../../../model/checkout/orderDraft.ts";
import { withFieldId } from "../../../ui/action.ts";
import { disabledWhen, visibleWhen } from "../../../ui/attributes.ts";
import { leadingIcon, mdcButton, mdcTextButton, rejectActionButton } from "../../../ui/buttons.ts";
import { mainContent } from "../../../ui/elements.ts";
import { alwaysTrue, fixedFooter } from "../../../ui/fixedFooter.ts";
import { iconWith } from "../../../ui/icon.ts";
import { iconCheck, iconError, iconPerson, iconRestaurantMenu, iconShoppingCart } from "../../../ui/icons.ts";
import type { Icon } from "../../../ui/icons.ts";
import { defaultToolbar } from "../../../ui/pageLayout.ts";
import { swipeableView } from "../../../ui/swipeableView.ts";
import type { SwipeableColumn, SwipeableTab } from "../../../ui/swipeableView.ts";
import { appToolbar } from "../../../ui/toolbar.ts";
import { cartItemCount, isCartEmpty } from "../../cart/cart.ts";
import type { CustomerStatus } from "../customer/customerStatus.ts";
import { menuLayoutSwitch, menuProductsOrderSwitch } from "../menu/menuSettings.ts";
import { sectionName } from "../menu/sections.ts";
import type { MenuPanelChoice } from "../menu/sections.ts";
import type { NewOrderEnv } from "./newOrderEnv.ts";
import type { NewOrderState } from "./newOrderState.ts";
import type { Submission } from "./submission.ts";

interface Panes {
  readonly menu: () => void;
  readonly cart: () => void;
  readonly customer: () => void;
}
interface MainLayoutOptions {
  readonly env: NewOrderEnv;
  readonly state: NewOrderState;
  readonly submission: Submission;
  /** Asks whether the order is to be rejected. */
  readonly resetOrder: () => void;
  readonly panes: Panes;
}

// Tabs

const tabs: { readonly [T in NewOrderTab]: { readonly icon: Icon; readonly label: PlainKey } } = {
  TabMenu: { icon: iconRestaurantMenu, label: "views.newOrder.tab.menu" },
  TabCart: { icon: iconShoppingCart, label: "views.newOrder.tab.cart" },
  TabDelivery: { icon: iconPerson, label: "views.newOrder.tab.customer" },
};

const badge = (classes: string, content: () => void): void => el("span", [withClass(`badge ${classes}`)], content);
const iconBadge = (kind: string, shown: Icon): void =>
  badge(`badge--${kind}`, () => iconWith([withClass("badge__material-icon")], shown));
function customerBadge(status: CustomerStatus): void {
  switch (status) {
    case "CustomerUntouched":
      return badge("", () => text("?"));
    case "CustomerInvalid":
      return iconBadge("error", iconError);
    case "CustomerValid":
      return iconBadge("success", iconCheck);
    case "CustomerIncomplete":
      return el("span", [withClass("badge"), visibleWhen(constDyn(false))]); // the tabs keep their places
  }
}

function newOrderTabTitle({ cart, form }: NewOrderState, tab: NewOrderTab): void {
  const { icon, label } = tabs[tab];
  iconWith([withClass("mdc-tab__icon")], icon);
  el("span", [withClass("mdc-tab__text-label u-screen-reader-only-mobile")], () => text(translateText(label)));
  if (tab === "TabDelivery") dynWidgetWith(uniqDyn(form.customerStatus), customerBadge);
  if (tab !== "TabCart") return;
  const count = cart.map(cartItemCount);
  el(
    "span",
    [
      withClass("badge"),
      dynClassWhen(
        count.map((all) => all > 0),
        "badge--filled",
      ),
    ],
    () => dynText(count.map(String)),
  );
}

// Toolbar

function choiceName(chosen: MenuPanelChoice | undefined): string | undefined {
  switch (chosen?.tag) {
    case undefined:
      return undefined;
    case "ShowAllProducts":
      return translateText("views.newOrder.menu.all");
    case "ShowRecentlyOrdered":
      return translateText("views.newOrder.menu.recentlyOrdered");
    case "ShowSection":
      return sectionName(chosen.contents);
  }
}

function toolbar({ env, state, submission }: MainLayoutOptions): void {
  const { globalInfo, isTablet, logAnalytics, selectedSection } = env;
  const { menuProductsOrder, tab, tileLayout } = state;
  const isMenu = uniqDyn(tab.currentChoice.dynamic.map((shown) => shown === "TabMenu"));
  const sectionsBeside = combine(isTablet, tileLayout.dynamic, (isWide, { tag }) => isWide && tag !== "SectionsAlone");
  const hasChoice = combine(isMenu, selectedSection.dynamic, (menu, chosen) => menu && chosen !== undefined);
  /** A section that has taken the place of the list of sections. */
  const opened = combine(hasChoice, sectionsBeside, selectedSection.dynamic, (has, beside, chosen) =>
    has && !beside ? chosen : undefined,
  );
  const table = combine(state.method.choice.currentChoice.dynamic, state.form.place, (method, place) => {
    if (method !== "DineIn" || !place) return undefined;
    const number = place.tag === "Table" ? String(place.number) : place.pointName;
    return translateWith("order.attributes.tableNumber", { number });
  });
  const tabBar = (modifier: string): void =>
    mdcTabBarRadio({
      field: tab,
      keys: NewOrderTab,
      display: (shown) => newOrderTabTitle(state, shown),
      modifiers: [withClass(`mdc-tab-bar--toolbar ${modifier}`)],
      fieldId: "NewOrder.tab",
    });
  appToolbar({
    ...defaultToolbar(globalInfo),
    title: uniqDyn(
      combine(table, opened.map(choiceName), (at, section) =>
        at === undefined && section === undefined
          ? translateText("order.titleAdd")
          : [at, section].filter((part) => part !== undefined).join(" · "),
      ),
    ),
    // Whoever has accepted the order wants to go on to the next one, not to further dishes.
    button: uniqDyn(
      combine(opened, submission.isOnItsWay, (chosen, isSent) => (chosen && !isSent ? "Back" : "Navigation")),
    ),
    navigationButtonClicked: () => selectedSection.write(undefined),
    extraButtons() {
      whenDyn(hasChoice, () => menuProductsOrderSwitch(logAnalytics, menuProductsOrder));
      whenDyn(isTablet, () => {
        whenDyn(isMenu, () => menuLayoutSwitch(tileLayout));
        tabBar("mdc-tab-bar--toolbar-inline");
      });
    },
    extraAttrsForButtonsSection: [withClass("mdc-toolbar__section--tabs")],
    extraRows: () =>
      whenDyn(
        isTablet.map((isWide) => !isWide),
        () => el("div", [withClass("mdc-toolbar__row mdc-toolbar__row--tabs")], () => tabBar("mdc-tab-bar--dense")),
      ),
  });
}

// Content

function tabsOf(isWide: boolean, { cart, customer, menu }: Panes): readonly SwipeableTab<NewOrderTab>[] {
  const column = (widget: () => void, scrollable = true): SwipeableColumn => ({ ratio: 100, widget, scrollable });
  if (isWide) {
    return [
      {
        key: "TabMenu",
        columns: [
          { ...column(menu, false), ratio: 65 },
          { ...column(cart), ratio: 35, minWidth: 280, maxWidth: 380 },
        ],
      },
      { key: "TabDelivery", columns: [column(cart), column(customer)] },
    ];
  }
  return [
    { key: "TabMenu", columns: [column(menu, false)] },
    { key: "TabCart", columns: [column(cart)] },
    { key: "TabDelivery", columns: [column(customer)] },
  ];
}

function acceptButton({ env, state, submission }: MainLayoutOptions): void {
  const { edited, logAnalytics, restaurant } = env;
  const { cart, form, grandTotal, tab } = state;
  const { goToMissingField, isOnItsWay, proceed } = submission;
  function accept(): void {
    logAnalytics(edited ? "neworder_acceptedit" : "neworder_acceptnew");
    const isAtCustomer = tab.currentChoice.read() === "TabDelivery";
    if (isAtCustomer && isCartEmpty(cart.read())) tab.currentChoice.write("TabMenu");
    else if (!isAtCustomer && form.customerStatus.read() !== "CustomerValid") {
      tab.currentChoice.write("TabDelivery");
      // After a touch the device's own keyboard would cover the form.
      if (document.activeElement?.matches(":focus-visible")) goToMissingField();
    } else proceed();
  }
  const props = [withClass("mdc-button--raised order-accept"), disabledWhen(isOnItsWay)];
  mdcButton(withFieldId("NewOrder.accept", accept), { icons: leadingIcon(iconCheck), props }, () =>
    dynText(grandTotal.map((total) => formatMoney(restaurant.currency, total))),
  );
}

/** The order as staff take it: menu, cart and customer side by side or in tabs, and one button that takes it. */
export function newOrderMainLayout(options: MainLayoutOptions): void {
  const { env, panes, resetOrder, state, submission } = options;
  const { isOnItsWay, isRunning } = submission;
  toolbar(options);
  // What is touched while the order is on its way would miss it.
  const still = dynAttrWhen(isOnItsWay, "inert", "");
  mainContent([withClass("content-wrapper__main--tabs background"), still], () =>
    el("div", [withClass("order-grid")], () =>
      el("div", [withClass("order-grid__row")], () =>
        dynWidgetWith(uniqDyn(env.isTablet), (isWide) =>
          swipeableView<NewOrderTab>({
            same: (a, b) => a === b,
            columnProps: [withClass("order-grid__item"), attr("data-test-scroll", "contentScroll")],
            current: state.tab.currentChoice,
            tabs: tabsOf(isWide, panes),
          }),
        ),
      ),
    ),
  );
  fixedFooter(alwaysTrue, "SpaceBetween", () => {
    const props = [disabledWhen(isOnItsWay)];
    if (env.edited) {
      mdcTextButton(resetOrder, props, () => text(translateText("views.newOrder.discardChanges")));
    } else rejectActionButton(resetOrder, props);
    el("div", [withClass("order-progress")], () => whenDyn(isRunning, mdcIndeterminateProgress));
    acceptButton(options);
  });
}
