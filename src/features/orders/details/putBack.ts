import { equal } from "../../../core/schema.ts";
import type { Schema } from "../../../core/schema.ts";
import { startInBackground } from "../../../core/task.ts";
import { delay } from "../../../core/timer.ts";
import { translateText } from "../../../i18n/texts.ts";
import type { PlainKey } from "../../../i18n/keys.ts";
import { toOrderCompoundId } from "../../../model/orders/orderInfo.ts";
import type { OrderInfo } from "../../../model/orders/orderInfo.ts";
import { storedOrder } from "../../../stores/orderById.ts";
import { tellElsewhere } from "./currentOrder.ts";
import type { OrderPage } from "./currentOrder.ts";

/** By order and what of it was changed, also on a page that has been left: whoever corrects their own change needs no telling. */
const lastChanges = new Map<string, object>();

/**
 * A colleague who accepts the order at the till in the same moment puts back what is changed on its page, perhaps some seconds
 * later. The function tells whoever has changed it.
 */
export const watchPutBack =
  <T>(page: OrderPage, label: PlainKey, part: Schema<T>, partOf: (order: OrderInfo) => T) =>
  (chosen: T): void => {
    const ids = toOrderCompoundId(page.order.read());
    const change = `${ids.orderId} ${label}`;
    const mine = {};
    lastChanges.set(change, mine);
    startInBackground(async (signal) => {
      await delay(page.timer, 8000, signal);
      const stored = await storedOrder(page, ids, signal);
      if (lastChanges.get(change) !== mine || !stored.ok) return;
      if (equal(part, partOf(stored.value), chosen)) return;
      tellElsewhere(page, `${translateText(label)}: ${translateText("views.newOrder.changeUndone")}`);
    });
  };
