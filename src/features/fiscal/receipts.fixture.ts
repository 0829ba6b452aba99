import { receiptSum } from "../../../sim/printers/fiscalWorks.ts";
import type { FiscalPrintout } from "../../../sim/printers/fiscalMemory.ts";
import { additiveSum, Money, sub } from "../../core/money.ts";
import type { FiscalReceipt, ReceiptDiscountMode } from "../../model/fiscal/fiscalReceipt.ts";
import type { OrderInfo } from "../../model/orders/orderInfo.ts";
import { wholeOrder } from "../../model/orders/wholeOrder.fixture.ts";
import { receiptOfOrder } from "./orderReceipt.ts";
import { itemOf, orderWith, soldOrders } from "./soldOrders.fixture.ts";

// For the tests of all fiscal devices: none refuses any of these receipts, and each prints the orders' sums.

const split = (cashAmount: number, cardAmount: number) => ({
  paymentMethod: "CashAndCard",
  splitPaymentInfo: { tag: "SplitPaymentInfo", cashAmount, cardAmount },
});
const taxedAt = (vatRate: string) => ({ tag: "TextDescription", description: "", vatRate });
const hostileText = (text: string): string =>
  `${text}\x02\x03\t\n\x1c\x1d\x1e\x1f<&"'>#1 🍕 ${"ążśźęćńół ".repeat(12)}`;

const further: readonly { readonly title: string; readonly order: OrderInfo }[] = [
  {
    title: "six VAT classes, and no VAT id",
    order: orderWith({
      total: 60,
      vatId: null,
      paymentMethod: "Card",
      items: [["A", "B", "C", "D", "E", "F"].map((vat) => itemOf({ price: 10, description: taxedAt(`Vat${vat}`) }))],
    }),
  },
  {
    title: "cash and card, with a tip out of the cash",
    order: orderWith({
      total: 105,
      tip: { tag: "Tip", contents: 5 },
      items: [[itemOf({ price: 100 })]],
      ...split(30, 75),
    }),
  },
  {
    title: "paid online",
    order: orderWith({ total: 0.01, paymentMethod: "Online", items: [[itemOf({ price: 0.01 })]] }),
  },
  {
    title: "a line that is discounted twice, by more than it costs",
    order: orderWith({
      total: 7,
      discounts: [{ name: "Regular", description: "", value: 5 }],
      items: [[itemOf({ price: 10, discount: 8 }), itemOf({ price: 10 })]],
    }),
  },
  {
    title: "texts with separators of every device, longer than any takes",
    order: orderWith({
      total: 51.49, // 3 x 15.50 + 7.99 - 1.00 - 3.00 + 1.00
      tip: { tag: "Tip", contents: 1 },
      waiterName: hostileText("Łucja"),
      fulfillmentMethod: {
        ...(wholeOrder["fulfillmentMethod"] as object),
        deliveryZoneName: hostileText("Śródmieście"),
      },
      discounts: [{ name: hostileText("Stały gość"), description: "", value: 3 }],
      items: [
        [
          {
            ...itemOf({ name: hostileText("Żurek"), price: 15.5, quantity: 3, discount: 1 }),
            discounts: [{ name: hostileText("Zniżka"), description: "", value: 1 }],
          },
        ],
      ],
    }),
  },
];

export interface SoldReceipt {
  readonly title: string;
  readonly receipt: (mode: ReceiptDiscountMode) => FiscalReceipt;
  /** What the customer pays, without the tip. */
  readonly due: string;
}
export const soldReceipts: readonly SoldReceipt[] = [...soldOrders, ...further].map(({ title, order }) => {
  const receipt = receiptOfOrder("VatE", order);
  if (!receipt.ok) throw new Error(`${title}: ${receipt.error.join(",")}`);
  const due = order.tip === undefined ? order.total : sub(order.total, order.tip.contents);
  return { title, receipt: receipt.value, due: Money.show(due) };
});

/** The total on paper, what lines and discounts come to, and what was paid: each must be what is due. */
export const sumsOnPaper = (paper: FiscalPrintout | undefined): readonly string[] =>
  paper?.tag === "Receipt" && !paper.isCancelled
    ? [paper.total, receiptSum(paper), additiveSum(paper.payments.map(({ amount }) => amount))].map(Money.show)
    : [];
