import { array, record, string } from "../core/schema.ts";
import type { TypeOf } from "../core/schema.ts";
import type { Storage } from "../core/storage.ts";
import type { UTCTime } from "../core/utcTime.ts";
import { Confirmation } from "../model/orders/confirmation.ts";
import { OrderInfo } from "../model/orders/orderInfo.ts";
import { owedWork } from "./owedWork.ts";
import type { OwedWork } from "./owedWork.ts";

/** An order as it was before staff began to cancel it, and the reason that they gave. */
const OwedCancellation = record({ old: OrderInfo, reason: string });

/** What the kitchen must get on paper because of what staff do here. */
export interface OwedPrintouts {
  /** The tickets of orders that are being answered: all that was sent, should it take several tries. */
  readonly tickets: OwedWork<readonly Confirmation[]>;
  readonly cancellations: OwedWork<TypeOf<typeof OwedCancellation>>;
}
export const newOwedPrintouts = (store: Storage, now: () => UTCTime): OwedPrintouts => ({
  tickets: owedWork(array(Confirmation), store, "owedTickets", now),
  cancellations: owedWork(OwedCancellation, store, "owedCancellations", now),
});
