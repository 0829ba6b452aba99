import type { Page } from "playwright";
import { afterAll, beforeAll, expect, test } from "vitest";
import { startEscPosPrinter } from "../sim/printers/escPosPrinters.ts";
import type { Ticket } from "../sim/printers/escPosReader.ts";
import { addRule, hold, removeRule } from "../sim/rules.ts";
import { sampleRestaurantId } from "../sim/sampleIds.ts";
import { sampleOrder } from "../src/features/printing/order/sampleOrder.ts";
import { IntegrationId, PrinterId } from "../src/model/ids.ts";
import { openTerminals } from "./terminal.ts";
import type { Terminals } from "./terminal.ts";
import { go } from "./page.ts";

const id = PrinterId(1);
let terminal: Terminals;
beforeAll(async () => {
  terminal = await openTerminals();
  terminal.plugIn(await startEscPosPrinter(terminal.world, "kitchen"));
});
afterAll(() => terminal.close());

const printer = () => terminal.world.printers.get(id)!;
const save = (page: Page) => page.getByRole("button", { name: "Save" });

test("changes made at once, by one person or at two terminals, don't undo each other", async () => {
  const { world, openAs, errors } = terminal;
  const nothingYet = { printsCategoryReports: undefined, printsInvoices: undefined, printsSalesReports: undefined };
  world.printers.update(id, ({ printables }) => ({ printables: { ...printables, ...nothingYet } }));
  const at = `PrinterDetails?printerId=${id}`;
  const [manager, cook] = [await openAs("manager", { at }), await openAs("cook", { at })];
  const switchOf = (page: Page, name: string) => page.getByRole("switch", { name: new RegExp(`^${name}`) });
  const flip = (page: Page, name: string) => switchOf(page, name).click();
  const isOn = (page: Page, name: string) => switchOf(page, name).isChecked();
  await cook.getByText("Printer information").waitFor();
  const dishes = Number(
    (
      await manager
        .getByText(/^Selected \d/)
        .first()
        .innerText()
    ).slice("Selected ".length),
  );

  const answer = hold(world, { on: "editPrinter" });
  const deaf = addRule(world, { on: "getPrintersForAccount", staff: "cook", fail: 503 });
  await flip(manager, "Sales report");
  await flip(manager, "Category report");
  await flip(manager, "Invoices");
  await flip(manager, "Invoices");
  expect([await isOn(manager, "Category report"), await isOn(manager, "Invoices")]).toEqual([true, false]);
  answer();
  const reports = { printsReports: true, printsSalesReports: true, printsCategoryReports: true, printsInvoices: 0 };
  await expect.poll(() => printer().printables).toMatchObject(reports);
  await expect.poll(() => isOn(cook, "Sales report")).toBe(false);
  removeRule(world, deaf.number);

  await cook.getByText("Pizzeria Pod Platanem", { exact: true }).click();
  await cook.getByText("Unselect all").click();
  await save(cook).click();
  await cook.getByText("Printer information").waitFor();
  expect(printer().printables).toMatchObject(reports);
  await expect.poll(() => isOn(cook, "Sales report")).toBe(true);

  await flip(manager, "Invoices");
  await manager.getByText("Number of copies").click();
  await manager.getByRole("radio", { name: "2" }).click();
  await manager.getByRole("button", { name: "Confirm" }).click();
  await expect.poll(() => printer().printables.printsInvoices).toBe(2);
  await manager
    .getByText(`Selected ${dishes / 2}`)
    .first()
    .waitFor();

  addRule(world, { on: "editPrinter", fail: 500, times: 1 });
  await flip(manager, "Sales report");
  await manager.getByText("Internet connection error").waitFor();
  addRule(world, { on: "editPrinter", fail: { code: 3, message: "Not this printer" }, times: 1 });
  await flip(manager, "Sales report");
  await expect(
    manager.locator(".mdc-snackbar__label").filter({ hasText: "Not this printer" }).innerText(),
  ).resolves.toBe("RPCError: RPC Error 3: Not this printer");
  expect([await isOn(manager, "Sales report"), printer().printables.printsSalesReports]).toEqual([true, true]);
  expect(errors).toEqual([]);
  for (const page of [manager, cook]) await page.close(); // they would print the next order too, as they know the printer
});

const sections = (page: Page) => page.locator(".printout-entry__head .list__col--main").allInnerTexts();
const grip = async (page: Page, name: string) => {
  const row = page.locator(".printout-entry__head").filter({ has: page.getByText(name, { exact: true }) });
  const { x, y, width, height } = (await row.locator(".list-item__handle").boundingBox())!;
  return { x: x + width / 2, y: y + height / 2 };
};
type Point = Awaited<ReturnType<typeof grip>>;
interface Hand {
  readonly grab: (at: Point) => Promise<unknown>;
  readonly move: (to: Point) => Promise<unknown>;
  readonly drop: () => Promise<unknown>;
}
const mouseOf = ({ mouse }: Page): Hand => ({
  async grab({ x, y }) {
    await mouse.move(x, y);
    await mouse.down();
  },
  move: ({ x, y }) => mouse.move(x, y),
  drop: () => mouse.up(),
});
async function fingerOn(page: Page): Promise<Hand> {
  const screen = await page.context().newCDPSession(page);
  const touch = (type: "touchStart" | "touchMove" | "touchEnd", ...touchPoints: Point[]) =>
    screen.send("Input.dispatchTouchEvent", { type, touchPoints });
  return {
    grab: (at) => touch("touchStart", at),
    move: (to) => touch("touchMove", to),
    drop: () => touch("touchEnd"),
  };
}
/** From one row's grip to another's, slowly enough for the rows to make room. */
async function drag(page: Page, { grab, move, drop }: Hand, [name, target]: readonly [string, string]) {
  const [from, to] = [await grip(page, name), await grip(page, target)];
  await grab(from);
  for (const part of [0, 0.1, 0.4, 0.7, 1, 1.01]) {
    await move({ x: from.x, y: from.y + part * (to.y - from.y) });
    await page.waitForTimeout(100);
  }
  await drop();
}

test("sections move by mouse, finger and keys, and the sample ticket is what orders then look like", async () => {
  const { world, openAs, errors } = terminal;
  const page = await openAs("manager", { at: `PrinterEditDishes?printerId=${id}&restaurantId=${sampleRestaurantId}` });
  await page.getByText("Takeaway and delivery").click();
  await page.getByText("Select all", { exact: true }).click();
  await save(page).click();
  await expect.poll(() => printer().printables.printedOtherProducts).toHaveLength(1);
  await page.getByText("Select all", { exact: true }).waitFor({ state: "detached" }); // else it would lead back from the next page

  await go(page, `EditPrintoutSettings?printerId=${id}&restaurantId=${sampleRestaurantId}`);
  await page.getByText("Order ID").waitFor();
  const [time, number, orderId, restaurant, ...others] = await sections(page);
  await drag(page, mouseOf(page), ["Order ID", "Order placement date and time"]);
  await expect.poll(() => sections(page)).toEqual([orderId, time, number, restaurant, ...others]);
  await drag(page, await fingerOn(page), ["Order placement date and time", "Restaurant name"]);
  await expect.poll(() => sections(page)).toEqual([orderId, number, restaurant, time, ...others]);
  await page.getByText("Order number").click();
  await page.getByText("Large").click();
  await page.keyboard.press("Alt+ArrowUp");
  await page.keyboard.press("Alt+ArrowUp"); // is the first one now
  await expect.poll(() => sections(page)).toEqual([number, orderId, restaurant, time, ...others]);
  await page.getByText("Bold").click();

  await page.getByTitle("Test printout").click();
  const tickets = (): readonly Ticket[] => world.paper.kitchen;
  await expect.poll(() => tickets().length).toBe(1);
  expect(printer().orderFormat).toBeUndefined();
  await save(page).click();
  await page.getByTitle("Test printout").waitFor({ state: "detached" });
  expect(printer().orderFormat?.sections[0]?.tag).toBe("OrderNumber");

  const now = world.now();
  const confirmation = {
    ...sampleOrder.confirmation!,
    source: { tag: "APIIntegration", integration: IntegrationId(12) },
    status: { tag: "Accepted", deliveryTime: now },
  } as const;
  const changes = { orderedAt: now, updatedAt: now, state: "Completed" } as const;
  world.orders.set(sampleOrder.id, { ...sampleOrder, ...changes, restaurantId: sampleRestaurantId, confirmation });
  await expect.poll(() => tickets().length).toBe(2);
  const [sample, real] = tickets();
  expect(sample!.pieces[0]).toMatchObject({ runs: [{ isBold: true, isDouble: true }] });
  const withoutTimes = ({ pieces }: Ticket) => JSON.parse(JSON.stringify(pieces).replaceAll(/\d/g, "0")) as unknown;
  expect(withoutTimes(real!)).toEqual(withoutTimes(sample!));
  expect(errors).toEqual([]);
});
