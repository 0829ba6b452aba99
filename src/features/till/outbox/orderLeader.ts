import { firstOf, runLoggingFailure, scopedTasks } from "../../../core/task.ts";
import type { Task } from "../../../core/task.ts";
import { delay, withTimeout } from "../../../core/timer.ts";
import { takeTurn } from "../../../device/windowLocks.ts";
import { translateText } from "../../../i18n/texts.ts";
import { isUnderWay } from "../../../model/checkout/outgoingOrder.ts";
import type { OrderWithDraft, OutgoingOrder } from "../../../model/checkout/outgoingOrder.ts";
import { watchLateCalls } from "./afterPlacing.ts";
import type { PlacingEnv } from "./afterPlacing.ts";
import type { KnownOrders, Turn } from "./knownOrders.ts";
import { returned } from "./outgoingSteps.ts";
import { attempt, takeIn } from "./placing.ts";
import type { Attempt } from "./placing.ts";
import { newSearch } from "./shownOrder.ts";

/** Milliseconds for which an order goes out by itself once the network is back. Then staff decide: the guests may have gone. */
const longestTry = 60_000;
const pause = 3000;
/** Milliseconds after which staff are told that an order is still here. */
const longestSilence = 3000;
/** Milliseconds for which one that they want no more is looked for. The terminal may be cut off for hours. */
const aDay = 24 * 3_600_000;

export interface LeadingEnv extends PlacingEnv {
  readonly closeMessage: (text: string) => void;
}

/**
 * The returned function leads an order on from state to state, until it is placed with all that follows, or staff have rejected
 * it. One that a closed program or window has left goes out again only if it surely isn't there.
 */
export function orderLeader(
  env: LeadingEnv,
  { find, inTurn, look, opened, until }: KnownOrders,
): (id: string, wasLeft: boolean) => void {
  const { timer } = env;
  const led = new Set<string>();
  const start = scopedTasks();

  /** Gives what has come of it, perhaps in another window. Whatever goes wrong, staff have the order back. */
  async function tryOnce(turn: Turn, now: Attempt, signal: AbortSignal): Promise<OutgoingOrder | undefined> {
    try {
      await attempt(env, turn, now, signal);
    } catch (error) {
      signal.throwIfAborted();
      console.error(error);
      const order = turn.read();
      if (order && isUnderWay(order)) await turn.write(returned(order, { tag: "NotSent" }));
    }
    return turn.read();
  }
  /** Staff read that the order is still here. Once it isn't, its ticket may take long, and nobody may read that any more. */
  async function tellOfSilence(id: string, label: string, signal: AbortSignal): Promise<void> {
    const decided = (own: AbortSignal): Promise<true> => until(id, (now) => !now || !isUnderWay(now), own);
    if (await withTimeout(timer, longestSilence, decided, signal)) return;
    const text =
      opened.read() === id
        ? translateText("views.newOrder.noAnswer")
        : `${label}: ${translateText("views.newOrder.notSentYet")}`;
    env.showMessage(text);
    await decided(signal).finally(() => env.closeMessage(text));
  }

  /** Tries until it is there with all that follows, or staff must decide. */
  async function carry(id: string, isResumed: boolean, signal: AbortSignal): Promise<void> {
    const order = await look(id, signal);
    if (!order) return;
    const { acceptedAt, label, request } = order;
    start((running) => tellOfSilence(id, label, running));
    const { requestedFulfillmentTime: promised = Infinity } = request.checkoutRequest;
    let isRecent = !isResumed || Math.abs(env.now() - acceptedAt) < longestTry;
    timer.setTimeout(longestTry, () => void (isRecent = false)); // a wrong clock may be put right in between
    for (let isWanted = !isResumed; ; isWanted = false) {
      const now = { isDue: isRecent && env.now() < promised, isWanted };
      const after = await inTurn(id, (turn, running) => tryOnce(turn, now, running), signal);
      if (!after || !isUnderWay(after)) return;
      await delay(timer, pause, signal);
    }
  }

  /** Unless staff have just accepted something more, perhaps in another window. */
  const forget = (id: string, { state }: OutgoingOrder, signal: AbortSignal): Promise<void> =>
    inTurn(id, ({ read, write }) => (read()?.state.tag === state.tag ? write(undefined) : undefined), signal);
  /** What is done stays known while something may still come of it. One window looks: two would print twice what has gone. */
  async function watchDone(id: string, order: OutgoingOrder, signal: AbortSignal): Promise<void> {
    const turn = await inTurn(id, (now) => now, signal);
    await runLoggingFailure((running) => watchLateCalls(env, turn, running), signal);
    await forget(id, order, signal);
  }

  /** Waits until staff decide, here or in another window, or what was sent before is there after all. */
  async function wait(id: string, order: OutgoingOrder, signal: AbortSignal): Promise<void> {
    const { acceptedAt, attempts, state } = order;
    async function watchOtherWindows(running: AbortSignal): Promise<never> {
      for (;;) {
        await delay(timer, 10_000, running);
        await look(id, running);
      }
    }
    const decided = (own: AbortSignal) => until(id, (now) => now?.state.tag !== state.tag, own).then(() => undefined);
    const ends: Task<OrderWithDraft | void>[] = [decided, watchOtherWindows];
    if (state.tag === "Done")
      ends.push((own) => takeTurn(`done order ${id}`, (running) => watchDone(id, order, running), own));
    else if (attempts.length > 0) ends.push(newSearch(env, order).untilFound);
    if (state.tag === "Dropped")
      ends.push((own) => delay(timer, acceptedAt + aDay - env.now(), own).then(() => forget(id, order, own)));
    const found = await firstOf(ends, signal);
    if (found) await inTurn(id, (turn, running) => takeIn(env, turn, found, running), signal);
  }

  async function lead(id: string, wasLeft: boolean, signal: AbortSignal): Promise<void> {
    for (let isResumed = wasLeft; ; isResumed = false) {
      // One window sends it and tells of its silence; should that close, the next one goes on.
      await takeTurn(`outgoing order ${id}`, (running) => carry(id, isResumed, running), signal);
      const order = find(id);
      if (!order) return void led.delete(id);
      if (!isUnderWay(order)) await wait(id, order, signal); // else staff have accepted it again meanwhile
    }
  }
  return (id, wasLeft) => {
    if (led.has(id)) return;
    led.add(id);
    start((signal) => lead(id, wasLeft, signal));
  };
}
