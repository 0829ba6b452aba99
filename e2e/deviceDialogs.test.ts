import type { Page } from "playwright";
import { expect, test } from "vitest";
import { hosts } from "../sim/hosts/hostState.ts";
import { commands } from "../sim/subjects.ts";
import { onTerminal } from "./terminal.ts";
import { go } from "./page.ts";

const openDialog = (page: Page) => page.locator(".mdc-dialog--open");

test.each(["android", "ios"])("a setting that has gone wrong on a phone is told and mended: %s", (host) =>
  onTerminal(`/?host=${host}#Login?authCode=1001`, async ({ world, page }) => {
    await page.locator(".layout-root").waitFor();
    commands["changePhoneSetting"]!.run(world, { problem: "isNotificationPermissionDenied", on: true });
    commands["pressButton"]!.run(world, { button: "resume" });
    await openDialog(page).getByText("Notifications are disabled").waitFor();
    await openDialog(page).getByRole("button", { name: "Fix" }).click();
    await openDialog(page).waitFor({ state: "detached" });
    await expect.poll(() => world.hostState.problems).toEqual([]);
  }),
);

test("a phone shows how the download of a newer version goes, and why it has failed", () =>
  onTerminal("/?host=android#Login?authCode=1001", async ({ world, page }) => {
    await page.locator(".layout-root").waitFor();
    commands["publishUpgrade"]!.run(world, { on: true, onPhones: "download fails" });
    await page.reload();
    await page.getByRole("button", { name: "Update now" }).click();
    const shown = () => openDialog(page).textContent();
    await expect.poll(shown).toMatch(/^Downloding….*%Hide/);
    await expect.poll(shown, { timeout: 10_000 }).toMatch(/^Application update failed/);
  }));

test.each(hosts)("developers can try the device without a login: %s", (host) =>
  onTerminal(`/?host=${host}&deviceTest`, async ({ world, page }) => {
    const count = page.getByText(/^Back button event received/);
    await count.waitFor();
    await expect.poll(() => page.getByText("0. Magma").isVisible()).toBe(true);
    const isPhone = host === "android" || host === "ios";
    commands["pressButton"]!.run(world, { button: "backbutton" });
    await expect.poll(() => count.textContent()).toContain(isPhone ? "received 1 times" : "received 0 times");
  }),
);

test("the licences of the libraries stand in the built program", () =>
  onTerminal("/#Login?authCode=1001", async ({ page }) => {
    await page.locator(".layout-root").waitFor();
    await go(page, "Licenses");
    const documents = () => Promise.all(page.frames().map((frame) => frame.locator("h2").allTextContents()));
    await expect.poll(documents).toContainEqual(expect.arrayContaining([expect.stringContaining("sortablejs")]));
  }));
