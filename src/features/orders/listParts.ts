import { text } from "../../fennic/dom/builder.ts";
import type { Prop } from "../../fennic/dom/builder.ts";
import { dynWidgetWith } from "../../fennic/dom/dynWidget.ts";
import { withClass } from "../../fennic/dom/props.ts";
import { constDyn } from "../../fennic/dynamic.ts";
import type { Dynamic } from "../../fennic/dynamic.ts";
import { translateText } from "../../i18n/texts.ts";
import { fixedFab } from "../../ui/buttons.ts";
import { container, loadingIndicator, mainContent } from "../../ui/elements.ts";
import { emptyState } from "../../ui/emptyState.ts";
import { iconAdd } from "../../ui/icons.ts";
import { actionLink } from "../../ui/link.ts";
import type { Session } from "../session.ts";

/** In place of an empty list: a way to the dashboard, for those who may open it. */
export function noOrders({ isDashboardAvailable, globalInfo }: Pick<Session, "isDashboardAvailable" | "globalInfo">) {
  const button = { text: translateText("generic.navigation.goToDashboard"), action: globalInfo.goToDashboard };
  emptyState(isDashboardAvailable ? button : undefined, () => text(translateText("views.incomingOrders.noOrders")));
}

interface OrderListParts extends Pick<Session, "addNewOrder"> {
  /** Whether what is listed is known. Until then nobody can say that there are no orders. */
  readonly isKnown: Dynamic<boolean>;
  readonly list: () => void;
  /** Of the button for a new order. */
  readonly fieldId: string;
  readonly props?: readonly Prop[];
}
export const orderListContent = ({ isKnown, list, fieldId, addNewOrder, props = [] }: OrderListParts): void =>
  dynWidgetWith(isKnown, (known) =>
    mainContent(props, () => {
      if (known) container([withClass("container--limited order-list")], list);
      else loadingIndicator("");
      if (addNewOrder) newOrderButton(fieldId, addNewOrder);
    }),
  );

const newOrderButton = (fieldId: string, addNewOrder: () => void): void =>
  fixedFab({
    fieldId,
    classes: constDyn([]),
    title: constDyn(translateText("views.newOrder.menuTitle2")),
    icon: constDyn(iconAdd),
    target: actionLink(addNewOrder),
  });
