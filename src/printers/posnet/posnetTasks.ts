import type { Day } from "../../core/day.ts";
import { translateText, translateWith } from "../../i18n/texts.ts";
import type { FiscalReceipt } from "../../model/fiscal/fiscalReceipt.ts";
import type { DeviceLink } from "../deviceTask.ts";
import { newDriver } from "../driver.ts";
import type { ReceiptDevice, ReceiptProgress } from "../driver.ts";
import { deviceFailure, genericFailure, Refusal, UnclearOutcome } from "../outcome.ts";
import type { PosnetCommand } from "./posnetFrame.ts";
import {
  posnetCommands as commands,
  posnetFormCommands,
  posnetForms,
  posnetSend,
  runPosnetTask,
} from "./posnetPrinter.ts";

const openingCommands = (receipt: FiscalReceipt): readonly PosnetCommand[] => [
  commands.trinit,
  ...receipt.items.map(commands.trline),
  ...receipt.discounts.map(commands.trdiscntbill),
  ...receipt.paymentMethod.map(commands.trpayment),
  ...(receipt.vatId === undefined ? [] : [commands.trnipset(receipt.vatId)]),
];
function closingCommands({ total, footerExtra }: FiscalReceipt): readonly PosnetCommand[] {
  const { orderNumber, info } = footerExtra;
  return [
    commands.trend(total),
    ...info.map((line) => commands.trftrln("text", line)),
    ...(orderNumber === undefined ? [] : [commands.trftrln("orderNumber", orderNumber)]),
    commands.trftrend,
  ];
}

/** Prints a receipt and gives its number. A refusal cancels it, unless it may have been closed. */
async function posnetReceiptTask(
  link: DeviceLink,
  receipt: FiscalReceipt,
  { closing, issued }: ReceiptProgress,
): Promise<string | undefined> {
  link.updateStatus(translateText("receipt.progress.sendingReceipt"));
  let isClosing = false;
  try {
    for (const command of openingCommands(receipt)) await posnetSend(link, command);
    await closing();
    isClosing = true;
    for (const command of closingCommands(receipt)) await posnetSend(link, command);
  } catch (error) {
    const mayBeClosed = isClosing && error instanceof UnclearOutcome;
    if (error instanceof Refusal && !mayBeClosed) {
      await posnetSend(link, commands.trcancel).catch(() => {
        throw new UnclearOutcome(error.dialog); // it may still be open
      });
      link.updateStatus(translateText("receipt.error.errorOccuredTransactionCanceled"));
    }
    throw error;
  }
  await issued();
  const serial = await posnetLastNumber(link);
  link.updateStatus(
    serial === undefined
      ? translateText("receipt.message.issued")
      : translateWith("receipt.message.issuedNo", { serial }),
  );
  return serial;
}

const posnetLastNumber = (link: DeviceLink): Promise<string | undefined> => posnetSend(link, commands.scnt);
const posnetInTransactionTask = async (link: DeviceLink): Promise<boolean> =>
  (await posnetSend(link, commands.strns)) === "1";

export function posnetOpenCashDrawerTask(link: DeviceLink): Promise<void> {
  link.updateStatus(translateText("print.progress.openingCashDrawer"));
  return posnetSend(link, commands.opendrwr);
}

export function posnetDailyReportTask(link: DeviceLink, day: Day): Promise<void> {
  link.updateStatus(translateText("print.progress.printingDailyReport"));
  return posnetSend(link, commands.dailyrep(day));
}

export function posnetCancelTransactionTask(link: DeviceLink): Promise<void> {
  link.updateStatus(translateText("print.tasks.cancelingTransaction"));
  return posnetSend(link, commands.trcancel);
}

interface PosnetDeviceInfo {
  readonly deviceInfo: { readonly model: string; readonly version: string } | undefined;
  readonly factoryNumber: string | undefined;
  readonly programmedId: string | undefined;
  readonly time: string | undefined;
}
/** Asks the printer about itself. What it refuses to tell stays absent. */
export async function posnetDeviceInfoTask(link: DeviceLink): Promise<PosnetDeviceInfo> {
  async function ask<T>(command: PosnetCommand<T>): Promise<T | undefined> {
    try {
      return await posnetSend(link, command);
    } catch (error) {
      if (error instanceof Refusal) return undefined;
      throw error;
    }
  }
  link.updateStatus(translateText("print.audibleSignal"));
  await ask(commands.beep);
  link.updateStatus(translateText("print.progress.downloadingData"));
  return {
    deviceInfo: await ask(commands.sid),
    factoryNumber: await ask(commands.factorynumberget),
    programmedId: await ask(commands.scomm),
    time: await ask(commands.rtcget),
  };
}

export const posnetReceiptDevice: ReceiptDevice<DeviceLink> = {
  printerType: "POSNET",
  discounts: "KeepReceiptDiscounts",
  async refuseAhead(link, { vatId }) {
    // The printer takes no other VAT id (error 2096), and staff can't correct that of an order which is reserved.
    if (vatId !== undefined && !/^\d{10}$/.test(vatId)) {
      throw new Refusal(genericFailure(translateText("_common.validations.invalid_vat_id.empty")));
    }
    if (!(await posnetInTransactionTask(link))) return;
    throw new Refusal(deviceFailure(translateText("receipt.error.printingAnotherReceipt")));
  },
  async cancelOpen(link) {
    if (await posnetInTransactionTask(link)) await posnetCancelTransactionTask(link);
  },
  lastNumber: posnetLastNumber,
  print: async (link, receipt, progress) => ({ number: await posnetReceiptTask(link, receipt, progress) }),
  openDrawer: posnetOpenCashDrawerTask,
  reserveFailed: genericFailure,
};

export const posnetDriver = newDriver({
  run: runPosnetTask,
  receiptDevice: () => posnetReceiptDevice,
  printDocument: (link, document) => posnetFormCommands(document, posnetForms(link)),
  openCashDrawer: posnetOpenCashDrawerTask,
  dailyReport: posnetDailyReportTask,
  testConnection: posnetDeviceInfoTask,
  cancelReceipt: posnetCancelTransactionTask,
});
