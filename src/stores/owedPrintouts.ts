import type { Storage } from "../core/storage.ts";
import type { UTCTime } from "../core/utcTime.ts";
import type { Confirmation } from "../model/orders/confirmation.ts";
import type { OwedCancellation } from "../model/orders/owedPrintouts.ts";
import type { SentOrder } from "../model/checkout/sentOrder.ts";
import { userItems } from "../model/storedItems.ts";
import { owedWork } from "./owedWork.ts";
import type { OwedWork } from "./owedWork.ts";

/** What the kitchen must get on paper because of what staff do here. */
export interface OwedPrintouts {
  /** The tickets of orders that are being answered: all that was sent, should it take several tries. */
  readonly tickets: OwedWork<readonly Confirmation[]>;
  readonly cancellations: OwedWork<OwedCancellation>;
  /** The tickets of orders that are being placed, with their changed invoices. */
  readonly placements: OwedWork<SentOrder>;
}
export const newOwedPrintouts = (store: Storage, now: () => UTCTime): OwedPrintouts => ({
  tickets: owedWork(userItems.owedTickets, store, now),
  cancellations: owedWork(userItems.owedCancellations, store, now),
  placements: owedWork(userItems.owedPlacements, store, now),
});
