import "./kitchen.css";
import { equal } from "../../core/schema.ts";
import { dynWidgetWith, whenDyn } from "../../fennic/dom/dynWidget.ts";
import { keyedList } from "../../fennic/dom/keyedList.ts";
import { withClass } from "../../fennic/dom/props.ts";
import { combine, constDyn, forEachDyn, holdUniqDyn, mapUniqDyn } from "../../fennic/dynamic.ts";
import type { Dynamic } from "../../fennic/dynamic.ts";
import { translateText } from "../../i18n/texts.ts";
import { KdsDisplaySetting } from "../../model/kitchen/displayConfig.ts";
import { loadingIndicator, mainContent } from "../../ui/elements.ts";
import { emptyMessageWithIcon } from "../../ui/emptyState.ts";
import { illustrationKitchenEmpty } from "../../ui/illustrations.ts";
import { defaultToolbar, pageWithToolbar } from "../../ui/pageLayout.ts";
import type { PageLayout } from "../../ui/pageLayout.ts";
import { kitchenState } from "./board.ts";
import type { KitchenBoard, KitchenPageEnv } from "./board.ts";
import { kitchenSortMenu } from "./cardSorting.ts";
import { comesToItsPlace, ignoreMistakenTaps } from "./mistakenTaps.ts";
import type { KitchenOrderCard } from "./orderCard.ts";
import { kitchenCard } from "./orderCardView.ts";
import { kitchenTimerMenu } from "./timerSettings.ts";

/** Changes when the card comes to another place, or another dish to some place on it. */
const placesOf = (index: Dynamic<number>, card: Dynamic<KitchenOrderCard>): Dynamic<string> =>
  combine(index, card, (place, { cardItems }) =>
    [place, ...cardItems.map(({ deleted, itemInfo }) => (deleted ? "" : itemInfo.name))].join("\n"),
  );

function cards(board: KitchenBoard): void {
  const { orderCardsD, displaySettingsD } = board;
  const isShown = (setting: KdsDisplaySetting): Dynamic<boolean> =>
    holdUniqDyn(displaySettingsD.map(({ settings }) => settings.some((one) => equal(KdsDisplaySetting, one, setting))));
  const display = {
    address: isShown({ tag: "DeliveryAddress" }),
    categories: isShown({ tag: "DishesAndCategories", showCategories: true }),
    note: isShown({ tag: "UserNotes" }),
    number: isShown({ tag: "OrderNumber" }),
    table: isShown({ tag: "TableNumber" }),
  };
  let places = 0;
  const byOrder = orderCardsD.map((all) => new Map(all.map((card) => [card.orderId, card])));
  keyedList({
    tag: "div",
    props: [withClass("kitchen--cards")],
    items: orderCardsD,
    keyOf: ({ orderId }) => orderId,
    render(index, first) {
      const card = mapUniqDyn((all) => all.get(first.orderId) ?? first, byOrder);
      const { props, ...shown } = kitchenCard(card, { ...board, display });
      return { ...shown, props: [...props, comesToItsPlace(placesOf(index, card), index.read() < places)] };
    },
  });
  forEachDyn(({ length }) => (places = length), orderCardsD); // from now on a new card may push others away
}

const allHandled = (): void =>
  emptyMessageWithIcon({
    icon: illustrationKitchenEmpty,
    primaryText: translateText("views.kitchen.orders.empty.header1"),
    secondaryText: translateText("generic.goodJob"),
  });

function kitchenView(board: KitchenBoard): PageLayout {
  const { globalInfo, orderCardsD, orderSortByRef, kdsTimerSettingsRef, isLoading } = board;
  const isEmpty = orderCardsD.map(({ length }) => length === 0);
  return pageWithToolbar({
    toolbar: {
      ...defaultToolbar(globalInfo),
      title: constDyn(translateText("views.kitchen.orders.title")),
      extraButtons() {
        kitchenSortMenu(orderSortByRef);
        kitchenTimerMenu(kdsTimerSettingsRef);
      },
    },
    body: () =>
      mainContent([withClass("content-wrapper__main--tabs background kitchen"), ignoreMistakenTaps], () => {
        whenDyn(isEmpty, () =>
          dynWidgetWith(holdUniqDyn(isLoading), (waits) => (waits ? loadingIndicator("") : allHandled())),
        );
        cards(board);
      }),
  });
}

/** The kitchen display: what to make next, with what is in work in front. */
export const kitchenPage = (env: KitchenPageEnv): PageLayout => kitchenView(kitchenState(env));
