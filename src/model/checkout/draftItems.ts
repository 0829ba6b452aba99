import { decodeJsonTextMaybe, writeJsonText } from "../../core/jsonText.ts";
import { isObject } from "../../core/schema.ts";
import type { TypeOf } from "../../core/schema.ts";
import type { StoredItem } from "../../core/storage.ts";
import { orderDraftItems } from "../storedItems.ts";
import type { OrderDraft } from "./checkoutRequest.ts";

export type DraftKey = keyof typeof orderDraftItems;
export type DraftItem<K extends DraftKey> = TypeOf<(typeof orderDraftItems)[K]["schema"]>;
export const draftItem = <K extends DraftKey>(key: K) => orderDraftItems[key] as StoredItem<DraftItem<K>>;

/** One entry of a draft; undefined when it is missing or unreadable. */
export function readDraftItem<K extends DraftKey>(draft: OrderDraft, key: K): DraftItem<K> | undefined {
  const held = isObject(draft) ? draft[key] : undefined;
  return typeof held === "string" ? decodeJsonTextMaybe(draftItem(key).schema, held) : undefined;
}

export function withDraftItem<K extends DraftKey>(draft: OrderDraft, key: K, value: DraftItem<K>): OrderDraft {
  return { ...(isObject(draft) ? draft : {}), [key]: writeJsonText(draftItem(key).schema, value) };
}
