import { el, elWithNode, text } from "../fennic/dom/builder.ts";
import type { Prop } from "../fennic/dom/builder.ts";
import { whenDyn } from "../fennic/dom/dynWidget.ts";
import { listenMdc, material, newMdcComponent } from "../fennic/dom/materialComponent.ts";
import type { Material } from "../fennic/dom/materialComponent.ts";
import { attr, attrs, dynAttr, dynClassWhen, onDomEvent, withClass, withClassUnless } from "../fennic/dom/props.ts";
import { constDyn } from "../fennic/dynamic.ts";
import type { Dynamic } from "../fennic/dynamic.ts";
import { newRef } from "../fennic/ref.ts";
import type { Ref } from "../fennic/ref.ts";
import { checkboxInput } from "../form/fieldOperations.ts";
import { translateText } from "../i18n/texts.ts";
import { ariaLabel, dataFieldId, dataTestId, pressable, testIdAttr } from "./attributes.ts";
import { listCol, mdcList, listColMain } from "./elements.ts";
import { icon as showIcon, iconWith } from "./icon.ts";
import { iconCheck, iconMoreVert } from "./icons.ts";
import type { Icon } from "./icons.ts";
import { actionWithEventLink, linkElement } from "./link.ts";
import { listCheckbox, listItemLink } from "./listItems.ts";

interface ToolbarMenu {
  readonly testId: string;
  readonly icon: Icon;
  /** Stands under the icon. */
  readonly title?: string;
  /** What the menu is for, where no title says it; "More" unless given. */
  readonly name?: string;
  readonly onOpen?: () => void;
  readonly onClose?: () => void;
  readonly additionalMenuSurfaceClasses?: readonly string[];
}

/** Follows the menu's own events: it also tells of openings and closings that have been overtaken. */
function followMenu(menu: Material["MDCMenu"], isShown: Ref<boolean>, { onOpen, onClose }: ToolbarMenu): void {
  const follow = (): void => {
    if (menu.open === isShown.read()) return;
    isShown.write(menu.open);
    if (menu.open) onOpen?.();
    else onClose?.();
  };
  listenMdc("MDCMenuSurface:opened", menu, follow);
  listenMdc("MDCMenuSurface:closed", menu, follow);
}

/** A button of the toolbar with a menu that drops down from it. Choosing an item leaves the menu open. */
export function toolbarMenu(options: ToolbarMenu, items: () => void): void {
  const { testId, icon, title, name = translateText("generic.more"), additionalMenuSurfaceClasses = [] } = options;
  const isShown = newRef(false);
  let menu: Material["MDCMenu"] | undefined;
  const toggle = (event: Event): void => {
    if (isShown.read()) event.stopPropagation(); // the kit takes it for a click beside the menu, and closes that
    if (menu) menu.open = !menu.open;
  };
  // Whatever takes the focus away, such as a dialog, isn't to lie under the menu.
  const closeWithoutFocus = onDomEvent("focusout", ({ currentTarget, relatedTarget }) => {
    if (menu?.open && relatedTarget && !(currentTarget as Element).contains(relatedTarget as Node)) menu.open = false;
  });

  el("div", [withClass("mdc-toolbar__buttons"), closeWithoutFocus], () => {
    const look =
      title === undefined
        ? [withClass("mdc-button mdc-toolbar__buttons--button"), attr("title", name), ariaLabel(name)]
        : [withClass("button-labelled")];
    const state = [attr("aria-haspopup", "menu"), dynAttr("aria-expanded", isShown.dynamic.map(String))];
    linkElement(
      actionWithEventLink(toggle),
      [testIdAttr(testId), dataFieldId(testId), ...look, pressable, ...state],
      () => {
        iconWith([withClass("mdc-toolbar__buttons--icon")], icon);
        if (title !== undefined) el("span", [], () => text(title));
      },
    );
    el("div", [withClass("mdc-menu-surface--anchor")], () => {
      const classes = ["mdc-menu mdc-menu-surface", ...additionalMenuSurfaceClasses].join(" ");
      const [surface] = elWithNode("div", [attr("class", classes)], () => {
        const list = attrs({ role: "menu", "aria-orientation": "vertical", tabindex: "-1" });
        const hidden = dynAttr(
          "aria-hidden",
          isShown.dynamic.map((shown) => String(!shown)),
        );
        mdcList([withClass("list--no-border"), list, hidden], items);
      });
      menu = newMdcComponent(material.MDCMenu, surface);
      menu.setAnchorElement(surface.parentElement!);
      menu.quickOpen = true; // else a quick second and third tap meet an animation and leave it half open
      followMenu(menu, isShown, options);
    });
  });
}

export const moreMenu = (testId: string, items: () => void): void =>
  toolbarMenu({ testId, icon: iconMoreVert, title: translateText("generic.more") }, items);

// Items

/** The space bar uses an item as Enter does; the kit's list would only close the menu. */
const spaceUses = onDomEvent("keydown", (event) => {
  if (event.key !== " " || event.target !== event.currentTarget) return;
  event.preventDefault();
  event.stopPropagation();
  (event.currentTarget as HTMLElement).click();
});

/** The click stays in the item: neither the list nor the page gets it. */
const itemLink = (testId: string, props: readonly Prop[], use: () => void, body: () => void): void => {
  const target = actionWithEventLink((event) => {
    event.stopPropagation();
    use();
  });
  listItemLink(target, [dataTestId(testId), attr("role", "menuitem"), spaceUses, ...props], body);
};

const labelCol = (label: string, allowTextWrap: boolean): void =>
  listColMain([withClassUnless(allowTextWrap, "u-text-nowrap")], () => text(label));

interface ToolbarMenuItem {
  readonly testId: string;
  readonly label: string;
  readonly action: () => void;
  readonly icon?: Icon;
  readonly selected?: Dynamic<boolean>;
  readonly allowTextWrap?: boolean;
}
export function toolbarMenuItem(item: ToolbarMenuItem): void {
  const { testId, label, action, icon, selected = constDyn(false), allowTextWrap = false } = item;
  const mark = [dynClassWhen(selected, "mdc-list-item--selected"), dynAttr("aria-current", selected.map(String))];
  itemLink(testId, [dataFieldId(testId), ...mark], action, () => {
    if (icon) listCol(() => showIcon(icon));
    labelCol(label, allowTextWrap);
    listCol(() => whenDyn(selected, () => showIcon(iconCheck)));
  });
}
export const toolbarMenuAction = (testId: string, label: string, action: () => void): void =>
  toolbarMenuItem({ testId, label, action });

interface ToolbarMenuToggle extends Omit<ToolbarMenuItem, "icon" | "selected"> {
  readonly value: Ref<boolean>;
}
/** An item with a checkbox; the action comes after the change. */
export function toolbarMenuToggle({ testId, label, value, action, allowTextWrap = false }: ToolbarMenuToggle): void {
  const toggle = (): void => {
    value.modify((before) => !before);
    action();
  };
  itemLink(testId, [], toggle, () => {
    listCheckbox(checkboxInput(value), { name: label });
    labelCol(label, allowTextWrap);
  });
}
