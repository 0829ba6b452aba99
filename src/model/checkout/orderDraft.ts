import { enumeration, int, sum } from "../../core/schema.ts";
import type { Schema, SumOf, TypeOf } from "../../core/schema.ts";
import { UTCTime } from "../../core/utcTime.ts";

const fulfillmentTimeId = sum({ ASAP: { minutes: int }, SpecificTime: [UTCTime] });
export type FulfillmentTimeId = SumOf<typeof fulfillmentTimeId>;
export const FulfillmentTimeId: Schema<FulfillmentTimeId> = fulfillmentTimeId;

export const NewOrderTab = enumeration(["TabMenu", "TabCart", "TabDelivery"]);
export type NewOrderTab = TypeOf<typeof NewOrderTab>;
