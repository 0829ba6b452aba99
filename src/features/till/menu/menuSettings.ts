/*
 * Keeps two settings of the tile menu in storage and draws the toolbar controls that change them.
 * The controls write to a Ref and take their icon or selected mark from its dynamic, so what is
 * shown follows the stored value without further wiring. Changes of layout are logged where the
 * Ref is made, whereas a choice of product order is logged by the menu item itself.
 */
import type { Storage } from "../../../core/storage.ts";
import { el } from "../../../fennic/dom/builder.ts";
import { attrs, onDomClickRun, withClass } from "../../../fennic/dom/props.ts";
import { dynChanges } from "../../../fennic/dynamic.ts";
import { subscribeEvent } from "../../../fennic/event.ts";
import { persistentRef } from "../../../fennic/persistent.ts";
import type { Ref } from "../../../fennic/ref.ts";
import { translateText } from "../../../i18n/texts.ts";
import type { MenuProductsOrder, TileLayout } from "../../../model/menu/tileSettings.ts";
import { userItems } from "../../../model/storedItems.ts";
import { plainDiv } from "../../../ui/elements.ts";
import { iconWith } from "../../../ui/icon.ts";
import { iconApps, iconSort, iconViewList, iconViewModule } from "../../../ui/icons.ts";
import type { Icon } from "../../../ui/icons.ts";
import { toolbarMenu, toolbarMenuItem } from "../../../ui/toolbarMenu.ts";

export function storedTileLayout(logAnalytics: (event: string) => void, store: Storage): Ref<TileLayout> {
  const layout = persistentRef(userItems.tileLayout, store);
  // Logging hangs on changes of the value and not on the button, so a switch counts whichever code
  // writes the Ref.
  subscribeEvent(() => logAnalytics("new_order_layout_switch"), dynChanges(layout.dynamic));
  return layout;
}

export const storedMenuProductsOrder = (store: Storage): Ref<MenuProductsOrder> =>
  persistentRef(userItems.menuProductsOrder, store);

/**
 * The entries form a ring: SectionsOnLeft leads to SectionsOnTop, that to SectionsAlone, and that
 * back to SectionsOnLeft. The mapped type demands an entry for a newly added tag, but some other
 * entry's next must also point to it, or the button never gets there.
 */
const layouts: { readonly [T in TileLayout["tag"]]: { readonly icon: Icon; readonly next: TileLayout } } = {
  SectionsOnLeft: { icon: iconViewModule, next: { tag: "SectionsOnTop" } },
  SectionsOnTop: { icon: iconApps, next: { tag: "SectionsAlone" } },
  SectionsAlone: { icon: iconViewList, next: { tag: "SectionsOnLeft" } },
};
/** A button of the toolbar that shows the layout and goes on to the next one. */
export function menuLayoutSwitch(layout: Ref<TileLayout>): void {
  // The title stays the same in all layouts; the icon alone tells which one is on.
  const name = translateText("spoken.layout");
  const props = [
    withClass("mdc-button mdc-toolbar__buttons--button"),
    attrs({ type: "button", title: name }),
    onDomClickRun(() => layout.modify(({ tag }) => layouts[tag].next)),
  ];
  plainDiv([withClass("mdc-toolbar__buttons")], () =>
    el("button", props, () =>
      iconWith(
        [withClass("mdc-toolbar__buttons--icon")],
        layout.dynamic.map(({ tag }) => layouts[tag].icon),
      ),
    ),
  );
}

/** A menu of the toolbar with the orders that the dishes can stand in. */
export function menuProductsOrderSwitch(logAnalytics: (event: string) => void, order: Ref<MenuProductsOrder>): void {
  const item = (tag: MenuProductsOrder["tag"], testId: string, label: string, event: string): void =>
    toolbarMenuItem({
      testId,
      label,
      selected: order.dynamic.map((current) => current.tag === tag),
      action() {
        // Logged whenever the action runs, even if that order is already the current one.
        logAnalytics(event);
        order.write({ tag });
      },
    });
  toolbarMenu({ testId: "newOrderExtraButtons", icon: iconSort, name: translateText("spoken.sortOrder") }, () => {
    item(
      "Alphabetic",
      "newOrderOrderedAlphabetically",
      translateText("views.newOrder.menuProductOrder.alphabetically"),
      "neworder_sortalphabetic",
    );
    item(
      "Original",
      "newOrderOrderedAsInRestaurateurPanel",
      translateText("views.newOrder.menuProductOrder.asInRestaurateurPanel"),
      "neworder_sortoriginal",
    );
  });
}
