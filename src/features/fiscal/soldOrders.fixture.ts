import { Money } from "../../core/money.ts";
import { unsafeDecode } from "../../core/schema.ts";
import type { Json, JsonObject } from "../../core/schema.ts";
import type { ReceiptItem } from "../../model/fiscal/fiscalReceipt.ts";
import { OrderInfo } from "../../model/orders/orderInfo.ts";
import { wholeOrder } from "../../model/orders/wholeOrder.fixture.ts";

// For tests: orders with the lines that receipts and invoices must have, worked out by hand.

export const orderWith = (fields: JsonObject): OrderInfo => {
  const plain = { discounts: [], fulfillmentMethod: { tag: "Takeaway" }, paymentMethod: "Cash", tip: null };
  const open = { ...plain, invalidation: null, invoiceInfo: null };
  return unsafeDecode(OrderInfo, { ...wholeOrder, ...open, ...fields });
};

interface Sale {
  readonly name?: string;
  readonly quantity?: number;
  readonly price: number;
  /** Of the whole line. */
  readonly discount?: number;
  readonly description?: JsonObject;
}
const product = (vatRate: Json, more: JsonObject = {}): JsonObject => ({
  tag: "ProductDescription",
  modifiers: [],
  parameters: [],
  productParts: [],
  vatRate,
  ...more,
});
export function itemOf({ name = "Pizza", quantity = 1, price, discount = 0, description }: Sale): JsonObject {
  return {
    name,
    quantity,
    description: description ?? product("VatB"),
    unitPrice: price,
    subtotal: quantity * price,
    discounts: discount === 0 ? [] : [{ name: "Promo", description: "", value: discount }],
    totalDiscount: discount,
    total: quantity * price - discount,
    role: "Main",
  };
}
const part = (name: string, value: number, vatRate: Json, modifiers: readonly Json[] = []): JsonObject => ({
  product: name,
  value,
  vatRate,
  modifiers,
  parameters: [],
});
const named = (names: readonly string[]): Json => names.map((name) => ({ modifierItem: name, quantity: 1, value: 1 }));
const extra = (
  value: number,
  vatRate: Json,
  added: readonly string[],
  removed: readonly string[] = [],
): JsonObject => ({
  modifier: "Extras",
  addedItems: named(added),
  includedItems: [],
  removedItems: named(removed),
  value,
  vatRate: vatRate === null ? { tag: "IncludedInProduct" } : { tag: "Separate", contents: vatRate },
});

/** A line as the tables below have it: "Soup.B 2 x 10.00 = 20.00 - 1.50 Promo". */
export const showLine = ({ productName, quantity, price, total, discount }: ReceiptItem): string =>
  `${productName(120)} ${quantity} x ${Money.show(price)} = ${Money.show(total)}` +
  (discount ? ` - ${Money.show(discount.value)} ${discount.name}` : "");

interface SoldOrder {
  readonly title: string;
  readonly order: OrderInfo;
  readonly lines: readonly string[];
  /** What a customer pays at each VAT class, before the order's own discounts and without delivery. */
  readonly byVatRate: { readonly [letter: string]: string };
}
const mixedDish = product("VatA", {
  modifiers: [extra(2, "VatC", ["Cheese", "Bacon"], ["Onion"]), extra(1, null, ["Basil"])],
  productParts: [part("Dough", 12, "VatA"), part("Cola", 5, "VatB", [extra(0, "VatB", ["Ice"])])],
});
const meal = (...parts: readonly Json[]): JsonObject => product(null, { productParts: parts });

export const soldOrders: readonly SoldOrder[] = [
  {
    title: "parts and extras with a VAT class of their own",
    order: orderWith({ total: 40, items: [[itemOf({ price: 20, quantity: 2, description: mixedDish })]] }),
    lines: ["Pizza.A 2 x 13.00 = 26.00", "Cola.B 2 x 5.00 = 10.00", "+Cheese,Bacon-Onion.C 2 x 2.00 = 4.00"],
    byVatRate: { A: "26.00", B: "10.00", C: "4.00" },
  },
  {
    title: "the same with a discount",
    order: orderWith({ total: 36, items: [[itemOf({ price: 20, quantity: 2, description: mixedDish, discount: 4 })]] }),
    lines: [
      "Pizza.A 2 x 13.00 = 26.00 - 2.60 Promo",
      "Cola.B 2 x 5.00 = 10.00 - 1.00 Promo",
      "+Cheese,Bacon-Onion.C 2 x 2.00 = 4.00 - 0.40 Promo",
    ],
    byVatRate: { A: "23.40", B: "9.00", C: "3.60" },
  },
  {
    title: "a share of half a hundredth, rounded to the even one", // 0.25 x 10 / 20 = 0.125
    order: orderWith({
      total: 19.75,
      items: [
        [
          itemOf({
            price: 20,
            discount: 0.25,
            description: product("VatA", { modifiers: [extra(10, "VatB", ["Wine"])] }),
          }),
        ],
      ],
    }),
    lines: ["Pizza.A 1 x 10.00 = 10.00 - 0.13 Promo", "+Wine.B 1 x 10.00 = 10.00 - 0.12 Promo"],
    byVatRate: { A: "9.87", B: "9.88" },
  },
  {
    title: "a meal that is all parts: the last one that costs something takes the odd hundredth",
    order: orderWith({
      total: 29,
      items: [
        [
          itemOf({
            price: 30,
            discount: 1,
            description: meal(
              part("Burger", 10, "VatA"),
              part("Fries", 10, "VatB"),
              part("Cola", 10, "VatC"),
              part("Dip", 0, "VatD"),
            ),
          }),
        ],
      ],
    }),
    lines: [
      "Burger.A 1 x 10.00 = 10.00 - 0.33 Promo",
      "Fries.B 1 x 10.00 = 10.00 - 0.33 Promo",
      "Cola.C 1 x 10.00 = 10.00 - 0.34 Promo",
    ],
    byVatRate: { A: "9.67", B: "9.67", C: "9.66" },
  },
  {
    title: "free lines, also one without a VAT class, and one that is free by its discount",
    order: orderWith({
      total: 12.5,
      items: [
        [
          itemOf({ price: 12.5 }),
          itemOf({ price: 0, description: { tag: "FreebieDescription", freebie: "Dip", vatRate: "VatC" } }),
        ],
        [itemOf({ price: 0, description: { tag: "NoDescription" } }), itemOf({ name: "Soup", price: 8, discount: 8 })],
      ],
    }),
    lines: ["Pizza.B 1 x 12.50 = 12.50", "Soup.B 1 x 8.00 = 8.00 - 8.00 Promo"],
    byVatRate: { B: "12.50" },
  },
  {
    title: "a credit for what was left out, at a VAT class of its own",
    order: orderWith({
      total: 56,
      items: [
        [
          itemOf({
            price: 28,
            quantity: 2,
            description: product("VatA", { modifiers: [extra(-2, "VatB", [], ["Cheese"])] }),
          }),
        ],
      ],
    }),
    lines: ["Pizza.A 2 x 28.00 = 56.00"],
    byVatRate: { A: "56.00" },
  },
  {
    title: "a credit that is more than the first part costs",
    order: orderWith({
      total: 3.9,
      items: [
        [
          itemOf({
            price: 4,
            discount: 0.1,
            description: meal(part("Bread", 1, "VatA"), part("Soup", 5, "VatB", [extra(-2, "VatC", [], ["Meat"])])),
          }),
        ],
      ],
    }),
    lines: ["Soup.B 1 x 4.00 = 4.00 - 0.10 Promo"],
    byVatRate: { B: "3.90" },
  },
  {
    title: "a surcharge, and discounts of the whole order, one of them zero",
    order: orderWith({
      total: 96.98, // 3 x 33.33 + 1.50 - 4.51
      discounts: [
        { name: "Regular", description: "", value: 4.51 },
        { name: "Coupon", description: "", value: 0 },
      ],
      items: [[itemOf({ price: 33.33, quantity: 3, discount: -1.5 })]],
    }),
    lines: ["Pizza.B 3 x 33.33 = 99.99 - -1.50 Promo"],
    byVatRate: { B: "101.49" },
  },
  {
    title: "a delivery and a tip",
    order: orderWith({
      total: 42.99, // 30 + 7.99 + 5
      tip: { tag: "Tip", contents: 5 },
      fulfillmentMethod: wholeOrder["fulfillmentMethod"]!,
      items: [[itemOf({ price: 30, description: { tag: "TextDescription", description: "", vatRate: "VatA" } })]],
    }),
    lines: ["Pizza.A 1 x 30.00 = 30.00"],
    byVatRate: { A: "30.00" },
  },
];
