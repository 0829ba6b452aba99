import { formatMoney } from "../../src/i18n/currency.ts";
import type { InvoiceDocument } from "../../src/model/invoices/invoice.ts";
import type { OrderInfo } from "../../src/model/orders/orderInfo.ts";
import { orderLines } from "../../src/model/orders/orderInfo.ts";
import {
  defaultFontSettings,
  defaultStyle,
  separatorLine,
  sideBySideText,
  textLines,
} from "../../src/model/printing/printCommand.ts";
import type { Subject } from "../subject.ts";
import { report } from "../world.ts";

/** The invoice as it is printed; undefined for an order without one. */
function invoiceDocumentOf(order: OrderInfo): InvoiceDocument | undefined {
  const { invoiceInfo, vatId, restaurantName, currency, total } = order;
  if (invoiceInfo === undefined) return undefined;
  const pair = (name: string, value: string) => sideBySideText(defaultFontSettings, name, value);
  return {
    document: [
      ...textLines(
        { ...defaultStyle, alignment: "AlignCenter", fontStyle: "Emphasis" },
        `Faktura ${invoiceInfo.number}`,
      ),
      ...textLines(
        defaultStyle,
        `${restaurantName}\nData wystawienia: ${invoiceInfo.issueDate}\nNabywca NIP: ${vatId ?? ""}`,
      ),
      ...separatorLine,
      ...orderLines(order).flatMap((line) =>
        pair(`${line.quantity} x ${line.name}`, formatMoney(currency, line.total)),
      ),
      ...separatorLine,
      ...pair("Razem", formatMoney(currency, total)),
    ],
  };
}

export const invoices: Subject = {
  answers: {
    getInvoice({ orderId }, { world }) {
      const order = world.orders.get(orderId);
      return { document: order && invoiceDocumentOf(order) };
    },
    invoiceSendByEmail({ orderId, email }, { world }) {
      report(world, "Mail", `Invoice of order ${orderId} to ${email}`);
    },
  },
};
