import { expect, test } from "vitest";
import type { OrderDraft } from "../../../model/checkout/checkoutRequest.ts";
import { withDraftItem } from "../../../model/checkout/draftItems.ts";
import { RestaurantId, ServingAreaId } from "../../../model/ids.ts";
import type { MenuFulfillmentMethod } from "../../../model/menu/vocabulary.ts";
import type { DineInLocation } from "../../../model/places.ts";
import { enteredForOthers } from "./enteredFor.ts";

const onTerrace = (pointName: string, areaName = "Terrace"): DineInLocation => ({
  tag: "ServingLocation",
  areaId: ServingAreaId(1),
  areaName,
  pointName,
});
const line = { checkoutTrackingItem: undefined, note: undefined, quantity: 1 };
const soup = {
  ...line,
  key: { tag: "CustomProduct", contents: { name: "Soup", price: 1 as never, vatRate: undefined } },
} as const;
function cart(method: MenuFulfillmentMethod, at?: DineInLocation, items = [soup]): OrderDraft {
  const nothing = { couponCode: undefined, extraDiscount: undefined, promotionalItems: [] };
  let draft = withDraftItem(null, "cartState", { ...nothing, items, restaurantId: RestaurantId(1) });
  draft = withDraftItem(draft, "fulfillmentMethod", method);
  return withDraftItem(draft, "dineInLocation", at);
}

test.each<readonly [string, OrderDraft, MenuFulfillmentMethod, DineInLocation | undefined, string | undefined]>([
  ["another table's", cart("DineIn", onTerrace("T1")), "DineIn", onTerrace("T2"), "Table T1, Terrace"],
  ["its own", cart("DineIn", onTerrace("T1")), "DineIn", onTerrace("T1", "Garden"), undefined],
  ["those of guests without a table", cart("DineIn"), "DineIn", onTerrace("T1"), undefined],
  ["a phone customer's", cart("Takeaway"), "DineIn", onTerrace("T1"), "Pick up"],
  ["none", cart("DineIn", onTerrace("T1"), []), "DineIn", onTerrace("T2"), undefined],
  ["a table's, for somebody at the bar", cart("DineIn", onTerrace("T1")), "Takeaway", undefined, "Table T1, Terrace"],
  ["a table's, for guests again", cart("DineIn", onTerrace("T1")), "DineIn", undefined, undefined],
  ["those of somebody who now wants a delivery", cart("Takeaway"), "Delivery", undefined, undefined],
])("the till opens on %s dishes", (_, draft, mInitialFulfillmentMethod, mInitialDineInLocation, whose) => {
  expect(enteredForOthers(draft, { mInitialDineInLocation, mInitialFulfillmentMethod })).toBe(whose);
});
