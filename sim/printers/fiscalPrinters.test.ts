/*
 * Runs a whole simulator with a POSNET printer and tests it from outside, through the terminal's
 * backend and the simulator's own web pages. Both tests use the one world that is started before
 * them, so what one changes there stays for the other. The first plays terminals that claim an
 * order's receipt; the second follows a receipt and a set of faults from the world to the paper
 * page.
 */
import { afterAll, beforeAll, expect, test, vi } from "vitest";
import type { Backend } from "../../src/backend/backend.ts";
import type { Json } from "../../src/core/schema.ts";
import { moneyFromHundredths as money } from "../../src/core/money.ts";
import { nowUTCTime } from "../../src/core/utcTime.ts";
import { toOrderCompoundId } from "../../src/model/orders/orderInfo.ts";
import type { ReceiptInfo } from "../../src/model/orders/sideRecords.ts";
import { logIn } from "../logIn.ts";
import { startSimulator } from "../startSimulator.ts";
import type { RunningSimulator } from "../startSimulator.ts";
import { FiscalWorks } from "./fiscalWorks.ts";
import { startPosnetPrinter } from "./posnet.ts";

let simulator: RunningSimulator;
let backend: Backend;
beforeAll(async () => {
  vi.spyOn(console, "log").mockReturnValue();
  simulator = await startSimulator();
  await startPosnetPrinter(simulator.world);
  backend = await logIn(simulator.url, "1001");
});
afterAll(() => simulator.close());

const { signal } = new AbortController();
const receipt = (preparedOnly: boolean): ReceiptInfo => ({
  preparedOnly,
  number: undefined,
  printedAt: nowUTCTime(),
  printerType: "POSNET",
  receiptType: { tag: "Paper" },
  total: 1000,
  url: undefined,
});

test("an order has one receipt; one that was only announced may be tried again", async () => {
  // Needs an order without a receipt among those that the simulator starts with; otherwise the `!`
  // hides an undefined that fails below.
  const order = simulator.world.orders.all().find(({ receiptInfo }) => receiptInfo === undefined)!;
  // Each step is `preparedOnly`, `retry` and the expected success, and builds on the ones before.
  // An announcement blocks a second one unless that is a retry; once the printed receipt is
  // recorded (`preparedOnly` false), nothing replaces it.
  const steps = [
    [true, false, true],
    [true, false, false], // a second terminal
    [true, true, true],
    [false, false, true],
    [false, false, false],
    [true, false, false],
  ] as const;
  for (const [preparedOnly, retry, success] of steps) {
    const request = { ...toOrderCompoundId(order), receiptInfo: receipt(preparedOnly), retry };
    // A refusal is a regular answer with `success: false`, not an error of the call.
    expect(await backend.setOrderReceiptInfo(request, signal)).toEqual({ ok: true, value: { success } });
  }
  expect(simulator.world.orders.get(order.id)?.receiptInfo?.preparedOnly).toBe(false);
});

test("the paper page shows what is open, what came out, and what is wrong", async () => {
  const { world, url } = simulator;
  const post = async (name: string, values: Json): Promise<unknown> =>
    (await fetch(`${url}/simulator/${name}`, { method: "POST", body: JSON.stringify(values) })).json();
  const page = async (): Promise<string> => (await fetch(`${url}/simulator/paper`)).text();
  // These works share the printer's memory in the world, so the page and `cancelReceipt` see the
  // receipt that is opened here.
  const works = new FiscalWorks(world, "posnet");
  works.openReceipt();
  // The name holds markup on purpose: the page has to show it escaped, as `&lt;b&gt;`.
  const line = { name: "<b>Zupa</b>", vat: "B", quantity: 2, price: money(500), total: money(1000) } as const;
  works.change(() => ({ lines: [{ ...line, description: undefined, discount: undefined }] }));
  // The `s` flag lets `.*` run across line breaks; the parts must come in this order.
  expect(await page()).toMatch(/receipt open · has paper<.*id="posnet-open".*isVoid.*&lt;b&gt;Zupa/s);
  await post("cancelReceipt", {});
  expect(world.paper.posnet).toMatchObject([{ tag: "Receipt", isCancelled: true, lines: [line] }]);

  const fault = { printer: "posnet", refuse: { command: "trline", code: 2000 }, noPaper: true, times: 2 };
  expect(await post("printerFault", fault)).toEqual({
    message: "posnet: refuses trline with 2000, no paper, 2 times",
  });
  expect(await page()).toMatch(/no receipt open · refuses trline with 2000/);
  const device = world.hardware.devices.get("posnet")!;
  // All faults draw on one count: with `times` 2, the first `noPaper` and the refusal use it up,
  // so the third strike finds nothing. The array is evaluated from left to right, which makes the
  // order matter.
  expect([device.strike("noPaper"), device.strike("refuse")?.code, device.strike("noPaper")]).toEqual([
    true,
    2000,
    false,
  ]);
});
