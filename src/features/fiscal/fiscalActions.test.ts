import { afterAll, afterEach, beforeAll, beforeEach, expect, test, vi } from "vitest";
import { NodeSocket } from "../../../sim/hosts/nodeSocket.ts";
import { startElzabPrinter } from "../../../sim/printers/elzab.ts";
import { FiscalWorks } from "../../../sim/printers/fiscalWorks.ts";
import { startNovitusPrinter } from "../../../sim/printers/novitus.ts";
import { startPosnetPrinter } from "../../../sim/printers/posnet.ts";
import type { TcpDevice } from "../../../sim/printers/tcpDevice.ts";
import { emptyWorld } from "../../../sim/world.ts";
import { AccountId } from "../../core/uuid.ts";
import { hostGlobals } from "../../device/hostGlobals.ts";
import { idleDevice } from "../../device/mobileDevice.ts";
import { constDyn } from "../../fennic/dynamic.ts";
import { runOnDevice } from "../../printers/runOnDevice.ts";
import { cancelTransactionFiscalAction, testPrintoutFiscalAction } from "./fiscalActions.ts";
import type { FiscalAction } from "./fiscalActions.ts";

// What no button of the settings shows yet, or not for every printer; the rest is used in the browser.

const world = emptyWorld({}, AccountId(1));
const printers = new Map<string, TcpDevice>();
beforeAll(async () => {
  printers.set("posnet", await startPosnetPrinter(world));
  printers.set("novitus", await startNovitusPrinter(world));
  printers.set("elzab", await startElzabPrinter(world));
});
afterAll(() => Promise.all([...printers.values()].map((printer) => printer.close())));
beforeEach(() => {
  for (const level of ["log", "info"] as const) vi.spyOn(console, level).mockReturnValue();
  hostGlobals.Socket = NodeSocket;
});
afterEach(() => {
  vi.restoreAllMocks();
  delete hostGlobals.Socket;
});

test.each([
  ["posnet", "POSNET", "ResultContent"],
  ["novitus", "Novitus", "ResultContent"],
  ["elzab", "ElZab", "Printing failed: The printer has no command for this"],
] as const)("%s prints a test page, and cancels a receipt or says that it can't", async (name, tag, cancelled) => {
  const device = { tag, host: "127.0.0.1", port: printers.get(name)!.port, cashDrawerEnabled: undefined };
  const env = { device: idleDevice, lookupPrinter: () => constDyn(undefined) };
  async function run(action: FiscalAction): Promise<string> {
    const { signal } = new AbortController();
    try {
      return (await runOnDevice(env, device, await action.tasks(), () => {}, signal)).tag;
    } catch (error) {
      return (error as Error).message;
    }
  }
  expect(await run(testPrintoutFiscalAction())).toBe("ResultNone");
  await expect.poll(() => world.paper[name]).toMatchObject([{ lines: expect.arrayContaining(["Done"]) }]);
  new FiscalWorks(world, name).openReceipt();
  expect(await run(cancelTransactionFiscalAction())).toBe(cancelled);
  await expect.poll(() => world.fiscal[name].receipt === undefined).toBe(cancelled === "ResultContent");
});
