import { expect, test } from "vitest";
import { runCleanupScope } from "../../core/environment.ts";
import { newRef } from "../../fennic/ref.ts";
import { trackDriverLocation } from "./driverLocation.ts";

test("a driver's position is followed on duty, and while he stands still only on a trip", () => {
  const isTracked = newRef(false);
  const isOnTrip = newRef(true);
  const log: string[] = [];
  const location = {
    initialize: ({ url }: { readonly url?: unknown }) => void log.push(String(url)),
    setStopOnStill: (stop: boolean) => void log.push(`stop on still: ${stop}`),
    start: () => void log.push("start"),
    stop: () => void log.push("stop"),
  };
  const told = (): readonly string[] => log.splice(0);
  const [, end] = runCleanupScope(() =>
    trackDriverLocation(location, {
      authToken: "t",
      backendUrl: "https://vek.example.com",
      isTracked: isTracked.dynamic,
      isOnTrip: isOnTrip.dynamic,
    }),
  );
  expect(told()).toEqual(["https://vek.example.com/api/v1/vek/location", "stop", "stop on still: true"]);
  isTracked.write(true);
  expect(told()).toEqual(["start", "stop on still: false"]);
  isTracked.write(true);
  isOnTrip.write(false);
  expect(told()).toEqual(["stop on still: true"]);
  isTracked.write(false);
  expect(told()).toEqual(["stop"]);
  end();
  isTracked.write(true);
  expect(told()).toEqual(["stop"]);
});
