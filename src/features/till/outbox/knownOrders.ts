import { newRef } from "../../../fennic/ref.ts";
import { untilJust } from "../../../fennic/untilJust.ts";
import type { OrderDraft } from "../../../model/checkout/checkoutRequest.ts";
import type { OutgoingOrder } from "../../../model/checkout/outgoingOrder.ts";
import type { AllOwedWork, Note } from "../../../stores/owedWork.ts";
import { accepted, withDraft } from "./outgoingSteps.ts";

/** An order's turn among all windows: how far it has come, and what only this window knows. */
export interface Turn extends Note<OutgoingOrder> {
  /** It is kept nowhere. */
  readonly waiterPin: number | undefined;
}
type Step<R> = (turn: Turn, signal: AbortSignal) => R | Promise<R>;

const neverAborted = new AbortController().signal;
/** The accepted orders as this window shows them, by their ids, and the turn of each. */
export function newKnownOrders(owed: AllOwedWork["orders"]) {
  // With what was left: after a reload the first screen may be the till where such an order was entered.
  const left = owed.all().map(({ id, work }) => [id, work] as const);
  const orders = newRef<ReadonlyMap<string, OutgoingOrder>>(new Map(left));
  const find = (id: string): OutgoingOrder | undefined => orders.read().get(id);
  /** Waits until the order is so. */
  function until(id: string, isSo: (order?: OutgoingOrder) => boolean, signal: AbortSignal): Promise<true> {
    const isNow = orders.dynamic.map((all) => isSo(all.get(id)) || undefined);
    return untilJust(isNow, signal);
  }
  const waiterPins = new Map<string, number | undefined>();
  function show(id: string, order: OutgoingOrder | undefined): void {
    const all = new Map(orders.read());
    if (order) all.set(id, order);
    else {
      all.delete(id);
      waiterPins.delete(id);
    }
    orders.write(all);
  }
  /** How much of what staff have done with an order is still to be noted. Until then they see that, not what is noted. */
  const unnoted = new Map<string, number>();
  function showNoted(id: string, order: OutgoingOrder | undefined): void {
    if (!unnoted.get(id)) show(id, order);
  }
  const inTurn = <R>(id: string, step: Step<R>, signal: AbortSignal): Promise<R> =>
    owed.inTurn(
      id,
      (note, running) => {
        showNoted(id, note.read()); // another window may have changed it
        const write: typeof note.write = (order) => (showNoted(id, order), note.write(order));
        return step({ ...note, write, waiterPin: waiterPins.get(id) }, running);
      },
      signal,
    );
  /** Staff see at once what they do. It is noted in its turn, on what has come of the order until then. */
  function change(
    id: string,
    shown: OutgoingOrder | undefined,
    next: (turn: Turn) => OutgoingOrder | undefined,
  ): Promise<void> {
    show(id, shown);
    unnoted.set(id, (unnoted.get(id) ?? 0) + 1);
    function noteNext(turn: Turn): Promise<void> {
      unnoted.set(id, unnoted.get(id)! - 1);
      return turn.write(next(turn));
    }
    return inTurn(id, noteNext, neverAborted);
  }
  return {
    orders: orders.dynamic,
    /** The one that the till is open on, or is about to be. */
    opened: newRef<string | undefined>(undefined),
    find,
    until,
    inTurn,
    /** Staff who only send it once more aren't asked for their PIN again. */
    accept(id: string, order: OutgoingOrder, waiterPin = waiterPins.get(id)): Promise<void> {
      waiterPins.set(id, waiterPin);
      return change(id, order, ({ age, read }) => accepted(read(), order, age()));
    },
    /** What staff make of an order that has come back. */
    keepDraft: (id: string, draft: OrderDraft): void => {
      const shown = find(id);
      if (shown?.state.tag !== "Returned") return;
      void change(id, withDraft(shown, draft), ({ read }) => withDraft(read(), draft));
    },
    /** What has come of an order, perhaps in another window. */
    look: (id: string, signal: AbortSignal): Promise<OutgoingOrder | undefined> =>
      inTurn(id, ({ read }) => read(), signal),
  };
}
export type KnownOrders = ReturnType<typeof newKnownOrders>;
