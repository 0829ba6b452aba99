import { onCleanup } from "../../../core/environment.ts";
import { beforeClosing } from "../../../device/windowLocks.ts";
import type { OutgoingOrder } from "../../../model/checkout/outgoingOrder.ts";
import { draftParentOf, readStoredDraft } from "../drafts/orderDraft.ts";
import { areOfOneCart } from "../drafts/sameDraft.ts";
import type { Outbox } from "../outbox.ts";
import { newKnownOrders } from "./knownOrders.ts";
import { orderLeader } from "./orderLeader.ts";
import type { LeadingEnv } from "./orderLeader.ts";
import { wantedDraft } from "./outgoingSteps.ts";
import { tellStaff } from "./tellStaff.ts";
import type { TellEnv } from "./tellStaff.ts";

export interface OutboxEnv extends LeadingEnv, TellEnv {}

export function newOutbox(env: OutboxEnv): Outbox {
  const { owedWork } = env;
  const known = newKnownOrders(owedWork.orders);
  const { find, keepDraft, opened, orders, until } = known;
  const lead = orderLeader(env, known);
  const session = new AbortController();
  onCleanup(() => session.abort());

  async function accept(id: string, order: OutgoingOrder, waiterPin?: number): Promise<void> {
    const noted = known.accept(id, order, waiterPin);
    lead(id, false);
    // Whoever logs out or closes the program at once waits for the first attempt.
    void beforeClosing(until(id, (now) => now?.state.tag !== "Accepted", session.signal));
    await noted;
  }

  tellStaff(env, known, accept);
  owedWork.orders.forEachLeft(({ id }) => lead(id, true));
  return {
    orders,
    opened,
    accept,
    keepDraft,
    draftStorage(id) {
      const order = find(id);
      const parent = draftParentOf(order && wantedDraft(order));
      parent.onModification(() => keepDraft(id, readStoredDraft(parent)));
      return parent;
    },
    holds: (draft) => [...orders.read().values()].some((order) => areOfOneCart(wantedDraft(order), draft)),
  };
}
