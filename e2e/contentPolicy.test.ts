import { afterAll, beforeAll, expect, test } from "vitest";
import { changeRight } from "../sim/subjects/staff.ts";
import { openTerminals } from "./terminal.ts";
import type { Terminals } from "./terminal.ts";

let terminal: Terminals;
beforeAll(async () => {
  terminal = await openTerminals();
});
afterAll(() => terminal.close());

test("a sheet that has got into the page changes nothing", async () => {
  const page = await terminal.openAs("guest");
  const zIndex = await page.evaluate(() => {
    document.head.insertAdjacentHTML("beforeend", "<style>body { z-index: 7 }</style>");
    return getComputedStyle(document.body).zIndex;
  });
  expect(zIndex).toBe("auto");
});

test("a printout in the browser keeps its looks all the same", async () => {
  const waiter = terminal.world.staff.all().find(({ name }) => name === "waiter")!;
  changeRight(terminal.world, waiter.info.staffId, "PrinterManagement", false);
  const page = await terminal.openAs("waiter", { host: "browser", at: "IncomingOrderList" });
  await page.locator("#main-content .order-row").first().click();
  await page.getByRole("button", { name: "Accept" }).click();
  await page.locator("[testid=acceptConfirm]").first().click();
  const paper = page.locator("iframe[aria-hidden]").contentFrame().locator("body");
  await expect.poll(() => paper.evaluate((body) => getComputedStyle(body).fontFamily)).toContain("DejaVu");
});
