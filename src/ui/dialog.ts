import { onCleanup } from "../core/environment.ts";
import { taskDone, taskStarted } from "../core/pageHooks.ts";
import { el, text } from "../fennic/dom/builder.ts";
import type { Prop } from "../fennic/dom/builder.ts";
import { dynWidgetWith } from "../fennic/dom/dynWidget.ts";
import { listenMdc, material, withMdcComponent } from "../fennic/dom/materialComponent.ts";
import { mountInBody } from "../fennic/dom/mount.ts";
import { attrs, withClass } from "../fennic/dom/props.ts";
import { newRootEvent, subscribeEvent } from "../fennic/event.ts";
import type { Event } from "../fennic/event.ts";
import { newRef } from "../fennic/ref.ts";
import type { Ref } from "../fennic/ref.ts";
import { elementMaker, onSubmitPrevent } from "../form/formLayout.ts";
import { translateText } from "../i18n/texts.ts";
import type { Action } from "./action.ts";
import { dialogButton } from "./buttons.ts";
import { enterDialog, focusContent, watchPage } from "./dialogStack.ts";

/** The kit's dialog, without its way of holding the focus: that fails where nothing can take it, and outlives its dialog. */
class Dialog extends material.MDCDialog {
  override initialize(): void {
    const nothing = (): void => {};
    const activate = (): void => focusContent(this.element);
    super.initialize(() => ({ activate, deactivate: nothing, pause: nothing, unpause: nothing }));
  }
  get element(): HTMLElement {
    return this.root_ as HTMLElement;
  }
}

// What an outside test driver is told: one task at a time for each dialog

interface PendingTask {
  readonly name: string;
  readonly stopListening: () => void;
}
const pending = new WeakMap<Dialog, PendingTask>();

function endTask(dialog: Dialog): void {
  const task = pending.get(dialog);
  if (!task) return;
  pending.delete(dialog);
  task.stopListening();
  taskDone(task.name);
}
function startTaskUntil(event: string, name: string, dialog: Dialog): void {
  endTask(dialog);
  const done = (): void => endTask(dialog);
  pending.set(dialog, { name, stopListening: () => dialog.unlisten(event, done) });
  taskStarted(name);
  dialog.listen(event, done);
}

function mdcDialogShow(dialog: Dialog): void {
  if (dialog.isOpen) return console.log("mdcDialogShow: Dialog already shown, ignoring");
  startTaskUntil("MDCDialog:opened", "mdcDialogShow", dialog);
  dialog.open();
  dialog.element.focus(); // at once, so that a second press of a key doesn't open another one
}
function mdcDialogClose(dialog: Dialog): void {
  if (!dialog.isOpen) return console.log("mdcDialogClose: Dialog already hidden, ignoring");
  startTaskUntil("MDCDialog:closed", "mdcDialogClose", dialog);
  dialog.close();
}

export type DialogStatus = "DialogOpened" | "DialogClosed";
interface DialogShellConfig {
  readonly openDialogEvent: Event<void>;
  readonly closeDialogEvent: Event<void>;
  readonly dialogStatusCb: (status: DialogStatus) => void;
  /** The user has left the dialog in a way of its own: by Escape or a tap beside it. */
  readonly dismissCb: () => void;
}

let shells = 0;
/** Names the dialog by its title or, without one, by its content. */
function nameDialog(element: HTMLElement): void {
  const heading =
    element.querySelector(".mdc-dialog__title") ?? element.querySelector(".mdc-dialog__content") ?? undefined;
  if (!heading) return;
  heading.id ||= `dialog-name-${++shells}`;
  element.setAttribute("aria-labelledby", heading.id);
}

function connectShell(dialog: Dialog, element: HTMLElement, config: DialogShellConfig): void {
  const { openDialogEvent, closeDialogEvent, dialogStatusCb, dismissCb } = config;
  dialog.autoStackButtons = false; // it would take buttons out of their slots: our sheet stacks them
  let isDismissal = true;
  let leave = (): void => {};
  onCleanup(() => {
    leave();
    endTask(dialog);
  });
  subscribeEvent(() => {
    isDismissal = true;
    mdcDialogShow(dialog);
  }, openDialogEvent);
  subscribeEvent(() => {
    if (dialog.isOpen) isDismissal = false;
    mdcDialogClose(dialog);
  }, closeDialogEvent);
  listenMdc("MDCDialog:opening", dialog, () => {
    nameDialog(element);
    leave = enterDialog(dialog, element);
  });
  listenMdc("MDCDialog:closing", dialog, () => leave());
  listenMdc("MDCDialog:opened", dialog, () => dialogStatusCb("DialogOpened"));
  listenMdc("MDCDialog:closed", dialog, () => {
    if (dialog.isOpen) return; // opened again before it had gone
    endTask(dialog);
    if (isDismissal) dismissCb();
    dialogStatusCb("DialogClosed");
  });
}

/** A dialog that the events open and close; what it holds is there all the time. */
export function dialogShell<T>(id: string, config: DialogShellConfig, body: () => T): T {
  watchPage();
  const own = attrs({ id, class: "mdc-dialog", role: "dialog", "aria-modal": "true", tabindex: "-1" });
  const component = withMdcComponent(Dialog, (dialog, element) => connectShell(dialog, element, config));
  return el("div", [own, component], body);
}

/** A dialog above the page, closed at first. The returned functions open and close it. */
export function standingDialog(id: string, body: (close: () => void) => void, closed = (): void => {}) {
  const opening = newRootEvent<void>();
  const closing = newRootEvent<void>();
  const config: DialogShellConfig = {
    openDialogEvent: opening.event,
    closeDialogEvent: closing.event,
    dialogStatusCb(status) {
      if (status === "DialogClosed") closed();
    },
    dismissCb() {},
  };
  mountInBody(() => dialogShell(id, config, () => body(closing.fire)));
  return { open: opening.fire, close: closing.fire };
}

/** A dialog as long as the ref holds a value. A new value replaces it. */
export function dialogWhileJust<V extends {}>(
  ref: Ref<V | undefined>,
  render: (value: V, close: () => void) => void,
  id = "",
): void {
  watchPage();
  dynWidgetWith(ref.dynamic, (value) => {
    if (value === undefined) return;
    const dialog = standingDialog(
      id,
      (close) => render(value, close),
      () => ref.write(undefined),
    );
    dialog.open();
  });
}

/** Makes a dialog that belongs to the screen being built; the returned function opens it for a value. */
export function makeDialog<V extends {}>(
  render: (value: V, close: () => void) => void,
  id?: string,
): (value: V) => void {
  const shown = newRef<V | undefined>(undefined);
  dialogWhileJust(shown, render, id);
  return (value) => shown.write(value);
}
export function makeSimpleDialog(render: (close: () => void) => void): () => void {
  const open = makeDialog<true>((_, close) => render(close));
  return () => open(true);
}

// What a dialog consists of

const scrim = (): void => el("div", [withClass("mdc-dialog__scrim")]);
const surface = elementMaker("div", "mdc-dialog__surface");

export function dialogSurface<T = undefined>(body: () => T): T;
export function dialogSurface<T = undefined>(props: readonly Prop[], body: () => T): T;
export function dialogSurface<T>(first: readonly Prop[] | (() => T), second?: () => T): T {
  const inside = (): T => (typeof first === "function" ? surface(first) : surface(first, second!));
  const result = el("div", [withClass("mdc-dialog__container")], inside);
  scrim();
  return result;
}

/** A surface that is a form: its submit button runs the action. */
export function formDialogSurface<T>(submit: () => void, body: () => T): T {
  const result = el("form", [withClass("mdc-dialog__container"), onSubmitPrevent(submit)], () => surface(body));
  scrim();
  return result;
}

export const dialogTitle = elementMaker("h2", "mdc-dialog__title");
export const dialogContent = elementMaker("div", "mdc-dialog__content");
export const dialogActions = elementMaker("div", "mdc-dialog__actions");
/** The actions of a dialog that only tells something. */
export const dialogClose = (close: Action, label = translateText("generic.close")): void =>
  dialogActions(() => dialogButton(close, [], () => text(label)));
