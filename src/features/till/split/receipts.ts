import { equal } from "../../../core/schema.ts";
import { generateUUID } from "../../../core/uuid.ts";
import type { UUID } from "../../../core/uuid.ts";
import type { StoredCartItem } from "../../../model/checkout/cartState.ts";
import { CartLineId } from "../../../model/menu/cartKeys.ts";

// An order while it is being split: which dishes go onto which receipt.

/** A line of a receipt. Whatever changes its quantity makes it anew: collapsed, with nothing chosen. */
export interface SplitItem {
  readonly productItem: StoredCartItem;
  /** For each unit, whether it is chosen. */
  readonly elements: readonly boolean[];
  /** Whether the units are shown one by one. */
  readonly expanded: boolean;
}
const makeSplitItem = (productItem: StoredCartItem): SplitItem => ({
  productItem,
  elements: Array.from({ length: productItem.quantity }, () => false),
  expanded: false,
});

export type SplitReceiptId = "SourceOrder" | `DestinationOrder.${number}`;
export interface SplitReceipt {
  readonly id: SplitReceiptId;
  readonly items: readonly SplitItem[];
}
interface NewReceipt extends SplitReceipt {
  /** By it the receipt is known again, however often it is sent. */
  readonly number: UUID;
}
export interface SplitReceipts {
  /** What the order keeps. */
  readonly source: SplitReceipt;
  /** The newest first. */
  readonly destinations: readonly NewReceipt[];
  /** Of a destination: none is given twice. */
  readonly nextId: number;
}

export const splitReceipts = (cart: readonly StoredCartItem[]): SplitReceipts =>
  addReceipt({ source: { id: "SourceOrder", items: cart.map(makeSplitItem) }, destinations: [], nextId: 0 });

export const receiptOf = ({ source, destinations }: SplitReceipts, id: SplitReceiptId): SplitReceipt | undefined =>
  [source, ...destinations].find((receipt) => receipt.id === id);

function changeReceipts(
  { source, destinations, nextId }: SplitReceipts,
  change: (receipt: SplitReceipt) => readonly SplitItem[],
): SplitReceipts {
  const changed = <R extends SplitReceipt>(receipt: R): R => ({ ...receipt, items: change(receipt) });
  return { source: changed(source), destinations: destinations.map(changed), nextId };
}

export const addReceipt = ({ source, destinations, nextId }: SplitReceipts): SplitReceipts => ({
  source,
  destinations: [{ id: `DestinationOrder.${nextId}`, items: [], number: generateUUID() }, ...destinations],
  nextId: nextId + 1,
});

/** Takes a destination away; its dishes go back to the order. */
export function removeReceipt(receipts: SplitReceipts, id: SplitReceiptId): SplitReceipts {
  const { source, destinations } = receipts;
  const removed = destinations.filter((receipt) => receipt.id === id);
  return {
    ...receipts,
    source: { ...source, items: [source, ...removed].flatMap(({ items }) => items) },
    destinations: destinations.filter((receipt) => receipt.id !== id),
  };
}

// Choosing

export const isChosen = ({ elements }: SplitItem): boolean => elements.includes(true);
export const isPartlyChosen = ({ elements }: SplitItem): boolean => elements.includes(true) && elements.includes(false);
export const chooseAll = (item: SplitItem, chosen: boolean): SplitItem => ({
  ...item,
  elements: item.elements.map(() => chosen),
});
export const chooseUnit = (item: SplitItem, unit: number, chosen: boolean): SplitItem => ({
  ...item,
  elements: item.elements.map((before, i) => (i === unit ? chosen : before)),
});

export const changeItem = (
  receipts: SplitReceipts,
  { id, index }: { readonly id: SplitReceiptId; readonly index: number },
  change: (item: SplitItem) => SplitItem,
): SplitReceipts =>
  changeReceipts(receipts, (receipt) =>
    receipt.id === id ? receipt.items.map((item, i) => (i === index ? change(item) : item)) : receipt.items,
  );

/** Puts other lines in the place of each, on the same receipt and chosen as it was. */
export const replaceLines = (
  receipts: SplitReceipts,
  replace: (line: StoredCartItem) => readonly StoredCartItem[],
): SplitReceipts =>
  changeReceipts(receipts, ({ items }) =>
    items.flatMap((item) => replace(item.productItem).map((productItem) => ({ ...item, productItem }))),
  );

// Moving

/** Something is chosen that another receipt has. */
export const canMoveTo = ({ source, destinations }: SplitReceipts, id: SplitReceiptId): boolean =>
  [source, ...destinations].some((receipt) => receipt.id !== id && receipt.items.some(isChosen));

const withQuantity = ({ productItem }: SplitItem, quantity: number): SplitItem =>
  makeSplitItem({ ...productItem, quantity });

/** What stays of a line, and what of it is chosen. */
function part(item: SplitItem): { readonly stays: readonly SplitItem[]; readonly moves: readonly SplitItem[] } {
  if (!isChosen(item)) return { stays: [item], moves: [] };
  if (!isPartlyChosen(item)) return { stays: [], moves: [item] };
  const moving = item.elements.filter(Boolean).length;
  return { stays: [withQuantity(item, item.elements.length - moving)], moves: [withQuantity(item, moving)] };
}

/** Joins a line to the one for the same dish. */
function mergeItem(items: readonly SplitItem[], added: SplitItem): readonly SplitItem[] {
  const same = items.find(({ productItem }) => equal(CartLineId, productItem, added.productItem));
  if (!same) return [...items, added];
  const merged = withQuantity(same, same.elements.length + added.elements.length);
  return items.map((item) => (item === same ? merged : item));
}

/** Moves everything that is chosen on the other receipts to this one. Then nothing is chosen any more. */
export function moveTo(receipts: SplitReceipts, id: SplitReceiptId): SplitReceipts {
  const givers = [receipts.source, ...receipts.destinations].filter((receipt) => receipt.id !== id);
  const moving = givers.flatMap(({ items }) => items.flatMap((item) => part(item).moves));
  return changeReceipts(receipts, (receipt) => {
    const items =
      receipt.id === id ? moving.reduce(mergeItem, receipt.items) : receipt.items.flatMap((item) => part(item).stays);
    return items.map((item) => (isChosen(item) ? chooseAll(item, false) : item));
  });
}
