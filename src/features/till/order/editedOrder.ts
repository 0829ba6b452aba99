import { isObject } from "../../../core/schema.ts";
import { readStorageItemMaybe, removeStorageItem } from "../../../core/storage.ts";
import type { Storage } from "../../../core/storage.ts";
import { storeOrRemove } from "../../../fennic/persistent.ts";
import type { Ref } from "../../../fennic/ref.ts";
import type { OrderDraft } from "../../../model/checkout/checkoutRequest.ts";
import { withDraftItem } from "../../../model/checkout/draftItems.ts";
import type { OrderWithDraft, OutgoingOrder } from "../../../model/checkout/outgoingOrder.ts";
import type { OrderInfo } from "../../../model/orders/orderInfo.ts";
import { userItems } from "../../../model/storedItems.ts";
import type { Session } from "../../session.ts";
import { withOwnChanges } from "../drafts/mergedDrafts.ts";
import type { OwnDraft } from "../drafts/mergedDrafts.ts";
import { draftParentOf, longestChange, readStoredDraft } from "../drafts/orderDraft.ts";
import { holds, isSameDraft } from "../drafts/sameDraft.ts";
import { wantedDraft } from "../outbox/outgoingSteps.ts";

/** A placed order that staff change, as it was when they began. */
export interface EditedOrder extends OrderWithDraft {
  readonly loadAnew: () => void;
  /** Whether its promised time holds; staff may want another. */
  readonly isTimeKept: Ref<boolean>;
}

/** What can be changed on the order's page counts as it is there. */
function asOnItsPage(draft: OrderDraft | undefined, { paymentMethod, vatId }: OrderInfo): OrderDraft | undefined {
  if (!isObject(draft)) return draft;
  return withDraftItem(withDraftItem(draft, "paymentMethod", paymentMethod), "vatId", vatId);
}

const item = userItems.editedOrder;

interface OpenEditedOrder {
  /** Holds the draft. */
  readonly storage: Storage;
  /** Staff think better of it. */
  readonly leave: () => void;
  /** The order is opened anew, as after a restart. */
  readonly pause: () => void;
}

/** What staff have accepted and have back, as it was when they began, or as far as it has arrived since. */
function ownChange(order: OutgoingOrder, now: OrderDraft | undefined): OwnDraft {
  const { edited } = order;
  const arrived = order.attempts.find((attempt) => holds(now, attempt));
  return { draft: wantedDraft(order), loaded: arrived ?? (edited && asOnItsPage(edited.draft, edited.orderInfo)) };
}

/**
 * Where the draft of an order lives while staff change it: what they do outlives a restart, and goes when they leave. One that they
 * have accepted before stays in the outbox.
 */
export function openEditedOrder(
  { now, outbox, userStorage }: Pick<Session, "now" | "outbox" | "userStorage">,
  { draft: kept, orderInfo }: OrderWithDraft,
  outgoing?: string,
): OpenEditedOrder {
  const { id: orderId } = orderInfo;
  const loaded = asOnItsPage(kept, orderInfo);
  const accepted = outgoing === undefined ? undefined : outbox.orders.read().get(outgoing);
  const stored = readStorageItemMaybe(item, userStorage);
  const isRecent = stored?.orderId === orderId && Math.abs(now() - stored.since) < longestChange;
  const own = accepted ? ownChange(accepted, kept) : isRecent ? stored : undefined;
  const parent = draftParentOf(own ? withOwnChanges(loaded, own) : loaded);
  if (outgoing !== undefined) {
    const pause = parent.onModification(() => outbox.keepDraft(outgoing, readStoredDraft(parent)));
    return { storage: parent, leave: pause, pause };
  }
  let last = stored?.draft ?? null;
  /** Unless staff have come back to the order since, and go on with it. */
  const forget = (): void => {
    const held = readStorageItemMaybe(item, userStorage);
    if (held?.orderId === orderId && isSameDraft(held.draft, last)) removeStorageItem(item, userStorage);
  };
  let isPaused = false;
  parent.onModification(() => {
    const draft = readStoredDraft(parent);
    if (draft === null) return forget(); // once the device has noted an accepted one, which may take longer than the page
    if (isPaused) return;
    last = draft;
    storeOrRemove(item, userStorage, { draft, loaded, orderId, since: now() });
  });
  const pause = (): void => void (isPaused = true);
  return {
    storage: parent,
    pause,
    leave() {
      pause();
      forget();
    },
  };
}
