import type { OrderDraft } from "../../../model/checkout/checkoutRequest.ts";
import { readDraftItem } from "../../../model/checkout/draftItems.ts";
import { fulfillmentMethodLabel, tableName } from "../../../model/orders/orderTexts.ts";
import { isSamePlace } from "../../../model/places.ts";
import type { DineInLocation } from "../../../model/places.ts";
import type { NewOrderEnv } from "../order/newOrderEnv.ts";

function tableOf(draft: OrderDraft): DineInLocation | undefined {
  const number = readDraftItem(draft, "table");
  return readDraftItem(draft, "dineInLocation") ?? (number === undefined ? undefined : { tag: "Table", number });
}

type Opening = Pick<NewOrderEnv, "mInitialDineInLocation" | "mInitialFulfillmentMethod">;

/** Whom the dishes in the cart were entered for, when the till is opened for somebody else and a table is concerned. */
export function enteredForOthers(draft: OrderDraft, opening: Opening): string | undefined {
  const { mInitialDineInLocation: wanted, mInitialFulfillmentMethod: wantedMethod } = opening;
  const method = readDraftItem(draft, "fulfillmentMethod");
  if (method === undefined || !readDraftItem(draft, "cartState")?.items.length) return undefined;
  if (method !== "DineIn") return wanted && fulfillmentMethodLabel({ tag: method });
  const table = tableOf(draft);
  const isForThem = wanted ? table && isSamePlace(table, wanted) : wantedMethod === "DineIn";
  return table && !isForThem ? tableName(table) : undefined;
}
