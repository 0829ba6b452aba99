import { delay } from "../../../core/timer.ts";
import type { PlainKey } from "../../../i18n/keys.ts";
import { translateText } from "../../../i18n/texts.ts";
import type { OrderWithDraft, OutgoingOrder } from "../../../model/checkout/outgoingOrder.ts";
import { toOrderCompoundId } from "../../../model/orders/orderInfo.ts";
import type { OrderInfo } from "../../../model/orders/orderInfo.ts";
import { isInvalidated } from "../../../model/orders/orderQuestions.ts";
import { orderTitle } from "../../../model/orders/orderTexts.ts";
import { storedOrder } from "../../../stores/orderById.ts";
import { simpleMessage } from "../../../ui/messageBox.ts";
import type { Message } from "../../../ui/messageBox.ts";
import type { Session } from "../../session.ts";
import type { Turn } from "./knownOrders.ts";
import { aMoment } from "./outgoingSteps.ts";
import { candidates, isSameDraft, shownOrders, soughtIn, versionOf } from "./sentDrafts.ts";

// A browser repeats a call whose connection breaks, and the kitchen would cook the order twice. It is cancelled only if it is
// surely the same one: both are still as they were sent, a moment ago. A receipt that was split off may look just like an earlier
// attempt. Once a colleague has changed one of the two, staff are told instead, and decide; so they are of a delivery or a payment
// that is there twice.

type TwinsEnv = Pick<Session, "backend" | "openMessageBox" | "orderStore" | "timer">;

/** The backend may ask for the waiter's PIN before it cancels. After a restart nobody knows that, and staff are told instead. */
type Sender = Pick<Turn, "age" | "waiterPin">;
/** Milliseconds before each try. */
const tries = [0, 2000, 8000];

/** Gives whether the order is cancelled now. */
async function cancel(
  env: TwinsEnv,
  order: OrderInfo,
  { age, waiterPin }: Sender,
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
/** One of the orders may be unreadable for good. */
const mostLooks = 10;
/** Of a new order that the browser has sent twice, one is left. */
export async function leaveOne(
  env: TwinsEnv,
  sender: Sender,
  { placed, sent }: Placed,
  signal: AbortSignal,
): Promise<void> {
  if (sent.edited) return;
  const others = new Set<string>();
  let all: readonly OrderWithDraft[] = [];
  const isRead = (one: OrderInfo): boolean =>
    others.has(versionOf(one)) || all.some(({ orderInfo }) => orderInfo.id === one.id);
  // A browser repeats a call when the network is bad, and the second one shows only once that is back.
  for (let looks = 0; looks < mostLooks; await delay(env.timer, 3000, signal)) {
    if ((await env.orderStore.syncNow(signal)) === false) continue;
    looks++;
    const shown = candidates(soughtIn(sent), env.orderStore.allOrders.read());
    if (shown.every(({ id }) => id === placed.id)) return;
    all = await shownOrders(env, sent, signal, others);
    if (shown.every(isRead)) break;
  }
  const own = all.find(({ orderInfo: { id } }) => id === placed.id);
  if (!own) return;
  const [last = null] = sent.attempts;
  const isOwnAsSent = isSameDraft(last, own.draft ?? null);
  for (const { draft = null, orderInfo } of all) {
    if (orderInfo.id === placed.id) continue;
    const isAsSent = (isOwnAsSent ? sent.attempts : [last]).some((attempt) => isSameDraft(attempt, draft));
    if (isOwnAsSent && isAsSent && (await cancel(env, orderInfo, sender, signal))) continue;
    if (isOwnAsSent || isAsSent) tellOfTwin(env, orderInfo); // else it may be a receipt that was split off
  }
}
