/*
 * Runs the program's backend client against a simulator in the same process: one staff member logs
 * in, follows the orders and accepts one. The order is placed directly in the world but confirmed
 * through the client, so both changes have to come back over the live query into a map before the
 * assertions can see them.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { unsafeDecode } from "../src/core/schema.ts";
import { addMilliseconds } from "../src/core/utcTime.ts";
import { OrdersUpdate } from "../src/model/liveData.ts";
import type { OrderInfo } from "../src/model/orders/orderInfo.ts";
import { logIn } from "./logIn.ts";
import { startSimulator } from "./startSimulator.ts";
import { placeOrder } from "./subjects/placeOrder.ts";

beforeEach(() => void vi.spyOn(console, "log").mockImplementation(() => {}));
afterEach(() => vi.restoreAllMocks());

test("the program's own clients log in, act, and see what has come of it", async () => {
  const { world, url, close } = await startSimulator();
  const { signal } = new AbortController();
  const backend = await logIn(url, "1001");
  expect(await backend.getStaffInfo({ deviceInfo: undefined }, signal)).toMatchObject({
    value: { username: "manager" },
  });

  const order = placeOrder(world);
  const shown = new Map<number, OrderInfo>();
  const client = backend.initLiveQuery(() => undefined);
  const subscribed = new Promise<void>((resolve) => {
    client.subscribe("Orders", resolve, (value) => {
      // Later versions overwrite earlier ones by id, so the map holds the latest state however
      // often an order is sent.
      for (const changed of unsafeDecode(OrdersUpdate, value).orders) shown.set(changed.id, changed);
      return undefined;
    });
  });
  // Waiting for the client to report the subscription keeps the polls below from spending their
  // time on connecting.
  await subscribed;
  await expect.poll(() => shown.get(order.id)).toMatchObject({ state: "WaitingForConfirmation" });
  await backend.confirmOrder(
    {
      orderId: order.id,
      restaurantId: order.restaurantId,
      confirmationStatus: { tag: "Accepted", deliveryTime: addMilliseconds(world.now(), 60_000) },
      message: undefined,
    },
    signal,
  );
  // Polled rather than read once, because the changed order arrives over the live query and not
  // with the answer to confirmOrder.
  await expect.poll(() => shown.get(order.id)).toMatchObject({ state: "Completed", waiterName: "Anna Nowak" });
  client.terminate();
  await close();
});
