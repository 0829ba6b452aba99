import { el, text } from "../fennic/dom/builder.ts";
import type { Prop } from "../fennic/dom/builder.ts";
import { attachMdcComponent, material } from "../fennic/dom/materialComponent.ts";
import { attr, dynAttr, dynClasses, onDomClick, withClass } from "../fennic/dom/props.ts";
import type { Dynamic } from "../fennic/dynamic.ts";
import { translateText } from "../i18n/texts.ts";
import { runAction, withFieldId } from "./action.ts";
import type { Action } from "./action.ts";
import { dataFieldId, kitFieldIdAttr } from "./attributes.ts";
import { iconWith } from "./icon.ts";
import type { Icon } from "./icons.ts";
import { linkElement } from "./link.ts";
import type { LinkTarget } from "./link.ts";

/** What stands before and after a button's label. */
interface ButtonIcons {
  readonly icon: () => void;
  readonly trailingIcon: () => void;
}
export const noButtonIcons: ButtonIcons = { icon: () => {}, trailingIcon: () => {} };
const leadingWidget = (widget: () => void): ButtonIcons => ({ ...noButtonIcons, icon: widget });
export const leadingIcon = (shown: Icon): ButtonIcons =>
  leadingWidget(() => iconWith([withClass("mdc-button__icon")], shown));

interface ButtonOptions {
  readonly icons?: ButtonIcons;
  readonly props?: readonly Prop[];
}

const kitButton = <T>(
  onClick: (event: MouseEvent) => void,
  fieldId: Prop,
  { icons = noButtonIcons, props = [] }: ButtonOptions,
  label: () => T,
): T => {
  const ripple = attachMdcComponent(material.MDCRipple);
  const own = [withClass("mdc-button"), attr("type", "button"), onDomClick(onClick), ripple, fieldId];
  return el("button", [...own, ...props], () => {
    icons.icon();
    const result = el("span", [withClass("mdc-button__label")], label);
    icons.trailingIcon();
    return result;
  });
};

export const mdcButton = <T>(action: Action, options: ButtonOptions, label: () => T): T =>
  kitButton(() => runAction(action, undefined), kitFieldIdAttr(action), options, label);

/** The action gets the click, for instance to keep it from the row that holds the button. */
export const mdcButtonWithEvent = <T>(action: Action<MouseEvent>, options: ButtonOptions, label: () => T): T =>
  kitButton((event) => runAction(action, event), kitFieldIdAttr(action), options, label);

export const mdcTextButton = <T>(action: Action, props: readonly Prop[], label: () => T): T =>
  mdcButton(action, { props }, label);

const buttonIcon = (shown: Icon): void => iconWith([withClass("u-va-middle-extra")], shown);

interface IconButtonOptions {
  readonly icon: Icon;
  /** What the button does, for screen readers and as a tooltip. */
  readonly name: string;
  readonly props?: readonly Prop[];
}
export const iconButton = (action: Action<MouseEvent>, { icon, name, props = [] }: IconButtonOptions): void =>
  mdcButtonWithEvent(action, { props: [attr("title", name), ...props] }, () => buttonIcon(icon));
export const iconOnlyButton = (action: Action, icon: Icon, name: string): void =>
  mdcTextButton(action, [attr("title", name)], () => buttonIcon(icon));

/** Submits the form around it. */
export const submitButton = <T>(testId: string, props: readonly Prop[], label: () => T): T =>
  mdcTextButton(
    withFieldId(`${testId}.submit`, () => {}),
    [attr("type", "submit"), ...props],
    label,
  );

/** One of a dialog's actions. */
export const dialogButton = <T>(action: Action, props: readonly Prop[], label: () => T): T =>
  mdcTextButton(action, [withClass("mdc-dialog__button"), ...props], label);

export const rejectActionButton = (action: Action, props: readonly Prop[]): void =>
  mdcTextButton(action, props, () => text(translateText("order.actions.reject")));

interface FixedFabOptions {
  readonly fieldId: string;
  readonly classes: Dynamic<readonly string[]>;
  readonly title: Dynamic<string>;
  readonly icon: Dynamic<Icon>;
  readonly target: LinkTarget;
}
/** The round button that floats over the lower right corner; "fab--fixed__footer" lifts it above a fixed footer. */
export const fixedFab = ({ fieldId, classes, title, icon, target }: FixedFabOptions): void =>
  linkElement(
    target,
    [dataFieldId(fieldId), dynClasses(classes), dynAttr("title", title), withClass("mdc-fab fab fab--fixed")],
    () => iconWith([withClass("mdc-fab__icon")], icon),
  );
