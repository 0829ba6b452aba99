import { text } from "../../fennic/dom/builder.ts";
import { constDyn } from "../../fennic/dynamic.ts";
import { translateText } from "../../i18n/texts.ts";
import { fixedFab } from "../../ui/buttons.ts";
import { emptyState } from "../../ui/emptyState.ts";
import { iconAdd } from "../../ui/icons.ts";
import { actionLink } from "../../ui/link.ts";
import type { Session } from "../session.ts";

/** In place of an empty list: a way to the dashboard, for those who may open it. */
export function noOrders({ isDashboardAvailable, globalInfo }: Pick<Session, "isDashboardAvailable" | "globalInfo">) {
  const button = { text: translateText("generic.navigation.goToDashboard"), action: globalInfo.goToDashboard };
  emptyState(isDashboardAvailable ? button : undefined, () => text(translateText("views.incomingOrders.noOrders")));
}

export function newOrderButton(fieldId: string, addNewOrder: (() => void) | undefined): void {
  if (!addNewOrder) return;
  fixedFab({
    fieldId,
    classes: constDyn([]),
    title: constDyn(translateText("views.newOrder.menuTitle2")),
    icon: constDyn(iconAdd),
    target: actionLink(addNewOrder),
  });
}
