import { enumeration } from "../../src/core/schema.ts";
import { choiceField, command } from "../command.ts";
import { fiscalDeviceNames } from "../printers/fiscalMemory.ts";
import { registerAccount } from "../printers/fiscalRegister.ts";
import { FiscalWorks } from "../printers/fiscalWorks.ts";
import { RpcRefusal } from "../subject.ts";
import type { Subject } from "../subject.ts";
import { changeOrder } from "./orders.ts";

const deviceField = choiceField(enumeration(fiscalDeviceNames), "posnet", fiscalDeviceNames);

/** What the backend knows of fiscal receipts, and what somebody does at the devices themselves. */
export const fiscal: Subject = {
  answers: {
    /** Announces a receipt before it is printed, and keeps it afterwards: each order has one. */
    setOrderReceiptInfo({ orderId, receiptInfo, retry }, { world, staff }) {
      const order = world.orders.get(orderId);
      if (order === undefined || !staff.restaurantIds.includes(order.restaurantId)) {
        throw new RpcRefusal(3, "Order not found");
      }
      const known = order.receiptInfo;
      const isTaken = receiptInfo?.preparedOnly ? known && !retry : known && !known.preparedOnly;
      if (isTaken) return { success: false };
      changeOrder(world, orderId, { receiptInfo });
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
