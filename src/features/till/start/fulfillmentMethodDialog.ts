import "./fulfillmentMethodDialog.css";
import { text } from "../../../fennic/dom/builder.ts";
import { withClass } from "../../../fennic/dom/props.ts";
import { allMenuFulfillmentMethods } from "../../../model/menu/vocabulary.ts";
import type { MenuFulfillmentMethod } from "../../../model/menu/vocabulary.ts";
import { fulfillmentMethodLabel } from "../../../model/orders/orderTexts.ts";
import { withFieldId } from "../../../ui/action.ts";
import { leadingIcon, mdcButton } from "../../../ui/buttons.ts";
import { dialogContent, dialogSurface, dialogTitle, makeSimpleDialog } from "../../../ui/dialog.ts";
import { iconDeliveryDining, iconRestaurant, iconShoppingBag } from "../../../ui/icons.ts";
import type { Icon } from "../../../ui/icons.ts";

const icons: { readonly [M in MenuFulfillmentMethod]: Icon } = {
  Delivery: iconDeliveryDining,
  Takeaway: iconShoppingBag,
  DineIn: iconRestaurant,
};

/** Asks how an order is to reach the guest: one touch answers. Made with the page; the returned function opens it. */
export const fulfillmentMethodDialog = (
  handler: (method: MenuFulfillmentMethod) => void,
  title: string,
): (() => void) =>
  makeSimpleDialog((close) =>
    dialogSurface(() => {
      dialogTitle(() => text(title));
      dialogContent(() => {
        for (const method of allMenuFulfillmentMethods) {
          const choose = withFieldId("FulfillmentMethodDialog.select", () => {
            handler(method);
            close();
          });
          const props = [withClass("mdc-button--raised action-button")];
          mdcButton(choose, { icons: leadingIcon(icons[method]), props }, () =>
            text(fulfillmentMethodLabel({ tag: method })),
          );
        }
      });
    }),
  );
