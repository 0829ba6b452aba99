import { expect, test } from "vitest";
import { newRef } from "../../../fennic/ref.ts";
import type { OrderDraft } from "../../../model/checkout/checkoutRequest.ts";
import { numbered } from "../drafts/sameDraft.ts";
import { draftOf, noon, outgoing, requestOf } from "./outgoing.fixture.ts";
import { newSearch } from "./shownOrder.ts";
import { openTill, settled } from "./tillWindow.fixture.ts";

test("a change that arrives in the same second as a colleague's is found, too", async () => {
  const { change, env, orders, place } = await openTill();
  const orderInfo = place(requestOf(draftOf(1)));
  const shown = newRef(orders.read());
  Object.assign(env.orderStore, { allOrders: shown.dynamic });
  async function showChange(draft: OrderDraft): Promise<void> {
    change(orderInfo.id, draft);
    shown.write(orders.read().map((order) => ({ ...order, updatedAt: noon })));
    await settled();
  }
  const own = numbered(draftOf(1, 2));
  const sent = outgoing(own, { attempts: [own], edited: { draft: draftOf(1), orderInfo } });
  const found = newSearch(env, sent).untilFound(new AbortController().signal);
  await showChange(draftOf(1, 3));
  await showChange(own);
  expect(await found).toMatchObject({ draft: own });
});
