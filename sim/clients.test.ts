import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { WebSocket } from "ws";
import { makeBackend, makeUnauthBackend } from "../src/backend/backend.ts";
import type { LiveQuerySocket } from "../src/backend/liveQueryConnection.ts";
import { unsafeDecode } from "../src/core/schema.ts";
import { hostTimer } from "../src/core/timer.ts";
import { addMilliseconds, nowUTCTime } from "../src/core/utcTime.ts";
import { OrdersUpdate } from "../src/model/liveData.ts";
import type { OrderInfo } from "../src/model/orders/orderInfo.ts";
import { startSimulator } from "./startSimulator.ts";
import { placeOrder } from "./subjects/placeOrder.ts";

beforeEach(() => void vi.spyOn(console, "log").mockImplementation(() => {}));
afterEach(() => vi.restoreAllMocks());

test("the program's own clients log in, act, and see what has come of it", async () => {
  const { world, url, close } = await startSimulator();
  const { signal } = new AbortController();
  const openSocket = (address: string) => new WebSocket(address) as unknown as LiveQuerySocket;
  const host = { fetch, openSocket, timer: hostTimer, random: Math.random, now: nowUTCTime };
  const options = { locale: "PL", appVersion: "1", url, host } as const;
  const login = await makeUnauthBackend(options).loginWithAuthCode(
    { code: "1001", deviceName: "Test", deviceInfo: undefined },
    signal,
  );
  const authToken = login.ok && login.value.tag === "LoginWithAuthCodeSuccess" ? login.value.authToken : "";
  const backend = makeBackend({ ...options, securityPolicy: "unrestricted", sessionId: "s", authToken });
  expect(await backend.getStaffInfo({ deviceInfo: undefined }, signal)).toMatchObject({
    value: { username: "manager" },
  });

  const order = placeOrder(world);
  const shown = new Map<number, OrderInfo>();
  const client = backend.initLiveQuery(() => undefined);
  const subscribed = new Promise<void>((resolve) => {
    client.subscribe("Orders", resolve, (value) => {
      for (const changed of unsafeDecode(OrdersUpdate, value).orders) shown.set(changed.id, changed);
      return undefined;
    });
  });
  await subscribed;
  await vi.waitFor(() => expect(shown.get(order.id)).toMatchObject({ state: "WaitingForConfirmation" }));
  await backend.confirmOrder(
    {
      orderId: order.id,
      restaurantId: order.restaurantId,
      confirmationStatus: { tag: "Accepted", deliveryTime: addMilliseconds(world.now(), 60_000) },
      message: undefined,
    },
    signal,
  );
  await vi.waitFor(() => expect(shown.get(order.id)).toMatchObject({ state: "Completed", waiterName: "Anna Nowak" }));
  client.terminate();
  await close();
});
