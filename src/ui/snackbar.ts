import { onCleanup } from "../core/environment.ts";
import { hostTimer } from "../core/timer.ts";
import type { TimerHandle } from "../core/timer.ts";
import { dynText, el, elWithNode } from "../fennic/dom/builder.ts";
import { whenJustDyn } from "../fennic/dom/dynWidget.ts";
import { scheduleTimeout } from "../fennic/dom/later.ts";
import { listenMdc, material, newMdcComponent, showMdcSnackbar } from "../fennic/dom/materialComponent.ts";
import type { Material } from "../fennic/dom/materialComponent.ts";
import { attr, attrs, dynAttr, onDomClick, onDomEvent, withClass } from "../fennic/dom/props.ts";
import { subscribeEvent } from "../fennic/event.ts";
import type { Event } from "../fennic/event.ts";
import { newRef } from "../fennic/ref.ts";

export interface SnackbarAction {
  readonly actionText: string;
  readonly actionHandler: () => void;
}
export interface SnackbarMessage {
  readonly message: string;
  readonly action: SnackbarAction | undefined;
  /** Milliseconds; the strip stays for 4 seconds at least and for 10 at most. */
  readonly timeout: number;
  /**
   * Of a failure that staff must read: what it concerns, such as an order. For its time it stands beside other messages, and
   * equal failures become one.
   */
  readonly failed?: readonly string[];
}

/** The latest ones, and how many more: nobody could read all of a rush in time. */
function inBrackets(things: readonly string[]): string {
  const more = things.length > 2 ? [`+${things.length - 2}`] : [];
  return things.length > 0 ? ` (${[...things.slice(0, 2), ...more].join(", ")})` : "";
}

/** Screen readers read what changes in a place that is there already, so the text comes once more. */
const announce = (label: Element): void => void scheduleTimeout(200, () => label.replaceChildren(label.textContent));

/** The kit's strip without its way of announcing, which brings an earlier text back when two come within a second. */
class Snackbar extends material.MDCSnackbar {
  override initialize(): void {
    super.initialize(() => announce);
  }
}

/**
 * Shows the latest message at the lower edge of the window, and what has just failed. The returned function closes it; given a
 * text, only that one.
 */
export function snackbarHost(messages: Event<SnackbarMessage>): (text?: string) => void {
  const action = newRef<SnackbarAction | undefined>(undefined);
  const isShown = newRef(false);
  let focusBefore: HTMLElement | undefined;
  let latest = "";
  const failures = new Map<string, ReadonlySet<string>>();
  let endOfFailures: TimerHandle | undefined;

  const [element] = elWithNode(
    "div",
    [
      withClass("mdc-snackbar"),
      attrs({ "aria-live": "assertive", "aria-atomic": "true" }),
      dynAttr(
        "aria-hidden",
        isShown.dynamic.map((shown) => String(!shown)),
      ),
      onDomEvent("focusin", ({ relatedTarget }) => {
        if (relatedTarget instanceof HTMLElement && !element.contains(relatedTarget)) focusBefore = relatedTarget;
      }),
    ],
    () =>
      el("div", [withClass("mdc-snackbar__surface")], () => {
        el("div", [withClass("mdc-snackbar__label"), attrs({ role: "status", "aria-live": "polite" })]);
        el("div", [withClass("mdc-snackbar__actions")], () =>
          whenJustDyn(action.dynamic, (current) => {
            const use = onDomClick((event) => {
              event.stopPropagation(); // the kit would close what the action itself has to say
              if (!snackbar.isOpen) return; // the second half of a double tap
              const { actionHandler } = current.read();
              close("action");
              actionHandler();
            });
            el("button", [attr("type", "button"), withClass("mdc-button mdc-snackbar__action"), use], () =>
              dynText(current.map(({ actionText }) => actionText)),
            );
          }),
        );
      }),
  );
  const snackbar = newMdcComponent(Snackbar, element);
  const returnFocus = (): void => {
    if (element.contains(document.activeElement)) focusBefore?.focus();
  };
  listenMdc("MDCSnackbar:opening", snackbar, () => isShown.write(true));
  listenMdc("MDCSnackbar:closing", snackbar, returnFocus);
  listenMdc("MDCSnackbar:closed", snackbar, () => isShown.write(snackbar.isOpen));
  liftSnackbarAboveFixedElements(snackbar, element);
  function show(message: string, next: SnackbarAction | undefined, timeout: number): void {
    if (!next) returnFocus();
    latest = message;
    action.write(next);
    const failed = [...failures].map(([text, things]) => text + inBrackets([...things]));
    const lines = [message, ...failed].filter((line) => line !== "");
    showMdcSnackbar(snackbar, { message: lines.join("\n"), timeout: Math.min(Math.max(timeout, 4000), 10_000) });
  }
  subscribeEvent(({ message, action: next, failed, timeout }) => {
    if (!failed) return show(message, next, timeout);
    failures.set(message, new Set([...failed, ...(failures.get(message) ?? [])]));
    if (endOfFailures !== undefined) hostTimer.cancelTimeout(endOfFailures);
    endOfFailures = scheduleTimeout(timeout, () => failures.clear());
    if (snackbar.isOpen) show(latest, action.read(), timeout);
    else show("", undefined, timeout);
  }, messages);
  function close(reason?: string): void {
    if (failures.size === 0) snackbar.close(reason);
    else if (snackbar.isOpen) show("", undefined, 5000);
  }
  return (text = latest) => {
    if (text === latest) close();
  };
}

/** Keeps the strip clear of floating buttons and fixed footers, also of those of a page that opens below it. */
function liftSnackbarAboveFixedElements(snackbar: Material["MDCSnackbar"], element: HTMLElement): void {
  function lift(): void {
    element.style.bottom = "";
    const rightEdge = measureRightEdge(element);
    const heights = [...document.querySelectorAll<HTMLElement>(".fab--fixed, .footer-fixed")]
      .filter((fixed) => fixed.getClientRects().length > 0 && rightEdge > fixed.offsetLeft)
      .map((fixed) => fixed.offsetHeight + Number.parseInt(getComputedStyle(fixed).bottom, 10));
    if (heights.length > 0) element.style.bottom = `${Math.max(...heights)}px`;
  }
  const pageChanges = new MutationObserver(lift);
  onCleanup(() => pageChanges.disconnect());
  listenMdc("MDCSnackbar:opening", snackbar, () => {
    lift();
    pageChanges.observe(document.body, { childList: true, subtree: true });
  });
  listenMdc("MDCSnackbar:closed", snackbar, () => {
    if (snackbar.isOpen) return;
    pageChanges.disconnect();
    element.style.bottom = "";
  });
}

/** How far the open strip reaches. A strip that isn't open yet is laid out for a moment, unseen. */
function measureRightEdge(element: HTMLElement): number {
  const surface = element.querySelector<HTMLElement>(".mdc-snackbar__surface")!;
  const classes = ["is-unvisible", "mdc-snackbar--open"].filter((name) => !element.classList.contains(name));
  element.classList.add(...classes);
  const edge = surface.offsetLeft + surface.offsetWidth;
  element.classList.remove(...classes);
  return edge;
}
