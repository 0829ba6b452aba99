import { expect, test } from "vitest";
import { runCleanupScope } from "../core/environment.ts";
import { UTCTime } from "../core/utcTime.ts";
import { newRef } from "../fennic/ref.ts";
import { OrderId } from "../model/ids.ts";
import { recordOrderStages, trackOrderStageChanges } from "./orderStages.ts";
import type { OrderStageHistory } from "./orderStages.ts";

test("each stage of an order is told once, with the time of the first record", () => {
  let time = UTCTime("2025-03-10T12:00Z");
  const history = newRef<OrderStageHistory>(new Map());
  const session = { now: () => time, orderStore: { orderStageHistory: history } };
  const told: unknown[] = [];
  const [, end] = runCleanupScope(() =>
    trackOrderStageChanges((name, attributes) => void told.push(name, ...attributes.flat()), history),
  );
  recordOrderStages(session, [{ id: OrderId(12) }, { id: OrderId(3) }], "Opened");
  time = UTCTime("2025-03-10T12:01Z");
  recordOrderStages(session, [{ id: OrderId(3) }], "Opened");
  recordOrderStages(session, [{ id: OrderId(3) }], "Received");
  end();
  recordOrderStages(session, [{ id: OrderId(3) }], "Confirmed");
  const message = (orderId: number, stage: string, minute: string) => [
    "vek:order_stage",
    "orderStageMessage",
    { orderId, stage, time: `2025-03-10T12:${minute}:00.000Z` },
  ];
  expect(told).toEqual([
    ...message(3, "Opened", "00"),
    ...message(12, "Opened", "00"),
    ...message(3, "Received", "01"),
  ]);
});
