import { expect, test } from "vitest";
import { sampleRestaurantId } from "../../../sim/sampleIds.ts";
import { newRootDynamic } from "../../fennic/dynamic.ts";
import type { RestaurantId } from "../../model/ids.ts";
import { emptyMenu } from "../../model/menu/menuDocument.ts";
import type { MenuDocument } from "../../model/menu/menuDocument.ts";
import { testStaff } from "../../model/staff/testStaff.fixture.ts";
import { testOrder } from "../../stores/scriptedLiveData.fixture.ts";
import { orderPrintRequest } from "./orderPrintRequest.ts";

test("a ticket waits for its menu, not for an answer that got lost", async () => {
  const menus = newRootDynamic<ReadonlyMap<RestaurantId, MenuDocument>>(new Map());
  const menuStore = { menusFull: menus.dynamic, syncNow: () => new Promise<void>(() => {}) };
  const order = testOrder(1, { restaurantId: sampleRestaurantId });
  const request = orderPrintRequest({ menuStore, staffInfo: testStaff() }, order, new AbortController().signal);
  const menu = { ...emptyMenu, catalogue: { ...emptyMenu.catalogue } };
  menus.set(new Map([[sampleRestaurantId, menu]]));
  expect((await request).catalogue).toBe(menu.catalogue);
});
