/*
 * Stands in for the phone's Bluetooth plugin, with made-up devices and one tunnel to the
 * simulator's printer. Each call passes through `answer`, which delays it and applies the fault
 * set for it in the host state. `connect` sets the shared connection that `write`, `isConnected`
 * and `disconnect` then rely on.
 */
import type { BluetoothSerialPlugin, SocketDescriptor } from "../../../src/device/hostGlobals.ts";
import type { HostLink } from "./link.ts";
import { openTunnel, socketApi } from "./sockets.ts";

type Answer = (value: unknown) => void;

const paired = [{ name: "Ticket printer", address: "00:11:22:33:44:01", class: 1664 }];
// A scan reports a device each time it hears of it, first without a name.
const heardOf = [
  { address: "00:11:22:33:44:02" },
  { address: "00:11:22:33:44:03" },
  { name: "Pocket printer", address: "00:11:22:33:44:02", class: 1664 },
];
const addresses: readonly unknown[] = [...paired, ...heardOf].map(({ address }) => address);

/** One connection at a time, to the simulator's Bluetooth printer, whichever address is called. */
export function bluetoothSerial(link: HostLink): BluetoothSerialPlugin {
  let connection: SocketDescriptor | undefined;
  const hangUp = (): void => {
    if (connection) socketApi.close(connection, undefined, undefined);
    connection = undefined;
  };
  /** Answers after a moment, unless this call is meant to misbehave. */
  const answer = (call: keyof BluetoothSerialPlugin, delay: number, failure: Answer, run: () => void): void => {
    const fault = link.state.bluetooth[call];
    // Neither callback is ever called, so the caller needs a time limit of its own.
    if (fault === "never answers") return;
    setTimeout(
      () => (fault === "fails" ? failure(`The simulated Bluetooth refuses to ${call}`) : run()),
      delay + (fault === "slow" ? 8000 : 0),
    );
  };
  return {
    enable: (success, failure) => answer("enable", 100, failure, () => success("OK")),
    list: (success, failure) => answer("list", 50, failure, () => success(paired)),
    discoverUnpaired: (success, failure) => answer("discoverUnpaired", 2000, failure, () => success(heardOf)),
    connect: (address, success, failure) =>
      answer("connect", 500, failure, () => {
        // Comes before the address is checked, so calling an unknown address also ends the present
        // connection.
        hangUp();
        if (!addresses.includes(address)) return failure("Unable to connect to device");
        // `failure` serves beyond connecting: it also tells the program of a loss after `success`
        // has been called.
        const lost = (): void => failure("Device connection was lost");
        const mine = openTunnel(
          { device: "bluetooth" },
          () => success("OK"),
          () => failure("Unable to connect to device"),
          () => {},
          () => {
            // A later `connect` may have put its own tunnel here by now, and the end of the old
            // one must not clear that.
            if (connection === mine) connection = undefined;
            lost();
          },
          lost,
        );
        connection = mine;
      }),
    disconnect: (success, failure) =>
      answer("disconnect", 100, failure, () => {
        hangUp();
        success("OK");
      }),
    isConnected: (success, failure) =>
      answer("isConnected", 0, failure, () => (connection ? success("OK") : failure("Not connected"))),
    write: (bytes, success, failure) =>
      answer("write", 0, failure, () => {
        if (connection) socketApi.write(connection, new Uint8Array(bytes), () => success("OK"), failure);
        else failure("Not connected");
      }),
  };
}
