import { isAuthorizationFailure } from "../../../backend/backend.ts";
import type { Result } from "../../../core/result.ts";
import { firstOf, startInBackground } from "../../../core/task.ts";
import { delay, withTimeout } from "../../../core/timer.ts";
import type { PlacePhoneOrderRequest } from "../../../model/checkout/checkoutCalls.ts";
import { isTold } from "../../../model/checkout/checkoutResult.ts";
import type { CheckoutResult } from "../../../model/checkout/checkoutResult.ts";
import { isUnderWay } from "../../../model/checkout/outgoingOrder.ts";
import type { OrderWithDraft, OutgoingOrder, ReturnReason } from "../../../model/checkout/outgoingOrder.ts";
import { toOrderCompoundId } from "../../../model/orders/orderInfo.ts";
import { obstacleTo } from "../obstacle.ts";
import { loadOrderWithDraft } from "../orderWithDraft.ts";
import { followPlaced } from "./afterPlacing.ts";
import type { PlacingEnv } from "./afterPlacing.ts";
import type { Turn } from "./knownOrders.ts";
import { arrived, isThere, lookAtPlaced, returned, sentNow } from "./outgoingSteps.ts";
import type { Look } from "./outgoingSteps.ts";
import { newSearch } from "./shownOrder.ts";
import { leaveOne } from "./twins.ts";

// One attempt to place an order or to change it: once, whatever has become of those before, and never over a colleague's change.

export interface Attempt {
  /**
   * Staff have just asked for it: it goes out even if an earlier attempt may still arrive, since live data may stay away while calls
   * get through. By itself it does only if none can.
   */
  readonly isWanted: boolean;
  /** Whether it still makes sense to send it. */
  readonly isDue: boolean;
}

/** Milliseconds after which an order goes on unchecked: a connection may hang for minutes. */
const longestCheck = 5000;
/** What speaks against the order for the backend. */
export async function objections(
  { backend, timer }: Pick<PlacingEnv, "backend" | "timer">,
  { checkoutRequest, fulfillmentTime, origin }: Omit<PlacePhoneOrderRequest, "existingOrderId">,
  signal: AbortSignal,
): Promise<CheckoutResult<null> | undefined> {
  const request = { checkoutRequest, fulfillmentTime, origin };
  const ask = (inTime: AbortSignal) => backend.validatePhoneOrder(request, inTime);
  const answer = await withTimeout(timer, longestCheck, ask, signal);
  if (!answer?.ok) return undefined;
  const result = { ...answer.value, result: null };
  const fatal = result.tag === "CheckoutFailure" ? result.fatalError : [];
  return [...fatal, ...result.errors].some(isTold) ? result : undefined;
}

/** Milliseconds for which an order that was sent may be under way without an answer. */
const patience = 10_000;
/** A new order that was sent before may be there: the live data tell. */
async function lookForNew(env: PlacingEnv, turn: Turn, isWanted: boolean, signal: AbortSignal): Promise<Look> {
  const order = turn.read()!;
  if (order.attempts.length === 0) return { tag: "Missing" };
  const sync = async (own: AbortSignal): Promise<boolean> => (await env.orderStore.syncNow(own)) !== false;
  // The connection may have gone unnoticed. Who tries again soon needn't wait for its end.
  const isUpToDate = await withTimeout(env.timer, isWanted ? patience : 5000, sync, signal);
  const search = newSearch(env, order);
  const wait = order.state.tag === "Sent" ? patience - turn.age() : 0;
  const found =
    (await search.look(signal)) ?? (wait > 0 && (await withTimeout(env.timer, wait, search.untilFound, signal)));
  if (found) return { tag: "There", found };
  return { tag: isWanted || (isUpToDate && search.isOver()) ? "Missing" : "Unknown" };
}

async function lookForChange(env: PlacingEnv, order: OutgoingOrder, signal: AbortSignal): Promise<Look> {
  const { orderInfo: old } = order.edited!;
  const [kept] = await Promise.all([
    loadOrderWithDraft(env, toOrderCompoundId(old), signal),
    // A phone hears only every two minutes who has set out.
    old.fulfillmentMethod.tag === "Delivery" && withTimeout(env.timer, 3000, env.deliveryStore.syncNow, signal),
  ]);
  if (!kept.ok) return { tag: "Unknown" }; // it might undo a colleague's
  return lookAtPlaced(order, kept.value, obstacleTo("edit", env, kept.value.orderInfo));
}

/**
 * What the backend says to an order; undefined when the answer gets lost. After an unclear one it may be there, and only staff try
 * again: a second call might arrive, too.
 */
type Answer = Result<OrderWithDraft, ReturnReason> | "Unclear" | undefined;
async function call({ backend }: PlacingEnv, request: PlacePhoneOrderRequest, signal: AbortSignal): Promise<Answer> {
  const answer = await backend.placePhoneOrder(request, signal);
  if (isAuthorizationFailure(answer)) return { ok: false, error: { tag: "PinRefused" } };
  if (!answer.ok) return answer.error.tag === "RPCError" ? "Unclear" : undefined;
  const { value } = answer;
  const { draft } = request.checkoutRequest;
  if (value.tag === "CheckoutSuccess") return { ok: true, value: { draft, orderInfo: value.result } };
  return { ok: false, error: { tag: "OrderRefused", result: value } };
}

/** Milliseconds without an answer after which the live data are asked, and in the end staff. */
const timeToLook = 5000;
const longestCall = 30_000;
/** The answer may stay away for long, while the live data show the order already. */
function send(env: PlacingEnv, request: PlacePhoneOrderRequest, sent: OutgoingOrder, signal: AbortSignal) {
  async function shown(own: AbortSignal): Promise<Answer> {
    await delay(env.timer, timeToLook, own);
    const last = { ...sent, attempts: sent.attempts.slice(0, 1) }; // one before it may arrive only now
    return { ok: true, value: await newSearch(env, last).untilFound(own) };
  }
  const silence = (own: AbortSignal): Promise<Answer> => delay(env.timer, longestCall, own).then(() => "Unclear");
  return firstOf([(own) => call(env, request, own), shown, silence], signal);
}

/** In the order's turn: the backend has it, or a part of what staff want. The kitchen gets that before the rest is sent. */
export async function takeIn(env: PlacingEnv, turn: Turn, found: OrderWithDraft, signal: AbortSignal): Promise<void> {
  const before = turn.read();
  const after = before && arrived(before, found);
  if (!after) return;
  env.orderStore.addOrder(found.orderInfo);
  if (!isThere(after)) {
    const part = { placed: after.edited!.orderInfo, sent: before };
    await followPlaced(env, turn, part, signal);
    if (!before.edited) startInBackground((later) => leaveOne(env, turn, part, later)); // from now on it is a change
  }
  await turn.write(after); // staff needn't wait for the ticket
  await finish(env, turn, signal);
}

/** In the order's turn: it is there, and what follows from it isn't. */
async function finish(env: PlacingEnv, turn: Turn, signal: AbortSignal): Promise<void> {
  const sent = turn.read();
  if (sent?.state.tag !== "Placed") return;
  const { order: placed } = sent.state;
  await followPlaced(env, turn, { placed, sent }, signal);
  await turn.write({ ...sent, state: { tag: "Done", order: placed } });
}

/** In the order's turn: leads it on as far as it goes now. */
export async function attempt(env: PlacingEnv, turn: Turn, now: Attempt, signal: AbortSignal): Promise<void> {
  const { isDue, isWanted } = now;
  const order = turn.read();
  if (!order || !isUnderWay(order)) return finish(env, turn, signal);
  const isChecked = order.state.tag !== "Accepted" || order.state.isChecked;
  const [result, look] = await Promise.all([
    isChecked ? undefined : objections(env, order.request, signal),
    order.edited ? lookForChange(env, order, signal) : lookForNew(env, turn, isWanted, signal),
  ]);
  if (look.tag === "There") {
    await takeIn(env, turn, look.found, signal);
    return attempt(env, turn, now, signal);
  }
  if (result) return turn.write(returned(order, { tag: "OrderRefused", result }));
  if (look.tag === "OrderChanged") return turn.write(returned(order, look));
  if (!isDue) return turn.write(returned(order, { tag: "NotSent" }));
  if (look.tag === "Unknown") return;

  const sent = sentNow(order);
  await turn.write(sent);
  const { attempts, edited, request: wanted } = sent;
  const request = {
    ...wanted,
    checkoutRequest: { ...wanted.checkoutRequest, ...look.payment, draft: attempts[0], waiterPin: turn.waiterPin },
    existingOrderId: edited?.orderInfo.id,
  };
  const answer = await send(env, request, sent, signal);
  if (answer === "Unclear") return turn.write(returned(sent, { tag: "NotSent" }));
  if (!answer) return turn.write({ ...sent, state: { tag: "Accepted", isChecked: true } });
  if (!answer.ok) return turn.write(returned(order, answer.error));
  await takeIn(env, turn, answer.value, signal);
}
