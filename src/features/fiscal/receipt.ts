import { add, additiveSum, Money, moneyFromHundredths, scaleMoney, sub, noMoney } from "../../core/money.ts";
import type { Validated } from "../../form/converters.ts";
import type { FiscalReceipt, ReceiptDiscountMode, ReceiptItem } from "../../model/fiscal/fiscalReceipt.ts";

const sumOf = (list: readonly { readonly value: Money }[]): Money => additiveSum(list.map(({ value }) => value));

/** A line as devices accept it: they multiply for themselves. */
export const receiptItem = (item: ReceiptItem): Validated<ReceiptItem> =>
  item.total === scaleMoney(item.quantity, item.price)
    ? { ok: true, value: item }
    : { ok: false, error: ["Item's total must match item quantity and price"] };

/** Devices refuse a line that its discount makes free. */
export const isSold = ({ total, discount }: ReceiptItem): boolean => total !== discount?.value;

/** What the lines and discounts come to. */
export const itemsAndDiscountsSum = ({ items, discounts }: Pick<FiscalReceipt, "items" | "discounts">): Money =>
  sub(additiveSum(items.map(({ total, discount }) => sub(total, discount?.value ?? noMoney))), sumOf(discounts));

/** Nothing is sold below zero: what an amount lacks to it comes out of the others, from the first on. */
export function withoutNegatives(amounts: readonly Money[]): readonly Money[] {
  let missing = additiveSum(amounts.filter((amount) => amount < 0));
  return amounts.map((amount) => {
    const left = amount > 0 ? add(amount, missing) : missing;
    missing = left < 0 ? left : noMoney;
    return left > 0 ? left : noMoney;
  });
}

/** Why no device would take the receipt. In Polish, like all that fiscal devices say. */
function refusalOf(receipt: FiscalReceipt): string | undefined {
  const { items, paymentMethod, total } = receipt;
  const sum = `suma paragonu ${Money.show(total)}`;
  if (total <= 0) return `${sum} nie jest dodatnia`;
  const due = itemsAndDiscountsSum(receipt);
  if (total !== due) return `${sum} nie pokrywa się z sumą pozycji i zniżek ${Money.show(due)}`;
  const paid = additiveSum(paymentMethod.map(({ amount }) => amount));
  if (total !== paid) return `${sum} nie pokrywa sie z sumą płatności ${Money.show(paid)}`;
  if (items.length > 500) return `liczba pozycji ${items.length} jest większa niż 500`;
  return undefined;
}

/**
 * Spreads the receipt's own discounts over its lines by their totals; odd hundredths go to the first lines. What is more than a
 * line costs goes to the others.
 */
function distributeDiscounts(receipt: FiscalReceipt): FiscalReceipt {
  const { items } = receipt;
  const discount = sumOf(receipt.discounts);
  const whole = additiveSum(items.map(({ total }) => total));
  const shares = items.map(({ total }) => (whole === 0 ? noMoney : scaleMoney(total / whole, discount)));
  const rest = sub(discount, additiveSum(shares));
  const left = items.map(({ total, discount: own }, i) => {
    const share = add(shares[i]!, moneyFromHundredths(Math.ceil((rest - i) / items.length)));
    return sub(total, add(own?.value ?? noMoney, share));
  });
  const due = withoutNegatives(left);
  return {
    ...receipt,
    discounts: [],
    items: items
      .map((item, i) => ({
        ...item,
        discount: { name: item.discount?.name ?? "-", value: sub(item.total, due[i]!) },
      }))
      .filter(isSold),
  };
}

/** Checks the receipt, and then gives it in the form that a device wants. */
export function prepareReceipt(receipt: FiscalReceipt): Validated<(mode: ReceiptDiscountMode) => FiscalReceipt> {
  const refusal = refusalOf(receipt);
  if (refusal !== undefined) return { ok: false, error: [`Nie można zafiskalizować: ${refusal}`] };
  return { ok: true, value: (mode) => (mode === "KeepReceiptDiscounts" ? receipt : distributeDiscounts(receipt)) };
}
