import { onTestFinished, vi } from "vitest";
import { runWidgetInSlot } from "../fennic/dom/mount.ts";
import styles from "./styles.css?inline";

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

export const find = (selector: string): HTMLElement => {
  const element = document.querySelector<HTMLElement>(selector);
  if (!element) throw new Error(`There is no ${selector} in the page`);
  return element;
};
export const texts = (selector: string): readonly string[] =>
  Array.from(document.querySelectorAll<HTMLElement>(selector), (element) => element.innerText);
/** The dialog is open whole: its animation has ended, and it has the focus. */
export const dialogOpened = (): Promise<HTMLElement> =>
  vi.waitFor(() => find("[role=dialog].mdc-dialog--open:not(.mdc-dialog--opening)"));
/** Fulfilled after everything that has been put off until the next frame or right behind it. */
export const drawn = (): Promise<void> => new Promise((resolve) => requestAnimationFrame(() => setTimeout(resolve)));
/** To see that nothing more happens; for what must happen, tests wait until it has. */
export const wait = (ms: number): Promise<void> => new Promise((resolve) => setTimeout(resolve, ms));
