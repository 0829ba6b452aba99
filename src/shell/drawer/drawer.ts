import { el, elWithNode, text } from "../../fennic/dom/builder.ts";
import { dynWidgetWith } from "../../fennic/dom/dynWidget.ts";
import { scheduleTimeout } from "../../fennic/dom/later.ts";
import { listenMdc, material, newMdcComponent } from "../../fennic/dom/materialComponent.ts";
import type { Material } from "../../fennic/dom/materialComponent.ts";
import { attr, attrs, dynAttr, dynClassWhen, onDomClickRun, onDomEvent, withClass } from "../../fennic/dom/props.ts";
import { dynChanges, forEachDyn } from "../../fennic/dynamic.ts";
import { subscribeEvent } from "../../fennic/event.ts";
import type { Dynamic } from "../../fennic/dynamic.ts";
import { translateText } from "../../i18n/texts.ts";
import { ariaLabel, tabIndex } from "../../ui/attributes.ts";
import { keepFocusInDrawer } from "../../ui/dialogStack.ts";
import { iconMarkup } from "../../ui/icon.ts";
import { iconMenu, iconMenuOpen } from "../../ui/icons.ts";
import { productLogo } from "../../ui/illustrations.ts";
import { actionLink, linkElement } from "../../ui/link.ts";
import { windowAtLeast } from "../../ui/windowSize.ts";
import type { Main } from "../main/main.ts";
import type { Route } from "../routes/route.ts";
import { drawerList } from "./drawerList.ts";
import type { DrawerListEnv } from "./drawerList.ts";
import { exitDialog } from "./exitDialog.ts";

/** Beside the page from here on; below, it lies over the page and goes after each choice. */
const drawerDismissibleMinWidth = 840;
/** Opens by itself when the window grows to this width, and closes when it shrinks below. */
const drawerAutoOpenMinWidth = 1200;

/** Whether the drawer of somebody new on this device is open. */
export const drawerOpenedDefault = (): boolean => document.body.clientWidth >= drawerAutoOpenMinWidth;

export interface NavigationDrawerEnv extends DrawerListEnv, Pick<Main, "drawerOpened" | "onAppExit"> {
  readonly navigationItemSelected: (route: Route) => void;
  /** What the logo does. */
  readonly homeScreen: () => void;
  /** The delivery map stands beside the drawer. */
  readonly mapDisplayed: Dynamic<boolean>;
  readonly displaySandbox: boolean;
}

/**
 * The kit's list would mark each entry that is clicked, also one that only does something. And it would take all entries for
 * checkboxes once the first has a switch, which a tap on its label would then turn back at once.
 */
class NavigationList extends material.MDCList {
  override getDefaultFoundation(): ReturnType<Material["MDCList"]["getDefaultFoundation"]> {
    return Object.assign(super.getDefaultFoundation(), { layout(): void {} });
  }
  override initializeListType(): void {
    this.singleSelection = false;
  }
}

/** Keeps the component as the flag says, also where it doesn't listen. */
function connectDrawer(element: HTMLElement, { drawerOpened }: NavigationDrawerEnv): void {
  const list = (root: Element): NavigationList => new NavigationList(root);
  const drawer = newMdcComponent(material.MDCDrawer, element, keepFocusInDrawer, list);
  // Until it has been painted once no movement starts, whose end the component would wait for.
  let isNew = true;
  requestAnimationFrame(() => scheduleTimeout(0, () => void (isNew = false)));
  forEachDyn((isOpen) => {
    if (isNew) element.classList.toggle("mdc-drawer--open", isOpen);
    else drawer.open = isOpen;
  }, drawerOpened.dynamic);
  // It ignores what it is told while it moves, and still moves when it says that it has opened.
  const catchUp = (): void => void (drawer.open = drawerOpened.read());
  listenMdc("MDCDrawer:opened", drawer, () => queueMicrotask(catchUp));
  listenMdc("MDCDrawer:closed", drawer, () => {
    drawerOpened.write(false);
    focusToolbar(element);
  });
  closeDrawerOnSwipe([element, element.nextElementSibling as HTMLElement], () => void (drawer.open = false));
}

/** Once the drawer has gone the keyboard goes on at the button that opens it, unless somebody has the focus. */
function focusToolbar(drawer: Element): void {
  const { activeElement: active, body } = document;
  if (active !== body && !drawer.contains(active)) return;
  document.querySelector<HTMLElement>(".toolbar .mdc-toolbar__icon")?.focus({ preventScroll: true });
}

/** Closes with the first movement to the left. */
function closeDrawerOnSwipe(targets: readonly HTMLElement[], close: () => void): void {
  let start = { x: 0, y: 0 };
  let isDone = false;
  const begin = onDomEvent("touchstart", ({ touches: [touch] }) => {
    if (touch) start = { x: touch.clientX, y: touch.clientY };
    isDone = false;
  });
  const follow = onDomEvent("touchmove", ({ touches: [touch] }) => {
    if (!touch || isDone) return;
    const left = start.x - touch.clientX;
    if (left <= Math.abs(start.y - touch.clientY)) return;
    isDone = true;
    close();
  });
  for (const target of targets) [begin, follow].forEach((listen) => listen(target));
}

function drawerHeader({ drawerOpened }: NavigationDrawerEnv, goHome: () => void): void {
  const toggle = [
    attr("type", "button"),
    tabIndex(0),
    withClass("mdc-icon-button material-icons"),
    ariaLabel(translateText("spoken.menu")),
    dynAttr("aria-expanded", drawerOpened.dynamic.map(String)),
    onDomClickRun(() => drawerOpened.modify((isOpen) => !isOpen)),
  ];
  el("header", [withClass("mdc-drawer__header drawer-header")], () => {
    el("button", toggle, () =>
      dynWidgetWith(drawerOpened.dynamic, (isOpen) => iconMarkup(isOpen ? iconMenuOpen : iconMenu)),
    );
    const title = attr("title", translateText("generic.korvaneVek"));
    linkElement(actionLink(goHome), [withClass("drawer-header__logo"), title], productLogo);
  });
}

/** The menu of all screens, at the side of the window. The page must come after it in the same element. */
export function navigationDrawer(env: NavigationDrawerEnv): void {
  const { drawerOpened, onAppExit } = env;
  const openExitDialog = onAppExit && exitDialog(onAppExit);
  subscribeEvent((isWide) => drawerOpened.write(isWide), dynChanges(windowAtLeast(drawerAutoOpenMinWidth)));

  dynWidgetWith(windowAtLeast(drawerDismissibleMinWidth), (isDismissible) => {
    const andClose =
      <A extends readonly unknown[]>(go: (...args: A) => void) =>
      (...args: A): void => {
        go(...args);
        if (!isDismissible) drawerOpened.write(false);
      };
    const select = andClose(env.navigationItemSelected);
    const props = [
      withClass("navigation mdc-drawer"),
      withClass(isDismissible ? "mdc-drawer--dismissible" : "mdc-drawer--modal"),
      dynClassWhen(env.mapDisplayed, "navigation--map-sibling"),
    ];
    const [element] = elWithNode("aside", props, () => {
      drawerHeader(env, andClose(env.homeScreen));
      el("div", [withClass("mdc-drawer__content")], () => {
        el("nav", [withClass("mdc-list u-flex-grow")], () => drawerList(env, { select, openExitDialog }));
        if (!env.displaySandbox) return;
        const openSandbox = actionLink(() => select({ tag: "Sandbox", contents: undefined }));
        el("div", [withClass("mdc-drawer__footer navigation__footer")], () =>
          el("small", [], () => linkElement(openSandbox, [withClass("touch-link")], () => text("Sandbox"))),
        );
      });
    });
    el("div", [attrs({ class: "mdc-drawer-scrim" })]);
    connectDrawer(element, env);
  });
}
