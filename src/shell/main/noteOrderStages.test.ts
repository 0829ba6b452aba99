import { expect, test } from "vitest";
import { runCleanupScope } from "../../core/environment.ts";
import type { UTCTime } from "../../core/utcTime.ts";
import { subscribeEvent } from "../../fennic/event.ts";
import { newRef } from "../../fennic/ref.ts";
import type { OrderInfo } from "../../model/orders/orderInfo.ts";
import { testOrder } from "../../stores/scriptedLiveData.fixture.ts";
import { newIncomingOrdersEvent } from "./noteOrderStages.ts";

test("new are the orders that are younger than all that waited before", () => {
  const order = (orderedAt?: number) => testOrder(1, { orderedAt: orderedAt as UTCTime | undefined });
  const incoming = newRef<readonly OrderInfo[]>([order(10), order(20)]);
  const seen: (number | undefined)[][] = [];
  const [, end] = runCleanupScope(() =>
    subscribeEvent(
      (orders) => void seen.push(orders.map(({ orderedAt }) => orderedAt)),
      newIncomingOrdersEvent(incoming.dynamic),
    ),
  );
  incoming.write([order(30), order(25), order(20), order(15), order()]);
  incoming.write([order(30)]);
  incoming.write([order()]);
  incoming.write([order(5), order()]);
  end();
  expect(seen).toEqual([[30, 25], [5]]);
});
