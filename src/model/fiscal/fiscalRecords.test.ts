import { expect, test } from "vitest";
import { moneyFromHundredths as money } from "../../core/money.ts";
import { unsafeDecode } from "../../core/schema.ts";
import type { Any, Json } from "../../core/schema.ts";
import { allCashDrawerTriggers, CashDrawerTrigger, FiscalConnection, NonFiscalPrinterRef } from "./fiscalConnection.ts";
import { encodeFiscalReceipt } from "./fiscalReceipt.ts";

const auth = { orgNip: "1234563218", vendorDeviceId: "t1", vendorId: "v1" };
const bluetooth = { tag: "NotManagedBtEscPosPrinterRef", contents: { address: "00:11", name: null } };

test.each<readonly [Any, Json]>([
  [FiscalConnection, { tag: "POSNET", cashDrawerEnabled: null, host: "10.0.0.5", port: 6001 }],
  [FiscalConnection, { tag: "WKF", auth, host: "10.0.0.5", nonFiscalPrinter: bluetooth, port: 8080 }],
  [FiscalConnection, { tag: "Dummy" }],
  [NonFiscalPrinterRef, { tag: "ManagedEscPosPrinterRef", contents: 12 }],
])("%# is written as it was read", (schema, json) => {
  expect(schema.encode(unsafeDecode(schema, json))).toEqual(json);
});

test("the printer of a virtual register was once stored as a bare number", () => {
  expect(unsafeDecode(NonFiscalPrinterRef, 12)).toEqual({ tag: "ManagedEscPosPrinterRef", contents: 12 });
});

test("all triggers of the cash drawer are listed in their order", () => {
  expect([...allCashDrawerTriggers].sort(CashDrawerTrigger.compare)).toEqual(allCashDrawerTriggers);
  expect(allCashDrawerTriggers.map(CashDrawerTrigger.encode)).toContainEqual({ tag: "OrderArchivedTrigger" });
});

test("a receipt is written with its longest names", () => {
  const item = { description: undefined, price: money(333), quantity: 3, total: money(999), vat: "VatB" } as const;
  const receipt = {
    discounts: [{ name: "Promo", value: money(100) }],
    footerExtra: { info: ["Thank you"], orderNumber: "12" },
    items: [{ ...item, discount: undefined, productName: (maxLength: number) => `up to ${maxLength}` }],
    paymentMethod: [{ amount: money(899), description: undefined, id: "WireTransfer" }],
    total: money(899),
    vatId: undefined,
  } as const;
  expect(encodeFiscalReceipt(receipt)).toEqual({
    discounts: [{ name: "Promo", value: 1 }],
    footerExtra: { info: ["Thank you"], orderNumber: "12" },
    items: [
      {
        description: null,
        discount: null,
        price: 3.33,
        productName: "up to 1000",
        quantity: 3,
        total: 9.99,
        vat: "VatB",
      },
    ],
    paymentMethod: [{ amount: 8.99, description: null, id: "WireTransfer" }],
    total: 8.99,
    vatId: null,
  });
});
