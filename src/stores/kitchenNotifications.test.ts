import { expect, test, vi } from "vitest";
import { runCleanupScope } from "../core/environment.ts";
import { addMilliseconds } from "../core/utcTime.ts";
import { constDyn, newRootDynamic } from "../fennic/dynamic.ts";
import { RestaurantId } from "../model/ids.ts";
import { decodeMenuDocument, emptyMenu } from "../model/menu/menuDocument.ts";
import { wholeMenu } from "../model/menu/wholeMenu.fixture.ts";
import type { ItemLifecycle } from "../model/orders/item.ts";
import type { OrderInfo } from "../model/orders/orderInfo.ts";
import { testRestaurant } from "../model/staff/testStaff.fixture.ts";
import { defaultKdsSettingsStore } from "./kdsSettingsStore.ts";
import { runKdsNotifications } from "./kitchenNotifications.ts";
import { decided, orderPlaced } from "./scriptedLiveData.fixture.ts";

const menu = decodeMenuDocument(wholeMenu);
const dishes = (...lifecycles: readonly (ItemLifecycle | undefined)[]): Partial<OrderInfo> => {
  const cola = { ...decided.items[0]![1]!, name: "Cola" };
  return { items: [lifecycles.map((itemLifecycle) => ({ ...cola, itemLifecycle }))] };
};
const later = { updatedAt: addMilliseconds(decided.updatedAt, 1) };
const ready = dishes("ReadyToBeServed");
const bells: readonly (readonly [what: string, lists: readonly (readonly OrderInfo[])[], bells: number])[] = [
  ["the first data ring", [[], [orderPlaced(1, 0, dishes(undefined))]], 1],
  ["several new orders ring once", [[orderPlaced(1, 0, dishes(undefined)), orderPlaced(2, 1, dishes(undefined))]], 1],
  ["an order without a time doesn't ring", [[orderPlaced(1, -1, dishes(undefined))]], 0],
  [
    "nor one older than those known",
    [[orderPlaced(1, 5, dishes("Cooked"))], [orderPlaced(1, 5), orderPlaced(2, 4, dishes("Added"))]],
    1,
  ],
  ["nor what the menu doesn't know", [[orderPlaced(1, 0, { items: [[{ ...decided.items[0]![1]!, name: "?" }]] })]], 0],
  ["nor another restaurant's", [[orderPlaced(1, 0, { ...dishes("Added"), restaurantId: RestaurantId(7) })]], 0],
  [
    "nor a restaurant's without a menu",
    [[orderPlaced(1, 0, { ...dishes("Added"), restaurantId: RestaurantId(8) })]],
    0,
  ],
  ["nor a cancelled one", [[orderPlaced(1, 0, { ...dishes("Added"), invalidation: decided.invalidation })]], 0],
  [
    "a served order that gains a dish rings when it is the youngest",
    [[orderPlaced(1, 0, ready)], [orderPlaced(1, 1, { ...dishes("ReadyToBeServed", undefined), ...later })]],
    2,
  ],
  [
    "an order still being cooked doesn't ring again",
    [[orderPlaced(1, 0, dishes("Added"))], [orderPlaced(1, 1, { ...dishes("Added", undefined), ...later })]],
    1,
  ],
];
test.each(bells)("%s", (_, lists, expected) => {
  const orders = newRootDynamic<readonly OrderInfo[]>(lists[0]!);
  const playKdsNewOrder = vi.fn<() => void>();
  const restaurants = [
    testRestaurant({ vekKdsEnabled: true }),
    testRestaurant({ id: RestaurantId(7) }),
    testRestaurant({ id: RestaurantId(8), vekKdsEnabled: true }),
  ];
  const document = menu.ok ? menu.value : emptyMenu;
  const ids = [RestaurantId(42), RestaurantId(7)];
  const [, end] = runCleanupScope(() =>
    runKdsNotifications({
      device: { playKdsNewOrder },
      staffInfo: { restaurants },
      kdsSettingsStore: defaultKdsSettingsStore,
      menuStore: { menusFull: constDyn(new Map(ids.map((id) => [id, document]))) },
      orderStore: { currentOrders: orders.dynamic },
      enableSounds: constDyn(true),
    }),
  );
  for (const list of lists.slice(1)) orders.set(list);
  expect(playKdsNewOrder).toHaveBeenCalledTimes(expected);
  end();
});
