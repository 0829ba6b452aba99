import { additiveAbs } from "../../core/money.ts";
import type { TypeOf } from "../../core/schema.ts";
import type { FiscalReceipt, ReceiptItem, ReceiptPaymentKind } from "../../model/fiscal/fiscalReceipt.ts";
import type { ReceiptType } from "../../model/orders/sideRecords.ts";
import type {
  CreateDailyReportRequestPayload,
  PaperForm,
  PaymentMethodType,
  PrintReceiptRequestPayload,
  VatLetter,
} from "./registerTypes.ts";

const paymentTypes: { readonly [K in ReceiptPaymentKind]: TypeOf<typeof PaymentMethodType> } = {
  Cash: "MONEY",
  Card: "CREDIT_CARD",
  Check: "PAY_CHECK",
  Bon: "BON",
  Credit: "CREDIT",
  Other: "CREDIT",
  Voucher: "VOUCHER",
  WireTransfer: "BANK_TRANSFER",
};

function deliveryOf(type: ReceiptType) {
  switch (type.tag) {
    case "Paper":
      return { receiptType: "PAPER", recipient: undefined } as const;
    case "Email":
      return { receiptType: "EMAIL", recipient: type.emailAddress } as const;
    case "Sms":
      return { receiptType: "SMS", recipient: type.phoneNumber } as const;
  }
}

const inOneLine = (text: string): string => text.replace(/\s+/g, " ");

const positionOf = ({ productName, vat, quantity, price, description, discount }: ReceiptItem) => ({
  discountType: discount && (discount.value < 0 ? ("SURCHARGE" as const) : ("DISCOUNT" as const)),
  discountValue: discount && additiveAbs(discount.value),
  discountValueType: discount && ("AMOUNT" as const),
  positionDescription: description === undefined ? undefined : inOneLine(description),
  priceGross: price,
  productName: inOneLine(productName(100)),
  productPLU: undefined,
  quantity,
  returnPack: false,
  unit: "SZT.",
  vatLetter: vat.slice(-1) as TypeOf<typeof VatLetter>,
});

/**
 * A receipt to be issued, whose discounts have been spread over its lines: the register knows no others. `form`: that of
 * the terminal's own printer, for a receipt on paper.
 */
export function wkfReceiptRequest(
  type: ReceiptType,
  form: PaperForm | undefined,
  { items, paymentMethod, total, vatId, footerExtra }: FiscalReceipt,
): PrintReceiptRequestPayload {
  const { orderNumber, info } = footerExtra;
  return {
    ...deliveryOf(type),
    codePage: type.tag === "Paper" ? "cp852" : undefined,
    customerNip: vatId,
    disableReceiptEsc58Response: form !== "esc58",
    disableReceiptEsc80Response: form !== "esc80",
    disableReceiptPdfResponse: true,
    leaveReceiptOpen: false,
    nonFiscalDescription: (orderNumber === undefined ? info : [orderNumber, ...info]).join("\n"),
    paymentMethods: paymentMethod.map(({ id, description, amount }) => ({
      currencyIso: undefined,
      description,
      exchangeRate: undefined,
      paymentMethod: paymentTypes[id],
      paymentNumber: " ",
      paymentValue: amount,
    })),
    receiptPrint: type.tag !== "Paper",
    transactionEndDatePOS: undefined,
    transactionEndTimePOS: undefined,
    transactionNumberPOS: orderNumber,
    transactionPositions: items.map(positionOf),
    valueGrossCheck: total,
  };
}

export const wkfDailyReportRequest = (form: PaperForm): CreateDailyReportRequestPayload => ({
  codePage: "cp852",
  disableReportEsc58Response: form !== "esc58",
  disableReportEsc80Response: form !== "esc80",
  disableReportPdfResponse: true,
  reportPrint: false,
});
