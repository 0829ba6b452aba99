import { el, text } from "../../../fennic/dom/builder.ts";
import { withClass } from "../../../fennic/dom/props.ts";
import { constDyn } from "../../../fennic/dynamic.ts";
import { translateText } from "../../../i18n/texts.ts";
import type { RestaurantId } from "../../../model/ids.ts";
import type { RestaurantInfo } from "../../../model/staff/staffInfo.ts";
import { dataFieldId } from "../../../ui/attributes.ts";
import { container, mainContent, mdcListDiv, section } from "../../../ui/elements.ts";
import { actionLink, linkElement } from "../../../ui/link.ts";
import { emptyState } from "../../../ui/emptyState.ts";
import { defaultToolbar } from "../../../ui/pageLayout.ts";
import { appToolbar } from "../../../ui/toolbar.ts";
import type { Session } from "../../session.ts";

/** What stands there until the order can be taken. */
export function newOrderInitPage({ globalInfo }: Pick<Session, "globalInfo">, content: () => void): void {
  appToolbar({ ...defaultToolbar(globalInfo), title: constDyn(translateText("order.titleAdd")) });
  mainContent(content);
}

/** Why the order can't be taken or changed. */
export function newOrderProblemPage(env: Pick<Session, "globalInfo">, problem: string, tryAgain?: () => void): void {
  const button = tryAgain && { text: translateText("generic.tryAgain"), action: tryAgain };
  newOrderInitPage(env, () => emptyState(button, () => text(problem)));
}

/** Asks for which restaurant the order is. */
export const restaurantSelectionPage = (
  env: Pick<Session, "globalInfo">,
  restaurants: readonly RestaurantInfo[],
  choose: (id: RestaurantId) => void,
): void =>
  newOrderInitPage(env, () =>
    container([withClass("container--limited")], () =>
      section([withClass("section--no-header")], () =>
        mdcListDiv([withClass("mdc-list--two-line list-bordered-bottom u-pb0 restaurant-list")], () => {
          for (const { address, id, name } of restaurants) {
            el("label", [], () =>
              linkElement(
                actionLink(() => choose(id)),
                [withClass("mdc-list-item"), dataFieldId(`RestaurantSelection.${id}`)],
                () =>
                  el("span", [withClass("mdc-list-item__text")], () => {
                    el("span", [withClass("mdc-list-item__primary-text")], () => text(name));
                    el("span", [withClass("mdc-list-item__secondary-text")], () => text(address));
                  }),
              ),
            );
          }
        }),
      ),
    ),
  );
