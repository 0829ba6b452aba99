import { onCleanup } from "../../../core/environment.ts";
import { abortable, scopedTasks, startInBackground } from "../../../core/task.ts";
import { delay } from "../../../core/timer.ts";
import { beforeClosing, takeTurn } from "../../../device/windowLocks.ts";
import { newRef } from "../../../fennic/ref.ts";
import { untilJust } from "../../../fennic/untilJust.ts";
import { translateText } from "../../../i18n/texts.ts";
import type { OrderDraft } from "../../../model/checkout/checkoutRequest.ts";
import { isUnderWay } from "../../../model/checkout/outgoingOrder.ts";
import type { OutgoingOrder, OutgoingState } from "../../../model/checkout/outgoingOrder.ts";
import { draftParentOf, readStoredDraft } from "../order/orderDraft.ts";
import type { Outbox } from "../outbox.ts";
import type { PlacingEnv } from "./afterPlacing.ts";
import { accepted, aMoment, isThere, returned, wantedDraft } from "./outgoingSteps.ts";
import type { Turn } from "./outgoingSteps.ts";
import { attempt, finish, takeIn } from "./placing.ts";
import type { Attempt } from "./placing.ts";
import { areOfOneCart, orderOnceShown } from "./sentDrafts.ts";
import { tellStaff } from "./tellStaff.ts";
import type { TellEnv } from "./tellStaff.ts";

export interface OutboxEnv extends PlacingEnv, TellEnv {
  readonly closeMessage: (text: string) => void;
}

/** Milliseconds for which an order goes out by itself once the network is back. Then staff decide: the guests may have gone. */
const longestTry = 60_000;
const pause = 3000;
/** Milliseconds after which staff are told that an order is still here. */
const longestSilence = 3000;

const neverAborted = new AbortController().signal;
export function newOutbox(env: OutboxEnv): Outbox {
  const { owedWork, timer } = env;
  const orders = newRef<ReadonlyMap<string, OutgoingOrder>>(new Map());
  const opened = newRef<string | undefined>(undefined);
  const waiterPins = new Map<string, number | undefined>();
  const led = new Set<string>();
  const start = scopedTasks();
  const session = new AbortController();
  onCleanup(() => session.abort());

  const find = (id: string): OutgoingOrder | undefined => orders.read().get(id);
  function show(id: string, order: OutgoingOrder | undefined): void {
    const all = new Map(orders.read());
    if (order) all.set(id, order);
    else all.delete(id);
    orders.write(all);
  }
  type Step<R> = (turn: Turn, signal: AbortSignal) => R | Promise<R>;
  const inTurn = <R>(id: string, step: Step<R>, signal: AbortSignal): Promise<R> =>
    owedWork.orders.inTurn(
      id,
      (note, running) => {
        const write: typeof note.write = (order) => (show(id, order), note.write(order));
        return step({ ...note, write, waiterPin: waiterPins.get(id) }, running);
      },
      signal,
    );

  // The way of one order

  /** What has come of it, perhaps in another window. */
  const look = (id: string, signal: AbortSignal): Promise<OutgoingOrder | undefined> =>
    inTurn(id, ({ read }) => (show(id, read()), read()), signal);
  /** Whatever goes wrong, staff have the order back. */
  async function tryOnce(turn: Turn, now: Attempt, signal: AbortSignal): Promise<void> {
    try {
      await attempt(env, turn, now, signal);
    } catch (error) {
      signal.throwIfAborted();
      console.error(error);
      const order = turn.read();
      if (order && isUnderWay(order)) await turn.write(returned(order, { tag: "NotSent" }));
    }
  }
  /** Tries until it is there, or staff must decide. */
  async function send(
    id: string,
    { acceptedAt, label, request }: OutgoingOrder,
    isResumed: boolean,
    signal: AbortSignal,
  ) {
    const { requestedFulfillmentTime: promised = Infinity } = request.checkoutRequest;
    const isRecent = !isResumed || Math.abs(env.now() - acceptedAt) < longestTry;
    const time = new AbortController(); // by the timer: a wrong clock may be put right in between
    const limit = timer.setTimeout(longestTry, () => time.abort());
    const noAnswer = (): string =>
      opened.read() === id
        ? translateText("views.newOrder.noAnswer")
        : `${label}: ${translateText("views.newOrder.notSentYet")}`;
    let told = "";
    const silence = timer.setTimeout(longestSilence, () => env.showMessage((told = noAnswer())));
    try {
      for (let isWanted = !isResumed; ; isWanted = false) {
        const isDue = isRecent && !time.signal.aborted && env.now() < promised;
        await inTurn(id, (turn, running) => tryOnce(turn, { isDue, isWanted }, running), signal);
        const after = await look(id, signal); // another window may have placed it
        if (!after || !isUnderWay(after)) return;
        await delay(timer, pause, signal);
      }
    } finally {
      for (const handle of [limit, silence]) timer.cancelTimeout(handle);
      if (told !== "") env.closeMessage(told);
    }
  }

  async function carry(id: string, isResumed: boolean, signal: AbortSignal): Promise<void> {
    const order = find(id) ?? (await look(id, signal));
    if (order && isUnderWay(order)) await send(id, order, isResumed, signal);
    await inTurn(id, (turn, running) => finish(env, turn, running), signal);
  }

  /** Waits until staff decide, or what was sent before is there after all. What is done is known for a moment more. */
  async function wait(id: string, order: OutgoingOrder, signal: AbortSignal): Promise<void> {
    const { attempts, state } = order;
    const own = new AbortController();
    const isDone = state.tag === "Done";
    const isDecided = orders.dynamic.map((all) => all.get(id)?.state.tag !== state.tag || undefined);
    const decided = untilJust(isDecided, own.signal).then(() => undefined);
    const late = isDone
      ? delay(timer, aMoment, own.signal)
      : attempts.length > 0
        ? orderOnceShown(env, order, own.signal)
        : decided;
    const found = await abortable(Promise.race([decided, late]), signal).finally(() => own.abort());
    await inTurn(
      id,
      (turn, running) => {
        const now = turn.read();
        if (found && now && !isThere(now)) return takeIn(env, turn, found, running);
        if (isDone && now?.state.tag === "Done") return turn.write(undefined);
        show(id, now); // another window may have placed it
        return undefined;
      },
      signal,
    );
  }

  async function lead(id: string, wasLeft: boolean, signal: AbortSignal): Promise<void> {
    for (let isResumed = wasLeft; ; isResumed = false) {
      // One window sends it; should that close, the next one goes on.
      await takeTurn(`outgoing order ${id}`, (running) => carry(id, isResumed, running), signal);
      const order = find(id);
      if (!order) {
        led.delete(id);
        waiterPins.delete(id);
        return;
      }
      await wait(id, order, signal);
    }
  }
  function startLeading(id: string, wasLeft: boolean): void {
    if (led.has(id)) return;
    led.add(id);
    start((signal) => lead(id, wasLeft, signal));
  }

  // What staff do

  async function accept(id: string, order: OutgoingOrder, waiterPin?: number): Promise<void> {
    waiterPins.set(id, waiterPin);
    show(id, order);
    const noted = inTurn(id, (note) => note.write(accepted(note.read(), order, note.age())), neverAborted);
    startLeading(id, false);
    // Whoever logs out or closes the program at once waits for the first attempt.
    const isBegun = orders.dynamic.map((all) => all.get(id)?.state.tag !== "Accepted" || undefined);
    void beforeClosing(untilJust(isBegun, session.signal));
    await noted;
  }
  const unnoted = new Set<string>();
  function keepDraft(id: string, draft: OrderDraft): void {
    const order = find(id);
    if (order?.state.tag !== "Returned") return;
    const isOver = draft === null && order.attempts.length === 0;
    const state: OutgoingState = draft === null ? { tag: "Dropped" } : { ...order.state, draft };
    show(id, isOver ? undefined : { ...order, state });
    if (unnoted.has(id)) return;
    unnoted.add(id);
    async function noteLatest({ write }: Turn): Promise<void> {
      unnoted.delete(id);
      const now = find(id);
      if (!now || !isUnderWay(now)) await write(now); // else it has been accepted since, which is noted next
    }
    startInBackground((signal) => inTurn(id, noteLatest, signal));
  }

  tellStaff(env, {
    look,
    opened,
    orders: orders.dynamic,
    reject: (id) => keepDraft(id, null),
    sendAgain(id, order) {
      const state = { tag: "Accepted", isChecked: true } as const;
      void accept(id, { ...order, acceptedAt: env.now(), state }, waiterPins.get(id));
    },
  });
  owedWork.orders.forEachLeft(({ id }) => startLeading(id, true));
  return {
    orders: orders.dynamic,
    opened,
    accept,
    keepDraft,
    draftStorage(id) {
      const order = find(id);
      const parent = draftParentOf(order && wantedDraft(order));
      parent.onModification(() => keepDraft(id, readStoredDraft(parent)));
      return parent;
    },
    holds: (draft) =>
      [...orders.read().values(), ...owedWork.orders.all().map(({ work }) => work)].some((order) =>
        areOfOneCart(wantedDraft(order), draft),
      ),
  };
}
