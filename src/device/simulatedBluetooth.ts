import { delay, hostTimer } from "../core/timer.ts";
import type { BluetoothSerial } from "./mobileDevice.ts";

const log = (text: string): void => console.log(`[Fake Bluetooth] ${text}`);
const brokenDevice = "00:00:00:00:00:00";
const pause = (ms: number, signal: AbortSignal): Promise<void> => delay(hostTimer, ms, signal);
const logged = (text: string) => (): Promise<void> => {
  log(text);
  return Promise.resolve();
};

/** Lets screens that use Bluetooth be tried on hosts without it. */
export const simulatedBluetooth: BluetoothSerial = {
  enable: logged("Enabled"),
  list: () =>
    Promise.resolve([
      { name: "Good", address: "00:00:00:00:00:01" },
      { name: "Broken", address: brokenDevice },
    ]),
  async discoverUnpaired(signal) {
    await pause(1000, signal);
    return [{ name: "Unpaired", address: "00:00:00:00:00:03" }];
  },
  async connect(address, signal) {
    log(`Connecting to ${address}`);
    await pause(1000, signal);
    if (address === brokenDevice) throw new Error("device is broken");
  },
  disconnect(signal) {
    log("Disconnecting");
    return pause(300, signal);
  },
  isConnected: () => Promise.resolve(false),
  write(bytes, signal) {
    log(`Writing ${bytes.byteLength} bytes`);
    return pause(20, signal);
  },
  enableImmediately: logged("Enabled"),
  disableImmediately: logged("Disabled"),
};
