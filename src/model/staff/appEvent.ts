import { json } from "../../core/containers.ts";
import { enumeration, optional, record, string } from "../../core/schema.ts";
import type { Schema, TypeOf } from "../../core/schema.ts";
import { UTCTime } from "../../core/utcTime.ts";
import { UUID } from "../../core/uuid.ts";
import { OrderId } from "../ids.ts";

/** What an incoming order passes on its way to the staff; the first three happen before it reaches the terminal. */
export const OrderStage = enumeration([
  "FCMNotificationSent",
  "FCMNotificationDelivered",
  "GetIncomingOrdersSent",
  "Received",
  "Displayed",
  "Interacted",
  "Opened",
  "Confirmed",
]);
export type OrderStage = TypeOf<typeof OrderStage>;

const orderStageMessage = record({ orderId: OrderId, stage: OrderStage, time: optional(UTCTime) });
export interface OrderStageMessage extends TypeOf<typeof orderStageMessage> {}
export const OrderStageMessage: Schema<OrderStageMessage> = orderStageMessage;

const appEvent = record({ attributes: json, event: string, time: UTCTime, uuid: UUID });
/** One analytics event; its attributes are a JSON object. */
export interface AppEvent extends TypeOf<typeof appEvent> {}
export const AppEvent: Schema<AppEvent> = appEvent;
