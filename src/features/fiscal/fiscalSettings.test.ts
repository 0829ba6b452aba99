import { expect, test } from "vitest";
import { runCleanupScope } from "../../core/environment.ts";
import { memoryStorage } from "../../core/storage.ts";
import type { FiscalConnection } from "../../model/fiscal/fiscalConnection.ts";
import { loadFiscalizationSettings, shouldOpenCashDrawer } from "./fiscalSettings.ts";

test("a value that can't be read falls back alone, and changes are stored", () => {
  const storage = memoryStorage();
  storage.items.set("fiscalPrinter:connection", `{"tag":"Abacus"}`);
  storage.items.set("fiscalPrinter:autoPrintEnabled", "true");
  const [settings, end] = runCleanupScope(() => loadFiscalizationSettings(storage));
  expect([settings.connection.read(), settings.autoPrintEnabled.read()]).toEqual([undefined, true]);
  expect(settings.cashDrawerOpenTriggers.read()).toEqual([{ tag: "ReceiptPrintedTrigger" }]);
  settings.connection.write({ tag: "Dummy" });
  expect(storage.items.get("fiscalPrinter:connection")).toBe(`{"tag":"Dummy"}`);
  end();
});

test("the cash drawer opens at the chosen moments, where the device has one", () => {
  const [settings, end] = runCleanupScope(() => loadFiscalizationSettings(memoryStorage()));
  const printed = shouldOpenCashDrawer({ tag: "ReceiptPrintedTrigger" }, settings);
  const archived = shouldOpenCashDrawer({ tag: "OrderArchivedTrigger" }, settings);
  const address = { host: "10.0.0.5", port: 6666 };
  const cases: readonly [FiscalConnection | undefined, boolean][] = [
    [undefined, false],
    [{ tag: "POSNET", ...address, cashDrawerEnabled: undefined }, false],
    [{ tag: "ElZab", ...address, cashDrawerEnabled: true }, true],
    [{ tag: "WKF", ...address, auth: undefined, nonFiscalPrinter: undefined }, false],
    [{ tag: "Dummy" }, true],
  ];
  for (const [connection, opens] of cases) {
    settings.connection.write(connection);
    expect([printed.read(), archived.read()]).toEqual([opens, false]);
  }
  settings.cashDrawerOpenTriggers.write([]);
  expect(printed.read()).toBe(false);
  end();
});
