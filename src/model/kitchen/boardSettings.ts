import { bool, record, sum } from "../../core/schema.ts";
import type { Schema, SumOf, TypeOf } from "../../core/schema.ts";

const orderSortBy = sum({ SortByOrderedAt: [], SortByRequestedTime: [] });
/** Which orders come first, among those that have been started and among the others. */
export type OrderSortBy = SumOf<typeof orderSortBy>;
export const OrderSortBy: Schema<OrderSortBy> = orderSortBy;

const kdsTimerSettings = record({ showRemainingTime: bool, showRequestedTime: bool });
/** Which times the cards show. */
export interface KdsTimerSettings extends TypeOf<typeof kdsTimerSettings> {}
export const KdsTimerSettings: Schema<KdsTimerSettings> = kdsTimerSettings;
