import type { Page } from "playwright";
import { afterAll, beforeAll, expect, test } from "vitest";
import { startEscPosPrinter } from "../sim/printers/escPosPrinters.ts";
import { addRule, hold } from "../sim/rules.ts";
import type { Rule } from "../sim/rules.ts";
import { sampleRestaurantId } from "../sim/sampleIds.ts";
import { dayOf } from "../src/core/day.ts";
import type { JsonObject } from "../src/core/schema.ts";
import type { InvoiceEditMode } from "../src/features/invoices/invoiceEditMode.ts";
import type { OrderInfo } from "../src/model/orders/orderInfo.ts";
import { isArchived, isConfirmed, isCurrent } from "../src/model/orders/orderQuestions.ts";
import { openTerminals } from "./terminal.ts";
import type { Terminals } from "./terminal.ts";
import { byId, go, inputOf } from "./page.ts";

let terminal: Terminals;
beforeAll(async () => {
  terminal = await openTerminals();
  terminal.plugIn(await startEscPosPrinter(terminal.world, "kitchen"));
});
afterAll(() => terminal.close());

const vatId = (page: Page) => inputOf(page, "nip");
const buyer = (page: Page) => page.locator(".invoice-buyer__summary");
const accept = (page: Page) => byId(page, "EditInvoice.accept");

/** An order of our own restaurant, today's or one that is too old for live data. */
function findOrder(isWanted: (order: OrderInfo) => boolean): OrderInfo {
  const isOurs = (order: OrderInfo): boolean => order.restaurantId === sampleRestaurantId && !order.receiptInfo;
  return terminal.world.orders.all().find((order) => isOurs(order) && isWanted(order))!;
}
const isOld = (order: OrderInfo): boolean =>
  isArchived(order) && terminal.world.now() - (order.orderedAt ?? Infinity) > 5 * 86_400_000;
const show = (page: Page, { id, restaurantId }: OrderInfo, mode: InvoiceEditMode) =>
  go(page, `EditInvoice?mode=${mode}&orderId=${id}&restaurantId=${restaurantId}`);
async function openInvoice(order: OrderInfo, mode: InvoiceEditMode): Promise<Page> {
  const page = await terminal.openAs("manager", { at: "ArchivedOrders" });
  await show(page, order, mode);
  return page;
}
const hasLeft = (page: Page) => page.waitForURL(/#ArchivedOrders$/);

/** Waits for the invoice on paper, and a moment longer for a second one. */
async function printedOnce(page: Page, { id }: OrderInfo): Promise<string> {
  const title = `Faktura ${terminal.world.orders.get(id)!.invoiceInfo!.number}`;
  const strips = () => terminal.world.paper.kitchen.filter(({ isCut, text }) => isCut && text.includes(title));
  await expect.poll(() => strips().length).toBeGreaterThan(0);
  await page.waitForTimeout(500);
  expect(strips()).toHaveLength(1);
  return strips()[0]!.text;
}
/** What the order's last call of that name has sent. */
const sentBy = (name: string, { id }: OrderInfo) =>
  terminal.world.calls
    .map((call) => ({ ...call, params: call.params as JsonObject }))
    .filter((call) => call.name === name && call.params["orderId"] === id)
    .at(-1)!.params;

test("an order has one invoice, printed once, though the answer to the call was lost", async () => {
  const order = findOrder((one) => isCurrent(one) && one.vatId !== undefined);
  const page = await openInvoice(order, "CreateInvoice");
  await page.getByText("Invalid VAT ID format").waitFor(); // as the customer gave it with the order
  await vatId(page).fill("123-456-32-18");
  await buyer(page).getByText("Złota Kaczka").waitFor();
  addRule(terminal.world, { on: "createInvoice", times: 1, fail: "answerLost" });
  await accept(page).click();
  await hasLeft(page);
  expect(await printedOnce(page, order)).toMatch(/Nabywca:\s+Zlota Kaczka[^]*NIP: 1234563218/);
  await page.context().close();
});

/** Makes an old order's invoice, whose answer gets lost. The question what has become of it meets with the rule, once it may. */
async function loseInvoice(rule: Partial<Rule>) {
  const order = findOrder((one) => isOld(one) && !one.invoiceInfo && isConfirmed(one));
  const page = await openInvoice(order, "CreateInvoice");
  await vatId(page).fill("5555555555");
  await buyer(page).waitFor();
  addRule(terminal.world, { on: "createInvoice", times: 1, fail: "answerLost" });
  const answer = hold(terminal.world, { on: "getInvoiceCompanyData", times: 1, ...rule });
  await accept(page).click();
  return { order, page, answer };
}

test("the same for an old order, though the question what has become of it fails too", async () => {
  const { order, page, answer } = await loseInvoice({ fail: 500 });
  answer();
  await hasLeft(page);
  expect(await printedOnce(page, order)).toContain("NIP: 5555555555");
  await page.context().close();
});

test("no VAT id gets the company of the one before it", async () => {
  const order = findOrder((one) => isOld(one) && !one.invoiceInfo && isConfirmed(one));
  const page = await openInvoice(order, "CreateInvoice");
  const answer = hold(terminal.world, { on: "fetchCompanyData", times: 1 });
  await vatId(page).fill("1234563218");
  await vatId(page).fill("2222222222"); // unknown to the register
  await page.getByText("could not be retrieved").waitFor();
  answer();
  await page.waitForTimeout(200); // by then the first company has come
  await expect.poll(() => inputOf(page, "gusData.name").inputValue()).toBe("");
  await expect.poll(() => accept(page).isDisabled()).toBe(true);

  const typed = { name: "Bar Mleczny", street: "Rynek", streetNumber: "1", city: "Kraków", postcode: "31-042" };
  for (const [label, text] of Object.entries(typed)) {
    await inputOf(page, `gusData.${label}`).fill(text);
  }
  await byId(page, "GUSCompanyData.confirm").click();
  await byId(page, "GUSCompanyData.submit").click();
  await buyer(page).getByText("Bar Mleczny").waitFor();
  await accept(page).click();
  await hasLeft(page);
  expect(sentBy("createInvoice", order)["buyer"]).toMatchObject({ name: "Bar Mleczny", nip: "2222222222" });
  await page.context().close();
});

test("a corrected invoice differs only in what was typed", async () => {
  const { world, errors } = terminal;
  const order = world.orders
    .all()
    .find(({ invoiceInfo }) => invoiceInfo && invoiceInfo.issueDate < dayOf(world.now()))!;
  const lookups = () => world.calls.filter(({ name }) => name === "fetchCompanyData").length;
  const lookupsBefore = lookups();
  const page = await openInvoice(order, "EditInvoice");
  async function shown(): Promise<string> {
    const company = await buyer(page).innerText();
    const entries = await page
      .locator(".invoice-form input")
      .evaluateAll((inputs) => inputs.map((input) => [(input as HTMLInputElement).value, input.matches(":checked")]));
    return JSON.stringify([company, entries]);
  }
  const before = await shown();
  await inputOf(page, "EditInvoice.note").fill("Duplikat");
  await accept(page).click();
  await byId(page, "EditInvoice.submit").click();
  await hasLeft(page);
  await show(page, order, "EditInvoice");
  expect(await shown()).toBe(before.replace("Dziękujemy za wizytę", "Duplikat"));
  expect([world.orders.get(order.id)!.invoiceInfo, lookups()]).toEqual([order.invoiceInfo, lookupsBefore]);
  expect(errors).toEqual([]);
  await page.context().close();
});

test("a program that was closed meanwhile prints the invoice at its next start", async () => {
  const { world } = terminal;
  const { order, page, answer } = await loseInvoice({});
  await expect.poll(() => world.orders.get(order.id)!.invoiceInfo).toBeDefined();
  await page.reload();
  answer();
  await printedOnce(page, order);
  await page.context().close();
});
