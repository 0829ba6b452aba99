import { array, optional, record, string } from "../../core/schema.ts";
import type { Schema, TypeOf } from "../../core/schema.ts";
import { UTCTime } from "../../core/utcTime.ts";
import { OrderInfo } from "./orderInfo.ts";

/** Work that must follow from a call, until it is done. */
export interface Owed<T> {
  readonly id: string;
  readonly since: UTCTime;
  readonly work: T;
}
export const owedList = <T>(work: Schema<T>): Schema<readonly Owed<T>[]> =>
  array<Owed<T>>(record({ id: string, since: UTCTime, work }) as Schema<Owed<T>>);

const owedCancellation = record({ old: OrderInfo, reason: string });
/** An order as it was before staff began to cancel it, and the reason that they gave. */
export interface OwedCancellation extends TypeOf<typeof owedCancellation> {}
export const OwedCancellation: Schema<OwedCancellation> = owedCancellation;

const owedOrderChange = record({ order: OrderInfo, mPreviousOrder: optional(OrderInfo) });
/** An order that an integration has confirmed or changed; after a change with its version before. */
export interface OwedOrderChange extends TypeOf<typeof owedOrderChange> {}
export const OwedOrderChange: Schema<OwedOrderChange> = owedOrderChange;
