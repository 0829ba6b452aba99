import { newRef } from "../../../fennic/ref.ts";
import type { OutgoingOrder } from "../../../model/checkout/outgoingOrder.ts";
import type { AllOwedWork, Note } from "../../../stores/owedWork.ts";
import { accepted } from "./outgoingSteps.ts";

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
  const waiterPins = new Map<string, number | undefined>();
  function show(id: string, order: OutgoingOrder | undefined): void {
    const all = new Map(orders.read());
    if (order) all.set(id, order);
    else all.delete(id);
    orders.write(all);
  }
  /** Accepted a moment ago: what is noted of them is what they were before. */
  const unnoted = new Set<string>();
  function showNoted(id: string, order: OutgoingOrder | undefined): void {
    if (!unnoted.has(id)) show(id, order);
  }
  const inTurn = <R>(id: string, step: Step<R>, signal: AbortSignal): Promise<R> =>
    owed.inTurn(
      id,
      (note, running) => {
        const write: typeof note.write = (order) => (showNoted(id, order), note.write(order));
        return step({ ...note, write, waiterPin: waiterPins.get(id) }, running);
      },
      signal,
    );
  return {
    orders: orders.dynamic,
    waiterPins,
    find: (id: string): OutgoingOrder | undefined => orders.read().get(id),
    show,
    showNoted,
    inTurn,
    /** Staff see at once what they have accepted. It is noted in its turn. */
    accept(id: string, order: OutgoingOrder): Promise<void> {
      show(id, order);
      unnoted.add(id);
      return inTurn(id, noteAccepted, neverAborted);
      function noteAccepted({ age, read, write }: Turn): Promise<void> {
        unnoted.delete(id);
        return write(accepted(read(), order, age()));
      }
    },
    /** What has come of an order, perhaps in another window. */
    look: (id: string, signal: AbortSignal): Promise<OutgoingOrder | undefined> =>
      inTurn(id, ({ read }) => (showNoted(id, read()), read()), signal),
  };
}
export type KnownOrders = ReturnType<typeof newKnownOrders>;
