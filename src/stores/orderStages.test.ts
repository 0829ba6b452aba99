import { afterEach, expect, test, vi } from "vitest";
import { runCleanupScope } from "../core/environment.ts";
import { UTCTime } from "../core/utcTime.ts";
import { newRef } from "../fennic/ref.ts";
import { OrderId } from "../model/ids.ts";
import { recordOrderStages, trackOrderStageChanges } from "./orderStages.ts";
import type { OrderStageHistory } from "./orderStages.ts";

afterEach(() => void vi.useRealTimers());

test("each stage of an order is told once, with the time of the first record", () => {
  vi.useFakeTimers({ now: UTCTime("2025-03-10T12:00Z") });
  const history = newRef<OrderStageHistory>(new Map());
  const told: unknown[] = [];
  const [, end] = runCleanupScope(() =>
    trackOrderStageChanges((name, attributes) => void told.push(name, ...attributes.flat()), history),
  );
  recordOrderStages(history, [OrderId(12), OrderId(3)], "Opened");
  vi.setSystemTime(UTCTime("2025-03-10T12:01Z"));
  recordOrderStages(history, [OrderId(3)], "Opened");
  recordOrderStages(history, [OrderId(3)], "Received");
  end();
  recordOrderStages(history, [OrderId(3)], "Confirmed");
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
