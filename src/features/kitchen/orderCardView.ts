import { onCleanup } from "../../core/environment.ts";
import { array, equal, optional } from "../../core/schema.ts";
import { dynText, el, text } from "../../fennic/dom/builder.ts";
import type { Prop } from "../../fennic/dom/builder.ts";
import { dynList } from "../../fennic/dom/dynList.ts";
import { dynWidgetWith, dynWidgetWithUniq, whenDyn } from "../../fennic/dom/dynWidget.ts";
import type { KeyedItem } from "../../fennic/dom/keyedList.ts";
import { scheduleTimeout } from "../../fennic/dom/later.ts";
import {
  attrs,
  attrWhen,
  dynClasses,
  dynClassWhen,
  onDomClick,
  onDomClickRun,
  onDomEvent,
  withClass,
  withClassWhen,
} from "../../fennic/dom/props.ts";
import { combine, combineAll, forEachDyn, holdUniqDyn, uniqDyn } from "../../fennic/dynamic.ts";
import type { Dynamic } from "../../fennic/dynamic.ts";
import { switchRef } from "../../fennic/ref.ts";
import { checkboxInput } from "../../form/fieldOperations.ts";
import { formCheckbox } from "../../form/widgets.ts";
import { shortDurationText } from "../../i18n/durationText.ts";
import { translateText, translateWith, untranslatedText } from "../../i18n/texts.ts";
import { ItemInfo } from "../../model/orders/item.ts";
import { OrderInfoFulfillment } from "../../model/orders/orderInfo.ts";
import { shortDeliveryAddress } from "../../model/orders/shortDeliveryAddress.ts";
import type { DineInLocation } from "../../model/places.ts";
import { withFieldId } from "../../ui/action.ts";
import type { Action } from "../../ui/action.ts";
import { scrollable } from "../../ui/attributes.ts";
import { iconOnlyButton, mdcButton } from "../../ui/buttons.ts";
import { icon, iconWith } from "../../ui/icon.ts";
import {
  iconDeliveryDining,
  iconDineIn,
  iconLocationOn,
  iconNote,
  iconPause,
  iconPlayArrow,
  iconShoppingBag,
  iconUndo,
} from "../../ui/icons.ts";
import type { Icon } from "../../ui/icons.ts";
import { isolated, multilineText } from "../../ui/textLines.ts";
import { courierProviderIcon } from "../delivery/courierRules.ts";
import { itemCategoryAndChoices, itemModifierList, itemNoteLine } from "../orders/itemDetails.ts";
import type { KitchenBoard } from "./board.ts";
import { cardTimer } from "./cardTimer.ts";
import { comesToItsPlace, keepsLatestTick } from "./mistakenTaps.ts";
import { KitchenCourierPickup } from "./orderCard.ts";
import type { KitchenCardItem, KitchenOrderCard } from "./orderCard.ts";

/** Which of an order's data the restaurant wants to see on its cards. */
interface CardDisplay {
  readonly address: Dynamic<boolean>;
  readonly categories: Dynamic<boolean>;
  readonly note: Dynamic<boolean>;
  readonly number: Dynamic<boolean>;
  readonly table: Dynamic<boolean>;
}
type OfBoard = "currentUTCTime" | "kdsTimerSettingsRef" | "recentlyStartedD" | "tz";
interface CardSurroundings extends Pick<KitchenBoard, OfBoard> {
  readonly display: CardDisplay;
}
type Card = Dynamic<KitchenOrderCard>;

// A card follows its order for as long as that is on the board. Only what has changed is built anew: a line under a finger,
// or one to which the cook has scrolled, stays.

/** The text while there is one. */
const whenText = (value: Dynamic<string | undefined>, render: (value: string) => void): void =>
  dynWidgetWith(holdUniqDyn(value), (now) => {
    if (now) render(now);
  });

function statusMark(card: Card): void {
  const isStarted = uniqDyn(card.map(({ isStartedCooking }) => isStartedCooking));
  const colour = isStarted.map((started) => [`icon-status--${started ? "progress" : "muted"}`]);
  el("span", [withClass("icon-status"), dynClasses(colour)], () =>
    iconWith(
      [withClass("md-14")],
      isStarted.map((started) => (started ? iconPlayArrow : iconPause)),
    ),
  );
}

function courier({ provider, mEstimate }: KitchenCourierPickup, now: CardSurroundings["currentUTCTime"]): void {
  const src = courierProviderIcon(provider);
  if (src === "") icon(iconDeliveryDining);
  else el("img", [attrs({ src, alt: provider })]);
  if (mEstimate === undefined) return;
  text("\u{a0}");
  dynText(now.map((time) => shortDurationText(Math.max(0, mEstimate - time) / 60_000)));
}
function place(location: DineInLocation): void {
  text("\u{a0}");
  if (location.tag === "Table") return text(`${location.number}`);
  text(location.pointName);
  el("div", [], () => text(location.areaName));
}
const methodIcons: { readonly [T in OrderInfoFulfillment["tag"]]: Icon } = {
  Delivery: iconDeliveryDining,
  Takeaway: iconShoppingBag,
  DineIn: iconDineIn,
  CourierPickup: iconDeliveryDining,
};
const sameMethod = (a: KitchenOrderCard, b: KitchenOrderCard): boolean =>
  equal(OrderInfoFulfillment, a.fulfillmentMethod, b.fulfillmentMethod) &&
  equal(optional(KitchenCourierPickup), a.courierPickup, b.courierPickup);

function header(card: Card, surroundings: CardSurroundings): void {
  const { display, currentUTCTime } = surroundings;
  el("header", [withClass("kitchen--card-header")], () => {
    el("div", [withClass("kitchen--card-header--method")], () =>
      dynWidgetWithUniq(sameMethod, card, ({ fulfillmentMethod: method, courierPickup }) => {
        if (method.tag === "Delivery" && courierPickup) return courier(courierPickup, currentUTCTime);
        icon(methodIcons[method.tag]);
        if (method.tag === "DineIn" && method.location) whenDyn(display.table, () => place(method.location!));
      }),
    );
    cardTimer(card, surroundings);
    const number = combine(card, display.number, ({ shortId }, isShown) => (isShown ? shortId : undefined));
    whenText(number, (shortId) =>
      el("div", [withClass("kitchen--card-header--number")], () =>
        text(translateWith("views.kitchen.orders.id", { number: shortId })),
      ),
    );
  });
}

function remarks(card: Card, { address, note }: CardDisplay): void {
  const line = (props: readonly Prop[], shown: Icon, value: Dynamic<string | undefined>): void =>
    whenText(value, (content) =>
      el("div", props, () => {
        iconWith([withClass("md-18")], shown);
        el("span", [], () => multilineText(content));
      }),
    );
  const deliveryAddress = combine(card, address, ({ fulfillmentMethod: method }, isShown) =>
    isShown && method.tag === "Delivery" ? shortDeliveryAddress(method.deliveryAddress) : undefined,
  );
  const customerNote = combine(card, note, ({ userNote }, isShown) => (isShown ? userNote : undefined));
  line([withClass("kitchen--card-address")], iconLocationOn, deliveryAddress);
  line([withClass("kitchen--card-note"), scrollable], iconNote, customerNote);
}

// Lines

function dish(
  { name, quantity, description, note }: ItemInfo,
  { categories }: CardDisplay,
  mark = (): void => {},
): void {
  const several = withClassWhen(quantity > 1, "kitchen--card-line--several");
  el("span", [withClass("kitchen--card-line--quantity"), several], () => text(`${quantity}x`));
  el("div", [withClass("kitchen--card-line--text")], () => {
    el("div", [withClass("kitchen--card-line--name")], () => {
      text(isolated(name));
      mark();
    });
    dynWidgetWith(categories, (areShown) =>
      el("div", [withClass("kitchen--card-line--choices")], () => itemCategoryAndChoices(areShown, description)),
    );
    if (note) el("div", [withClass("kitchen--card-line--note")], () => itemNoteLine(note));
    el("div", [withClass("kitchen--card-line--modifiers")], () => itemModifierList(description));
  });
}
/** What the cook makes, however far it is. */
const dishOf = (line: ItemInfo): ItemInfo => ({ ...line, itemLifecycle: undefined });
const sameDish = (a: KitchenCardItem, b: KitchenCardItem): boolean =>
  a.deleted === b.deleted && equal(ItemInfo, dishOf(a.itemInfo), dishOf(b.itemInfo));

function ownLine(item: Dynamic<KitchenCardItem>, display: CardDisplay): void {
  const selected = switchRef(item.map((now) => now.selected));
  const isDeleted = uniqDyn(item.map(({ deleted }) => deleted));
  const isAdded = uniqDyn(item.map(({ deleted, itemInfo }) => !deleted && itemInfo.itemLifecycle === "Added"));
  const isCrossed = combine(selected.dynamic, isDeleted, (isDone, isGone) => isDone || isGone);
  const toggle = onDomClickRun(() => {
    if (!isDeleted.read()) selected.modify((isDone) => !isDone);
  });
  const look = [dynClassWhen(isAdded, "kitchen--card-line--added"), dynClassWhen(isDeleted, "u-inactive")];
  el("li", [withClass("kitchen--card-line"), ...look, toggle, keepsLatestTick(selected.dynamic)], () =>
    dynWidgetWithUniq(sameDish, item, ({ itemInfo, deleted }) => {
      el("label", [withClass("kitchen--card-line--box"), onDomClick((event) => event.stopPropagation())], () =>
        formCheckbox(checkboxInput(selected), [
          attrs({ "aria-label": itemInfo.name }),
          attrWhen(deleted, "disabled", ""),
        ]),
      );
      el("div", [withClass("kitchen--card-line--body"), dynClassWhen(isCrossed, "u-line-through")], () =>
        dish(itemInfo, display, () => {
          if (deleted) text(` ${translateText("views.kitchen.orders.card.itemDeleted")}`);
          else whenDyn(isAdded, () => text(` ${translateText("views.kitchen.orders.card.itemAdded")}`));
        }),
      );
    }),
  );
}

/** Once all dishes in sight are done, the next one comes into sight: nobody scrolls a screen on the wall. */
function showNextDish(box: HTMLElement): void {
  const { clientHeight: height, scrollTop } = box;
  const waiting = [...box.querySelectorAll<HTMLElement>("li:has(> label + :not(.u-line-through))")];
  const [next] = waiting;
  const top = (line: HTMLElement): number => line.offsetTop - box.offsetTop;
  const isInSight = (line: HTMLElement): boolean =>
    top(line) < scrollTop + height - 40 && top(line) + line.offsetHeight > scrollTop + 40;
  if (next && !waiting.some(isInSight)) box.scrollTo({ top: top(next), behavior: "smooth" });
}
const followTicks =
  (card: Card): Prop =>
  (box) => {
    const ticks = card.bind(({ cardItems }) => combineAll(cardItems.map(({ selected }) => selected.dynamic)));
    forEachDyn((now) => {
      if (now.includes(true)) scheduleTimeout(0, () => showNextDish(box));
    }, ticks);
  };

const dishes = array(ItemInfo);
function lines(card: Card, display: CardDisplay): void {
  el("div", [withClass("kitchen--card-lines"), followTicks(card)], () => {
    el("ul", [], () =>
      dynList(
        card.map(({ cardItems }) => cardItems),
        (item) => ownLine(item, display),
      ),
    );
    const others = card.map(({ additionalItems }) => additionalItems.map(dishOf));
    dynWidgetWithUniq(
      (a, b) => equal(dishes, a, b),
      others,
      (items) => {
        if (items.length === 0) return;
        el("h3", [withClass("kitchen--card-others")], () => text(untranslatedText("Dania z innej kuchni")));
        el("ul", [], () => {
          for (const item of items) {
            el("li", [withClass("kitchen--card-line kitchen--card-line--other")], () =>
              el("div", [withClass("kitchen--card-line--body")], () => dish(item, display)),
            );
          }
        });
      },
    );
  });
}

function actions(card: Card): void {
  const names = ["mMarkStarted", "mUndoMarkStarted", "mMarkDone"] as const;
  const offer = (name: (typeof names)[number], fieldId: string, button: (action: Action) => void): void =>
    whenDyn(
      card.map((now) => now[name] !== undefined),
      () => button(withFieldId(fieldId, () => card.read()[name]?.())),
    );
  const offered = card.map((now) => names.filter((name) => now[name]).join(" "));
  el("footer", [withClass("kitchen--card-actions"), comesToItsPlace(offered)], () => {
    offer("mMarkStarted", "Kitchen.markStarted", (action) =>
      mdcButton(action, {}, () => text(translateText("views.kitchen.orders.card.start"))),
    );
    offer("mUndoMarkStarted", "Kitchen.undoMarkStarted", (action) =>
      iconOnlyButton(action, iconUndo, translateText("generic.undo")),
    );
    offer("mMarkDone", "Kitchen.markDone", (action) =>
      mdcButton(action, { props: [withClass("mdc-button--raised")] }, () =>
        text(translateText("views.kitchen.orders.card.finish")),
      ),
    );
  });
}

// Place on the board

/** Tells the board how many of its small rows the card takes: 12 px are its margin, 4 px a row. */
const tellRows: Prop = (card) => {
  const observer = new ResizeObserver(([entry]) => {
    const height = entry!.borderBoxSize[0]!.blockSize;
    card.style.setProperty("--rows", `${Math.ceil((height + 12) / 4)}`);
  });
  observer.observe(card);
  onCleanup(() => observer.disconnect());
};

const highlightClass = "kitchen--card--highlight";
/** Marks an order that has just been started. Who has started it here is led to its new place; others stay at theirs. */
const followStart =
  (card: Card, { recentlyStartedD }: CardSurroundings): Prop =>
  (element) => {
    const { orderId } = card.read();
    let isOurs = false;
    forEachDyn(
      (isRecent) => {
        if (!isRecent) return;
        element.classList.add(highlightClass);
        if (isOurs) scheduleTimeout(0, () => element.scrollIntoView({ behavior: "smooth", block: "nearest" }));
        isOurs = false;
      },
      uniqDyn(recentlyStartedD.map((started) => started.includes(orderId))),
    );
    // A finger that scrolls doesn't go up: it is cancelled.
    onDomEvent("pointerup", () => (isOurs = !card.read().isStartedCooking))(element);
    // The next change may come while it still blinks.
    onDomEvent("animationend", ({ target }) => {
      if (target === element) element.classList.remove(highlightClass);
    })(element);
  };

export const kitchenCard = (card: Card, surroundings: CardSurroundings): KeyedItem => ({
  tag: "article",
  props: [withClass("kitchen--card"), tellRows, followStart(card, surroundings)],
  body: () => {
    const { display } = surroundings;
    statusMark(card);
    header(card, surroundings);
    remarks(card, display);
    lines(card, display);
    actions(card);
  },
});
