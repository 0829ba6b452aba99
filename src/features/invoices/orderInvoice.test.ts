import { expect, test } from "vitest";
import { additiveSum, moneyFromNumber, Money, sub } from "../../core/money.ts";
import type { JsonObject } from "../../core/schema.ts";
import { InvoicePaymentInfo } from "../../model/invoices/invoice.ts";
import type { InvoiceItem, InvoiceServiceType } from "../../model/invoices/invoice.ts";
import type { OrderInfo } from "../../model/orders/orderInfo.ts";
import { itemOf, orderWith, soldOrders } from "../fiscal/soldOrders.fixture.ts";
import { invoiceDiscountItemsFromOrder, invoiceItemsFromOrder, invoicePaymentFromOrder } from "./orderInvoice.ts";

const linesOf = (order: OrderInfo, type: InvoiceServiceType = "ProductNames"): readonly InvoiceItem[] =>
  invoiceItemsFromOrder("VatB", order, type)?.items ?? [];
const sumOf = (list: readonly { readonly value: Money }[]): Money => additiveSum(list.map(({ value }) => value));
const due = ({ total, discounts }: InvoiceItem): Money => sub(total, sumOf(discounts));

test.each(soldOrders)("invoice lines: $title", ({ order, lines, byVatRate }) => {
  const delivery = order.fulfillmentMethod.tag === "Delivery" ? ["Dostawa"] : [];
  const byName = linesOf(order);
  expect(byName.map(({ name }) => name)).toEqual([...lines.map((line) => line.replace(/ \d+ x .*/, "")), ...delivery]);

  const byRate = linesOf(order, "GastroService").slice(0, delivery.length === 0 ? undefined : -1);
  expect(byRate.map((line) => `${line.name} ${line.quantity}`)).toEqual(byRate.map(() => "Usługa gastronomiczna 1"));
  expect(byRate.map((line) => [line.vatRate.slice(-1), Money.show(due(line))])).toEqual(Object.entries(byVatRate));

  const withoutTip = sub(order.total, order.tip?.contents ?? moneyFromNumber(0));
  for (const type of ["ProductNames", "CateringService"] as const) {
    const sum = additiveSum(linesOf(order, type).map(due));
    expect(sub(sum, sumOf(invoiceDiscountItemsFromOrder(order).items))).toBe(withoutTip);
  }
});

test("a service has a line for each VAT class, from A on, with its lines' discounts in their order", () => {
  const line = (name: string, price: number, vatRate: string, discount: number): JsonObject => ({
    ...itemOf({ price, discount, description: { tag: "TextDescription", description: "", vatRate } }),
    discounts: [{ name, description: "", value: discount }],
  });
  const items = [[line("one", 10, "VatB", 1), line("two", 5, "VatA", 0)], [line("three", 2.5, "VatB", 0.5)]];
  const order = orderWith({ items, fulfillmentMethod: { tag: "CourierPickup", deliveryFee: 3 } });
  const name = "Usługa kateringowa";
  const discounts = [
    { name: "one", value: moneyFromNumber(1) },
    { name: "three", value: moneyFromNumber(0.5) },
  ];
  expect(linesOf(order, "CateringService")).toEqual([
    { name, quantity: 1, total: moneyFromNumber(5), vatRate: "VatA", discounts: [] },
    { name, quantity: 1, total: moneyFromNumber(12.5), vatRate: "VatB", discounts },
    { name: "Dostawa", quantity: 1, total: moneyFromNumber(3), vatRate: "VatB", discounts: [] },
  ]);
});

test("names have at most 120 characters, the VAT letter among them", () => {
  const order = orderWith({ items: [[itemOf({ name: "ż".repeat(130), price: 5 })]] });
  expect(linesOf(order)[0]?.name).toBe(`${"ż".repeat(118)}.B`);
});

test("there is no invoice of nothing, nor of what has no VAT class", () => {
  const untaxed = itemOf({ price: 5, description: { tag: "NoDescription" } });
  const free = itemOf({ price: 0 });
  const invoice = (items: readonly JsonObject[], fulfillmentMethod: JsonObject = { tag: "DineIn" }) =>
    invoiceItemsFromOrder("VatB", orderWith({ items: [items], fulfillmentMethod }), "ProductNames");
  expect(invoice([free])).toBeUndefined();
  expect(invoice([itemOf({ price: 5 }), untaxed])).toBeUndefined();
  expect(invoice([free], { tag: "CourierPickup", deliveryFee: 3 })?.items).toHaveLength(1);
});

test.each<readonly [JsonObject, string]>([
  [{ paymentMethod: "Card" }, "Card"],
  [{ paymentMethod: "BankTransfer" }, "BankTransfer"],
  [{ paymentMethod: "Prepaid" }, "Other"],
  [{ paymentMethod: "Offline" }, "Other"],
])("%j is paid by %s", (fields, method) => {
  expect(invoicePaymentFromOrder(orderWith(fields))).toEqual({ tag: "InvoicePayment", method });
});

test("a payment by cash and card names both amounts, zero ones too", () => {
  const split = (splitPaymentInfo: JsonObject | null) =>
    InvoicePaymentInfo.encode(invoicePaymentFromOrder(orderWith({ paymentMethod: "CashAndCard", splitPaymentInfo })));
  const tag = "InvoiceSplitPayment";
  expect(split({ tag: "SplitPaymentInfo", cashAmount: 30, cardAmount: 0 })).toEqual({
    tag,
    amounts: [
      ["Cash", 30],
      ["Card", 0],
    ],
  });
  expect(split(null)).toEqual({ tag, amounts: [] });
});

test("an invoice over 45 and a tip of 5 names payments of 45", () => {
  const order = orderWith({
    total: 50,
    tip: { tag: "Tip", contents: 5 },
    paymentMethod: "CashAndCard",
    splitPaymentInfo: { tag: "SplitPaymentInfo", cashAmount: 20, cardAmount: 30 },
  });
  expect(InvoicePaymentInfo.encode(invoicePaymentFromOrder(order))).toMatchObject({
    amounts: [
      ["Cash", 15],
      ["Card", 30],
    ],
  });
});
