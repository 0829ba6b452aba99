import { generateUUID } from "../../../core/uuid.ts";
import type { UUID } from "../../../core/uuid.ts";
import type { OrderDraft } from "../../../model/checkout/checkoutRequest.ts";
import type { DraftKey } from "../../../model/checkout/draftItems.ts";
import { readDraftItem, withDraftItem } from "../../../model/checkout/draftItems.ts";

// Every line that is put into a cart has a number of its own in the draft, and so has every attempt to send it.

/** The newest first. */
export const lineNumbers = (draft: OrderDraft): readonly UUID[] =>
  readDraftItem(draft, "cartState")?.items.flatMap((line) => line.checkoutTrackingItem?.trackingId ?? []) ?? [];
/** Whether both come from one cart, which may have changed in between. */
export function areOfOneCart(a: OrderDraft, b: OrderDraft): boolean {
  const numbers = new Set(lineNumbers(a));
  return lineNumbers(b).some((number) => numbers.has(number));
}

/** The numbers of all that has been sent of an order. The last one names the version that staff have before them. */
export const changesOf = (draft: OrderDraft = null): readonly UUID[] => readDraftItem(draft, "changes") ?? [];
/** With a number for this attempt, behind those that staff have seen. */
export const numbered = (draft: OrderDraft, number = generateUUID()): OrderDraft =>
  withDraftItem(draft, "changes", [...changesOf(draft).slice(-20), number]);
/** Whether the attempt has arrived, whatever others have made of the order since. */
export const holds = (kept: OrderDraft | undefined, attempt: OrderDraft | undefined): boolean =>
  changesOf(kept).includes(changesOf(attempt).at(-1)!);

/** Of a draft, what says nothing of the order itself. */
const aside: ReadonlySet<string> = new Set<DraftKey>(["changes", "tab"]);
export const orderEntries = (draft: OrderDraft | undefined) =>
  Object.entries(draft ?? {}).filter(([key]) => !aside.has(key));

/** Whether both say the same of an order. */
export function isSameDraft(a: OrderDraft | undefined, b: OrderDraft | undefined): boolean {
  const held = new Map(orderEntries(b));
  const before = orderEntries(a);
  return before.length === held.size && before.every(([key, value]) => held.get(key) === value);
}
