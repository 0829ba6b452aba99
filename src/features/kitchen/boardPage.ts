import "./kitchen.css";
import { equal } from "../../core/schema.ts";
import type { Prop } from "../../fennic/dom/builder.ts";
import { dynWidgetWith, whenDyn } from "../../fennic/dom/dynWidget.ts";
import { keyedList } from "../../fennic/dom/keyedList.ts";
import { withClass } from "../../fennic/dom/props.ts";
import { combine, constDyn, dynChanges, forEachDyn, holdUniqDyn, uniqDyn, uniqDynBy } from "../../fennic/dynamic.ts";
import type { Dynamic } from "../../fennic/dynamic.ts";
import { subscribeEvent } from "../../fennic/event.ts";
import { translateText } from "../../i18n/texts.ts";
import { KdsDisplaySetting } from "../../model/kitchen/displayConfig.ts";
import { loadingIndicator, mainContent } from "../../ui/elements.ts";
import { emptyMessageWithIcon } from "../../ui/emptyState.ts";
import { illustrationKitchenEmpty } from "../../ui/illustrations.ts";
import { defaultToolbar, pageWithToolbar } from "../../ui/pageLayout.ts";
import type { PageLayout } from "../../ui/pageLayout.ts";
import { kitchenState } from "./board.ts";
import type { KitchenBoard, KitchenPageEnv } from "./board.ts";
import { kitchenSortMenu } from "./cardOrder.ts";
import type { KitchenOrderCard } from "./orderCard.ts";
import { kitchenCard } from "./orderCardView.ts";
import { kitchenTimerMenu } from "./timerSettings.ts";

/** Keeps mistaken taps from the element and what is in it. */
const ignoreTaps =
  (isMistake: (tap: MouseEvent) => boolean): Prop =>
  (element) =>
    element.addEventListener(
      "click",
      (event) => {
        if (event.detail === 0 || !isMistake(event)) return; // 0: from the keyboard
        event.stopPropagation();
        event.preventDefault();
      },
      { capture: true },
    );

/**
 * A floury finger taps twice. By the second tap the first may have brought another card under it, or "Finish" to where
 * "Start" was: that one counts for nothing.
 */
const ignoreSecondTaps: Prop = (element) => {
  let last: PointerEvent | undefined;
  let isSecond = false;
  const isSameTap = (a: PointerEvent, b: PointerEvent): boolean =>
    b.timeStamp - a.timeStamp < 400 && Math.hypot(b.clientX - a.clientX, b.clientY - a.clientY) < 24;
  element.addEventListener(
    "pointerdown",
    (event) => {
      isSecond = last !== undefined && isSameTap(last, event);
      last = event;
    },
    { capture: true },
  );
  ignoreTaps(() => isSecond)(element);
};

/**
 * What has only just come to its place gets no tap: that was meant for what stood there before. Else who taps "Finish" until it
 * answers would finish the next order, too, and a dish that is added would be ticked unseen.
 */
function ignoreTapsAfterMove(index: Dynamic<number>, card: Dynamic<KitchenOrderCard>, isPushedIn: boolean): Prop {
  const places = combine(index, card, (place, { cardItems }) =>
    [place, ...cardItems.map(({ deleted, itemInfo }) => (deleted ? "" : itemInfo.name))].join("\n"),
  );
  let movedAt = isPushedIn ? performance.now() : -Infinity;
  subscribeEvent(() => (movedAt = performance.now()), dynChanges(uniqDyn(places)));
  return ignoreTaps(({ timeStamp }) => timeStamp - movedAt < 500);
}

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
      const card = uniqDynBy(
        (before, now) => before === now,
        byOrder.map((all) => all.get(first.orderId) ?? first),
      );
      const { props, ...shown } = kitchenCard(card, { ...board, display });
      return { ...shown, props: [...props, ignoreTapsAfterMove(index, card, index.read() < places)] };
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
      mainContent([withClass("content-wrapper__main--tabs background kitchen"), ignoreSecondTaps], () => {
        whenDyn(isEmpty, () =>
          dynWidgetWith(holdUniqDyn(isLoading), (waits) => (waits ? loadingIndicator("") : allHandled())),
        );
        cards(board);
      }),
  });
}

/** The kitchen display: what to make next, with what is in work in front. */
export const kitchenPage = (env: KitchenPageEnv): PageLayout => kitchenView(kitchenState(env));
