/*
 * Adapts the phone plugin's callback-style serial port to the promises of `BluetoothSerial`. Most
 * operations go through `ask`, which turns the success and failure callbacks into one promise that
 * the signal can abort. Device lists are decoded before use, and scan results are also merged by
 * address. Switching Bluetooth on or off immediately bypasses the plugin and calls the app's
 * native service.
 */
import { errorText } from "../core/errorText.ts";
import { showErrors } from "../core/jsonText.ts";
import { array, decode } from "../core/schema.ts";
import type { Json } from "../core/schema.ts";
import { abortable } from "../core/task.ts";
import { BluetoothDeviceInfo } from "../model/printing/hostPrinters.ts";
import type { BluetoothSerialPlugin } from "./hostGlobals.ts";
import type { BluetoothSerial } from "./mobileDevice.ts";
import { callNative } from "./nativePlugin.ts";
import { phonePlugins } from "./phonePlugins.ts";

type Answer = (value: unknown) => void;

/** One call of the phone's serial port; fails with its text. */
const ask = (
  call: (port: BluetoothSerialPlugin, success: Answer, failure: Answer) => void,
  signal: AbortSignal,
): Promise<unknown> =>
  abortable(
    new Promise((resolve, reject) => {
      // Looked up inside the executor, so missing plugins reject the promise instead of throwing
      // at the caller.
      call(phonePlugins().bluetoothSerial, resolve, (error) => reject(new Error(errorText(error))));
    }),
    signal,
  );

function readDevices(found: unknown): readonly BluetoothDeviceInfo[] {
  const devices = decode(array(BluetoothDeviceInfo), found as Json);
  if (!devices.ok) throw new Error(`Decoding error on FFI boundary: ${showErrors(devices.error)}`);
  return devices.value;
}

/** A scan finds a device several times, often without its name at first. */
function uniqueDevices(found: readonly BluetoothDeviceInfo[]): readonly BluetoothDeviceInfo[] {
  const names = new Map<string, string | undefined>();
  // A later name replaces an earlier one, but a missing name never erases it: sightings of one
  // address with no name, "P1" and no name again end as "P1". The map keeps the order of first
  // sight.
  for (const { address, name } of found) names.set(address, name ?? names.get(address));
  return Array.from(names, ([address, name]) => ({ address, name }));
}

const done = async (answer: Promise<unknown>): Promise<void> => {
  await answer;
};

/** The serial port that both phone apps bring. */
export const phoneBluetooth: BluetoothSerial = {
  enable: (signal) => done(ask((port, ...answers) => port.enable(...answers), signal)),
  list: async (signal) => readDevices(await ask((port, ...answers) => port.list(...answers), signal)),
  discoverUnpaired: async (signal) =>
    uniqueDevices(readDevices(await ask((port, ...answers) => port.discoverUnpaired(...answers), signal))),
  connect: (address, signal) => done(ask((port, ...answers) => port.connect(address, ...answers), signal)),
  disconnect: (signal) => done(ask((port, ...answers) => port.disconnect(...answers), signal)),
  // The plugin's failure callback is read as "not connected", whatever its reason. An abort has to
  // be rethrown, or a cancelled question would look like an answer of false.
  async isConnected(signal) {
    try {
      await ask((port, ...answers) => port.isConnected(...answers), signal);
      return true;
    } catch (error) {
      if (signal.aborted) throw error;
      return false;
    }
  },
  write(bytes, signal) {
    console.log(`Bluetooth: writing ${bytes.byteLength} bytes`);
    // `slice` copies just the viewed bytes. A 3-byte view into a 1024-byte buffer would otherwise
    // send all 1024, since `buffer` ignores the view's bounds.
    return done(ask((port, ...answers) => port.write(bytes.slice().buffer, ...answers), signal));
  },
  enableImmediately: (signal) => done(abortable(callNative("VEK", "enableBluetoothImmediately"), signal)),
  disableImmediately: (signal) => done(abortable(callNative("VEK", "disableBluetoothImmediately"), signal)),
};
