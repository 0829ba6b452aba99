import { command, optionField } from "../command.ts";
import { fiscalDeviceNames } from "../printers/fiscalMemory.ts";
import { registerAccount } from "../printers/fiscalRegister.ts";
import { FiscalWorks } from "../printers/fiscalWorks.ts";
import type { Subject } from "../subject.ts";
import { changeOrder, orderOf } from "./orders.ts";

const deviceField = optionField("posnet", fiscalDeviceNames);

/** What the backend knows of fiscal receipts, and what somebody does at the devices themselves. */
export const fiscal: Subject = {
  answers: {
    /** Announces a receipt before it is printed, and keeps it afterwards: each order has one. */
    setOrderReceiptInfo(request, caller) {
      const { receiptInfo, retry } = request;
      const { id, receiptInfo: known } = orderOf(caller, request);
      const isTaken = receiptInfo?.preparedOnly ? known && !retry : known && !known.preparedOnly;
      if (isTaken) return { success: false };
      changeOrder(caller.world, id, { receiptInfo });
      return { success: true };
    },
    getWkfConfig: () => registerAccount,
  },

  commands: {
    cancelReceipt: command(
      "Somebody cancels the receipt that a fiscal device has open",
      { device: deviceField },
      (world, { device = "posnet" }) => {
        const works = new FiscalWorks(world, device);
        works.cancelReceipt();
        return `${device} has no receipt open`;
      },
    ),
  },
};
