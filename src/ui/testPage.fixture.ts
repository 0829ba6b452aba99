import { expect, onTestFinished, vi } from "vitest";
import { runWidgetInSlot } from "../fennic/dom/mount.ts";
import { newSlot } from "../fennic/dom/slot.ts";
import type { PageLayout } from "./pageLayout.ts";
import styles from "./styles.css?inline";
import { appToolbar } from "./toolbar.ts";

// For tests: a page with the program's sheet, to which everything belongs that a test builds. Test files share this
// module, so that hooks of its own would only work in the first of them.

const sheet = document.createElement("style");
sheet.textContent = styles;

export function build<T>(content: () => T): T {
  document.head.append(sheet);
  onTestFinished(() => sheet.remove());
  const [result, end] = runWidgetInSlot(document.body, content);
  onTestFinished(end);
  return result;
}

/** Opens a page with its toolbar, as the program does. The returned function leaves it. */
export const buildPage = (page: () => PageLayout): (() => void) =>
  build(() => {
    const [screen, shown] = [newSlot(), newSlot()]; // a page's state lives apart from what it draws
    const { toolbar, body } = screen.replace(page);
    shown.replace(() => {
      if (toolbar) appToolbar(toolbar);
      body();
    });
    return () => [shown, screen].forEach((slot) => slot.replace(() => {}));
  });

export const find = (selector: string): HTMLElement => {
  const element = document.querySelector<HTMLElement>(selector);
  if (!element) throw new Error(`There is no ${selector} in the page`);
  return element;
};
/** Clicks on the first one, or on that at another place. */
export const press = (selector: string, place = 0): void => {
  const elements = document.querySelectorAll<HTMLElement>(selector);
  if (!elements[place]) throw new Error(`There are ${elements.length} ${selector} in the page`);
  elements[place].click();
};
/** A finger's: `click()` counts as the keyboard's, and a test driver's comes as late as a busy machine has it. */
export const tap = (element: Element): boolean =>
  element.dispatchEvent(new MouseEvent("click", { bubbles: true, cancelable: true, detail: 1 }));
/** What outside test drivers find by this name. */
export const byId = (id: string): HTMLElement => find(`[data-field-id="${id}"]`);
export const pressId = (id: string): void => byId(id).click();
export const inputOf = (id: string): HTMLInputElement => find(`[data-field-id="${id}"] input`) as HTMLInputElement;
/** Leaves a field with this value in it. */
export function enter(field: HTMLInputElement | HTMLSelectElement, value: string): void {
  field.value = value;
  field.dispatchEvent(new Event("change"));
}

export const texts = (selector: string): readonly string[] =>
  Array.from(document.querySelectorAll<HTMLElement>(selector), (element) => element.innerText);
/** A text without icons, in one line: where another began, `between` stands. */
export const inOneLine = (text: string, between = " "): string =>
  text
    .split(/[\n\t]/)
    .flatMap((line) => line.replaceAll(/[\s\ue000-\uf8ff]+/g, " ").trim() || [])
    .join(between);
export const lines = (selector: string, between?: string): readonly string[] =>
  texts(selector).map((text) => inOneLine(text, between));
/** The first of these elements whose text begins so. */
export const withText = (selector: string, start: string): HTMLElement =>
  [...document.querySelectorAll<HTMLElement>(selector)].find(({ innerText }) => innerText.trim().startsWith(start))!;
/** What the fields complain of. */
export const complaints = (): readonly string[] => lines(".mdc-text-field-helper-text").filter((text) => text !== "");

/** Does it as soon as the page is ready for it; until then it throws. What must come true waits with `expect.poll`. */
export const soon = <T>(act: () => T): Promise<T> => vi.waitFor(act, 4000);
/** The dialog is open whole: its animation has ended, and it has the focus. */
export const dialogOpened = (): Promise<HTMLElement> =>
  soon(() => find("[role=dialog].mdc-dialog--open:not(.mdc-dialog--opening)"));
export const noDialog = (): Promise<void> => expect.poll(() => document.querySelector("[role=dialog]")).toBeNull();
/** Fulfilled after everything that has been put off until the next frame or right behind it. */
export const drawn = (): Promise<void> => new Promise((resolve) => requestAnimationFrame(() => setTimeout(resolve)));
/** To see that nothing more happens; for what must happen, tests wait until it has. */
export const wait = (ms: number): Promise<void> => new Promise((resolve) => setTimeout(resolve, ms));
