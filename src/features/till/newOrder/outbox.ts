import type { Result } from "../../../core/result.ts";
import { startInBackground } from "../../../core/task.ts";
import type { Task } from "../../../core/task.ts";
import { delay } from "../../../core/timer.ts";
import { storeOrRemove } from "../../../fennic/persistent.ts";
import type { PlainKey } from "../../../i18n/keys.ts";
import { translateText } from "../../../i18n/texts.ts";
import type { AcceptedOrder } from "../../../model/checkout/acceptedOrder.ts";
import type { CheckoutResult } from "../../../model/checkout/checkoutResult.ts";
import type { OrderInfo } from "../../../model/orders/orderInfo.ts";
import { tableName } from "../../../model/orders/orderTexts.ts";
import { userItems } from "../../../model/storedItems.ts";
import { putBack } from "./orderDraft.ts";
import { followLate, placeOnce } from "./placement.ts";
import type { Placed, PlacementEnv, PlacementFailure } from "./placement.ts";

// Once staff have accepted an order and nothing is left to ask, it belongs to the session and no longer to the page: it is in the
// outbox until it is placed, or staff have it back. The till is free for the next guest; a page that is still open only watches.

export interface OutboxEnv extends PlacementEnv {
  /** Opens the till where the order was entered. */
  readonly openTill: (order: AcceptedOrder) => void;
}

export type Returned =
  | PlacementFailure
  | { readonly tag: "Objected"; readonly result: CheckoutResult<unknown> }
  /** Staff have left before they were asked what is still open. */
  | { readonly tag: "NotAsked" };

/** What has come of an accepted order. */
export type Outcome = Result<OrderInfo, Returned>;

/** Milliseconds for which an order goes out by itself once the network is back. Then staff decide: the guests may have gone. */
const longestTry = 60_000;
const pause = 3000;
/** Tries until it is known what has come of the order. */
async function send(
  env: OutboxEnv,
  id: string,
  order: AcceptedOrder,
  isResumed: boolean,
  signal: AbortSignal,
): Promise<Placed> {
  const { acceptedAt, request } = order;
  const { requestedFulfillmentTime: promised = Infinity } = request.checkoutRequest;
  const isRecent = !isResumed || Math.abs(env.now() - acceptedAt) < longestTry;
  const time = new AbortController(); // by the timer: a wrong clock may be put right in between
  env.timer.setTimeout(longestTry, () => time.abort());
  for (let isFirst = !isResumed; ; isFirst = false) {
    const isDue = isRecent && !time.signal.aborted && env.now() < promised;
    const answer = await placeOnce(
      env,
      { byItself: isFirst ? undefined : { isDue }, id, known: order, request },
      signal,
    );
    if (answer.ok || (answer.error.tag !== "NotSent" && answer.error.tag !== "Unanswered")) return answer;
    if (!isDue && (time.signal.aborted || answer.error.tag === "NotSent")) return answer;
    await delay(env.timer, pause, signal);
  }
}

/** It is kept nowhere. */
const withoutPin = ({ request, ...order }: AcceptedOrder): AcceptedOrder => ({
  ...order,
  request: { ...request, checkoutRequest: { ...request.checkoutRequest, waiterPin: undefined } },
});

function messageOf(why: Returned): PlainKey {
  if (why.tag === "OrderChanged") return why.reason;
  return why.tag === "PinRefused" ? "views.newOrder.authorizationFailed" : "views.newOrder.notSent";
}
/** For staff who are elsewhere by now. */
export function tellReturned(env: OutboxEnv, id: string, order: AcceptedOrder, why: Returned): void {
  const { drafts, request } = order;
  const { customer, draft = null, fulfillmentMethod: method } = request.checkoutRequest;
  const old = why.tag === "OrderChanged" ? why.order : order.old;
  const table = method.tag === "DineIn" && method.location && tableName(method.location);
  function goBack(): void {
    startInBackground((signal) => env.owedWork.accepted.settle(id, () => {}, signal));
    if (old)
      storeOrRemove(userItems.editedOrder, env.userStorage, {
        draft,
        loaded: drafts[0],
        orderId: old.id,
        since: env.now(),
      });
    else putBack(env.userStorage, draft);
    env.openTill({ ...order, old });
  }
  const again = {
    label: translateText("generic.tryAgain"),
    action: () => sendAccepted(env, id, { ...order, acceptedAt: env.now() }),
  };
  env.openMessageBox({
    title: [table, customer.fullName, customer.phone].filter(Boolean).join(", ") || undefined,
    message: translateText(messageOf(why)),
    closeLabel: translateText("views.newOrder.backToIt"),
    closed: goBack,
    mAction: why.tag === "NotSent" || why.tag === "Unanswered" ? again : undefined,
  });
}

interface Accepting {
  /** Gives what speaks against the order, before it is sent. */
  readonly check?: Task<CheckoutResult<unknown> | undefined>;
  /** The program was closed in between. */
  readonly isResumed?: boolean;
  /** Goes on with the page at which it was accepted. Gives false once staff have left that. */
  readonly show?: (outcome: Outcome) => boolean;
}
export function sendAccepted(env: OutboxEnv, id: string, order: AcceptedOrder, accepting: Accepting = {}): void {
  const { check, isResumed = false, show } = accepting;
  const keep = (work: AcceptedOrder | undefined, signal: AbortSignal): Promise<void> =>
    env.owedWork.accepted.inTurn(id, (note) => note.write(work), signal);
  async function checkAndSend(signal: AbortSignal): Promise<Outcome> {
    const result = await check?.(signal);
    return result ? { ok: false, error: { tag: "Objected", result } } : send(env, id, order, isResumed, signal);
  }
  startInBackground(async (signal) => {
    await keep(withoutPin(order), signal);
    const outcome = await checkAndSend(signal).catch((error: unknown): Outcome => {
      console.error(error);
      return { ok: false, error: { tag: "Unanswered" } };
    });
    if (!outcome.ok && outcome.error.tag === "Unanswered") startInBackground((late) => followLate(env, id, late));
    const isSeen = show?.(outcome) ?? false;
    if (outcome.ok || isSeen) await keep(undefined, signal);
    else tellReturned(env, id, order, outcome.error); // noted until they have read it
  });
}

/** For the start of the program, and for what another window leaves when it closes. */
export const resumeAccepted = (env: OutboxEnv): void =>
  env.owedWork.accepted.forEachLeft(({ id, work }) => sendAccepted(env, id, work, { isResumed: true }));
