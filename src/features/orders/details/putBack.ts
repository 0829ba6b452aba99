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

/**
 * A colleague who accepts the order at the till in the same moment puts back what is changed on its page, perhaps some seconds
 * later. The function tells whoever has changed it.
 */
export function watchPutBack<T>(page: OrderPage, label: PlainKey, part: Schema<T>, partOf: (order: OrderInfo) => T) {
  let changes = 0;
  return (before: T, chosen: T): void => {
    const mine = ++changes;
    startInBackground(async (signal) => {
      for (const pause of [2000, 6000]) {
        await delay(page.timer, pause, signal);
        const stored = await storedOrder(page, toOrderCompoundId(page.order.read()), signal);
        if (mine !== changes) return;
        const now = stored.ok ? partOf(stored.value) : chosen;
        const isGone = !equal(part, now, chosen) && (pause === 2000 || equal(part, now, before));
        if (isGone) {
          return tellElsewhere(page, `${translateText(label)}: ${translateText("views.newOrder.changeUndone")}`);
        }
      }
    });
  };
}
