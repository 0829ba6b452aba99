import { afterEach, beforeEach, expect, test, vi } from "vitest";
import type { Backend } from "../backend/backend.ts";
import { runCleanupScope } from "../core/environment.ts";
import type { Json } from "../core/schema.ts";
import { RestaurantId } from "../model/ids.ts";
import { KdsSettingsUpdate } from "../model/liveData.ts";
import { menuIds as ids, wholeCatalogue, wholeMenu } from "../model/menu/wholeMenu.fixture.ts";
import type { RestaurantInfo } from "../model/staff/staffInfo.ts";
import { testRestaurant } from "../model/staff/testStaff.fixture.ts";
import { newKdsSettingsStore } from "./kdsSettingsStore.ts";
import { newMenuStore } from "./menuStore.ts";
import { scriptedLiveData } from "./scriptedLiveData.fixture.ts";
import { hasServingLocations, newServingLocationsStore } from "./servingLocationsStore.ts";

beforeEach(() => void vi.spyOn(console, "log").mockReturnValue());
afterEach(() => vi.restoreAllMocks());

const restaurant = (id: number, switches: Partial<RestaurantInfo>): RestaurantInfo =>
  testRestaurant({ id: RestaurantId(id), ...switches });

test("each menu is renewed by itself, and the till has only its restaurants' menus", () => {
  const live = scriptedLiveData();
  const reportError = vi.fn<Parameters<typeof newMenuStore>[0]["reportError"]>();
  const restaurants = [restaurant(3, { posEnabled: true }), restaurant(5, { posEnabled: false })];
  const [store, end] = runCleanupScope(() => newMenuStore({ ...live.source, restaurants, reportError }));
  const update = (menus: { readonly [id: string]: Json }) => live.send("Menus", { menus });
  const coupons = (): unknown[] => [...store.menusFull.read()].map(([id, menu]) => [id, menu.enableCoupons]);

  update({ 5: wholeMenu, 3: wholeMenu });
  const { products } = wholeCatalogue;
  const siteOnly = { ...products[ids.margherita]!, visibleIn: ["Site"] };
  const catalogue = { ...wholeCatalogue, products: { ...products, [ids.margherita]: siteOnly } };
  update({ 3: { ...wholeMenu, enable_coupons: false, catalogue }, 5: { ...wholeMenu, catalogue: 1 } });
  expect(coupons()).toEqual([
    [3, false],
    [5, true],
  ]);
  expect([...store.menusVek.read().keys()]).toEqual([3]);
  expect(store.menusVek.read().get(RestaurantId(3))!.enableCoupons).toBe(false);
  const catalogueSizes = [store.menusFull, store.menusVek].map(
    (menus) => menus.read().get(RestaurantId(3))!.catalogue.products.size,
  );
  expect(catalogueSizes).toEqual([2, 1]);
  expect(reportError.mock.calls).toMatchObject([
    ["Failed to decode menu for restaurant", undefined, { restaurantId: "5", error: expect.any(String) as string }],
  ]);
  expect(store.mErrorD.read()).toBeUndefined();
  end();
});

test("the kitchen display's settings can be saved only once they have come", () => {
  const live = scriptedLiveData();
  const [store, end] = runCleanupScope(() => newKdsSettingsStore(live.source));
  const state = (): unknown[] => [
    store.initialized.read(),
    store.displayConfigD.read().displaySettings?.settings.length,
  ];
  expect(state()).toEqual([false, 5]);
  live.send("KdsSettings", { kdsSettings: 1 });
  expect([...state(), store.mErrorD.read()?.tag]).toEqual([false, 5, "DownloadedDataIsCorrupted"]);
  live.send("KdsSettings", { kdsSettings: null });
  expect(state()).toEqual([true, 5]);
  const kdsSettings = { ...store.displayConfigD.read(), displaySettings: { settings: [] } };
  live.send("KdsSettings", KdsSettingsUpdate.encode({ kdsSettings }));
  expect(state()).toEqual([true, 0]);
  end();
});

test("floor plans come only for restaurants that use them, which get a first one", async () => {
  const live = scriptedLiveData();
  const generateServingAreasFirstTime = vi.fn<Backend["generateServingAreasFirstTime"]>();
  generateServingAreasFirstTime.mockResolvedValue({ ok: false, error: "there are some" });
  const build = (restaurants: readonly RestaurantInfo[]) =>
    runCleanupScope(() =>
      newServingLocationsStore({ ...live.source, backend: { generateServingAreasFirstTime }, restaurants }),
    );
  const [none, endNone] = build([
    restaurant(1, { posEnabled: true }),
    restaurant(2, { vekServingLocationsEnabled: true }),
  ]);
  expect([live.followed(), hasServingLocations(none).read()]).toEqual([[], false]);

  const both = { posEnabled: true, vekServingLocationsEnabled: true };
  const [store, end] = build([
    restaurant(1, { ...both, tablesCount: 4 }),
    restaurant(2, both),
    restaurant(3, { ...both, tablesCount: 0 }),
  ]);
  await expect.poll(() => generateServingAreasFirstTime).toHaveBeenCalledTimes(2);
  expect(generateServingAreasFirstTime.mock.calls.map(([request]) => request)).toEqual([
    { restaurantId: 1 },
    { restaurantId: 3 },
  ]);
  const time = "2025-03-10T10:00:00.000Z";
  const area = { createdAt: time, id: 1, index: null, name: "Garden", points: [], restaurantId: 1, updatedAt: time };
  live.send("ServingLocations", { servingLocations: { 2: [], 9: [area] } });
  expect(hasServingLocations(store).read()).toBe(false);
  live.send("ServingLocations", { servingLocations: { 1: [area] } });
  expect([...store.servingLocations.read().keys(), hasServingLocations(store).read()]).toEqual([1, 2, true]);
  for (const close of [endNone, end]) close();
});
