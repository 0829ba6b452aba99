import { expect, test, vi } from "vitest";
import { string as textSchema, unsafeDecode } from "../core/schema.ts";
import { constDyn } from "../fennic/dynamic.ts";
import { newRef } from "../fennic/ref.ts";
import { RestaurantId } from "../model/ids.ts";
import { OrderInfo } from "../model/orders/orderInfo.ts";
import type { Badge } from "../model/orders/sideRecords.ts";
import { wholeOrder } from "../model/orders/wholeOrder.fixture.ts";
import { makeSimpleDialog } from "./dialog.ts";
import { addressPlace, coordinatesText, orderMapLocation, showMapDialog } from "./mapDialog.ts";
import { selectDialog } from "./selectDialog.ts";
import { build, byId, find } from "./testPage.fixture.ts";
import { initUserBadge } from "./userBadge.ts";
import type { UserBadgeRequest } from "./userBadge.ts";

test("a choice is confirmed by the form, unless it isn't valid", () => {
  const selected = vi.fn<(value: string) => void>();
  const open = build(() =>
    makeSimpleDialog((closeDialog) =>
      selectDialog({
        keys: textSchema,
        options: constDyn(["a", "b"]),
        initialValue: "a",
        display: (value) => value,
        isValid: (value) => value !== "a",
        selected,
        closeDialog,
        title: undefined,
        description() {},
        confirm: "OK",
        testId: "Test",
      }),
    ),
  );
  open();
  const confirm = byId("SelectDialog.submit");
  confirm.click();
  expect(selected).not.toHaveBeenCalled();
  find("[data-option-id] ~ * input, li:nth-of-type(2) input").click();
  confirm.click();
  expect(selected.mock.calls).toEqual([["b"]]);
});

test("the map shows the coordinates or else the address, each safely in its address", () => {
  const order = unsafeDecode(OrderInfo, wholeOrder);
  const { fulfillmentMethod } = order;
  if (fulfillmentMethod.tag !== "Delivery") throw new Error("The order is no delivery");
  const address = { ...fulfillmentMethod.deliveryAddress, coordinates: undefined, streetNumber: "1&2" };
  expect(coordinatesText({ lat: 52, lon: 21.5 })).toBe("52.0,21.5");
  expect(addressPlace(address)).toBe("Długa 1&2,Kraków");
  expect(addressPlace({ ...address, street: "" })).toBe(address.formattedAddress);
  expect(orderMapLocation({ ...order, fulfillmentMethod: { tag: "DineIn", location: undefined } })).toBeUndefined();
  build(() => showMapDialog({ embedMapApiKey: "k" }))("a b&q=c");
  expect(find("iframe").getAttribute("src")).toMatch(/\/maps\/embed\/v1\/place\?key=k&q=a\+b%26q%3Dc$/);
});

test("the badge goes round, and changes only with a successful answer", async () => {
  const badge = newRef<Badge | undefined>("Bang");
  const asked: UserBadgeRequest["badge"][] = [];
  const changed = vi.fn<(badge: Badge | undefined) => void>();
  const { cycleBadge } = initUserBadge<Badge | undefined>({
    mBadge: badge.dynamic,
    phone: "1",
    restaurantId: RestaurantId(1),
    onBadgeChanged: changed,
    async makeRequest(request) {
      asked.push(request.badge);
      return request.badge === "Dollar" ? { ok: false, error: "" } : { ok: true, value: request.badge };
    },
  });
  cycleBadge();
  cycleBadge();
  badge.write(undefined);
  cycleBadge();
  await expect.poll(() => changed).toHaveBeenCalledTimes(2);
  expect(asked).toEqual([undefined, undefined, "Dollar"]);
});
