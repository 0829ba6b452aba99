import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { moneyFromHundredths as money } from "../../core/money.ts";
import type { FiscalReceipt } from "../../model/fiscal/fiscalReceipt.ts";
import { Refusal } from "../outcome.ts";
import { dummyReceiptText, runDummyFiscalTask } from "./testPrinter.ts";
import type { DummyLink } from "./testPrinter.ts";

beforeEach(() => {
  vi.useFakeTimers();
  vi.spyOn(console, "error").mockReturnValue();
});
afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
});

const item = { productName: () => "Zupa", vat: "VatA", quantity: 2, price: money(1250), total: money(2500) } as const;
const plain: FiscalReceipt = {
  items: [{ ...item, description: undefined, discount: undefined }],
  discounts: [],
  total: money(2500),
  paymentMethod: [{ id: "Cash", amount: money(2500), description: undefined }],
  vatId: undefined,
  footerExtra: { orderNumber: undefined, info: [] },
};

test("the text of a receipt has what there is", () => {
  expect(dummyReceiptText(plain)).toBe(`-- NIEFISKALNY --
* Zupa 2.0 * 12.50 = 25.00 (VatA)${" "}
----
Razem: 25.00
Sposób zapłaty: Cash
-- NIEFISKALNY --
`);
  const full: FiscalReceipt = {
    ...plain,
    items: [{ ...item, description: "Centrum", discount: { name: "Promo", value: money(500) } }],
    discounts: [{ name: "Opakowanie", value: money(-100) }],
    paymentMethod: [{ id: "Other", amount: money(2100), description: "Zapłacono" }],
    vatId: "1234563218",
    footerExtra: { orderNumber: "42", info: ["Tip 5"] },
  };
  expect(dummyReceiptText(full).split("\n").slice(2)).toEqual([
    "  OPIS: Centrum",
    "  UPUST: Promo = -5.00",
    "* UPUST: Opakowanie = 1.00",
    "----",
    "Razem: 25.00",
    "Sposób zapłaty: Other - Zapłacono",
    "NIP: 1234563218",
    "Numer zamówienia: 42",
    "Info: Tip 5",
    "-- NIEFISKALNY --",
    "",
  ]);
});

const refusal = { title: "", message: "", error: "No" };
test.each<readonly [string, (link: DummyLink) => Promise<string>, unknown, number]>([
  ["a result", async () => "done", { ok: true, value: "done" }, 2000],
  ["a refusal", () => Promise.reject(new Refusal(refusal)), { ok: false, error: refusal }, 2000],
  ["a failure", () => Promise.reject(new Error("No")), { ok: false, error: refusal }, 1000],
])("a run takes its time and ends with %s", async (_, task, outcome, time) => {
  const seen: string[] = [];
  const start = Date.now();
  const run = runDummyFiscalTask((status) => void seen.push(status), task, new AbortController().signal);
  const took = run.then(() => Date.now() - start);
  await vi.runAllTimersAsync();
  expect([await run, await took]).toEqual([outcome, time]);
  expect(seen).toEqual(["Connecting to printer...", "Connected to printer"]);
});
