import { additiveNegate, noMoney } from "../../core/money.ts";
import { el, text } from "../../fennic/dom/builder.ts";
import { withClass, withClassWhen } from "../../fennic/dom/props.ts";
import { formatMoney } from "../../i18n/currency.ts";
import type { Currency } from "../../i18n/currency.ts";
import { translateText } from "../../i18n/texts.ts";
import type { DiscountInfo, ItemInfo, ItemRole } from "../../model/orders/item.ts";
import { orderLines } from "../../model/orders/orderInfo.ts";
import type { OrderInfo } from "../../model/orders/orderInfo.ts";
import { isSubItemRole, orderDeliveryPrice } from "../../model/orders/orderQuestions.ts";
import { itemQuantityText } from "../../model/orders/orderTexts.ts";
import {
  lineBreak,
  listCol,
  listItem,
  listItemSecondaryText,
  listItemText,
  mdcList,
  listColMain,
} from "../../ui/elements.ts";
import { iconAdd, iconCardGiftcard, iconDirectionsCar, iconPercent } from "../../ui/icons.ts";
import { isolated } from "../../ui/textLines.ts";
import { itemCategoryAndChoices, itemModifierList, itemNoteLine, lineIcon } from "./itemDetails.ts";

const amountCol = withClass("list__col--no-shrink u-text-nowrap");

/** What the cook must not miss. */
const wishes = withClass("order-line__wishes");

/** A line with only a name and an amount. */
const plainRow = (name: () => void, amount: string): void =>
  listItem([withClass("align-items-baseline")], () => {
    listColMain(() => listItemText(name));
    listCol([amountCol], () => text(amount));
  });

function roleMark(role: ItemRole): void {
  if (role === "Side") lineIcon(iconAdd);
  if (role === "Freebie") lineIcon(iconCardGiftcard);
}

function discountText(currency: Currency, { name, value }: DiscountInfo): void {
  lineIcon(iconPercent);
  text(`${isolated(name)} (${formatMoney(currency, value)})`);
}

/** One line of an order, with what was chosen, noted and deducted. */
function orderItemRow(currency: Currency, item: ItemInfo): void {
  const { description, discounts, name, note, quantity, role, subtotal, total } = item;
  listItem([withClass("align-items-baseline"), withClassWhen(isSubItemRole(role), "order-line--sub")], () => {
    listColMain(() => {
      listItemText([withClass("order-line__name")], () => {
        roleMark(role);
        text(name);
      });
      listItemSecondaryText(() => itemCategoryAndChoices(true, description));
      if (note) listItemSecondaryText([wishes], () => itemNoteLine(note));
      listItemSecondaryText([wishes], () => {
        itemModifierList(description);
        for (const discount of discounts) el("div", [], () => discountText(currency, discount));
      });
    });
    const several = withClassWhen(quantity > 1, "order-line__quantity--several");
    listCol([amountCol, withClass("order-line__quantity"), several], () => text(itemQuantityText(quantity)));
    listCol([amountCol, withClass("order-line__price")], () => {
      if (subtotal !== total) {
        el("s", [withClass("u-text-muted")], () => text(formatMoney(currency, subtotal)));
        lineBreak();
      }
      text(formatMoney(currency, total));
    });
  });
}

/** A discount on the whole order. */
const orderDiscountRow = (currency: Currency, { name, value }: DiscountInfo): void =>
  plainRow(
    () => {
      lineIcon(iconPercent);
      text(name);
    },
    formatMoney(currency, additiveNegate(value)),
  );

/** What was ordered and what it costs. */
export function orderLinesList(order: OrderInfo): void {
  const { currency, discounts, tip } = order;
  const deliveryPrice = orderDeliveryPrice(order);
  mdcList([withClass("list-multiline order-lines")], () => {
    for (const item of orderLines(order)) orderItemRow(currency, item);
    for (const discount of discounts) orderDiscountRow(currency, discount);
    if (deliveryPrice !== undefined) {
      plainRow(
        () => {
          lineIcon(iconDirectionsCar);
          text(translateText("_core_types.order.fulfillmentMethod.delivery"));
        },
        formatMoney(currency, deliveryPrice),
      );
    }
    if (tip && tip.contents > noMoney) {
      plainRow(() => text(translateText("_core_types.order.attributes.tip")), formatMoney(currency, tip.contents));
    }
  });
}
