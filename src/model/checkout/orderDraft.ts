import { decodeJsonTextMaybe, writeJsonText } from "../../core/jsonText.ts";
import { bool, enumeration, int, isObject, optional, sum, string } from "../../core/schema.ts";
import type { Schema, SumOf, TypeOf } from "../../core/schema.ts";
import { UTCTime } from "../../core/utcTime.ts";
import { MenuFulfillmentMethod } from "../menu/vocabulary.ts";
import { OrderOrigin } from "../orders/origin.ts";
import { PaymentMethod } from "../orders/payment.ts";
import { DineInLocation } from "../places.ts";
import { CartState } from "./cartState.ts";
import type { OrderDraft } from "./checkoutRequest.ts";

const fulfillmentTimeId = sum({ ASAP: { minutes: int }, SpecificTime: [UTCTime] });
export type FulfillmentTimeId = SumOf<typeof fulfillmentTimeId>;
export const FulfillmentTimeId: Schema<FulfillmentTimeId> = fulfillmentTimeId;

export const NewOrderTab = enumeration(["TabMenu", "TabCart", "TabDelivery"]);
export type NewOrderTab = TypeOf<typeof NewOrderTab>;

/** What an order's draft holds, each under its key as a JSON text. */
export const draftItems = {
  addedLastOrder: bool,
  apartmentNumber: string,
  cartState: CartState,
  city: string,
  /** As typed. */
  deliveryPrice: string,
  dineInLocation: optional(DineInLocation),
  floor: string,
  forceCustomDeliveryPrice: bool,
  fulfillmentMethod: MenuFulfillmentMethod,
  fulfillmentTime: FulfillmentTimeId,
  origin: OrderOrigin,
  paymentMethod: PaymentMethod,
  phone: optional(string),
  street: string,
  streetNumber: string,
  tab: NewOrderTab,
  table: optional(int),
  userName: string,
  userNote: optional(string),
  vatId: optional(string),
} as const;
export type DraftKey = keyof typeof draftItems;
export type DraftItem<K extends DraftKey> = TypeOf<(typeof draftItems)[K]>;

/** One entry of a draft; undefined when it is missing or unreadable. */
export function readDraftItem<K extends DraftKey>(draft: OrderDraft, key: K): DraftItem<K> | undefined {
  const held = isObject(draft) ? draft[key] : undefined;
  const schema = draftItems[key] as Schema<DraftItem<K>>;
  return typeof held === "string" ? decodeJsonTextMaybe(schema, held) : undefined;
}

export function withDraftItem<K extends DraftKey>(draft: OrderDraft, key: K, value: DraftItem<K>): OrderDraft {
  const schema = draftItems[key] as Schema<DraftItem<K>>;
  return { ...(isObject(draft) ? draft : {}), [key]: writeJsonText(schema, value) };
}
