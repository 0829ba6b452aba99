import { onCleanup } from "../core/environment.ts";
import type { Prop } from "../fennic/dom/builder.ts";
import { scheduleTimeout } from "../fennic/dom/later.ts";
import type { Material } from "../fennic/dom/materialComponent.ts";

interface Layer {
  readonly dialog: Pick<Material["MDCDialog"], "escapeKeyAction">;
  readonly element: HTMLElement;
  /** What had the focus before, the latest first: some of it may be gone when the dialog closes. */
  readonly returnTo: readonly Element[];
}
/** The open dialogs, the uppermost last. Only that one has the keyboard. */
const layers: Layer[] = [];
export const isDialogOpen = (): boolean => layers.length > 0;
/** Whether one of them is more than a message, which may open beside anything. */
export const isAsking = (): boolean => layers.some(({ element }) => !element.querySelector(".message-box"));

/** Puts an opening dialog above all others. The returned function takes it away and gives the focus back. */
export function enterDialog(dialog: Layer["dialog"], element: HTMLElement): () => void {
  const before = document.activeElement;
  const layer = { dialog, element, returnTo: [...(before ? [before] : []), ...(layers.at(-1)?.returnTo ?? [])] };
  layers.push(layer);
  layersChanged();
  return () => {
    const place = layers.indexOf(layer);
    if (place < 0) return;
    const wasUppermost = place === layers.length - 1;
    layers.splice(place, 1);
    layersChanged();
    if (wasUppermost) returnFocus(layer);
  };
}

function layersChanged(): void {
  layers.forEach(({ dialog }, i) => (dialog.escapeKeyAction = i === layers.length - 1 ? "close" : ""));
  document.body.classList.toggle("has-dialog", layers.length > 0);
}

/** What the Escape key does: closes the uppermost dialog. */
export const dismissDialog = (): void =>
  void document.dispatchEvent(new KeyboardEvent("keydown", { key: "Escape", bubbles: true }));

// Focus

const focusable = "a[href], button, input, select, textarea, [tabindex]";
/** Of several radios the Tab key stops only at the chosen one. */
function isPassedOver(element: Element): boolean {
  if (!element.matches("[type=radio]:not(:checked)")) return false;
  const { form, name } = element as HTMLInputElement;
  return (form ?? document).querySelector(`[type=radio][name="${CSS.escape(name)}"]:checked`) !== null;
}
const tabStops = (place: Element): HTMLElement[] =>
  [...place.querySelectorAll<HTMLElement>(focusable)].filter(
    (element) => element.tabIndex >= 0 && !isPassedOver(element),
  );

/** Focuses the first element that takes it: hidden and disabled ones don't. */
const focusFirst = (elements: readonly Element[]): boolean =>
  elements.some((element) => {
    (element as HTMLElement).focus({ preventScroll: true });
    return document.activeElement === element;
  });

/** Moves the focus from a dialog itself to the first thing in it; a text alone gets it so that the keys scroll it. */
export function focusContent(dialog: HTMLElement): void {
  if (document.activeElement !== dialog || focusFirst(tabStops(dialog))) return;
  const content = dialog.querySelector<HTMLElement>(".mdc-dialog__content");
  if (!content) return;
  content.tabIndex = 0;
  focusFirst([content]);
}

function returnFocus({ element, returnTo }: Layer): void {
  const now = document.activeElement;
  if (now && now !== document.body && !element.contains(now)) return; // somebody has taken it meanwhile
  returnTo.some(focusNear);
}

/** The element or, where that is hidden now, as in a closed menu, what can be used nearest to it. */
function focusNear(element: Element): boolean {
  for (let place: Element | null = element; place && place !== document.body; place = place.parentElement) {
    if (focusFirst([place, ...tabStops(place)])) return true;
  }
  return false;
}

let goesBackwards = false;
let lastTyped = -Infinity;
const isTyping = ({ timeStamp }: Event): boolean => timeStamp - lastTyped < 1000;
function noteKey(event: KeyboardEvent): void {
  goesBackwards = event.key === "Tab" && event.shiftKey;
  const isText = document.activeElement?.matches("input, textarea") || isTyping(event); // a field may have lost the focus
  if (event.key.length === 1 && isText) lastTyped = event.timeStamp;
}
/** Lies over the page, but below all dialogs. */
let drawer: HTMLElement | undefined;
function keepFocus(): void {
  const element = layers.at(-1)?.element ?? drawer;
  if (!element || element.contains(document.activeElement)) return;
  const stops = tabStops(element);
  if (!focusFirst(goesBackwards ? stops.reverse() : stops)) element.focus();
}
/**
 * Gives an open drawer the keyboard. The kit's own way doesn't yield to a dialog: the two would hand the focus to and fro until
 * the program stands still.
 */
export const keepFocusInDrawer = (element: HTMLElement) => ({
  activate() {
    watchPage();
    drawer = element;
    keepFocus();
  },
  deactivate: () => void (drawer = undefined),
});

// Taps

interface Tap {
  readonly dialog: Layer | undefined;
  /** What was there, which it may have replaced by something else. */
  readonly page: Element | undefined;
  readonly time: number;
  readonly x: number;
  readonly y: number;
}
let firstTap: Tap | undefined;
let lastTime = -Infinity;
/** The two latest: the one that a button gets, and the one before. */
let latestTaps: readonly Pick<Tap, "time" | "x" | "y">[] = [];

const isNear = (a: Pick<Tap, "x" | "y">, b: Pick<Tap, "x" | "y">): boolean => Math.hypot(a.x - b.x, a.y - b.y) < 48;

/** To be called before the first dialog can open. It holds for good: adding a listener again changes nothing. */
export function watchPage(): void {
  window.addEventListener("click", keepTapsTogether, true);
  document.addEventListener("keydown", noteKey, true);
  document.addEventListener("focusin", keepFocus);
}

/**
 * The second half of a double tap belongs to what the first half hit. Otherwise it would confirm the dialog that the first
 * half has opened, or use what lay behind the one that it has closed, or press a button of the next page.
 */
function keepTapsTogether(event: MouseEvent): void {
  if (event.detail === 0) return; // keyboard or program
  const { detail, timeStamp: time, clientX: x, clientY: y } = event;
  const isQuickTouch =
    (event as Partial<PointerEvent>).pointerType === "touch" && // always counted as the first one on phones
    time - lastTime < 350 &&
    firstTap !== undefined &&
    isNear(firstTap, { x, y });
  lastTime = time;
  latestTaps = [...latestTaps.slice(-1), { time, x, y }];
  const dialog = layers.at(-1);
  if (detail > 1 || isQuickTouch) {
    const isSamePlace = dialog !== undefined || firstTap?.page?.isConnected !== false; // a dialog lies over the page
    if (dialog === firstTap?.dialog && isSamePlace) return;
    event.preventDefault();
    event.stopImmediatePropagation();
  } else
    firstTap = {
      dialog,
      page: (event.target as Element).closest(".tilesmenu > *") ?? document.querySelector("main") ?? undefined,
      time,
      x,
      y,
    };
}

/**
 * For a button that comes to where another one was. Who taps that until something happens would else press this one, too, with
 * the tap that was already on its way.
 */
export const ignoreEarlierTaps: Prop = (button) => {
  const since = performance.now();
  const ignore = (event: MouseEvent): void => {
    const [before, now] = latestTaps;
    if (event.detail === 0 || event.timeStamp - since > 700 || !before || !now) return;
    if (now.time - before.time > 1000 || !isNear(before, now)) return;
    event.preventDefault();
    event.stopImmediatePropagation();
  };
  button.addEventListener("click", ignore, { capture: true });
};

/**
 * For the surface of a dialog that opens by itself. Who is at work would leave it unread, with the tap or the key that was on its
 * way: it takes none before there was time to see it, no key while somebody goes on typing, and no tap on what it covers.
 */
export const staysUntilSeen: Prop = (surface) => {
  surface.ariaDisabled = "true";
  requestAnimationFrame(() => scheduleTimeout(500, () => void (surface.ariaDisabled = null)));
  function ignore(event: MouseEvent | KeyboardEvent): void {
    if (!layers.at(-1)?.element.contains(surface)) return;
    const isTap = event.type === "click" && event.detail > 0;
    const isMeant = isTap ? !(event.target as Element).closest(".mdc-dialog__scrim") : !isTyping(event);
    if (isMeant && !surface.ariaDisabled) return;
    event.preventDefault();
    event.stopImmediatePropagation();
  }
  for (const type of ["click", "keydown"] as const) {
    document.addEventListener(type, ignore, true);
    onCleanup(() => document.removeEventListener(type, ignore, true));
  }
};
