import type { Backend } from "../../backend/backend.ts";
import type { Result } from "../../core/result.ts";
import type { OrderDraft } from "../../model/checkout/checkoutRequest.ts";
import type { OrderCompoundId, OrderInfo } from "../../model/orders/orderInfo.ts";
import { storedOrder } from "../../stores/orderById.ts";

export interface OrderWithDraft {
  /** What the till has kept of it. */
  readonly draft: OrderDraft | undefined;
  readonly orderInfo: OrderInfo;
}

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
