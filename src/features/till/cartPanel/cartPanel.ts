import "../till.css";
import { noMoney } from "../../../core/money.ts";
import type { Money } from "../../../core/money.ts";
import { equal } from "../../../core/schema.ts";
import { dynText, text } from "../../../fennic/dom/builder.ts";
import type { Prop } from "../../../fennic/dom/builder.ts";
import { whenDyn, whenJustDyn } from "../../../fennic/dom/dynWidget.ts";
import { withClass } from "../../../fennic/dom/props.ts";
import { dynChanges } from "../../../fennic/dynamic.ts";
import type { Dynamic } from "../../../fennic/dynamic.ts";
import { subscribeEvent } from "../../../fennic/event.ts";
import { formatMoney } from "../../../i18n/currency.ts";
import type { PlainKey } from "../../../i18n/keys.ts";
import { translateText } from "../../../i18n/texts.ts";
import { CartLineId } from "../../../model/menu/cartKeys.ts";
import { dataTestId } from "../../../ui/attributes.ts";
import { listCol, listItem, mdcList, plainDiv, sectionHeader, listColMain } from "../../../ui/elements.ts";
import { emptyState } from "../../../ui/emptyState.ts";
import { isCartEmpty } from "../../cart/cart.ts";
import type { Cart, CartLine, OrderedItem } from "../../cart/cart.ts";
import { cartLines } from "./cartLines.ts";
import { promotionsList } from "./promotions.ts";
import type { PromotionsEnv } from "./promotions.ts";

export interface CartPanelEnv extends PromotionsEnv {
  /** Opens the line in the item creator. */
  readonly editItem: (item: OrderedItem) => void;
  readonly deliveryPrice: Dynamic<Money | undefined>;
  readonly packagingContainersCost: Dynamic<Money>;
  readonly total: Dynamic<Money>;
}

const unitsOf = (line: CartLine, { products }: Cart): number =>
  products.find((one) => equal(CartLineId, one, line))?.quantity ?? 0;

/** Answers each tap on a dish in sight: the column scrolls to the line that has got more. */
const growthInSight =
  (cart: Dynamic<Cart>): Prop =>
  (panel) => {
    let before = cart.read();
    subscribeEvent((now) => {
      const place = now.products.findIndex((line) => line.quantity > unitsOf(line, before));
      before = now;
      if (place < 0) return;
      requestAnimationFrame(() => {
        const [line, column] = [panel.querySelectorAll(".cart-line")[place], panel.closest(".order-grid__item")];
        if (!line || !column) return;
        const [shown, room] = [line.getBoundingClientRect(), column.getBoundingClientRect()];
        column.scrollTop += Math.min(shown.top - room.top, Math.max(shown.bottom - room.bottom, 0));
      });
    }, dynChanges(cart));
  };

/** What is in the order and what it comes to. */
export function cartPanel(env: CartPanelEnv): void {
  const { cart, currency, deliveryPrice, packagingContainersCost, total } = env;
  const header = (key: PlainKey): void => sectionHeader(() => text(translateText(key)));
  const sum = (key: PlainKey, amount: Dynamic<Money>, classes = ""): void =>
    listItem([withClass(classes)], () => {
      listColMain(() => text(translateText(key)));
      listCol(() => dynText(amount.map((now) => formatMoney(currency, now))));
    });
  const sums = (content: () => void): void => mdcList([withClass("mdc-list--non-interactive")], content);
  const isEmpty = cart.map(isCartEmpty);
  const hasDishes = isEmpty.map((empty) => !empty);

  plainDiv([withClass("cart"), dataTestId("cart"), growthInSight(cart)], () => {
    whenDyn(hasDishes, () => {
      header("views.newOrder.menu.dishes");
      cartLines(env);
    });
    whenDyn(
      packagingContainersCost.map((cost) => cost !== noMoney),
      () => {
        header("views.newOrder.menu.packages.header");
        sums(() => sum("views.newOrder.menu.packages.cost", packagingContainersCost));
      },
    );
    whenDyn(hasDishes, () => {
      header("views.newOrder.cart.promotions");
      promotionsList(env);
      header("views.newOrder.cart.summary");
      sums(() => {
        whenJustDyn(deliveryPrice, (price) => sum("views.newOrder.deliveryCost", price));
        sum("_core_types.order.attributes.total", total, "cart__total");
      });
    });
    whenDyn(isEmpty, () => {
      header("views.newOrder.menu.dishes");
      emptyState(undefined, () => text(translateText("views.newOrder.cart.isEmpty")));
    });
  });
}
