/*
 * Runs NodeSocket against a real TcpDevice on this machine, through opening, writing, queueing,
 * faults and closing. The helpers record the bytes at both ends and put their clean-up into
 * `close`, which is worked off after each test. The callback methods are wrapped in promises, so
 * that a test can await each step and look at the state in between.
 */
import { afterEach, expect, test } from "vitest";
import { TcpDevice } from "../printers/tcpDevice.ts";
import { NodeSocket } from "./nodeSocket.ts";

const close: (() => unknown)[] = [];
afterEach(async () => {
  // `splice(0)` empties the list while handing it over, so the next test starts without old
  // entries. Sockets a test has closed itself may still be in it, as closing them again just
  // succeeds.
  await Promise.all(close.splice(0).map((one) => one()));
});

/** A device that answers each byte with its successor, and what it has received of each connection. */
async function echoDevice() {
  const received: number[][] = [];
  const device = await new TcpDevice(0, (send) => {
    const bytes: number[] = [];
    received.push(bytes);
    return {
      receive(more) {
        bytes.push(...more);
        send(more.map((byte) => byte + 1));
      },
      // No byte is -1, so it marks where the connection ended in the record.
      end: () => bytes.push(-1),
    };
  }).open();
  close.push(() => device.close());
  return { device, received };
}
function newSocket() {
  const socket = new NodeSocket();
  const data: number[] = [];
  socket.onData = (bytes) => void data.push(...bytes);
  close.push(() => socket.close());
  return { socket, data };
}
/**
 * The failure is wrapped in an Error so that `toThrow` can search its text. `write` below rejects
 * with the bare value instead, which `toBe` compares directly.
 */
const open = (socket: NodeSocket, port: number): Promise<void> =>
  new Promise((resolve, reject) =>
    socket.open("127.0.0.1", port, resolve, (error) => reject(new Error(String(error)))),
  );
const write = (socket: NodeSocket, ...bytes: readonly number[]): Promise<void> =>
  new Promise((resolve, reject) => socket.write(Uint8Array.from(bytes), resolve, reject));
const end = (socket: NodeSocket): Promise<void> => new Promise((resolve) => socket.close(resolve));
const soon = () => new Promise((resolve) => setTimeout(resolve, 40));

test("carries bytes both ways, and what was written before the end arrives", async () => {
  const { device, received } = await echoDevice();
  const { socket, data } = newSocket();
  expect(socket.state).toBe(0);
  const connected = open(socket, device.port);
  expect(socket.state).toBe(1);
  await connected;
  expect(socket.state).toBe(2);
  await write(socket, 1, 254);
  await expect.poll(() => data).toEqual([2, 255]);
  // Not awaited on purpose: the 7 may still be under way when `end` closes the socket, and has to
  // arrive before the -1.
  socket.write(Uint8Array.of(7));
  await end(socket);
  expect(socket.state).toBe(0);
  await expect.poll(() => received).toEqual([[1, 254, 7, -1]]);
  await expect(write(socket, 1)).rejects.toBe("Socket isn't open");
});

test("a device serves one connection, and the next waits until it has closed", async () => {
  const { device } = await echoDevice();
  const [first, second, third] = [newSocket().socket, newSocket().socket, newSocket().socket];
  await open(first, device.port);
  const waiting = open(second, device.port);
  const last = open(third, device.port);
  await soon();
  // Both are still opening: the second waits for the first, the third for both.
  expect([second.state, third.state]).toEqual([1, 1]);
  await end(second); // gives up its place
  expect(second.state).toBe(0);
  await soon();
  expect(third.state).toBe(1);
  await end(first);
  await last;
  expect(third.state).toBe(2);
  // `waiting` comes first in the race and would win had it settled. Closing a socket that still
  // waits calls neither of its callbacks from `open`.
  expect(await Promise.race([waiting, Promise.resolve("never opened")])).toBe("never opened");
});

test("a device can be late, break off and be out of reach", async () => {
  const { device, received } = await echoDevice();
  await device.setFaults({ late: 100, breakAfter: 2 });
  const { socket } = newSocket();
  const connected = open(socket, device.port);
  // 40 ms have passed here, less than the 100 ms by which the device is late.
  await soon();
  expect(socket.state).toBe(1);
  await connected;
  // Set before the write, so that the break can't come before anybody listens.
  const broken = new Promise((resolve) => (socket.onClose = resolve));
  socket.write(Uint8Array.of(1, 2, 3));
  await broken;
  // Of the three bytes only two count, as the device breaks off after 2.
  expect(received).toEqual([[1, 2, -1]]);

  await device.setFaults({ off: true });
  await expect(open(socket, device.port)).rejects.toThrow("ECONNREFUSED");
  expect(socket.state).toBe(0);
  await device.setFaults({});
  await open(socket, device.port);
});
