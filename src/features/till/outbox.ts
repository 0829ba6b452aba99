import type { Storage } from "../../core/storage.ts";
import type { Dynamic } from "../../fennic/dynamic.ts";
import type { Ref } from "../../fennic/ref.ts";
import type { OrderDraft } from "../../model/checkout/checkoutRequest.ts";
import type { OutgoingOrder } from "../../model/checkout/outgoingOrder.ts";

/**
 * What staff have accepted at the till. It belongs to the session: it stays here, under its own id, until it is placed or staff
 * reject it. The till is free for the next guest at once.
 */
export interface Outbox {
  /** By their ids. */
  readonly orders: Dynamic<ReadonlyMap<string, OutgoingOrder>>;
  /** The one that the till is open on, or is about to be. */
  readonly opened: Ref<string | undefined>;
  /** Takes an order over, or what staff have made of it since. Fulfilled once the device has noted it. */
  readonly accept: (id: string, order: OutgoingOrder, waiterPin?: number) => Promise<void>;
  /** Notes what staff make of an order that has come back; without a draft they reject it. */
  readonly keepDraft: (id: string, draft: OrderDraft) => void;
  /** Where that draft lives while the till is open on it. */
  readonly draftStorage: (id: string) => Storage;
  /** Whether a cart that the till still holds has been accepted. */
  readonly holds: (draft: OrderDraft) => boolean;
}
