import { delay, withTimeout } from "../../../core/timer.ts";
import type { PlainKey } from "../../../i18n/keys.ts";
import { translateText } from "../../../i18n/texts.ts";
import type { OrderWithDraft, OutgoingOrder } from "../../../model/checkout/outgoingOrder.ts";
import { isSameDish } from "../../../model/orders/itemsDiff.ts";
import { orderLines, toOrderCompoundId } from "../../../model/orders/orderInfo.ts";
import type { OrderInfo } from "../../../model/orders/orderInfo.ts";
import { isInvalidated } from "../../../model/orders/orderQuestions.ts";
import { orderTitle } from "../../../model/orders/orderTexts.ts";
import { storedOrder } from "../../../stores/orderById.ts";
import { simpleMessage } from "../../../ui/messageBox.ts";
import type { Message } from "../../../ui/messageBox.ts";
import type { Session } from "../../session.ts";
import { changesOf, isSameDraft } from "../drafts/sameDraft.ts";
import { loadOrderWithDraft } from "../orderWithDraft.ts";
import type { Turn } from "./knownOrders.ts";
import { aMoment } from "./outgoingSteps.ts";
import { newSearch } from "./shownOrder.ts";

// A browser repeats a call whose connection breaks, and the kitchen would cook the order twice. It is cancelled only if it is
// surely the same one: both are still as they were sent, a moment ago. Once a colleague has changed one of the two, staff are told
// instead, and decide; so they are of a delivery or a payment that is there twice.

type TwinsEnv = Pick<Session, "backend" | "openMessageBox" | "orderStore" | "timer">;

/** Milliseconds before each try. */
const tries = [0, 2000, 8000];
/**
 * Gives whether the order is cancelled now. The backend may ask for the waiter's PIN: after a restart nobody knows that, and staff
 * are told instead.
 */
async function cancel(
  env: TwinsEnv,
  { age, waiterPin }: Turn,
  order: OrderInfo,
  signal: AbortSignal,
): Promise<boolean> {
  const ids = toOrderCompoundId(order);
  const reason = translateText("order.rejectReason.terminalProblem");
  for (const pause of tries) {
    if (pause > 0) await delay(env.timer, pause, signal);
    if (age() > aMoment) return false;
    const answer = await env.backend.invalidateOrder({ ...ids, reason, waiterPin }, signal);
    if (answer.ok && answer.value.invalidation) return true;
    const stored = await storedOrder(env, ids, signal); // the answer may have been lost
    if (stored.ok && isInvalidated(stored.value)) return true;
  }
  return false;
}

/** What staff must know of an order whose page they may have left. */
export const orderMessage = (order: OrderInfo, key: PlainKey): Message =>
  simpleMessage({ title: orderTitle(order), message: translateText(key) });

/** Leaves it to staff to cancel what is there twice. */
export const tellOfTwin = ({ openMessageBox }: Pick<Session, "openMessageBox">, order: OrderInfo): void =>
  openMessageBox(orderMessage(order, "views.newOrder.placedTwice"));

/** What has come of what was sent. */
export interface Placed {
  readonly placed: OrderInfo;
  readonly sent: OutgoingOrder;
}
/** Milliseconds after which nothing comes of earlier calls any more, be it that the network was gone for a while. */
export const longestWay = 300_000;
/** Of a new order that was sent several times, one is left. */
export async function leaveOne(
  env: TwinsEnv,
  turn: Turn,
  { placed, sent }: Placed,
  signal: AbortSignal,
): Promise<void> {
  const known = [placed.id];
  /** Colleagues place orders all the time, and most have other dishes. */
  const mayBeSecond = (order: OrderInfo): boolean =>
    !known.includes(order.id) &&
    orderLines(order).some((dish) => orderLines(placed).some((own) => isSameDish(own, dish)));
  /** Whoever changes an order, or splits a receipt off, gives it a number of its own. */
  const isAsSent = ({ draft }: OrderWithDraft): boolean =>
    sent.attempts.some(
      (attempt) => isSameDraft(attempt, draft) && changesOf(attempt).at(-1) === changesOf(draft).at(-1),
    );
  const search = newSearch(env, sent, mayBeSecond);
  for (;;) {
    const second = await withTimeout(env.timer, longestWay, search.untilFound, signal);
    if (!second) return;
    const own = await loadOrderWithDraft(env, toOrderCompoundId(placed), signal);
    if (!own.ok) {
      await delay(env.timer, 3000, signal);
      continue;
    }
    known.push(second.orderInfo.id);
    const both = [own.value, second];
    if (both.some(({ orderInfo }) => isInvalidated(orderInfo))) continue; // whoever has cancelled one wants the other
    const areAsSent = both.map(isAsSent);
    if (areAsSent.every(Boolean) && (await cancel(env, turn, second.orderInfo, signal))) continue;
    if (areAsSent.some(Boolean)) tellOfTwin(env, second.orderInfo);
  }
}
