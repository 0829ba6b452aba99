import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { NodeSocket } from "../../sim/hosts/nodeSocket.ts";
import { TcpDevice } from "../../sim/printers/tcpDevice.ts";
import { hostGlobals } from "./hostGlobals.ts";
import type { PlatformSocket } from "./hostGlobals.ts";
import {
  socketReceiveUntil,
  socketSendBytes,
  socketSendText,
  withSocketConnection,
  withTcpSocket,
} from "./tcpSocket.ts";

const { signal } = new AbortController();
const devices: TcpDevice[] = [];
beforeEach(() => {
  hostGlobals.Socket = NodeSocket;
  for (const level of ["log", "info", "error"] as const) vi.spyOn(console, level).mockReturnValue();
});
afterEach(async () => {
  vi.restoreAllMocks();
  delete hostGlobals.Socket;
  await Promise.all(devices.splice(0).map((device) => device.close()));
});

/** A device that answers each write with the given chunks, each sent a little later, and what it has received. */
async function printer(...chunks: readonly (readonly number[])[]) {
  const received: number[] = [];
  let connections = 0;
  const device = await new TcpDevice(0, (send) => {
    connections += 1;
    return {
      receive(bytes) {
        received.push(...bytes);
        chunks.forEach((chunk, index) => setTimeout(() => send(Uint8Array.from(chunk)), 15 * index));
      },
      end: () => void (connections -= 1),
    };
  }).open();
  devices.push(device);
  return { device, address: { host: "127.0.0.1", port: device.port }, received, connections: () => connections };
}

test("Bytes go out as the characters' codes and come in the same way, whole up to the pattern", async () => {
  const { address, received, connections } = await printer([0x9c, 0x41], [0x42], [3, 0x43], [0x44, 3]);
  const replies = await withTcpSocket(
    address,
    async (connection) => {
      await socketSendText("a\u0142\u009c", connection, signal);
      const first = await socketReceiveUntil("\u0003", connection, signal);
      return [first, await socketReceiveUntil("\u0003", connection, signal)];
    },
    signal,
  );
  expect(replies).toEqual(["\u009cAB\u0003", "CD\u0003"]);
  expect(received).toEqual([0x61, 0x42, 0x9c]);
  await expect.poll(connections).toBe(0);
});

test("A reply that already stands in the buffer is taken without new data", async () => {
  const { address } = await printer([65, 3, 66, 3]);
  const take = withTcpSocket(
    address,
    async (connection) => {
      await socketSendBytes(Uint8Array.of(1), connection, signal);
      await expect.poll(() => connection.receivedData).toHaveLength(4);
      return [
        await socketReceiveUntil("\u0003", connection, signal),
        await socketReceiveUntil("\u0003", connection, signal),
      ];
    },
    signal,
  );
  expect(await take).toEqual(["A\u0003", "B\u0003"]);
});

test("A receive ends with the connection, and with its caller's patience", async () => {
  const { device, address, connections } = await printer([65]);
  await device.setFaults({ breakAfter: 1 });
  const broken = withTcpSocket(
    address,
    async (connection) => {
      await socketSendText("?", connection, signal);
      return socketReceiveUntil("\u0003", connection, signal);
    },
    signal,
  );
  await expect(broken).rejects.toThrow("The connection was closed before the reply");

  await device.setFaults({});
  const impatient = new AbortController();
  const waiting = withTcpSocket(address, (...given) => socketReceiveUntil("\u0003", ...given), impatient.signal);
  await expect.poll(connections).toBe(1);
  impatient.abort(new Error("enough"));
  await expect(waiting).rejects.toThrow("enough");
  await expect.poll(connections).toBe(0);
});

test("A refused connection ends with the time limit, a late one is given up and leaves the printer free", async () => {
  const { device, address } = await printer();
  const connect = (connectionTimeout: number) =>
    withSocketConnection({ ...address, connectionTimeout }, () => "used", signal);
  await device.setFaults({ off: true });
  const start = performance.now();
  await expect(connect(120)).rejects.toThrow("Connection timeout");
  expect(performance.now() - start).toBeGreaterThan(110);
  await device.setFaults({ late: 200 });
  await expect(connect(50)).rejects.toThrow("Connection timeout");
  await device.setFaults({});
  expect(await connect(1000)).toBe("used");
});

/** A socket that opens and closes by hand. */
class ScriptedSocket implements PlatformSocket {
  static last: ScriptedSocket;
  state = 0;
  closed = 0;
  opened = (): void => {};
  constructor() {
    ScriptedSocket.last = this;
  }
  open(_host: string, _port: number, success?: () => void): void {
    this.opened = () => success?.();
  }
  write(_data: Uint8Array, _success?: () => void, failure?: (error: unknown) => void): void {
    failure?.("paper out");
  }
  shutdownWrite(): void {}
  close(_success?: () => void, failure?: (error: unknown) => void): void {
    this.closed += 1;
    failure?.("can't close");
  }
}

test("A connection that opens after it was cancelled is closed again", async () => {
  hostGlobals.Socket = ScriptedSocket;
  const control = new AbortController();
  const connecting = withTcpSocket({ host: "printer", port: 9100 }, () => expect.unreachable(), control.signal);
  control.abort(new Error("Cancelled"));
  await expect(connecting).rejects.toThrow("Cancelled");
  expect(ScriptedSocket.last.closed).toBe(1);
  ScriptedSocket.last.opened();
  expect(ScriptedSocket.last.closed).toBe(2);
});

test.for<[what: string, state: number, action: "print" | "nothing", failure: string]>([
  ["the action's failure counts", 2, "print", "paper out"],
  ["a failed close fails a successful action", 2, "nothing", "can't close"],
  ["a socket that isn't open is not used", 3, "print", "Socket expected to be open but it's Closing"],
  ["an unknown state", 4, "print", "invalid connection state: 4"],
])("%s", async ([, state, action, failure]) => {
  hostGlobals.Socket = ScriptedSocket;
  const run = withTcpSocket(
    { host: "printer", port: 9100 },
    (connection) => (action === "print" ? socketSendText("x", connection, signal) : undefined),
    signal,
  );
  ScriptedSocket.last.state = state;
  ScriptedSocket.last.opened();
  await expect(run).rejects.toThrow(failure);
});
