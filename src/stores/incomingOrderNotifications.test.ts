import { expect, test, vi } from "vitest";
import { runCleanupScope } from "../core/environment.ts";
import { idleDevice } from "../device/mobileDevice.ts";
import type { MobileDevice } from "../device/mobileDevice.ts";
import { constDyn, newRootDynamic } from "../fennic/dynamic.ts";
import type { OrderInfo } from "../model/orders/orderInfo.ts";
import { runIncomingOrderNotifications } from "./incomingOrderNotifications.ts";
import { orderPlaced } from "./scriptedLiveData.fixture.ts";

const [first, second, untimed] = [orderPlaced(1, 0), orderPlaced(2, 1), orderPlaced(3, -1)];
interface Step {
  readonly orders: readonly OrderInfo[];
  /** Whether some order is for this terminal. */
  readonly announced?: boolean;
  readonly does: string;
}
test.for<readonly [what: string, steps: readonly Step[], withSounds?: boolean]>([
  [
    "each newer order rings",
    [
      { orders: [first], does: "received 12:00, ring, schedule 1" },
      { orders: [second, first], does: "received 12:01, ring, schedule 2" },
    ],
  ],
  [
    "one that others took doesn't, and with the last the sound ends",
    [
      { orders: [second, first], does: "received 12:01, ring, schedule 2" },
      { orders: [first], does: "update 1" },
      { orders: [], does: "stop, clear" },
    ],
  ],
  [
    "a late older order doesn't ring",
    [
      { orders: [second], does: "received 12:01, ring, schedule 1" },
      { orders: [second, first], does: "update 2" },
    ],
  ],
  [
    "nothing rings until an order is for this terminal, and then it does without a newer one",
    [
      { orders: [first], announced: false, does: "stop, schedule 1" },
      { orders: [first], does: "received 12:00, ring, update 1" },
      { orders: [first], announced: false, does: "stop, update 1" },
    ],
  ],
  [
    "an order without a time rings as the first one",
    [
      { orders: [untimed], does: "received null, ring, update 1" },
      { orders: [untimed, first], does: "received 12:00, ring, schedule 2" },
    ],
  ],
  ["the user's setting only mutes", [{ orders: [first], does: "received 12:00, schedule 1" }], false],
])("%s", ([, steps, withSounds = true]) => {
  const did: string[] = [];
  const incoming = newRootDynamic({ orders: [] as readonly OrderInfo[], announced: false });
  const note = (text: string) => () => void did.push(text);
  const [, end] = runCleanupScope(() =>
    runIncomingOrderNotifications({
      orderStore: {
        incomingOrders: incoming.dynamic.map(({ orders }) => orders),
        enableSounds: incoming.dynamic.map(({ announced }) => announced),
      },
      device: {
        ...idleDevice,
        playIncomingOrder: note("ring"),
        stopIncomingOrder: note("stop"),
        clearNotification: note("clear"),
        scheduleNotification: ({ text }) => void did.push(`schedule ${text.split(": ")[1]}`),
        updateNotification: ({ text }) => void did.push(`update ${text.split(": ")[1]}`),
      },
      trackEvent: (name, [attribute]) => {
        expect([name, attribute![0]]).toEqual(["vek:new_order_received", "currentMaxOrderedAt"]);
        did.push(`received ${JSON.stringify(attribute![1]).replace(/.*T(\d+:\d+).*/, "$1")}`);
      },
      enableSounds: constDyn(withSounds),
      goToIncomingOrders: () => {},
      goToIncomingOrderDetails: () => {},
    }),
  );
  expect(did.splice(0)).toEqual(["stop", "clear"]);
  for (const { orders, announced = orders.length > 0, does } of steps) {
    incoming.set({ orders, announced });
    expect(did.splice(0).join(", ")).toBe(does);
  }
  end();
  incoming.set({ orders: [orderPlaced(9, 9)], announced: true });
  expect(did).toEqual([]);
});

test("the touched notification leads to what waits, but not into a session that has ended", () => {
  const orders = newRootDynamic<readonly OrderInfo[]>([first, second]);
  const went: unknown[] = [];
  const onClickNotification = vi.fn<MobileDevice["onClickNotification"]>();
  const [, end] = runCleanupScope(() =>
    runIncomingOrderNotifications({
      orderStore: { incomingOrders: orders.dynamic, enableSounds: constDyn(true) },
      device: { ...idleDevice, onClickNotification },
      trackEvent: () => {},
      enableSounds: constDyn(true),
      goToIncomingOrders: () => void went.push("list"),
      goToIncomingOrderDetails: (order) => void went.push(order),
    }),
  );
  const [touch] = onClickNotification.mock.calls[0]!;
  touch({ id: 43 });
  touch({ id: 2 });
  orders.set([second]);
  touch({ id: 43 });
  orders.set([]);
  touch({ id: 43 });
  orders.set([first]);
  end();
  touch({ id: 43 });
  expect(went).toEqual(["list", { orderId: 2, restaurantId: 42 }]);
});
