import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { idleDevice } from "../../device/mobileDevice.ts";
import type { BluetoothSerial } from "../../device/mobileDevice.ts";
import { withBluetoothPrinter } from "./escPosPrinter.ts";

beforeEach(() => {
  vi.useFakeTimers();
  for (const level of ["log", "error"] as const) vi.spyOn(console, level).mockReturnValue();
});
afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
});
const { signal } = new AbortController();

/** A phone whose calls are written down; those given behave otherwise. */
function phone(changes: Partial<BluetoothSerial> = {}) {
  const calls: string[] = [];
  const bluetooth: BluetoothSerial = {
    ...idleDevice.bluetooth,
    connect: async (address) => void calls.push(`connect ${address}`),
    write: async ([byte]) => void calls.push(`write ${byte}`),
    disconnect: async () => void calls.push("disconnect"),
    ...changes,
  };
  const print = (address: string, byte: number): Promise<string> =>
    withBluetoothPrinter(bluetooth, address, (printer) => printer.send(Uint8Array.of(byte), signal), signal).then(
      () => "printed",
      (error: Error) => error.message,
    );
  return { calls, print };
}
const never = (): Promise<never> => new Promise(() => {});

test("Two Bluetooth tickets follow each other, each with time to print", async () => {
  const { calls, print } = phone();
  const printed = Promise.all([print("A", 1), print("B", 2)]);
  await vi.advanceTimersByTimeAsync(2900);
  expect(calls).toEqual(["connect A", "write 1"]);
  await vi.runAllTimersAsync();
  expect(await printed).toEqual(["printed", "printed"]);
  expect(calls.slice(2)).toEqual(["disconnect", "connect B", "write 2", "disconnect"]);
});

test.each<[string, Partial<BluetoothSerial>, string, readonly string[]]>([
  ["nobody turns Bluetooth on for", { enable: never }, "Bluetooth isn't turned on", []],
  ["refuses to connect", { connect: () => Promise.reject(new Error("Busy")) }, "Busy", []],
  ["never connects", { connect: never }, "Connection timeout", ["disconnect"]],
  ["refuses the data", { write: () => Promise.reject(new Error("Gone")) }, "Gone", ["connect A", "disconnect"]],
  ["never takes the data", { write: never }, "The printer doesn't take the data", ["connect A", "disconnect"]],
  ["never disconnects", { disconnect: never }, "Disconnection timeout", ["connect A", "write 1"]],
])("A printer that %s fails its ticket and lets the next one pass", async (_, changes, reason, expected) => {
  const { calls, print } = phone(changes);
  const outcomes = Promise.all([print("A", 1), print("A", 1)]);
  await vi.runAllTimersAsync();
  expect(await outcomes).toEqual([reason, reason]);
  expect(calls).toEqual([...expected, ...expected]);
});
