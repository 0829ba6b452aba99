import {
  checkbox,
  chips,
  dialog,
  drawer,
  linearProgress,
  list,
  menu,
  radio,
  ripple,
  select,
  snackbar,
  textField,
} from "material-components-web";
import { onCleanup, runCleanupScope } from "../../core/environment.ts";
import { forEachDyn } from "../dynamic.ts";
import type { Dynamic } from "../dynamic.ts";
import { newRootEvent } from "../event.ts";
import type { Event as FennicEvent } from "../event.ts";
import { domHandler, elWithNode, setAttributes } from "./builder.ts";
import type { Attributes, Prop } from "./builder.ts";

/** The script components of the component kit. */
export const material = {
  MDCCheckbox: checkbox.MDCCheckbox,
  MDCChip: chips.MDCChip,
  MDCDialog: dialog.MDCDialog,
  MDCDrawer: drawer.MDCDrawer,
  MDCLinearProgress: linearProgress.MDCLinearProgress,
  MDCList: list.MDCList,
  MDCMenu: menu.MDCMenu,
  MDCRadio: radio.MDCRadio,
  MDCRipple: ripple.MDCRipple,
  MDCSelect: select.MDCSelect,
  MDCSnackbar: snackbar.MDCSnackbar,
  MDCTextField: textField.MDCTextField,
};
/** Their instances: `Material["MDCDialog"]`. */
export type Material = { readonly [Name in keyof typeof material]: InstanceType<(typeof material)[Name]> };
Object.assign(globalThis, { material }); // for whoever drives the page from outside

interface Component {
  destroy(): void;
  listen(name: string, handler: (event: Event) => void): void;
  unlisten(name: string, handler: (event: Event) => void): void;
}
type ComponentClass<C extends Component> = new (root: Element, foundation?: undefined, ...parts: unknown[]) => C;

/**
 * Creates a component on an element; `parts` go to its `initialize`. It ends with the scope, since it also listens on the
 * window, holds the page still or keeps the focus.
 */
export function newMdcComponent<C extends Component>(
  type: ComponentClass<C>,
  element: Element,
  ...parts: unknown[]
): C {
  const component = new type(element, undefined, ...parts);
  // Else each written value takes the class for an invalid one away.
  if (component instanceof material.MDCTextField) component.useNativeValidation = false;
  onCleanup(() => endComponent(component));
  return component;
}
function endComponent(component: Component): void {
  // An open menu stops listening for clicks on the page only when it closes.
  if (component instanceof material.MDCMenu && component.open) component.emit("MDCMenuSurface:closed", {});
  // An open dialog or drawer would go on swallowing all clicks outside it.
  (component as { focusTrap_?: { deactivate(): void } }).focusTrap_?.deactivate();
  component.destroy();
}

export const attachMdcComponent =
  <C extends Component>(type: ComponentClass<C>): Prop =>
  (element) =>
    void newMdcComponent(type, element);

/** Creates a component and lets the set-up connect it; what that subscribes to ends before the component. */
export const withMdcComponent =
  <C extends Component>(type: ComponentClass<C>, setUp: (component: C, element: HTMLElement) => void): Prop =>
  (element) => {
    let end = (): void => {};
    onCleanup(() => end());
    const component = newMdcComponent(type, element);
    [, end] = runCleanupScope(() => setUp(component, element));
  };

interface ElWithMdcComponentOptions<T> {
  readonly tag: string;
  readonly attributes: Attributes;
  readonly body: () => T;
}
export function elWithMdcComponent<C extends Component, T>(
  type: ComponentClass<C>,
  { tag, attributes, body }: ElWithMdcComponentOptions<T>,
): [element: HTMLElement, component: C, result: T] {
  const [element, result] = elWithNode(tag, [(made) => setAttributes(made, attributes)], body);
  return [element, newMdcComponent(type, element), result];
}

/** Listens for one of the component's own events until the scope ends. */
export function listenMdc<D = unknown>(
  name: string,
  component: Component,
  handler: (event: CustomEvent<D>) => void,
): void {
  const listener = domHandler(name, handler);
  component.listen(name, listener);
  onCleanup(() => component.unlisten(name, listener));
}
export function mdcEvent(name: string, component: Component): FennicEvent<void> {
  const { event, fire } = newRootEvent<void>();
  listenMdc(name, component, () => fire());
  return event;
}

export const bindMdcValue = (component: { value: string }, value: Dynamic<string>): void =>
  forEachDyn((now) => void (component.value = now), value);
export const bindMdcValid = (component: { valid: boolean }, valid: Dynamic<boolean>): void =>
  forEachDyn((now) => void (component.valid = now), valid);
export const bindMdcProgress = (component: { progress: number }, progress: Dynamic<number>): void =>
  forEachDyn((now) => void (component.progress = now), progress);

export const setMdcOpen = (component: { open: boolean }, isOpen: boolean): void => void (component.open = isOpen);
export const closeMdcComponent = (component: { close(): void }): void => component.close();
export const layoutMdcComponent = (component: { layout(): void }): void => component.layout();

interface MdcSnackbarText {
  /** Milliseconds, from 4000 to 10000. */
  readonly timeout: number;
  readonly message: string;
}
export function showMdcSnackbar(component: Material["MDCSnackbar"], { timeout, message }: MdcSnackbarText): void {
  component.timeoutMs = timeout;
  component.labelText = message;
  component.open();
}
