import { additiveSum, noMoney, scaleMoney } from "../../core/money.ts";
import type { Money } from "../../core/money.ts";
import { optional, compareValues, string } from "../../core/schema.ts";
import { ItemDescription, ItemRole } from "./item.ts";
import type { ItemInfo, ModifierDescription } from "./item.ts";
import { orderLines } from "./orderInfo.ts";
import type { OrderInfo } from "./orderInfo.ts";

type Lines = readonly ItemInfo[];

export interface ItemsDiff {
  readonly addedItems: Lines;
  readonly removedItems: Lines;
}
interface OrderVersions {
  /** Absent for a new order. */
  readonly previous: OrderInfo | undefined;
  readonly current: OrderInfo;
}

const priceless = <T extends { readonly value: Money }>(priced: T): T => ({ ...priced, value: noMoney });
const modifierAsCooked = (modifier: ModifierDescription): ModifierDescription => ({
  ...priceless(modifier),
  addedItems: modifier.addedItems.map(priceless),
  includedItems: modifier.includedItems.map(priceless),
  removedItems: modifier.removedItems.map(priceless),
  vatRate: { tag: "IncludedInProduct" },
});
function asCooked(description: ItemDescription): ItemDescription {
  if (description.tag === "NoDescription") return description;
  if (description.tag !== "ProductDescription") return { ...description, vatRate: undefined };
  const { modifiers, productParts } = description;
  return {
    ...description,
    modifiers: modifiers.map(modifierAsCooked),
    productParts: productParts.map((part) => ({
      ...priceless(part),
      modifiers: part.modifiers.map(modifierAsCooked),
      vatRate: undefined,
    })),
    vatRate: undefined,
  };
}

const Note = optional(string);

/**
 * Orders lines for the change printouts; 0 means that two lines are the same dish. What it costs doesn't count: the kitchen
 * would cook it again whenever the menu's prices or the order's discounts have changed.
 */
const compareItems = (a: ItemInfo, b: ItemInfo): number =>
  ItemRole.compare(a.role, b.role) ||
  compareValues(a.name, b.name) ||
  Note.compare(a.note, b.note) ||
  ItemDescription.compare(asCooked(a.description), asCooked(b.description));
export const isSameDish = (a: ItemInfo, b: ItemInfo): boolean => compareItems(a, b) === 0;

/** So many of a line's units, with their share of its amounts. */
function unitsOf(line: ItemInfo, quantity: number): ItemInfo {
  const share = (amount: Money): Money => scaleMoney(quantity / line.quantity, amount);
  return {
    ...line,
    quantity,
    discounts: line.discounts.map((discount) => ({ ...discount, value: share(discount.value) })),
    subtotal: share(line.subtotal),
    total: share(line.total),
    totalDiscount: share(line.totalDiscount),
  };
}

/** Takes one line from the first lines that are the same dish, until its quantity is used up. */
function subtractItem(from: Lines, taken: ItemInfo): Lines {
  let left: number | undefined = taken.quantity;
  return from.flatMap((line) => {
    if (left === undefined || !isSameDish(line, taken)) return [line];
    const took = left;
    left = took > line.quantity ? took - line.quantity : undefined;
    return took >= line.quantity ? [] : [unitsOf(line, line.quantity - took)];
  });
}

/** What is left of the lines once the taken ones are gone, in the lines' order. */
export const subtractItems = (from: Lines, taken: Lines): Lines => taken.reduceRight(subtractItem, from);

export const itemsDiff = (versions: { readonly previousItems: Lines; readonly currentItems: Lines }): ItemsDiff => ({
  addedItems: subtractItems(versions.currentItems, versions.previousItems),
  removedItems: subtractItems(versions.previousItems, versions.currentItems),
});

const merge = (lines: readonly [ItemInfo, ...ItemInfo[]]): ItemInfo => ({
  ...lines[0],
  quantity: lines.reduce((sum, { quantity }) => sum + quantity, 0),
  discounts: lines.flatMap(({ discounts }) => discounts),
  subtotal: additiveSum(lines.map(({ subtotal }) => subtotal)),
  total: additiveSum(lines.map(({ total }) => total)),
  totalDiscount: additiveSum(lines.map(({ totalDiscount }) => totalDiscount)),
});

/** The lines sorted, each dish once. */
function groupItems(lines: Lines): Lines {
  const runs: [ItemInfo, ...ItemInfo[]][] = [];
  for (const line of [...lines].sort(compareItems)) {
    const run = runs.at(-1);
    if (run !== undefined && isSameDish(run[0], line)) run.push(line);
    else runs.push([line]);
  }
  return runs.map(merge);
}

/** What changed between two versions of an order. Cancelling it removes every line. */
export function orderItemsDiff({ previous, current }: OrderVersions): ItemsDiff {
  const isCancelled = previous !== undefined && current.invalidation !== undefined;
  return itemsDiff({
    previousItems: previous === undefined ? [] : groupItems(orderLines(previous)),
    currentItems: isCancelled ? [] : groupItems(orderLines(current)),
  });
}

/** The same line by line; a cancelled order keeps its lines. */
export const orderItemsDiffUngrouped = ({ previous, current }: OrderVersions): ItemsDiff =>
  itemsDiff({
    previousItems: previous === undefined ? [] : orderLines(previous),
    currentItems: orderLines(current),
  });
