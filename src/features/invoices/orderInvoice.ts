import { additiveSum } from "../../core/money.ts";
import { SortedMap } from "../../core/sortedMap.ts";
import { translateText } from "../../i18n/texts.ts";
import type { ReceiptItem } from "../../model/fiscal/fiscalReceipt.ts";
import { InvoicePaymentMethod } from "../../model/invoices/invoice.ts";
import type {
  InvoiceDiscountItems,
  InvoiceItem,
  InvoiceItems,
  InvoicePaymentInfo,
  InvoiceServiceType,
} from "../../model/invoices/invoice.ts";
import { VatRate } from "../../model/menu/vocabulary.ts";
import type { OrderInfo } from "../../model/orders/orderInfo.ts";
import { orderDeliveryPrice, splitPaymentOfSale } from "../../model/orders/orderQuestions.ts";
import { receiptLinesOfOrder } from "../fiscal/receiptLines.ts";

// What the invoice of an order says of it. Names on invoices are Polish everywhere.

export function invoiceServiceTypeLabel(type: InvoiceServiceType): string {
  switch (type) {
    case "ProductNames":
      return translateText("print.invoice.serviceNames.productNames");
    case "CateringService":
      return "Usługa kateringowa";
    case "GastroService":
      return "Usługa gastronomiczna";
  }
}

const discountsOf = (lines: readonly ReceiptItem[]): InvoiceItem["discounts"] =>
  lines.flatMap(({ discount }) => discount ?? []);

const invoiceLineOfReceiptLine = (line: ReceiptItem): InvoiceItem => ({
  name: line.productName(120),
  quantity: line.quantity,
  total: line.total,
  vatRate: line.vat,
  discounts: discountsOf([line]),
});

/** One line for each VAT class, all of that name. */
const invoiceLinesByVatRate = (name: string, lines: readonly ReceiptItem[]): readonly InvoiceItem[] =>
  [...new Set(lines.map(({ vat }) => vat))].sort(VatRate.compare).map((vatRate) => {
    const taxedAlike = lines.filter(({ vat }) => vat === vatRate);
    const total = additiveSum(taxedAlike.map((line) => line.total));
    return { name, quantity: 1, total, vatRate, discounts: discountsOf(taxedAlike) };
  });

function deliveryInvoiceLine(vatRate: VatRate, order: OrderInfo): readonly InvoiceItem[] {
  const total = orderDeliveryPrice(order);
  return total === undefined ? [] : [{ name: "Dostawa", quantity: 1, total, vatRate, discounts: [] }];
}

/** The lines as the order's receipt would have them; undefined when there are none, or when it can't have them. */
export function invoiceItemsFromOrder(
  deliveryVatRate: VatRate,
  order: OrderInfo,
  serviceType: InvoiceServiceType,
): InvoiceItems | undefined {
  const lines = receiptLinesOfOrder(order);
  if (!lines.ok) return undefined;
  const [first, ...others] = [
    ...(serviceType === "ProductNames"
      ? lines.value.map(invoiceLineOfReceiptLine)
      : invoiceLinesByVatRate(invoiceServiceTypeLabel(serviceType), lines.value)),
    ...deliveryInvoiceLine(deliveryVatRate, order),
  ];
  return first && { items: [first, ...others], serviceType };
}

/** The discounts of the whole order; those of its lines stand in the invoice's lines. */
export const invoiceDiscountItemsFromOrder = ({ discounts }: OrderInfo): InvoiceDiscountItems => ({
  items: discounts.map(({ name, value }) => ({ name, value })),
});

export function invoicePaymentFromOrder(order: OrderInfo): InvoicePaymentInfo {
  const { paymentMethod } = order;
  const split = splitPaymentOfSale(order);
  switch (paymentMethod) {
    case "Cash":
    case "Online":
    case "Card":
    case "BankTransfer":
      return { tag: "InvoicePayment", method: paymentMethod };
    case "Prepaid":
    case "Offline":
      return { tag: "InvoicePayment", method: "Other" };
    case "CashAndCard":
      return {
        tag: "InvoiceSplitPayment",
        amounts: new SortedMap(
          InvoicePaymentMethod,
          split && [
            ["Cash", split.cashAmount],
            ["Card", split.cardAmount],
          ],
        ),
      };
  }
}

/** All that an invoice takes from its order; undefined for one that can't have an invoice. */
export function invoiceOfOrder(deliveryVatRate: VatRate, order: OrderInfo, serviceType: InvoiceServiceType) {
  const items = invoiceItemsFromOrder(deliveryVatRate, order, serviceType);
  return (
    items && {
      discountItems: invoiceDiscountItemsFromOrder(order),
      items,
      orderId: order.id,
      payment: invoicePaymentFromOrder(order),
      paymentMethod: "Other" as const,
    }
  );
}
