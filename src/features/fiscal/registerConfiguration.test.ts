import { afterEach, expect, test, vi } from "vitest";
import { runCleanupScope } from "../../core/environment.ts";
import { memoryStorage } from "../../core/storage.ts";
import { RestaurantId, VatId } from "../../model/ids.ts";
import { testRestaurant } from "../../model/staff/testStaff.fixture.ts";
import { wkfAuthConfiguration } from "./registerConfiguration.ts";

afterEach(() => vi.restoreAllMocks());

const key = "wkf:configuration";
const old = { orgNip: "1", vendorDeviceId: "before", vendorId: "v0" };
const restaurants = [7, 8].map((id) => testRestaurant({ id: RestaurantId(id) }));
type Env = Parameters<typeof wkfAuthConfiguration>[0];

function configure(changes: Partial<Env> = {}) {
  const storage = memoryStorage();
  storage.items.set(key, JSON.stringify(old));
  const answer = { ok: true, value: { orgNip: VatId("2"), vendorId: "v1" } } as const;
  const getWkfConfig = vi.fn<Env["backend"]["getWkfConfig"]>(async () => answer);
  const [auth, end] = runCleanupScope(() =>
    wkfAuthConfiguration({
      sessionId: "now",
      backend: { getWkfConfig },
      userStorage: storage,
      staffInfo: { isOrderManager: true, restaurants },
      fiscalizationEnabled: true,
      ...changes,
    }),
  );
  return { auth, end, getWkfConfig, stored: () => JSON.parse(storage.items.get(key)!) as unknown };
}

test("the stored identifiers count until the backend has answered", async () => {
  const { auth, end, getWkfConfig, stored } = configure();
  expect(auth.read()).toEqual(old);
  const fresh = { orgNip: "2", vendorDeviceId: "now", vendorId: "v1" };
  await expect.poll(() => auth.read()).toEqual(fresh);
  expect(stored()).toEqual(fresh);
  expect(getWkfConfig).toHaveBeenCalledExactlyOnceWith({ restaurantIds: [7, 8] }, expect.anything());
  end();
});

test("they stay when the backend fails, which is logged", async () => {
  const error = vi.spyOn(console, "error").mockReturnValue();
  const { auth, end, stored } = configure({ backend: { getWkfConfig: async () => ({ ok: false, error: "No way" }) } });
  await expect.poll(() => error).toHaveBeenCalled();
  expect(error.mock.calls.join()).toContain("Failed to fetch wkf configuration: No way");
  expect([auth.read(), stored()]).toEqual([old, old]);
  end();
});

test.each<Partial<Env>>([{ staffInfo: { isOrderManager: false, restaurants } }, { fiscalizationEnabled: false }])(
  "others get none: %j",
  (changes) => {
    const { auth, end, getWkfConfig } = configure(changes);
    expect(auth.read()).toBeUndefined();
    expect(getWkfConfig).not.toHaveBeenCalled();
    end();
  },
);
