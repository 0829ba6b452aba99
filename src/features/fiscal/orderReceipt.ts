import { noMoney } from "../../core/money.ts";
import type { Validated } from "../../form/converters.ts";
import { formatMoneyWithCode } from "../../i18n/currency.ts";
import { translateText } from "../../i18n/texts.ts";
import type {
  FiscalReceipt,
  ReceiptDiscountMode,
  ReceiptItem,
  ReceiptPaymentKind,
} from "../../model/fiscal/fiscalReceipt.ts";
import { buyerVatId } from "../../model/invoices/vatIdRules.ts";
import type { VatRate } from "../../model/menu/vocabulary.ts";
import { receiptObstacle } from "../../model/orders/changeObstacles.ts";
import type { OrderInfo } from "../../model/orders/orderInfo.ts";
import { orderDeliveryPrice, soldTotal, splitPaymentOfSale } from "../../model/orders/orderQuestions.ts";
import type { PaymentMethod } from "../../model/orders/payment.ts";
import { genericFailure, Refusal } from "../../printers/outcome.ts";
import { isSold, prepareReceipt } from "./receipt.ts";
import { fiscalItemNameWithVat, receiptLinesOfOrder } from "./receiptLines.ts";

type Payment = FiscalReceipt["paymentMethod"][number];

const wholePayments: {
  readonly [M in Exclude<PaymentMethod, "CashAndCard">]: readonly [ReceiptPaymentKind, description?: string];
} = {
  Cash: ["Cash"],
  Card: ["Card"],
  Online: ["Other", "Online (Korvane)"],
  Prepaid: ["Other", "Zapłacono"],
  Offline: ["Other"],
  BankTransfer: ["WireTransfer"],
};

function paymentsOf(order: OrderInfo): readonly Payment[] {
  if (order.paymentMethod !== "CashAndCard") {
    const [id, description] = wholePayments[order.paymentMethod];
    return [{ id, description, amount: soldTotal(order) }];
  }
  const { cardAmount = noMoney, cashAmount = noMoney } = splitPaymentOfSale(order) ?? {};
  const payments: readonly Payment[] = [
    { id: "Cash", description: undefined, amount: cashAmount },
    { id: "Card", description: undefined, amount: cardAmount },
  ];
  return payments.filter(({ amount }) => amount > 0);
}

function deliveryLine(vat: VatRate, order: OrderInfo): readonly ReceiptItem[] {
  const { fulfillmentMethod } = order;
  const price = orderDeliveryPrice(order);
  if (price === undefined) return [];
  return [
    {
      productName: fiscalItemNameWithVat("Dostawa", vat),
      vat,
      quantity: 1,
      price,
      total: price,
      description: fulfillmentMethod.tag === "Delivery" ? fulfillmentMethod.deliveryZoneName : undefined,
      discount: undefined,
    },
  ];
}

/** The shortest line below a receipt would cut the amount of a long one, into another amount: that gets its own. */
function tipLines({ currency, tip, waiterName }: OrderInfo): readonly string[] {
  if (!tip || tip.contents === 0) return [];
  const whose = [translateText("_core_types.order.attributes.tip"), waiterName].filter(Boolean).join(" ");
  const amount = formatMoneyWithCode(currency, tip.contents);
  const line = `${whose} ${amount}`;
  return line.length > 30 ? [whose, amount] : [line];
}

/** The receipt of an order, checked. What stands below it tells of the tip. */
export function receiptOfOrder(
  deliveryVatRate: VatRate,
  order: OrderInfo,
): Validated<(mode: ReceiptDiscountMode) => FiscalReceipt> {
  const lines = receiptLinesOfOrder(order);
  if (!lines.ok) return lines;
  return prepareReceipt({
    items: [...lines.value.filter(isSold), ...deliveryLine(deliveryVatRate, order)],
    // A discount of nothing is refused too.
    discounts: order.discounts.flatMap(({ name, value }) => (value === 0 ? [] : [{ name, value }])),
    total: soldTotal(order),
    paymentMethod: paymentsOf(order),
    vatId: buyerVatId(order.vatId),
    footerExtra: {
      orderNumber: `Korvane ${order.id}`,
      info: tipLines(order),
    },
  });
}

/** An order's receipt for the printer, which refuses where there can be none any more. */
export function currentReceipt(deliveryVatRate: VatRate, order: OrderInfo, mode: ReceiptDiscountMode): FiscalReceipt {
  const receipt = receiptOfOrder(deliveryVatRate, order);
  const refusal = (text: string): Refusal => new Refusal(genericFailure(text));
  if (!receipt.ok) throw refusal(receipt.error.join(","));
  const obstacle = receiptObstacle(order);
  if (obstacle) throw refusal(translateText(obstacle));
  return receipt.value(mode);
}
