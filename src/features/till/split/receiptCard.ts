import { additiveSum, scale, noMoney } from "../../../core/money.ts";
import type { Money } from "../../../core/money.ts";
import { dynText, el, text } from "../../../fennic/dom/builder.ts";
import { dynListWithIndex } from "../../../fennic/dom/dynList.ts";
import { whenDyn } from "../../../fennic/dom/dynWidget.ts";
import { dynClassWhen, withClass } from "../../../fennic/dom/props.ts";
import { combine, constDyn } from "../../../fennic/dynamic.ts";
import type { Dynamic } from "../../../fennic/dynamic.ts";
import { Ref } from "../../../fennic/ref.ts";
import { checkboxInput } from "../../../form/fieldOperations.ts";
import { mdcCheckbox } from "../../../form/mdcCheckbox.ts";
import { formatMoney } from "../../../i18n/currency.ts";
import type { Currency } from "../../../i18n/currency.ts";
import { translateText, translateWith } from "../../../i18n/texts.ts";
import { withFieldId } from "../../../ui/action.ts";
import { dataFieldId } from "../../../ui/attributes.ts";
import { iconButton, leadingIcon, mdcButton } from "../../../ui/buttons.ts";
import {
  cardHeader,
  listCol,
  listColCheckbox,
  listDivider,
  listItemLabel,
  listItemText,
  mdcListDiv,
  plainDiv,
  plainSpan,
  listColMain,
} from "../../../ui/elements.ts";
import { iconDelete, iconDriveFileMove } from "../../../ui/icons.ts";
import { expandButton } from "../../../ui/rowButtons.ts";
import type { CartContext } from "../../cart/cart.ts";
import { resolveLines } from "../../cart/cartActions.ts";
import { cartItemDetailsName } from "../../cart/itemTexts.ts";
import {
  canMoveTo,
  changeItem,
  chooseAll,
  chooseUnit,
  isChosen,
  isPartlyChosen,
  moveTo,
  receiptOf,
  removeReceipt,
} from "./receipts.ts";
import type { SplitItem, SplitReceiptId, SplitReceipts } from "./receipts.ts";

export interface SplitCards {
  readonly receipts: Ref<SplitReceipts>;
  readonly currency: Currency;
  /** What names and prices the dishes, once it is there. */
  readonly context: Dynamic<CartContext | undefined>;
}

interface Dish {
  readonly name: string;
  readonly unitPrice: Money;
}
/** A dish that has left the menu can still be moved. */
function dishOf(context: CartContext | undefined, { productItem }: SplitItem): Dish {
  const line = context && resolveLines(context, [productItem])[0];
  if (!line) return { name: "", unitPrice: noMoney };
  return { name: cartItemDetailsName(context.menuEnv.locale, line.details), unitPrice: line.unitPrice ?? noMoney };
}

export const sumOfDishes = (context: CartContext | undefined, items: readonly SplitItem[]): Money =>
  additiveSum(items.map((item) => scale(item.elements.length, dishOf(context, item).unitPrice)));

interface SplitLine {
  readonly fieldId: string;
  readonly classes?: string;
  readonly chosen: Ref<boolean>;
  readonly indeterminate?: Dynamic<boolean>;
  readonly dish: Dynamic<Dish>;
  readonly quantity: Dynamic<number>;
}
/** A touch anywhere on the line ticks its box. */
function splitLine(currency: Currency, line: SplitLine, button = (): void => {}): void {
  const { fieldId, classes = "", chosen, dish, quantity, ...box } = line;
  const price = combine(dish, quantity, ({ unitPrice }, count) => formatMoney(currency, scale(count, unitPrice)));
  const isMarked = dynClassWhen(chosen.dynamic, "split-line--chosen");
  listItemLabel([withClass("split-line"), withClass(classes), isMarked, dataFieldId(fieldId)], () => {
    listColCheckbox(() => mdcCheckbox({ ...box, field: checkboxInput(chosen) }));
    listColMain(() => listItemText(() => dynText(dish.map(({ name }) => name))));
    listCol([withClass("split-line__quantity")], () =>
      dynText(quantity.map((count) => translateWith("order.item.quantity", { count: String(count) }))),
    );
    listCol([withClass("split-line__price")], () => dynText(price));
    button();
  });
}

interface ItemPlace {
  readonly id: SplitReceiptId;
  readonly index: number;
}
function splitItemRow(cards: SplitCards, place: ItemPlace, item: Dynamic<SplitItem>): void {
  const { context, currency, receipts } = cards;
  const fieldId = `${place.id}.${place.index}`;
  const change = (f: (item: SplitItem) => SplitItem): void => receipts.modify((all) => changeItem(all, place, f));
  const dish = combine(context, item, dishOf);
  const quantity = item.map(({ elements }) => elements.length);
  const hasSeveral = quantity.map((count) => count > 1);
  const isExpanded = item.map(({ expanded }) => expanded);
  const chosen = new Ref(item.map(isChosen), (f) => change((one) => chooseAll(one, f(isChosen(one)))));
  splitLine(currency, { fieldId, chosen, indeterminate: item.map(isPartlyChosen), dish, quantity }, () =>
    whenDyn(hasSeveral, () => {
      const toggle = (): void => change((one) => ({ ...one, expanded: !one.expanded }));
      expandButton(isExpanded, toggle);
    }),
  );
  whenDyn(
    combine(hasSeveral, isExpanded, (several, expanded) => several && expanded),
    () =>
      dynListWithIndex(
        item.map(({ elements }) => elements),
        (unit, isOn) =>
          splitLine(currency, {
            fieldId: `${fieldId}.${unit}`,
            classes: "split-line--unit",
            chosen: new Ref(isOn, (f) => change((one) => chooseUnit(one, unit, f(one.elements[unit] ?? false)))),
            dish,
            quantity: constDyn(1),
          }),
      ),
  );
}

function splitReceiptHeader({ receipts }: SplitCards, id: SplitReceiptId): void {
  cardHeader([withClass("split-receipt__header")], () => {
    el("h2", [withClass("card__title")], () => text(translateText("views.splitOrder.receipt")));
    whenDyn(
      receipts.dynamic.map((all) => canMoveTo(all, id)),
      () =>
        mdcButton(
          withFieldId(`Move.${id}`, () => receipts.modify((all) => moveTo(all, id))),
          { icons: leadingIcon(iconDriveFileMove), props: [withClass("mdc-button--raised split-receipt__move")] },
          () => text(translateText("views.splitOrder.moveHere")),
        ),
    );
    if (id === "SourceOrder") return;
    iconButton(
      withFieldId(`Remove.${id}`, () => receipts.modify((all) => removeReceipt(all, id))),
      { icon: iconDelete, name: translateText("generic.remove"), props: [withClass("mdc-button--dense")] },
    );
  });
}

export const receiptCardClasses = withClass("mdc-card card card--mobile-section split-receipt");
/** What stands on a receipt's card. */
export function splitReceiptCard(cards: SplitCards, id: SplitReceiptId): void {
  const { context, currency, receipts } = cards;
  const items = receipts.dynamic.map((all) => receiptOf(all, id)?.items ?? []);
  splitReceiptHeader(cards, id);
  listDivider();
  mdcListDiv([withClass("list-multiline split-lines")], () =>
    dynListWithIndex(items, (index, item) => splitItemRow(cards, { id, index }, item)),
  );
  listDivider();
  const total = combine(context, items, sumOfDishes);
  plainDiv([withClass("split-receipt__total")], () => {
    plainSpan(() => text(translateText("views.splitOrder.total")));
    plainSpan(() => dynText(total.map((sum) => formatMoney(currency, sum))));
  });
}
