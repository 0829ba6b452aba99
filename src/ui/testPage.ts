import { afterAll, afterEach, beforeAll } from "vitest";
import { runWidgetInSlot } from "../fennic/dom/mount.ts";
import styles from "./styles.css?inline";

// For tests: a page with the program's sheet, to which everything belongs that a test builds.

const sheet = document.createElement("style");
sheet.textContent = styles;
beforeAll(() => document.head.append(sheet));
afterAll(() => sheet.remove());

const ends: (() => void)[] = [];
afterEach(() => ends.splice(0).forEach((end) => end()));
export function build<T>(content: () => T): T {
  const [result, end] = runWidgetInSlot(document.body, content);
  ends.push(end);
  return result;
}

export const find = (selector: string): HTMLElement => {
  const element = document.querySelector<HTMLElement>(selector);
  if (!element) throw new Error(`There is no ${selector} in the page`);
  return element;
};
export const texts = (selector: string): readonly string[] =>
  Array.from(document.querySelectorAll<HTMLElement>(selector), (element) => element.innerText);
export const wait = (ms: number): Promise<void> => new Promise((resolve) => setTimeout(resolve, ms));
