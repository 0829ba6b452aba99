import { record } from "../../core/schema.ts";
import type { Schema, TypeOf } from "../../core/schema.ts";
import { UTCTime } from "../../core/utcTime.ts";
import { OrderId } from "../ids.ts";

const seenOrder = record({ orderId: OrderId, updatedAt: UTCTime });
/** An order whose notice somebody has put away. */
export interface SeenOrder extends TypeOf<typeof seenOrder> {}
export const SeenOrder: Schema<SeenOrder> = seenOrder;
