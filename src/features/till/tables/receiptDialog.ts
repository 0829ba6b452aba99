import { text } from "../../../fennic/dom/builder.ts";
import { dynList } from "../../../fennic/dom/dynList.ts";
import { dynWidgetWith } from "../../../fennic/dom/dynWidget.ts";
import { dynAttr, withClass } from "../../../fennic/dom/props.ts";
import type { Dynamic } from "../../../fennic/dynamic.ts";
import { formatMoney } from "../../../i18n/currency.ts";
import { translateText } from "../../../i18n/texts.ts";
import type { ItemInfo } from "../../../model/orders/item.ts";
import { orderLines } from "../../../model/orders/orderInfo.ts";
import type { OrderInfo } from "../../../model/orders/orderInfo.ts";
import { isFiscalized } from "../../../model/orders/orderQuestions.ts";
import { withFieldId } from "../../../ui/action.ts";
import { disabledWhen } from "../../../ui/attributes.ts";
import { dialogButton } from "../../../ui/buttons.ts";
import { dialogActions, dialogContent, dialogSurface, dialogTitle, makeDialog } from "../../../ui/dialog.ts";
import { listCol, listItemSecondaryText, listItemText, mdcListDiv, listColMain } from "../../../ui/elements.ts";
import { iconWith } from "../../../ui/icon.ts";
import { iconReceiptLong } from "../../../ui/icons.ts";
import { listItemButton } from "../../../ui/listItems.ts";

/** A table where somebody sits. */
export interface TakenTable {
  readonly orders: Dynamic<readonly OrderInfo[]>;
  /** Whether it has been taken off the plan. */
  readonly isGone: Dynamic<boolean>;
  readonly addOrder: () => void;
}

const fieldId = (name: string): string => `ServingLocations.Screen.SelectOrderDialog.${name}`;
const itemText = ({ name, quantity }: ItemInfo): string => (quantity > 1 ? `${quantity}x ${name}` : name);

function receipt(order: OrderInfo): void {
  listColMain(() => {
    listItemText(() => {
      if (isFiscalized(order)) {
        iconWith([withClass("md-18 u-va-middle")], iconReceiptLong);
        text("\u00a0");
      }
      text(translateText("views.servingLocations.dialog.receipt"));
    });
    listItemSecondaryText(() => text(orderLines(order).map(itemText).join(", ")));
  });
  listCol([withClass("list__col--no-shrink")], () => text(formatMoney(order.currency, order.total)));
}

/** Mounts the dialog that lists a table's orders, and gives what opens it. */
export const selectReceiptDialog = (viewOrder: (order: OrderInfo) => void): ((table: TakenTable) => void) =>
  makeDialog(({ orders, isGone, addOrder }, close) =>
    dialogSurface(() => {
      dialogTitle(() => text(translateText("views.servingLocations.dialog.selectReceipt")));
      dialogContent(() =>
        mdcListDiv([withClass("list-bordered list-multiline")], () =>
          dynList(orders, (order) => {
            const id = dynAttr(
              "data-field-id",
              order.map((shown) => fieldId(`order.${shown.id}`)),
            );
            listItemButton(
              () => viewOrder(order.read()),
              [id],
              () => dynWidgetWith(order, receipt),
            );
          }),
        ),
      );
      dialogActions(() => {
        dialogButton(withFieldId(fieldId("cancel"), close), [], () => text(translateText("generic.cancel")));
        dialogButton(withFieldId(fieldId("addNew"), addOrder), [disabledWhen(isGone)], () =>
          text(translateText("views.servingLocations.dialog.addNew")),
        );
      });
    }),
  );
