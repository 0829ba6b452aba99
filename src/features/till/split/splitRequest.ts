import type { Result } from "../../../core/result.ts";
import { equal } from "../../../core/schema.ts";
import { startInBackground } from "../../../core/task.ts";
import type { UUID } from "../../../core/uuid.ts";
import type { Currency } from "../../../i18n/currency.ts";
import { translateText } from "../../../i18n/texts.ts";
import { CartState } from "../../../model/checkout/cartState.ts";
import type { SplitDineInOrderRequest } from "../../../model/checkout/checkoutCalls.ts";
import type { OrderDraft, OrderSplit } from "../../../model/checkout/checkoutRequest.ts";
import type { CheckoutResult } from "../../../model/checkout/checkoutResult.ts";
import { readDraftItem, withDraftItem } from "../../../model/checkout/draftItems.ts";
import type { OrderWithDraft } from "../../../model/checkout/outgoingOrder.ts";
import type { OrderId } from "../../../model/ids.ts";
import { splitObstacle } from "../../../model/orders/changeObstacles.ts";
import { toOrderCompoundId } from "../../../model/orders/orderInfo.ts";
import type { OrderCompoundId } from "../../../model/orders/orderInfo.ts";
import { isInvalidated } from "../../../model/orders/orderQuestions.ts";
import type { Session } from "../../session.ts";
import { checkoutErrorMessage } from "../checkoutErrors.ts";
import { changesOf, numbered } from "../drafts/sameDraft.ts";
import { candidates, newestOrderId } from "../outbox/shownOrder.ts";
import { tellOfTwin } from "../outbox/twins.ts";
import { loadOrderWithDraft } from "../orderWithDraft.ts";
import type { SplitReceipt, SplitReceipts } from "./receipts.ts";

/** What the till has kept with an order. */
export interface KeptOrder {
  readonly draft: OrderDraft;
  readonly cart: CartState;
}
export function keptOrder(draft: OrderDraft = null): KeptOrder | undefined {
  const cart = readDraftItem(draft, "cartState");
  return cart && { draft, cart };
}
const sameCart = (a: KeptOrder, b: KeptOrder): boolean => equal(CartState, a.cart, b.cart);

/** The same order with the dishes of one receipt alone. Promotions held for all of them. */
function withReceipt({ draft, cart: { restaurantId } }: KeptOrder, { items }: SplitReceipt): KeptOrder {
  const cart: CartState = {
    restaurantId,
    items: items.map(({ productItem }) => productItem),
    promotionalItems: [],
    couponCode: undefined,
    extraDiscount: undefined,
  };
  return { draft: withDraftItem(draft, "cartState", cart), cart };
}
const orderSplit = ({ draft, cart }: KeptOrder): OrderSplit => ({
  draft,
  items: cart.items.map(({ key, note, quantity }) => ({ productKey: key, quantity, note, trackingId: undefined })),
});

/** The parts that the order is to have, or why it can't be split so. */
function splitRequest(
  { orderId, restaurantId }: OrderCompoundId,
  kept: KeptOrder,
  { source, destinations }: SplitReceipts,
): Result<SplitDineInOrderRequest, string> {
  const splitOf = (receipt: SplitReceipt, draft = kept.draft): OrderSplit =>
    orderSplit(withReceipt({ ...kept, draft }, receipt));
  const [first, ...others] = destinations
    .filter(({ items }) => items.length > 0)
    .map((receipt) => splitOf(receipt, numbered(kept.draft, receipt.number)));
  if (source.items.length === 0) return { ok: false, error: translateText("views.splitOrder.sourceOrderEmptyError") };
  if (!first) return { ok: false, error: translateText("views.splitOrder.destinationOrdersEmptyError") };
  const userNote = readDraftItem(kept.draft, "userNote");
  return {
    ok: true,
    value: { orderId, restaurantId, userNote, source: splitOf(source), destination: [first, ...others] },
  };
}

/** Why the backend hasn't split the order; nothing when it has. */
function refusalText(currency: Currency, answer: Result<CheckoutResult<unknown>, string>): string | undefined {
  if (!answer.ok) return answer.error;
  if (answer.value.tag === "CheckoutSuccess") return undefined;
  const texts = answer.value.fatalError.flatMap((error) => checkoutErrorMessage(currency, error) ?? []);
  return texts.length > 0 ? texts.join(", ") : translateText("_common.generic.errors.unknownError");
}

type SplitEnv = Pick<Session, "backend" | "openMessageBox" | "orderStore">;

/** A browser repeats a call whose connection breaks, and so do staff: the guests would pay for a receipt twice. */
async function tellOfTwins(
  env: SplitEnv,
  { destination, restaurantId }: SplitDineInOrderRequest,
  lastKnownId: OrderId,
  signal: AbortSignal,
): Promise<void> {
  const awaited = new Set(destination.map(({ draft }) => changesOf(draft).at(-1)));
  const found = new Set<UUID | undefined>();
  await env.orderStore.syncNow(signal);
  const all = candidates(env, { lastKnownId, restaurantId });
  const made = all.filter((order) => !isInvalidated(order));
  // Between two attempts staff may have moved dishes: the order holds what the last one has left it.
  for (const order of made.reverse()) {
    const kept = await env.backend.getOrderDraft(toOrderCompoundId(order), signal);
    const number = kept.ok ? changesOf(kept.value).at(-1) : undefined;
    if (found.has(number)) tellOfTwin(env, order);
    else if (awaited.has(number)) found.add(number);
  }
}

export interface SplitOrder {
  readonly env: SplitEnv;
  readonly ids: OrderCompoundId;
  readonly currency: Currency;
  /** As the receipts were made from it. */
  readonly kept: KeptOrder;
  readonly receipts: SplitReceipts;
}
export type SplitFailure =
  | { readonly tag: "Refused"; readonly text: string }
  /** Somebody else has changed the order meanwhile. */
  | { readonly tag: "Changed"; readonly order: OrderWithDraft };

/**
 * Splits the order unless that would undo what a colleague has added to it. An answer may get lost: what the order holds
 * tells whether it has been split, and nobody pays for a dish on two receipts.
 */
export async function splitOrder(order: SplitOrder, signal: AbortSignal): Promise<Result<undefined, SplitFailure>> {
  const { env, ids, currency, kept, receipts } = order;
  const { backend } = env;
  const done = { ok: true, value: undefined } as const;
  const refused = (text: string) => ({ ok: false, error: { tag: "Refused", text } }) as const;
  const lastKnownId = newestOrderId(env); // an attempt before may arrive from now on
  const before = await loadOrderWithDraft(env, ids, signal);
  if (!before.ok) return refused(before.error);
  const present = keptOrder(before.value.draft) ?? kept; // a colleague may have changed the table or the note
  const request = splitRequest(ids, present, receipts);
  if (!request.ok) return refused(request.error);

  const rest = withReceipt(kept, receipts.source);
  if (sameCart(present, rest)) return done;
  const obstacle = splitObstacle(before.value.orderInfo); // the live data may lag behind
  if (obstacle) return refused(translateText(obstacle));
  if (!sameCart(present, kept)) return { ok: false, error: { tag: "Changed", order: before.value } };

  const refusal = refusalText(currency, await backend.splitDineInOrderRequest(request.value, signal));
  startInBackground((later) => tellOfTwins(env, request.value, lastKnownId, later));
  if (refusal === undefined) return done;
  const after = await backend.getOrderDraft(ids, signal);
  const left = after.ok ? keptOrder(after.value) : undefined;
  return left && sameCart(left, rest) ? done : refused(refusal);
}
