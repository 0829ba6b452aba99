import { additiveSum, Money, sub } from "../../core/money.ts";
import { array, optional, compareValues, string } from "../../core/schema.ts";
import { DiscountInfo, ItemDescription, ItemRole } from "./item.ts";
import type { ItemInfo } from "./item.ts";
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

const Note = optional(string);
const Discounts = array(DiscountInfo);

/** Orders lines for the change printouts; 0 means that two lines are the same item. */
const compareItems = (a: ItemInfo, b: ItemInfo): number =>
  ItemRole.compare(a.role, b.role) ||
  compareValues(a.name, b.name) ||
  Note.compare(a.note, b.note) ||
  ItemDescription.compare(a.description, b.description) ||
  Money.compare(a.unitPrice, b.unitPrice) ||
  Discounts.compare(a.discounts, b.discounts) ||
  Money.compare(a.totalDiscount, b.totalDiscount);

const less = (line: ItemInfo, taken: ItemInfo): ItemInfo => ({
  ...line,
  quantity: line.quantity - taken.quantity,
  subtotal: sub(line.subtotal, taken.subtotal),
  total: sub(line.total, taken.total),
});

/** Takes one line from the first lines that are the same item, until its quantity is used up. */
function subtractItem(from: Lines, taken: ItemInfo): Lines {
  let left: ItemInfo | undefined = taken;
  return from.flatMap((line) => {
    if (left === undefined || compareItems(line, left) !== 0) return [line];
    const took: ItemInfo = left;
    left = took.quantity > line.quantity ? less(took, line) : undefined;
    return took.quantity >= line.quantity ? [] : [less(line, took)];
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
  subtotal: additiveSum(lines.map(({ subtotal }) => subtotal)),
  total: additiveSum(lines.map(({ total }) => total)),
  totalDiscount: additiveSum(lines.map(({ totalDiscount }) => totalDiscount)),
});

/** The lines sorted, each item once. */
function groupItems(lines: Lines): Lines {
  const runs: [ItemInfo, ...ItemInfo[]][] = [];
  for (const line of [...lines].sort(compareItems)) {
    const run = runs.at(-1);
    if (run !== undefined && compareItems(run[0], line) === 0) run.push(line);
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
