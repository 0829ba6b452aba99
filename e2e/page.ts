import type { Page } from "playwright";

export const phone = { viewport: { width: 360, height: 740 } };
export const touchPhone = { ...phone, hasTouch: true, isMobile: true };

/** Waits until somebody is logged in. The pages before that have no drawer. */
export const programIsOpen = (page: Page) => page.locator(".mdc-drawer").waitFor({ state: "attached" });
export const go = (page: Page, hash: string) => page.evaluate((to) => void (window.location.hash = to), hash);
/** What outside test drivers find by this name. */
export const byId = (page: Page, id: string) => page.locator(`[data-field-id="${id}"]`);
export const inputOf = (page: Page, id: string) => byId(page, id).locator("input");
/** The open one. */
export const dialog = (page: Page) => page.locator("[role=dialog].mdc-dialog--open");

interface DebugActions {
  syncNow(): unknown;
  syncPrintJobs(): unknown;
}
/** Has a terminal do at once what it does by itself every 15 seconds. */
export const runDebugAction = (page: Page, name: keyof DebugActions) =>
  page.evaluate((action) => (globalThis as unknown as { readonly VEK: DebugActions }).VEK[action](), name);
