import { onCleanup } from "../../../core/environment.ts";
import { beforeClosing } from "../../../device/windowLocks.ts";
import { newRef } from "../../../fennic/ref.ts";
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
  const { find, keepDraft, look, orders, until } = known;
  const opened = newRef<string | undefined>(undefined);
  const lead = orderLeader(env, known, opened);
  const session = new AbortController();
  onCleanup(() => session.abort());

  async function accept(id: string, order: OutgoingOrder, waiterPin?: number): Promise<void> {
    const noted = known.accept(id, order, waiterPin);
    lead(id, false);
    // Whoever logs out or closes the program at once waits for the first attempt.
    void beforeClosing(until(id, (now) => now?.state.tag !== "Accepted", session.signal));
    await noted;
  }

  tellStaff(env, {
    look,
    opened,
    orders,
    reject: (id) => keepDraft(id, null),
    sendAgain(id, order) {
      const state = { tag: "Accepted", isChecked: true } as const;
      void accept(id, { ...order, acceptedAt: env.now(), state });
    },
  });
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
