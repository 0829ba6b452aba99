import { equal, isObject, optional } from "../../../core/schema.ts";
import type { CartState, StoredCartItem } from "../../../model/checkout/cartState.ts";
import type { OrderDraft } from "../../../model/checkout/checkoutRequest.ts";
import { readDraftItem, withDraftItem } from "../../../model/checkout/draftItems.ts";
import type { EditedDraft } from "../../../model/checkout/editedDraft.ts";
import { ExtraDiscount, PromotionalItemInput } from "../../../model/checkout/promotionalItem.ts";
import { CartLineId } from "../../../model/menu/cartKeys.ts";
import { isSameLine, lineKey } from "./dishesOffMenu.ts";
import { holds, orderEntries } from "./sameDraft.ts";

// What becomes of the drafts of two who are at one order.

type Lines = readonly StoredCartItem[];
type Draft = OrderDraft | undefined;
const entriesOf = (draft: Draft) => (isObject(draft) ? draft : {});
const cartOf = (draft: OrderDraft = null): CartState | undefined => readDraftItem(draft, "cartState");
const quantityIn = (lines: Lines, line: StoredCartItem): number =>
  lines.find((one) => isSameLine(one, line))?.quantity ?? 0;

/** Whether staff have put dishes in, or taken some out. */
export function hasOtherDishes(own: OrderDraft, before: OrderDraft | undefined): boolean {
  const [now, were] = [own, before].map((draft) => cartOf(draft)?.items ?? []) as [Lines, Lines];
  return [...now, ...were].some((line) => quantityIn(now, line) !== quantityIn(were, line));
}

/** The own cart with what has come into the stored one since, and without what has gone from it. */
export function mergedLines(before: Lines, now: Lines, own: Lines): Lines {
  const gone = before.filter((line) => quantityIn(now, line) === 0);
  return [...now, ...gone].reduce((merged, line) => {
    const present = quantityIn(now, line);
    const more = present - quantityIn(before, line);
    const isOnce = more < 0 || more === present; // no dish is taken away twice, and what both have anew is the same
    const isOwnChange = present === quantityIn(own, line) && isOnce;
    if (more === 0 || isOwnChange) return merged;
    const isSame = (one: StoredCartItem): boolean => isSameLine(one, line) || equal(CartLineId, one, line);
    if (!merged.some(isSame)) return more > 0 ? [{ ...line, quantity: more }, ...merged] : merged;
    const changed = merged.map((one) => (isSame(one) ? { ...one, quantity: one.quantity + more } : one));
    return changed.filter(({ quantity }) => quantity > 0);
  }, own);
}

const reductions = ["couponCode", "extraDiscount", "promotionalItems"] as const;
type Reduction = (typeof reductions)[number];
/** What staff have taken off the price, to be compared. A promotion that is on by itself follows from the dishes. */
function reductionsIn(cart: CartState | undefined): { readonly [R in Reduction]: string } {
  const byHand = (cart?.promotionalItems ?? []).flatMap(({ input, promotionId, selection: { tag } }) =>
    tag === "UserEnabled" || tag === "UserDisabled" ? `${promotionId} ${tag} ${PromotionalItemInput.show(input)}` : [],
  );
  return {
    couponCode: cart?.couponCode ?? "",
    extraDiscount: optional<ExtraDiscount>(ExtraDiscount).show(cart?.extraDiscount),
    promotionalItems: byHand.sort().join(),
  };
}

/** What a draft says of its order, part by part: its entries, what is off the price, and how many of each dish. */
function partsOf(draft: Draft): ReadonlyMap<string, unknown> {
  const cart = cartOf(draft);
  const dishes = (cart?.items ?? []).map((line) => [lineKey(line), line.quantity] as const);
  const entries = orderEntries(draft).filter(([key]) => key !== "cartState");
  return new Map([...entries, ...Object.entries(reductionsIn(cart)), ...dishes]);
}

/**
 * Whether a colleague who accepted at the same moment has put the order back to what it was before the own change. One who has
 * seen it may do so.
 */
export function isUndone(found: Draft, own: Draft, kept: Draft): boolean {
  if (holds(kept, own)) return false;
  const [before, sent, now] = [partsOf(found), partsOf(own), partsOf(kept)];
  const isLost = (part: string): boolean => sent.get(part) !== before.get(part) && now.get(part) === before.get(part);
  /** An entry that the draft hadn't is one that the till has added by itself. */
  const isChosen = (part: string): boolean => before.has(part) || !(part in entriesOf(own));
  return [...before.keys(), ...sent.keys()].some((part) => isChosen(part) && isLost(part));
}

export type OwnDraft = Pick<EditedDraft, "draft" | "loaded">;

/** The order as the backend has it now, with what staff have changed since. */
export function withOwnChanges(now: OrderDraft | undefined, { draft: own, loaded }: OwnDraft): OrderDraft {
  const [present, before] = [entriesOf(now), entriesOf(loaded)];
  const changed = Object.entries(entriesOf(own)).filter(
    ([key, value]) => key !== "changes" && (!(key in present) || (key in before && before[key] !== value)),
  );
  const merged = { ...present, ...Object.fromEntries(changed) };
  const ownCart = cartOf(own);
  if (!ownCart) return merged;
  const [cartBefore, cartNow = ownCart] = [cartOf(loaded), cartOf(now)];
  const [was, there, here] = [cartBefore, cartNow, ownCart].map(reductionsIn);
  /** Whose counts: a colleague's that have changed, unless staff have changed theirs, too. */
  const holderOf = (part: Reduction): CartState =>
    here![part] === was![part] && there![part] !== was![part] ? cartNow : ownCart;
  return withDraftItem(merged, "cartState", {
    ...ownCart,
    couponCode: holderOf("couponCode").couponCode,
    extraDiscount: holderOf("extraDiscount").extraDiscount,
    promotionalItems: holderOf("promotionalItems").promotionalItems,
    items: mergedLines(cartBefore?.items ?? [], cartNow.items, ownCart.items),
  });
}
