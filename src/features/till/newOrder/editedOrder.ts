import { equal, isObject, optional } from "../../../core/schema.ts";
import { readStorageItemMaybe, removeStorageItem } from "../../../core/storage.ts";
import type { Storage } from "../../../core/storage.ts";
import { storeOrLog } from "../../../fennic/persistent.ts";
import type { CartState, StoredCartItem } from "../../../model/checkout/cartState.ts";
import type { OrderDraft } from "../../../model/checkout/checkoutRequest.ts";
import { readDraftItem, withDraftItem } from "../../../model/checkout/draftItems.ts";
import type { EditedDraft } from "../../../model/checkout/editedDraft.ts";
import { ExtraDiscount } from "../../../model/checkout/promotionalItem.ts";
import type { OrderInfo } from "../../../model/orders/orderInfo.ts";
import { userItems } from "../../../model/storedItems.ts";
import { CartLineId } from "../../cart/cart.ts";
import type { Session } from "../../session.ts";
import type { OrderWithDraft } from "../orderWithDraft.ts";
import { draftParentOf, longestChange, readStoredDraft } from "./orderDraft.ts";
import { orderEntries } from "./placedOrders.ts";

// Two at one order

type Lines = readonly StoredCartItem[];
const cartOf = (draft: OrderDraft | undefined): CartState | undefined =>
  draft === undefined ? undefined : readDraftItem(draft, "cartState");
/** Of the very line: each that is put into a cart has a number of its own. */
function quantityIn(lines: Lines, line: StoredCartItem): number {
  const number = line.checkoutTrackingItem?.trackingId;
  const isIt = (one: StoredCartItem): boolean =>
    one.checkoutTrackingItem?.trackingId === number && equal(CartLineId, one, line);
  return lines.find(isIt)?.quantity ?? 0;
}

/**
 * The own cart with what has come into the stored one since, and without what has gone from it. The stored one may have the
 * own changes already when these were sent and never answered.
 */
export function mergedLines(before: Lines, now: Lines, own: Lines, mayHaveArrived: boolean): Lines {
  const gone = before.filter((line) => quantityIn(now, line) === 0);
  return [...now, ...gone].reduce((merged, line) => {
    const present = quantityIn(now, line);
    const more = present - quantityIn(before, line);
    const isOwnChange = present === quantityIn(own, line) && (mayHaveArrived || more < 0); // no dish is taken away twice
    if (more === 0 || isOwnChange) return merged;
    const isSame = (one: StoredCartItem): boolean => equal(CartLineId, one, line);
    if (!merged.some(isSame)) return more > 0 ? [{ ...line, quantity: more }, ...merged] : merged;
    const changed = merged.map((one) => (isSame(one) ? { ...one, quantity: one.quantity + more } : one));
    return changed.filter(({ quantity }) => quantity > 0);
  }, own);
}

const entriesOf = (draft: OrderDraft | undefined) => (isObject(draft) ? draft : {});

/**
 * Whether a colleague who accepted at the same moment has put the order back to what it was before the own change. One who has
 * seen it may do so.
 */
export function isUndone(found: OrderDraft, own: OrderDraft, kept: OrderDraft): boolean {
  const number = readDraftItem(own, "changes")?.at(-1);
  if (number !== undefined && readDraftItem(kept, "changes")?.includes(number)) return false;
  const [before, sent, now] = [found, own, kept].map((draft) => new Map(orderEntries(draft)));
  const isLost = (key: string): boolean =>
    key !== "cartState" && sent!.get(key) !== before!.get(key) && now!.get(key) === before!.get(key);
  if ([...before!.keys()].some(isLost)) return true;
  const [linesBefore, linesSent, linesNow] = [found, own, kept].map((draft) => cartOf(draft)?.items ?? []);
  return [...linesBefore!, ...linesSent!].some((line) => {
    const quantity = quantityIn(linesBefore!, line);
    return quantityIn(linesSent!, line) !== quantity && quantityIn(linesNow!, line) === quantity;
  });
}

/** What can be changed on the order's page counts as it is there. */
function asOnItsPage(draft: OrderDraft | undefined, { paymentMethod, vatId }: OrderInfo): OrderDraft | undefined {
  if (!isObject(draft)) return draft;
  return withDraftItem(withDraftItem(draft, "paymentMethod", paymentMethod), "vatId", vatId);
}

/** The order as the backend has it now, with what staff have changed since they opened it. */
function withOwnChanges(
  now: OrderDraft | undefined,
  { draft: own, loaded }: EditedDraft,
  mayHaveArrived: boolean,
): OrderDraft {
  const [present, before] = [entriesOf(now), entriesOf(loaded)];
  const changed = Object.entries(entriesOf(own)).filter(
    ([key, value]) => !(key in present) || (key in before && before[key] !== value),
  );
  const merged = { ...present, ...Object.fromEntries(changed) };
  const ownCart = cartOf(own);
  if (!ownCart) return merged;
  const [cartBefore, cartNow = ownCart] = [cartOf(loaded), cartOf(now)];
  const isSameCode = ownCart.couponCode === cartBefore?.couponCode;
  const isSameDiscount = equal(
    optional<ExtraDiscount>(ExtraDiscount),
    ownCart.extraDiscount,
    cartBefore?.extraDiscount,
  );
  return withDraftItem(merged, "cartState", {
    ...ownCart,
    couponCode: (isSameCode ? cartNow : ownCart).couponCode,
    extraDiscount: (isSameDiscount ? cartNow : ownCart).extraDiscount,
    items: mergedLines(cartBefore?.items ?? [], cartNow.items, ownCart.items, mayHaveArrived),
  });
}

// A restart in the middle of it

const item = userItems.editedOrder;

interface OpenEditedOrder {
  /** Holds the draft. */
  readonly storage: Storage;
  /** Staff think better of it. */
  readonly leave: () => void;
  /** The order is opened anew, as after a restart. */
  readonly pause: () => void;
}

/** Where the draft of an order lives while staff change it: what they do outlives a restart, and goes when they leave. */
export function openEditedOrder(
  { now, owedWork, userStorage }: Pick<Session, "now" | "owedWork" | "userStorage">,
  { draft: kept, orderInfo }: OrderWithDraft,
): OpenEditedOrder {
  const { id: orderId } = orderInfo;
  const loaded = asOnItsPage(kept, orderInfo);
  const stored = readStorageItemMaybe(item, userStorage);
  const isUnfinished = stored?.orderId === orderId && Math.abs(now() - stored.since) < longestChange;
  const mayHaveArrived = owedWork.placements.all().some(({ work }) => work.old?.id === orderId);
  const parent = draftParentOf(isUnfinished ? withOwnChanges(loaded, stored, mayHaveArrived) : loaded);
  const forget = (): void => {
    if (readStorageItemMaybe(item, userStorage)?.orderId === orderId) removeStorageItem(item, userStorage);
  };
  const pause = parent.onModification(() => {
    const draft = readStoredDraft(parent);
    if (draft === null) forget();
    else storeOrLog(item, userStorage, { draft, loaded, orderId, since: now() });
  });
  return {
    storage: parent,
    pause,
    leave() {
      pause();
      forget();
    },
  };
}
