import { expect, test } from "vitest";
import { hosts } from "../sim/hosts/hostState.ts";
import { commands } from "../sim/subjects.ts";
import type { World } from "../sim/world.ts";
import type { Json } from "../src/core/schema.ts";
import { PrinterId } from "../src/model/ids.ts";
import { onTerminal } from "./terminal.ts";

const run = (world: World, name: string, values: Json = {}) => commands[name]!.run(world, values);
const pushToken = (world: World) => world.pushRegistrations.all()[0]?.fcmToken;
const printerLoads = (world: World) => world.calls.filter(({ name }) => name === "getPrintersForAccount").length;

test.each(hosts)("push messages reach the program, also after an unreadable one: %s", (host) =>
  onTerminal(`/?host=${host}#Login?authCode=1001`, async ({ world, page, errors }) => {
    await page.locator(".layout-root").waitFor();
    await expect.poll(() => pushToken(world)).toBeDefined();
    const before = printerLoads(world);
    run(world, "sendPush", { unreadable: true });
    run(world, "sendPush", { sync: ["Printers"] });
    await expect.poll(() => printerLoads(world)).toBeGreaterThan(before);
    errors.length = 0; // some hosts report the unreadable one
  }),
);

test("once the browser's user has allowed notifications, push messages arrive without a reload", () =>
  onTerminal("/simulator", async ({ world, page }) => {
    run(world, "changePhoneSetting", { on: true });
    run(world, "pushRegistration");
    await page.goto("/?host=browser#Login?authCode=1001");
    const dialog = page.locator(".mdc-dialog--open");
    await dialog.getByText("Notifications are disabled").waitFor();
    run(world, "changePhoneSetting", { on: false });
    run(world, "pushRegistration", { registration: "works" });
    await dialog.getByRole("button", { name: "Fix" }).click();
    await dialog.waitFor({ state: "detached" });
    await expect.poll(() => pushToken(world)).toBeDefined();
    const before = printerLoads(world);
    run(world, "sendPush", { sync: ["Printers"] });
    await expect.poll(() => printerLoads(world)).toBeGreaterThan(before);
  }));

test("the desktop prints on a printer of the system without asking", () =>
  onTerminal("/#Login?authCode=1001", async ({ world, page }) => {
    world.printers.update(PrinterId(1), () => ({ info: { tag: "SystemPrinter", ident: "POS-80" } }));
    await page.getByText("New online orders").waitFor();
    run(world, "confirmByIntegration");
    await expect.poll(() => world.paper.system.map(({ printerName }) => printerName)).toEqual(["Counter USB"]);
  }));
