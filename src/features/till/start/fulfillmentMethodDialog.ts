import "./fulfillmentMethodDialog.css";
import { text } from "../../../fennic/dom/builder.ts";
import { withClass } from "../../../fennic/dom/props.ts";
import type { PlainKey } from "../../../i18n/keys.ts";
import { translateText } from "../../../i18n/texts.ts";
import { allMenuFulfillmentMethods } from "../../../model/menu/vocabulary.ts";
import type { MenuFulfillmentMethod } from "../../../model/menu/vocabulary.ts";
import { withFieldId } from "../../../ui/action.ts";
import { leadingIcon, mdcButton } from "../../../ui/buttons.ts";
import { dialogContent, dialogSurface, dialogTitle, makeSimpleDialog } from "../../../ui/dialog.ts";
import { iconDeliveryDining, iconRestaurant, iconShoppingBag } from "../../../ui/icons.ts";
import type { Icon } from "../../../ui/icons.ts";

const ways: { readonly [M in MenuFulfillmentMethod]: { readonly icon: Icon; readonly label: PlainKey } } = {
  Delivery: { icon: iconDeliveryDining, label: "_core_types.order.fulfillmentMethod.delivery" },
  Takeaway: { icon: iconShoppingBag, label: "_core_types.order.fulfillmentMethod.takeaway" },
  DineIn: { icon: iconRestaurant, label: "_core_types.order.fulfillmentMethod.dineIn" },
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
          const { icon, label } = ways[method];
          const choose = withFieldId("FulfillmentMethodDialog.select", () => {
            handler(method);
            close();
          });
          const props = [withClass("mdc-button--raised action-button")];
          mdcButton(choose, { icons: leadingIcon(icon), props }, () => text(translateText(label)));
        }
      });
    }),
  );
