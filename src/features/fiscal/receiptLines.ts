import { add, additiveSum, scaleMoney, sub, noMoney } from "../../core/money.ts";
import type { Money } from "../../core/money.ts";
import type { Validated } from "../../form/converters.ts";
import { translateWith } from "../../i18n/texts.ts";
import type { ReceiptItem } from "../../model/fiscal/fiscalReceipt.ts";
import type { VatRate } from "../../model/menu/vocabulary.ts";
import type { ItemInfo, ModifierDescription, ModifierItemDescription } from "../../model/orders/item.ts";
import { orderLines } from "../../model/orders/orderInfo.ts";
import type { OrderInfo } from "../../model/orders/orderInfo.ts";
import { firstCharacters } from "../../printers/bytes.ts";
import { receiptItem, withoutNegatives } from "./receipt.ts";

/** The name as receipts and invoices have it: cut to their limit, with the VAT letter always at its end. */
export const fiscalItemNameWithVat =
  (name: string, vat: VatRate): ReceiptItem["productName"] =>
  (maxLength) =>
    `${firstCharacters(Math.max(0, maxLength - 2), name)}.${vat.slice(-1)}`;

/** A piece of an order's line that is taxed by itself. */
interface Share {
  readonly name: string;
  readonly vat: VatRate;
  readonly price: Money;
}

function modifierShare({ addedItems, removedItems, value, vatRate }: ModifierDescription): readonly Share[] {
  if (vatRate.tag === "IncludedInProduct") return [];
  const named = (sign: string, items: readonly ModifierItemDescription[]): string =>
    items.length === 0 ? "" : sign + items.map(({ modifierItem }) => modifierItem).join(",");
  return [{ name: named("+", addedItems) + named("-", removedItems), vat: vatRate.contents, price: value }];
}

/** The parts and extras that don't share the VAT class of their product. */
function extraShares({ description }: ItemInfo): readonly Share[] {
  if (description.tag !== "ProductDescription") return [];
  const { modifiers, productParts, vatRate } = description;
  const parts = productParts.flatMap(({ product, value, vatRate: own }) =>
    own === undefined || own === vatRate ? [] : [{ name: product, vat: own, price: value }],
  );
  return [...parts, ...[...modifiers, ...productParts.flatMap((part) => part.modifiers)].flatMap(modifierShare)];
}

const sumOfPrices = (shares: readonly Share[]): Money => additiveSum(shares.map(({ price }) => price));

/** A credit, as for an ingredient left out, lowers the other shares. */
function withoutCredits(shares: readonly Share[]): readonly Share[] {
  const prices = withoutNegatives(shares.map(({ price }) => price));
  return shares.map((share, i) => ({ ...share, price: prices[i]! }));
}

/** The amounts, with what they lack to their sum given to one of them. */
const addingUpTo = (sum: Money, amounts: readonly Money[], balancing: number): readonly Money[] =>
  amounts.map((amount, i) => (i === balancing ? add(amount, sub(sum, additiveSum(amounts))) : amount));

/**
 * The lines that an order's line has on receipts and invoices, one for each share that costs something. Together they have
 * its price and discount to the hundredth: what rounding leaves over goes to the product's own line, or else the last one.
 */
function receiptLinesOfOrderItem(item: ItemInfo): Validated<readonly ReceiptItem[]> {
  const { name, description, quantity, subtotal, totalDiscount } = item;
  const extras = extraShares(item);
  const ownPrice = sub(item.unitPrice, sumOfPrices(extras));
  const vat = description.tag === "NoDescription" ? undefined : description.vatRate;
  if (ownPrice !== 0 && vat === undefined) {
    return { ok: false, error: [translateWith("printReceipt.noVatForItem", { product: name })] };
  }
  const own = vat === undefined ? [] : [{ name, vat, price: ownPrice }];
  const shares = withoutCredits([...own, ...extras]);
  const sold = shares.filter(({ price }) => price > 0);
  const balancing = own.length > 0 && sold[0] === shares[0] ? 0 : sold.length - 1;
  const prices = sold.map(({ price }) => scaleMoney(quantity, price));
  const totals = addingUpTo(subtotal, prices, balancing);
  const shareOfDiscount = (total: Money): Money =>
    subtotal === 0 ? noMoney : scaleMoney(total / subtotal, totalDiscount);
  const discounts = addingUpTo(totalDiscount, totals.map(shareOfDiscount), balancing);
  const discountName = item.discounts.map((discount) => discount.name).join(", ");

  const lines: ReceiptItem[] = [];
  for (const [i, share] of sold.entries()) {
    const line = receiptItem({
      productName: fiscalItemNameWithVat(share.name, share.vat),
      vat: share.vat,
      quantity,
      price: share.price,
      total: totals[i]!,
      description: undefined,
      discount: discounts[i] === 0 ? undefined : { name: discountName, value: discounts[i]! },
    });
    if (!line.ok) return line;
    lines.push(line.value);
  }
  return { ok: true, value: lines };
}

/** The same for all lines of an order; the first one that can't be sold fails them all. */
export function receiptLinesOfOrder(order: OrderInfo): Validated<readonly ReceiptItem[]> {
  const lines: ReceiptItem[] = [];
  for (const item of orderLines(order)) {
    const own = receiptLinesOfOrderItem(item);
    if (!own.ok) return own;
    lines.push(...own.value);
  }
  return { ok: true, value: lines };
}
