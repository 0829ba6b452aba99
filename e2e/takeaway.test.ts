import type { Page } from "playwright";
import { afterAll, beforeAll, beforeEach, expect, test } from "vitest";
import { ownPort } from "../sim/ownPort.ts";
import { newRelayParties } from "../sim/portal/relayParties.ts";
import type { RelayParties } from "../sim/portal/party.ts";
import { addRule } from "../sim/rules.ts";
import { sampleRestaurantId } from "../sim/sampleIds.ts";
import { commands } from "../sim/subjects.ts";
import type { OrderInfo } from "../src/model/orders/orderInfo.ts";
import { openTerminals } from "./terminal.ts";
import type { Terminals } from "./terminal.ts";
import { byId, dialog, go, programIsOpen } from "./page.ts";
import { acceptOrder, logInByCode, logOut } from "./steps.ts";

let terminal: Terminals;
let parties: RelayParties;
/** Where the terminal listens for T-Connect. */
let port = 0;
const lines: string[] = [];

beforeAll(async () => {
  terminal = await openTerminals();
  parties = newRelayParties(terminal.world);
  port = await ownPort();
  await parties.relayService.listen();
  await parties.gateway.listen();
  parties.terminalApp.lookFor(port);
});
afterAll(async () => {
  parties.close();
  await terminal.close();
});
beforeEach(() => {
  terminal.errors.length = 0;
  lines.length = 0;
});

const openAs = (name: string, prepare?: (page: Page) => Promise<unknown>): Promise<Page> =>
  terminal.openAs(name, {
    at: "Settings",
    async prepare(page) {
      page.on("console", (line) => lines.push(line.text()));
      await prepare?.(page);
    },
  });
const field = (page: Page, name: string) => byId(page, `Settings.${name}`);
const local = (to: number): string => `ws://127.0.0.1:${to}`;

async function connect(page: Page, relayAddress = local(parties.relayService.port)): Promise<void> {
  await field(page, "Takeaway.edit").click();
  await field(page, "Takeaway.tconnectPort").locator("input").fill(String(port));
  await field(page, "Takeaway.moraineAddress").locator("input").fill(relayAddress);
  await field(page, "Takeaway.takeawayAddress").locator("input").fill(local(parties.gateway.port));
  await field(page, "Takeaway.submit").click();
  await dialog(page).waitFor({ state: "detached" });
}

let lastOrder = 0;
/** Sends a portal order until one gets through whole, as the portal does with an order that nobody answers. */
async function expectOrdersPass(): Promise<void> {
  const { gateway, terminalApp, relayService } = parties;
  await expect
    .poll(
      async () => {
        const order = `{"name":"order","args":[{"id":${++lastOrder}}]}`;
        gateway.say(`5:::${order}`);
        await new Promise((resolve) => setTimeout(resolve, 100));
        const answer = order.replace("order", "orderReceived");
        return [
          terminalApp.received.includes(`5:::${order}`),
          gateway.received.includes(`5:::${answer}`),
          relayService.received.includes(`{"targets":["Moraine"],"source":"Takeaway","payload":${order}}`),
          relayService.received.includes(`{"targets":["Moraine"],"source":"TConnect","payload":${answer}}`),
        ];
      },
      { timeout: 10_000, interval: 200 },
    )
    .toEqual([true, true, true, true]);
}

test("the relay: orders pass, also after cuts, restarts and silence; the next person gets a relay of their own", async () => {
  const { world } = terminal;
  world.restaurants.update(sampleRestaurantId, () => ({ vekTakeawayViaLiveOrdersEnabled: false }));
  const page = await openAs("manager", (one) => one.clock.install());
  await connect(page, "127.0.0.1:8442");
  const status = page.locator(".list__item", { hasText: "Status" });
  await status.getByText("Invalid URL: 127.0.0.1:8442").waitFor();
  await connect(page);
  await expectOrdersPass();
  expect(parties.relayService.received[0]).toBe("manager for aaa, bbb");

  const all = [parties.relayService, parties.gateway, parties.terminalApp];
  for (const party of all) {
    party.cut();
    await page.clock.runFor(10_000); // the relay looks every five seconds
    await expectOrdersPass();
  }
  for (const party of all) party.stop();
  await page.clock.runFor(10_000);
  await parties.relayService.listen();
  await parties.gateway.listen();
  parties.terminalApp.lookFor();
  await page.clock.runFor(10_000);
  await expectOrdersPass();

  for (const party of all) party.beSilent(true);
  await page.clock.runFor(110_000);
  for (const party of all) party.beSilent(false);
  await page.clock.runFor(10_000);
  await expectOrdersPass();
  await status.getByText("Korvane: Healthy T-Connect: Healthy Takeaway: Healthy").waitFor();

  await logOut(page);
  await logInByCode(page, "1002");
  await programIsOpen(page);
  await go(page, "Settings");
  parties.relayService.received.length = 0;
  await connect(page);
  await expectOrdersPass();
  expect(parties.relayService.received[0]).toBe("waiter for aaa, bbb");
  expect(lines.join("\n")).not.toMatch(/(manager|waiter)\.\d{13}\./); // their tokens
  expect(terminal.errors).toEqual([]);
  await page.close();
});

test("live orders: each comes once and is confirmed at the portal, also when backend and portal fail meanwhile", async () => {
  const { world } = terminal;
  const run = (name: string, values = {}) => commands[name]!.run(world, values);
  world.restaurants.update(sampleRestaurantId, () => ({ vekTakeawayViaLiveOrdersEnabled: true }));
  const page = await openAs("manager");
  const before = world.orders.all().length;
  const placed = (): readonly OrderInfo[] => world.orders.all().slice(before);
  await field(page, `TakeawayLiveOrders.enabled.${sampleRestaurantId}.enabled`).click();
  addRule(world, { on: "upsertTakeawayOrders", fail: "answerLost", times: 1 });
  run("placeLiveOrder");
  await page.getByRole("button", { name: "Zaloguj" }).click();
  await expect.poll(() => world.rules).toEqual([]);
  expect(placed()).toHaveLength(1);

  run("reachPortal", { on: false });
  await page.getByText("ReconnectWaiting").waitFor();
  await acceptOrder(page, placed()[0]!.customer.name!);
  await expect.poll(() => placed()[0]!.confirmation?.status.tag).toBe("Accepted");
  await page.reload(); // the tokens are kept
  await programIsOpen(page);
  expect(placed()[0]!.externalConfirmationStatus).toBeUndefined();
  run("reachPortal", { on: true });
  await expect.poll(() => placed()[0]!.externalConfirmationStatus).toBe("Delivered");
  run("placeLiveOrder");
  await expect.poll(() => placed().length).toBe(2);

  const kept = await page.evaluate(() => JSON.stringify(localStorage));
  expect(kept + lines.join("\n")).not.toContain("portal-token");
  expect(terminal.errors).toEqual([]);
  await page.close();
});
