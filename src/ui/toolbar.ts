import { dynText, el, elWithNode, text } from "../fennic/dom/builder.ts";
import type { Prop } from "../fennic/dom/builder.ts";
import { dynWidgetWith } from "../fennic/dom/dynWidget.ts";
import { attr, dynAttr, withClass } from "../fennic/dom/props.ts";
import { translateText } from "../i18n/texts.ts";
import { ariaLabel, dataFieldId, dataTestId, pressable } from "./attributes.ts";
import { banners } from "./banners.ts";
import type { GlobalInfo, NavigationButton } from "./globalInfo.ts";
import { iconMarkup, iconWith } from "./icon.ts";
import { iconArrowBack, iconMenu } from "./icons.ts";
import type { Icon } from "./icons.ts";
import { productLogo } from "./illustrations.ts";
import { actionLink, linkElement } from "./link.ts";
import type { ToolbarButton, ToolbarSettings } from "./pageLayout.ts";

const iconLink = (shown: Icon, run: () => void, props: readonly Prop[]): void =>
  linkElement(actionLink(run), [withClass("material-icons mdc-toolbar__icon"), pressable, ...props], () =>
    iconMarkup(shown),
  );

const backButton = (run: () => void): void => iconLink(iconArrowBack, run, [ariaLabel(translateText("spoken.back"))]);

function navigationButton(shown: NavigationButton, { goBack, openNavigation, navigationIsOpen }: GlobalInfo): void {
  const isExpanded = dynAttr("aria-expanded", navigationIsOpen.map(String));
  switch (shown) {
    case "NoNavigationButton":
      return;
    case "BackButton":
      return backButton(goBack);
    case "MenuButton":
      return iconLink(iconMenu, openNavigation, [
        withClass("navigation__nav-toggle"),
        ariaLabel(translateText("spoken.menu")),
        isExpanded,
      ]);
  }
}

function leadingButton(button: ToolbarButton | undefined, settings: ToolbarSettings): void {
  const { globalInfo, navigationButtonClicked } = settings;
  switch (button) {
    case undefined:
      return;
    case "Logo":
      return el("div", [withClass("toolbar__logo")], productLogo);
    case "Back":
      return backButton(navigationButtonClicked);
    case "Navigation":
      return dynWidgetWith(globalInfo.navigationButtonToDisplay, (shown) => navigationButton(shown, globalInfo));
  }
}

/** The bar at the top of a page with the banners below it. */
export function appToolbar(settings: ToolbarSettings): void {
  const { title, button, globalInfo, extraWidget, extraButtons, extraAttrsForButtonsSection, extraRows } = settings;
  const [bar] = elWithNode("header", [withClass("mdc-toolbar mdc-toolbar--fixed toolbar")], () => {
    el("div", [withClass("mdc-toolbar__row")], () => {
      el("section", [withClass("mdc-toolbar__section")], () => {
        dynWidgetWith(button, (shown) => leadingButton(shown, settings));
        extraWidget();
        el("h1", [withClass("mdc-toolbar__title")], () => dynText(title));
      });
      const end = withClass("mdc-toolbar__section mdc-toolbar__section--align-end");
      el("section", [end, ...extraAttrsForButtonsSection], extraButtons);
    });
    extraRows();
  });
  banners(bar, globalInfo);
}

// What pages put at the end of the bar

const testIds = (testId: string): readonly Prop[] => [dataTestId(testId), dataFieldId(testId)];

interface ToolbarLabelledButton {
  readonly label: string;
  readonly icon: Icon;
  readonly testId: string;
  readonly action: () => void;
}
export const toolbarLabelledButton = ({ label, icon, testId, action }: ToolbarLabelledButton): void =>
  linkElement(actionLink(action), [withClass("button-labelled"), pressable, ...testIds(testId)], () => {
    iconWith([], icon);
    el("span", [], () => text(label));
  });

interface ToolbarIconButton {
  readonly title: string;
  readonly icon: Icon;
  readonly testId: string;
  readonly action: () => void;
}
export const toolbarIconButton = ({ title, icon, testId, action }: ToolbarIconButton): void =>
  iconLink(icon, action, [attr("title", title), ariaLabel(title), ...testIds(testId)]);
