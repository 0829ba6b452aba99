import { optional, record } from "../../core/schema.ts";
import type { Schema, TypeOf } from "../../core/schema.ts";
import { UTCTime } from "../../core/utcTime.ts";
import { OrderId } from "../ids.ts";
import { OrderDraft } from "./checkoutRequest.ts";

const editedDraft = record({
  draft: OrderDraft,
  /** As the backend had it when staff began. */
  loaded: optional(OrderDraft),
  orderId: OrderId,
  since: UTCTime,
});
/** What staff are doing to a placed order. */
export interface EditedDraft extends TypeOf<typeof editedDraft> {}
export const EditedDraft: Schema<EditedDraft> = editedDraft;
