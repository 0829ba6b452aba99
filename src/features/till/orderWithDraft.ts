import type { Backend } from "../../backend/backend.ts";
import type { Result } from "../../core/result.ts";
import type { OrderWithDraft } from "../../model/checkout/outgoingOrder.ts";
import type { OrderCompoundId } from "../../model/orders/orderInfo.ts";
import { storedOrder } from "../../stores/orderById.ts";

/** An order that is to be changed, as it is when staff begin. */
export async function loadOrderWithDraft(
  env: { readonly backend: Pick<Backend, "getOrderDetails" | "getOrderDraft"> },
  ids: OrderCompoundId,
  signal: AbortSignal,
): Promise<Result<OrderWithDraft, string>> {
  const [draft, order] = await Promise.all([env.backend.getOrderDraft(ids, signal), storedOrder(env, ids, signal)]);
  if (!draft.ok) return draft;
  return order.ok ? { ok: true, value: { draft: draft.value, orderInfo: order.value } } : order;
}
