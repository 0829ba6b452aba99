import type { Page } from "playwright";
import { expect, test } from "vitest";
import { startEscPosPrinter } from "../sim/printers/escPosPrinters.ts";
import { acceptedIn, decideOrder } from "../sim/subjects/orders.ts";
import type { World } from "../sim/world.ts";
import { UTCTime } from "../src/core/utcTime.ts";
import type { OrderId } from "../src/model/ids.ts";
import { owedKinds } from "../src/model/owedKinds.ts";
import { programIsOpen } from "./page.ts";
import { placePizzaAndCola, tickets } from "./steps.ts";
import { withTerminals } from "./terminal.ts";

/** Ten orders that the manager has accepted in this window, as it is before their tickets come out. */
async function oweTickets(world: World, window: Page): Promise<readonly OrderId[]> {
  const { staffId, fullName } = world.staff.all().find(({ name }) => name === "manager")!.info;
  const orders = Array.from({ length: 10 }, () =>
    decideOrder(world, placePizzaAndCola(world), {
      status: acceptedIn(world, 45),
      source: { tag: "VEK", vekConfirmationType: "Other", staffId, staffName: fullName, terminalId: undefined },
    }),
  );
  const owed = orders.map(({ id, confirmation }) => {
    const work = owedKinds.tickets.encode([confirmation!]);
    return [
      `${staffId}:tickets:${id}`,
      JSON.stringify({ id: `${id}`, since: UTCTime.encode(world.now()), work, over: [] }),
    ] as const;
  });
  await window.evaluate(async (texts) => {
    const opening = indexedDB.open("SharedTexts");
    await new Promise((resolve) => (opening.onsuccess = resolve));
    const change = opening.result.transaction("texts", "readwrite");
    for (const [key, text] of texts) change.objectStore("texts").put(text, key);
    await new Promise((resolve) => (change.oncomplete = resolve));
    opening.result.close();
  }, owed);
  return orders.map(({ id }) => id);
}
/** What the kitchen's printer has printed a second after there were that many. */
async function printed(world: World, count: number): Promise<readonly number[]> {
  await expect.poll(() => tickets(world, "kitchen").length, { timeout: 10_000 }).toBeGreaterThanOrEqual(count);
  await new Promise((resolve) => setTimeout(resolve, 1000));
  return [...tickets(world, "kitchen")].sort((a, b) => a - b);
}

test("what a closed program owes is done once, though its windows open together", () =>
  withTerminals(async ({ world, openAs, plugIn }) => {
    plugIn(await startEscPosPrinter(world, "kitchen"));
    const first = await openAs("manager");
    const all = await oweTickets(world, first);
    const second = await first.context().newPage();
    await Promise.all([first.reload(), second.goto("/")]);
    await Promise.all([first, second].map(programIsOpen));
    expect(await printed(world, all.length)).toEqual(all);
  }));

test("what a closed window owes is done by those that stay open, once", () =>
  withTerminals(async ({ world, openAs, plugIn }) => {
    plugIn(await startEscPosPrinter(world, "kitchen"));
    const first = await openAs("manager");
    const others = await Promise.all([1, 2].map(() => first.context().newPage()));
    await Promise.all(others.map((other) => other.goto("/")));
    await Promise.all(others.map(programIsOpen));
    const all = await oweTickets(world, first);
    await first.close();
    expect(await printed(world, all.length)).toEqual(all);
  }));

test("sounds that are switched off in one window are off in the other", () =>
  withTerminals(async ({ openAs }) => {
    const first = await openAs("manager", { at: "Settings" });
    const second = await first.context().newPage();
    await second.goto("/#Settings");
    const sounds = (page: Page) => page.getByRole("switch", { name: /^Sounds/ });
    const before = await sounds(second).isChecked();
    await sounds(first).click();
    await expect.poll(() => sounds(second).isChecked()).toBe(!before);
  }));
