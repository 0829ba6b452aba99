import { vi } from "vitest";
import type { Backend } from "../../backend/backend.ts";
import { unexpected } from "../../core/standIn.fixture.ts";
import { memoryStorage } from "../../core/storage.ts";
import { hostTimer } from "../../core/timer.ts";
import { nowUTCTime } from "../../core/utcTime.ts";
import { idleDevice } from "../../device/mobileDevice.ts";
import { constDyn } from "../../fennic/dynamic.ts";
import type { FiscalConnection } from "../../model/fiscal/fiscalConnection.ts";
import type { OrderInfo } from "../../model/orders/orderInfo.ts";
import type { ReceiptInfo } from "../../model/orders/sideRecords.ts";
import type { Message } from "../../ui/messageBox.ts";
import { loadLegacyPrintSettings } from "../printing/service/legacyPrintSettings.ts";
import { testSession } from "../testSession.fixture.ts";
import { loadFiscalParts } from "./fiscalActions.ts";
import { newFiscalServices } from "./fiscalServices.ts";
import { loadFiscalizationSettings } from "./fiscalSettings.ts";
import type { PrintableReceipt } from "./receiptAction.ts";

/**
 * For tests of screens, while one is built: the fiscal part of a session. Only the test printer really prints, and then the backend
 * is asked for the order.
 */
export function fiscalSession(
  connection: FiscalConnection | undefined,
  sold: () => OrderInfo = unexpected("getOrderDetails"),
) {
  const fiscalizationSettings = loadFiscalizationSettings(memoryStorage());
  fiscalizationSettings.connection.write(connection);
  const stored: (ReceiptInfo | undefined)[] = [];
  const setOrderReceiptInfo: Backend["setOrderReceiptInfo"] = async ({ receiptInfo }) => {
    stored.push(receiptInfo);
    return { ok: true, value: { success: true } };
  };
  const openMessageBox = vi.fn<(message: Message) => void>();
  const printReceipt = vi.fn<(receipt: PrintableReceipt) => void>();
  const session = testSession({
    backend: {
      setOrderReceiptInfo,
      getOrderDetails: async () => ({ ok: true, value: { order: { ...sold(), receiptInfo: stored.at(-1) } } }),
    },
    device: idleDevice,
    fiscalizationSettings,
    now: nowUTCTime,
    openMessageBox,
    print: { legacyPrintSettings: loadLegacyPrintSettings([], memoryStorage()) },
    timer: hostTimer,
  });
  const fiscal = newFiscalServices({ ...session, sessionId: "t1" });
  return {
    fiscal: connection?.tag === "Dummy" ? fiscal : { ...fiscal, printReceipt: constDyn(printReceipt) },
    fiscalizationSettings,
    openMessageBox,
    printReceipt,
    /** What the backend has been told of receipts. */
    stored,
  };
}

/** The test printer takes its time, and the first test that needs it waits for its code. */
export async function hurryTestPrinter(): Promise<void> {
  await loadFiscalParts();
  const { setTimeout: inTime } = hostTimer;
  vi.spyOn(hostTimer, "setTimeout").mockImplementation((ms, task) => inTime(ms / 20, task));
}
