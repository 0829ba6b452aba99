import type { Page } from "playwright";
import { expect, test } from "vitest";
import { addRule, removeRule } from "../sim/rules.ts";
import { StaffId } from "../src/model/ids.ts";
import { onTerminal, withTerminals } from "./terminal.ts";
import { logInByCode } from "./steps.ts";

/** Who works here, once the start is over and the navigation is there. */
async function atWork(page: Page): Promise<string> {
  const found = await page.waitForFunction(() => {
    if (document.querySelector("nav") === null) return undefined;
    return (JSON.parse(localStorage.getItem("staffInfo") ?? "{}") as { readonly username?: string }).username;
  });
  return (await found.jsonValue())!;
}

async function enter(page: Page, label: string, text: string): Promise<void> {
  await page.getByLabel(label).fill(text);
  await page.keyboard.press("Enter");
}

test("a phone number brings a code, and the code logs in for good", () =>
  onTerminal("/", async ({ world, page }) => {
    await enter(page, "Phone", "500 100 199");
    await page.getByText("Invalid phone number").waitFor();
    await enter(page, "Phone", "500 100 103");
    await page.getByText("The code has been sent 500 100 103").waitFor();
    await enter(page, "Authentication code", "9999");
    await page.getByText("Invalid authentication code.").waitFor();
    await enter(page, "Authentication code", "10 03");
    expect(await atWork(page)).toBe("cook");

    addRule(world, { on: "*", fail: "unreachable" });
    await page.reload();
    expect(await atWork(page)).toBe("cook");
  }));

test("a login link logs in without a touch and leaves no code behind", () =>
  onTerminal("/#Login?authCode=1005", async ({ page }) => {
    expect(await atWork(page)).toBe("driver");
    expect(page.url()).not.toContain("authCode");
    const kept = await page.evaluate(() => JSON.stringify([localStorage, sessionStorage]));
    expect(kept).not.toContain("authCode");
  }));

test("a login link works, too, where the login page is open already", () =>
  onTerminal("/", async ({ page }) => {
    await page.getByLabel("Phone").waitFor();
    await page.evaluate(() => void (location.hash = "Login?authCode=1005"));
    await page.locator("nav").waitFor({ state: "attached" });
    expect(await atWork(page)).toBe("driver");
  }));

test("a language that can't be fetched doesn't hold up the start", () =>
  onTerminal("/", async ({ openAs, errors }) => {
    const language = "**/assets/pl-*.js";
    const page = await openAs("cook", {
      locale: "pl-PL",
      prepare: (fresh) => fresh.route(language, (it) => it.abort()),
    });
    expect(await atWork(page)).toBe("cook");
    await page.locator("nav").getByText("Settings").waitFor();
    await page.unroute(language);
    await page.reload();
    await page.locator("nav").getByText("Ustawienia").waitFor();
    expect(errors).toEqual([]);
  }));

test("without the staff's record the start can be tried again", () =>
  onTerminal("/", async ({ world, page }) => {
    const rule = addRule(world, { on: "getStaffInfo", fail: 500 });
    await logInByCode(page, "1003");
    await page.getByText("Data loading failed.").waitFor();
    removeRule(world, rule.number);
    await page.getByText("Try again").click();
    expect(await atWork(page)).toBe("cook");
  }));

test("who is logged out elsewhere has to log in again; the next person starts with nothing of theirs", () =>
  onTerminal("/#Login?authCode=1003", async ({ world, page }) => {
    expect(await atWork(page)).toBe("cook");
    world.endedSessions.set("cook", world.now());
    await page.reload();
    await page.getByText("This device has been logged out.").waitFor();
    await page.getByText("Sign in again").click();
    await logInByCode(page, "1002");
    expect(await atWork(page)).toBe("waiter");
    expect(await page.evaluate(() => document.body.innerText)).not.toContain("Piotr");
  }));

test("changed rights start the session anew, once", () =>
  withTerminals(async ({ world, openAs }) => {
    const lines: string[] = [];
    const page = await openAs("cook", {
      async prepare(made) {
        made.on("console", (line) => {
          if (line.text().startsWith("StaffInfo")) lines.push(line.text());
        });
      },
    });
    const unchanged = "StaffInfo unchanged";
    await expect.poll(() => lines).toEqual([unchanged]);
    const [id, member] = [StaffId(3), world.staff.get(StaffId(3))!];
    world.staff.set(id, { ...member, info: { ...member.info, fullName: "Piotr Nowy" } });
    await page.reload();
    await expect.poll(() => lines).toEqual([unchanged, "StaffInfo changed, restarting MainMode...", unchanged]);
    expect(await atWork(page)).toBe("cook");
  }));
